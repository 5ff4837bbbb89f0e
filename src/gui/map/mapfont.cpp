#include "gui/map/mapfont.h"

#include "qvcommon/text/qttext.h"

#include <QFontMetricsF>
#include <QTransform>

namespace qv {

namespace {

// Pixel sizes are whole numbers, so shapes are taken from a large size and scaled down.
constexpr int drawnSize = 1024;
// Chords of outlines made at this size are good enough for texts up to it.
constexpr double smallSize = 32;

} // namespace

MapFont::MapFont(const QFont& font) : font_(font)
{
    font_.setPixelSize(drawnSize);
    font_.setHintingPreference(QFont::PreferNoHinting);
    font_.setKerning(false); // widths add up letter by letter
    const QFontMetricsF metrics(font_);
    const QTransform toEm = QTransform::fromScale(1.0 / drawnSize, 1.0 / drawnSize);
    for (int i = 0; i < 256; ++i) {
        const char byte = static_cast<char>(i);
        const QString letter = ToQt({&byte, 1});
        if (!letter.at(0).isPrint())
            continue;
        Glyph& glyph = glyphs_[i];
        QPainterPath outline;
        outline.addText(0, 0, font_, letter);
        glyph.outline = toEm.map(outline);
        for (const QPolygonF& part :
             outline.toSubpathPolygons(QTransform::fromScale(smallSize / drawnSize, smallSize / drawnSize)))
            glyph.corners.append(QTransform::fromScale(1 / smallSize, 1 / smallSize).map(part));
        glyph.advance = metrics.horizontalAdvance(letter) / drawnSize;
    }
    // The height of a text is that of its capitals with accents; the em is larger by the part below the line.
    const double emHeight = metrics.ascent() + metrics.descent();
    const double internalLeading = emHeight - drawnSize;
    const double above = metrics.ascent() - internalLeading - metrics.leading();
    emPerHeight_ = above > 0 ? (metrics.descent() + above) / above : 1.28;
}

double MapFont::Size(double height) const
{
    return height * emPerHeight_ / drawnSize;
}

double MapFont::Width(std::string_view text, double height) const
{
    double width = 0;
    for (const char letter : text)
        width += glyphs_[static_cast<unsigned char>(letter)].advance;
    return width * height * emPerHeight_;
}

QPainterPath MapFont::Outline(std::string_view text, double height) const
{
    const double em = height * emPerHeight_;
    QPainterPath result;
    double position = 0;
    for (const char letter : text) {
        const Glyph& glyph = glyphs_[static_cast<unsigned char>(letter)];
        const QTransform place(em, 0, 0, em, position, 0);
        if (em > smallSize)
            result.addPath(place.map(glyph.outline));
        else
            for (const QPolygonF& part : glyph.corners)
                result.addPolygon(place.map(part));
        position += glyph.advance * em;
    }
    result.setFillRule(Qt::WindingFill);
    return result;
}

} // namespace qv
