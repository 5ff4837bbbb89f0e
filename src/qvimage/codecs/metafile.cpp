/*
 * Plays the records of a Windows metafile on a white picture and returns that picture.
 * DecodeMetafile reads the box and the units from the head and sets up the painter; PlayAll then
 * takes record after record, looks up its number in orders and calls the function found there with
 * a reader for the values of that record. What must last from one record to the next stands in
 * Drawing: the painter, the state, the saved states and the numbered objects. Records of unknown
 * number are passed over.
 */
#include "qvimage/codecs/metafile.h"

#include "qvcommon/files/bytereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/qtimage.h"
#include "qvimage/data/packeddib.h"

#include <QFontMetricsF>
#include <QImage>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <variant>

namespace qv {

namespace {

// Height and angle stay outside the font, since its pixel size depends on the scale in force when
// the text is written.
struct Lettering
{
    QFont font;
    double height = 12; // in the units of the drawing
    double angle = 0;   // degrees, counter-clockwise
};

// What the painter does not keep itself. It is saved and restored together with the painter's own
// state.
struct DrawingState
{
    QColor textColour = Qt::black;
    int textAlign = 0;
    Lettering lettering;
    QPointF position;
};

// Borrows the painter, which must outlive it. The entries of saved match the painter's own stack
// one to one, so a save or restore must touch both. The index in objects is the number by which
// the file refers to an object.
struct Drawing
{
    // Palettes and regions make no difference here, but take a number like the others.
    using Object = std::variant<std::monostate, QPen, QBrush, Lettering>;

    QPainter& painter;
    DrawingState state = {};
    std::vector<DrawingState> saved = {};
    std::vector<std::optional<Object>> objects = {}; // the number of a deleted one is given again

    void Add(Object object);
    void Select(const Object& object);
    void Restore(std::size_t steps);
    void Write(const QPointF& place, std::string_view letters);
};

void Drawing::Add(Object object)
{
    // The first empty place is reused: with 0, 1 and 2 taken and 1 deleted, the next object
    // becomes 1. Objects that draw nothing are stored as monostate, which still occupies a place;
    // leaving them out would shift the numbers of later ones.
    const auto free = std::ranges::find(objects, false, &std::optional<Object>::has_value);
    (free == objects.end() ? objects.emplace_back() : *free) = std::move(object);
}

// Pens and brushes go straight into the painter, while lettering waits in the state until Write
// needs it. A monostate changes nothing.
void Drawing::Select(const Object& object)
{
    if (const auto* pen = std::get_if<QPen>(&object))
        painter.setPen(*pen);
    if (const auto* brush = std::get_if<QBrush>(&object))
        painter.setBrush(*brush);
    if (const auto* lettering = std::get_if<Lettering>(&object))
        state.lettering = *lettering;
}

void Drawing::Restore(std::size_t steps)
{
    // Ends early when nothing is saved any more, however many steps the file asks for.
    for (; steps > 0 && !saved.empty(); --steps) {
        painter.restore();
        state = saved.back();
        saved.pop_back();
    }
}

// In the pixels of the paper: letters stay upright where the drawing counts upwards.
void Drawing::Write(const QPointF& place, std::string_view letters)
{
    // The flags overlap: centre contains the bit of right, and baseLine that of bottom. Hence the
    // masks below and the comparison of the whole group, with centre and baseLine tested by value.
    constexpr int atPosition = 1, right = 2, centre = 6, bottom = 8, baseLine = 24;
    const QString text = ToQt(letters);
    const QTransform toPaper = painter.combinedTransform();
    const QPointF start = toPaper.map(state.textAlign & atPosition ? state.position : place);
    QFont font = state.lettering.font;
    // A height of 200 units at a vertical scale of 0.5 gives 100 pixels. The lower limit matters
    // because Qt refuses a pixel size of 0; the upper one keeps letters no taller than the paper.
    font.setPixelSize(static_cast<int>(
        std::clamp(state.lettering.height * std::abs(toPaper.m22()), 1., double(painter.device()->height()))));
    const QFontMetricsF size(font);
    const double width = size.horizontalAdvance(text);
    const int across = state.textAlign & centre;
    const int along = state.textAlign & baseLine;
    painter.save();
    // From here to restore() coordinates are pixels. The window mapping has to be off as well,
    // since setTransform replaces just the other part of the combined mapping. The angle changes
    // its sign because Qt turns clockwise.
    painter.setViewTransformEnabled(false);
    painter.setTransform(QTransform::fromTranslate(start.x(), start.y()).rotate(-state.lettering.angle));
    painter.setFont(font);
    painter.setPen(state.textColour);
    // Qt places text by its base line. Text aligned at the top therefore moves down by the ascent,
    // and text aligned at the bottom moves up by the descent.
    painter.drawText(QPointF(across == centre  ? -width / 2
                             : across == right ? -width
                                               : 0,
                             along == baseLine ? 0
                             : along == bottom ? -size.descent()
                                               : size.ascent()),
                     text);
    painter.restore();
    // The width is in pixels and the position in units of the drawing: 50 pixels at a horizontal
    // scale of 0.5 move it by 100 units.
    state.position.rx() += width / std::abs(toPaper.m11());
}

int Next(ByteReader& values)
{
    return values.Read<std::int16_t>();
}

// y stands first, and the end of a box before its begin; only the corners of polygons are in the usual order.
QPointF NextPoint(ByteReader& values)
{
    // Read in a statement of its own, because C++ leaves the order in which arguments are
    // evaluated open.
    const int y = Next(values);
    return QPointF(Next(values), y);
}

QRectF NextBox(ByteReader& values)
{
    // The end is read first, as it stands in the file; normalized() then orders the corners if
    // they are swapped.
    const QPointF end = NextPoint(values);
    return QRectF(NextPoint(values), end).normalized();
}

QSizeF NextSize(ByteReader& values)
{
    const QPointF size = NextPoint(values);
    return QSizeF(size.x(), size.y());
}

QPolygonF NextPolygon(ByteReader& values, int count)
{
    QPolygonF points;
    // Stops when the values run out, whatever count the file claims: a count of 1000 with three
    // points left gives three. A negative count gives an empty polygon.
    for (; count > 0 && values.CanHold(1, 2 * sizeof(std::int16_t)); --count) {
        const int x = Next(values);
        points << QPointF(x, Next(values));
    }
    return points;
}

QColor NextColour(ByteReader& values)
{
    // The highest byte of the number is no part of the colour, so it is masked away.
    const Colour colour{values.Read<std::uint32_t>() & 0xFFFFFF};
    return QColor(colour.Red(), colour.Green(), colour.Blue());
}

QPen NextPen(ByteReader& values)
{
    constexpr Qt::PenStyle styles[] = {Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                       Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    // The low four bits hold the kind of line; a kind outside the table is drawn solid.
    const std::size_t style = values.Read<std::uint16_t>() & 0xF;
    // The width comes as a point, of which x counts and y is skipped. A width of 0 makes a Qt pen
    // that is one pixel wide at any scale.
    const int width = std::abs(Next(values));
    values.Skip(sizeof(std::int16_t));
    return QPen(NextColour(values), width, style < std::size(styles) ? styles[style] : Qt::SolidLine, Qt::RoundCap,
                Qt::RoundJoin);
}

QBrush NextBrush(ByteReader& values)
{
    constexpr Qt::BrushStyle hatches[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                          Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    constexpr int hollow = 1, hatched = 2;
    const int style = Next(values);
    const QColor colour = NextColour(values);
    // The remainder keeps the index inside the table whatever the file holds; it matters only when
    // the style is hatched.
    const std::size_t hatch = values.Read<std::uint16_t>() % std::size(hatches);
    return QBrush(colour, style == hollow ? Qt::NoBrush : style == hatched ? hatches[hatch] : Qt::SolidPattern);
}

Lettering NextLettering(ByteReader& values)
{
    constexpr double lettersInLine = 0.87; // a positive height is that of the whole line
    Lettering lettering;
    const int height = Next(values);
    // A negative height is that of the letters themselves: -20 gives 20, while 100 for the whole
    // line gives 87.
    lettering.height = height < 0 ? -height : height * lettersInLine;
    values.Skip(2);
    // Stored in tenths of a degree, so 900 is a quarter turn. The skips around it pass over the
    // width of the letters and their separate orientation.
    lettering.angle = Next(values) / 10.;
    values.Skip(2);
    lettering.font.setWeight(QFont::Weight(std::clamp(Next(values), 100, 900)));
    lettering.font.setItalic(values.Read<std::uint8_t>());
    lettering.font.setUnderline(values.Read<std::uint8_t>());
    lettering.font.setStrikeOut(values.Read<std::uint8_t>());
    // Five one-byte settings, from the character set to the pitch, stand before the name of the
    // font, which fills the rest of the record.
    values.Skip(5);
    lettering.font.setFamily(ToQt(values.ReadFixedText(values.Left())));
    return lettering;
}

struct Arc
{
    QRectF box;
    int start; // in the sixteenths of a degree that painters count
    int length;
};

// The file gives two points that need not lie on the ellipse; the rays to them from the centre of
// the box cut out the arc, counter-clockwise from start to end.
Arc NextArc(ByteReader& values)
{
    constexpr int wholeTurn = 360 * 16;
    const QPointF end = NextPoint(values);
    const QPointF start = NextPoint(values);
    const QRectF box = NextBox(values);
    const auto angle = [&](const QPointF& point) {
        const QPointF way = point - box.center();
        // Weighting by the sides of the box treats the ellipse as a circle, as Qt's angles do. The
        // sign of y turns because y grows downwards. A point straight above the centre gives a
        // quarter turn, 1440.
        return qRound(std::atan2(-way.y() * box.width(), way.x() * box.height()) / std::numbers::pi * wholeTurn / 2);
    };
    const int length = angle(end) - angle(start);
    // From 1440 to 0 the difference is -1440, so the length becomes 4320, three quarters of a
    // turn. Equal angles give a whole turn, not an empty arc.
    return {box, angle(start), length > 0 ? length : length + wholeTurn};
}

// Serves three kinds of record with nearly the same layout. A stretched one has the size of the
// source in addition, and skipped passes over a field that one kind has behind the operation.
// Without stretching, source and target share one size.
void DrawPicture(Drawing& drawing, ByteReader& values, bool isStretched, std::size_t skipped = 0)
{
    // A picture with transparent places comes as a mask and as colours.
    constexpr std::uint32_t mask = 0x008800C6, colours = 0x00EE0086;
    const auto operation = values.Read<std::uint32_t>();
    values.Skip(skipped);
    const QSizeF taken = isStretched ? NextSize(values) : QSizeF();
    const QPointF from = NextPoint(values);
    const QSizeF size = NextSize(values);
    const QPointF place = NextPoint(values);
    // The rest of the record is the bitmap. If it cannot be read, this picture alone is left out
    // and the drawing goes on.
    const auto picture = ReadDib(values.ReadText(values.Left()));
    if (picture.IsError())
        return;
    // First the mask: white (all bits set) keeps the paper, black clears it. Then the colours are
    // added by "or": black leaves the paper as it is, and other colours fill the cleared places.
    drawing.painter.setCompositionMode(operation == mask      ? QPainter::RasterOp_SourceAndDestination
                                       : operation == colours ? QPainter::RasterOp_SourceOrDestination
                                                              : QPainter::CompositionMode_SourceOver);
    drawing.painter.drawImage({place, size}, ToQImage(picture.value), {from, isStretched ? taken : size});
    // Set back, since lines and texts that follow would otherwise be combined with the paper in
    // the same way.
    drawing.painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

using Order = void (*)(Drawing&, ByteReader&);

// The numbers are those of the file format.
constexpr std::pair<int, Order> orders[] = {
    // How it is drawn.
    {0x001E, [](Drawing& d, ByteReader&) { d.painter.save(), d.saved.push_back(d.state); }},
    {0x0127,
     [](Drawing& d, ByteReader& v) { // so many steps back, or to the one with this number
         // With three states saved, -1 goes one step back, and 2 goes 3 - 2 + 1 = 2 steps back, to
         // the second one saved. A number above those saved does nothing.
         const int step = Next(v);
         d.Restore(static_cast<std::size_t>(step < 0 ? -step : std::max(int(d.saved.size()) - step + 1, 0)));
     }},
    {0x020B,
     [](Drawing& d, ByteReader& v) {
         // Moves the origin and keeps the size; the next order does the reverse, so the two may
         // come in either order.
         d.painter.setWindow({NextPoint(v).toPoint(), d.painter.window().size()});
     }},
    {0x020C,
     [](Drawing& d, ByteReader& v) {
         // A side of 0 would leave the mapping without a scale, so such a size is ignored.
         // Negative sides are accepted and turn the axis round.
         if (const QSize size = NextSize(v).toSize(); size.width() != 0 && size.height() != 0)
             d.painter.setWindow({d.painter.window().topLeft(), size});
     }},
    {0x0416, [](Drawing& d, ByteReader& v) { d.painter.setClipRect(NextBox(v), Qt::IntersectClip); }},
    {0x012E, [](Drawing& d, ByteReader& v) { d.state.textAlign = Next(v); }},
    {0x0209, [](Drawing& d, ByteReader& v) { d.state.textColour = NextColour(v); }},
    // What it is drawn with.
    {0x02FA, [](Drawing& d, ByteReader& v) { d.Add(NextPen(v)); }},
    {0x02FB, [](Drawing& d, ByteReader& v) { d.Add(NextLettering(v)); }},
    {0x02FC, [](Drawing& d, ByteReader& v) { d.Add(NextBrush(v)); }},
    {0x00F7, [](Drawing& d, ByteReader&) { d.Add({}); }},
    {0x0142, [](Drawing& d, ByteReader&) { d.Add({}); }},
    {0x01F9, [](Drawing& d, ByteReader&) { d.Add({}); }},
    {0x06FF, [](Drawing& d, ByteReader&) { d.Add({}); }},
    {0x012D,
     [](Drawing& d, ByteReader& v) {
         // The number may lie outside the table or belong to a deleted object; both are ignored.
         if (const std::size_t number = v.Read<std::uint16_t>(); number < d.objects.size() && d.objects[number])
             d.Select(*d.objects[number]);
     }},
    {0x01F0,
     [](Drawing& d, ByteReader& v) {
         // Empties the place without removing it, so that the other numbers stay valid. A pen or
         // brush already selected stays in force, as the painter has its own copy.
         if (const std::size_t number = v.Read<std::uint16_t>(); number < d.objects.size())
             d.objects[number].reset();
     }},
    // Lines and areas.
    {0x0214, [](Drawing& d, ByteReader& v) { d.state.position = NextPoint(v); }},
    {0x0213,
     [](Drawing& d, ByteReader& v) {
         const QPointF end = NextPoint(v);
         // exchange() hands out the old position as the beginning of the line and stores the end
         // as the new one.
         d.painter.drawLine(std::exchange(d.state.position, end), end);
     }},
    {0x0325, [](Drawing& d, ByteReader& v) { d.painter.drawPolyline(NextPolygon(v, Next(v))); }},
    {0x0324, [](Drawing& d, ByteReader& v) { d.painter.drawPolygon(NextPolygon(v, Next(v))); }},
    {0x0538,
     [](Drawing& d, ByteReader& v) {
         std::vector<int> counts(v.Read<std::uint16_t>());
         // All the counts stand before the first point, so they are collected before the polygons
         // are read.
         std::ranges::generate(counts, [&] { return Next(v); });
         QPainterPath path;
         // The polygons share one path, which Qt fills by the odd-even rule, so an inner one
         // becomes a hole. Drawn one by one, it would be painted over.
         for (const int count : counts) {
             path.addPolygon(NextPolygon(v, count));
             path.closeSubpath();
         }
         d.painter.drawPath(path);
     }},
    {0x041B, [](Drawing& d, ByteReader& v) { d.painter.drawRect(NextBox(v)); }},
    {0x061C,
     [](Drawing& d, ByteReader& v) {
         // The file gives the whole width and height of the corner ellipse, while Qt wants its
         // radii.
         const QSizeF corner = NextSize(v) / 2;
         d.painter.drawRoundedRect(NextBox(v), corner.width(), corner.height());
     }},
    {0x0418, [](Drawing& d, ByteReader& v) { d.painter.drawEllipse(NextBox(v)); }},
    {0x0817,
     [](Drawing& d, ByteReader& v) {
         const Arc a = NextArc(v);
         d.painter.drawArc(a.box, a.start, a.length);
     }},
    {0x081A,
     [](Drawing& d, ByteReader& v) {
         const Arc a = NextArc(v);
         d.painter.drawPie(a.box, a.start, a.length);
     }},
    {0x0830,
     [](Drawing& d, ByteReader& v) {
         const Arc a = NextArc(v);
         d.painter.drawChord(a.box, a.start, a.length);
     }},
    // Texts and pictures.
    {0x0521,
     [](Drawing& d, ByteReader& v) {
         const auto length = v.Read<std::uint16_t>();
         const std::string_view letters = v.ReadText(length);
         // Letters are padded to an even number of bytes: behind 5 letters one byte is skipped, or
         // the place that follows would be read wrongly.
         v.Skip(length % 2);
         d.Write(NextPoint(v), letters);
     }},
    {0x0A32,
     [](Drawing& d, ByteReader& v) {
         constexpr int hasBox = 6;
         const QPointF place = NextPoint(v);
         const auto length = v.Read<std::uint16_t>();
         // With either of these flags a box stands before the letters. It is read just to get past
         // it.
         if (Next(v) & hasBox)
             NextBox(v);
         d.Write(place, v.ReadText(length));
     }},
    {0x0940, [](Drawing& d, ByteReader& v) { DrawPicture(d, v, false); }},
    {0x0B41, [](Drawing& d, ByteReader& v) { DrawPicture(d, v, true); }},
    {0x0F43, [](Drawing& d, ByteReader& v) { DrawPicture(d, v, true, 2); }},
};

void PlayAll(ByteReader& records, QPainter& painter)
{
    constexpr std::uint32_t head = 3; // lengths count words
    Drawing drawing{painter};
    while (records.IsValid() && records.Left() > 0) {
        const auto length = records.Read<std::uint32_t>();
        const int number = records.Read<std::uint16_t>();
        // The length includes the three words of length and number: 7 words leave 4, thus 8 bytes
        // of values. Lengths below 3 count as 3, since the subtraction would wrap round otherwise.
        // The values get a reader of their own, so an order that leaves some of them unread does
        // not shift the next record.
        ByteReader values = records.ReadBlock(2 * std::uint64_t(std::max(length, head) - head));
        const auto* order = std::ranges::find(orders, number, &std::pair<int, Order>::first);
        if (order != std::end(orders))
            order->second(drawing, values);
    }
    // Undoes what the file saved but never restored, so that the painter's stack is empty before
    // end().
    drawing.Restore(drawing.saved.size());
}

} // namespace

Result<RasterImage> DecodeMetafile(std::string_view bytes)
{
    constexpr int enlargement = 4;
    constexpr std::uint32_t mark = 0x9AC6CDD7;
    constexpr std::size_t secondHeader = 18;
    constexpr int dotsInInch = 96;
    ByteReader reader(bytes);
    const bool isMarked = reader.Read<std::uint32_t>() == mark;
    reader.Skip(2);
    const int left = Next(reader), top = Next(reader), right = Next(reader), bottom = Next(reader);
    // Pixels in one unit: with 1440 units to an inch it is 4 * 96 / 1440, about 0.27, so a box
    // 14400 units wide becomes 3840 pixels. The lower limit of 1 prevents a division by 0.
    const double scale = 1. * enlargement * dotsInInch / std::max<int>(reader.Read<std::uint16_t>(), 1);
    // Passes over the reserved field and the checksum, then the second header, to reach the first
    // record.
    reader.Skip(6 + secondHeader);
    const QSize size(qRound(std::abs(right - left) * scale), qRound(std::abs(bottom - top) * scale));
    // The size is checked before memory is taken. A wrong mark, a short head, an excessive size
    // and an empty box all end in a null paper and the same error.
    const bool isDrawing = isMarked && reader.IsValid() && RasterImage::Fits(size.width(), size.height(), 32);
    QImage paper(isDrawing ? size : QSize(), QImage::Format_RGB32);
    if (paper.isNull())
        return CQvError("Nieznany format lub uszkodzony plik."_pl).SetErrFileAndLine();
    paper.fill(Qt::white);
    QPainter painter(&paper);
    painter.setRenderHint(QPainter::Antialiasing);
    // The differences keep their sign: where bottom is less than top, y counts upwards and the
    // window turns it round.
    painter.setWindow(left, top, right - left, bottom - top);
    PlayAll(reader, painter);
    // The painter has to let go of the paper before the picture is converted.
    painter.end();
    return FromQImage(paper);
}

Result<RasterImage> LoadMetafile(const std::filesystem::path& path)
{
    std::string bytes;
    if (const CQvError error = ReadWholeFile(path, bytes); error.IsError())
        return error;
    return DecodeMetafile(bytes);
}

} // namespace qv
