/*
 * Keeps the picture of the map in step with its source, rasters, settings and view, and paints it.
 * New content or settings end in fresh options for the source or a fresh style for the tile store;
 * a new view goes into the frame and then through ViewMoved, which asks the store for the matching
 * pixel window. The store answers later by signals, and paintEvent lays tiles, preview, marks and
 * rubber band over each other. Navigation saves the old view before it touches the frame, and
 * until the first resize a wanted view is just kept.
 */
#include "gui/map/tesseraview.h"

#include "gui/map/cursors.h"
#include "gui/map/itempainter.h"
#include "gui/map/patientquery.h"

#include <QPaintEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>

using qv::ViewMode;
using qv::ViewModes;

namespace {

constexpr std::size_t longestHistory = 10;
constexpr double commandZoom = 2;
constexpr int stepsAcross = 10;

// The edge of the map should not lie on the edge of the window.
CQvRect WithMargin(const CQvRect& extent)
{
    // One percent of the longer side, but at least 1: an extent of 300 by 50 gets 3 on every side,
    // and a single point still gives a window of 2 by 2.
    const double margin = std::max({1.0, (extent.maxX - extent.minX) / 100, (extent.maxY - extent.minY) / 100});
    return {extent.minX - margin, extent.minY - margin, extent.maxX + margin, extent.maxY + margin};
}

} // namespace

CTesseraView::CTesseraView(QWidget* parent) : QWidget(parent)
{
    // Qt no longer clears the widget before painting, so paintEvent has to cover the whole dirty
    // area itself.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    // The place comes in device pixels, update() wants logical ones. Rounding outwards keeps the
    // edge: at a ratio of 1.5, pixel 256 falls on 170.67.
    connect(&tiles_, &qv::TileStore::tileReady, this, [this](const QRect& place) {
        const double ratio = devicePixelRatioF();
        update(QRectF(place.x() / ratio, place.y() / ratio, place.width() / ratio, place.height() / ratio)
                   .toAlignedRect());
    });
    connect(&tiles_, &qv::TileStore::sharp, this, [this] {
        preview_ = {};
        emit pictureSharp();
    });
    connect(&commands_, &qv::ViewCommandStack::changed, this, &CTesseraView::ModesChanged);
    connect(&commands_, &qv::ViewCommandStack::interrupted, this, &CTesseraView::TakeKeyboard);
    // Sets style_ and font_ for the first time; GetStyle, SetSelected and paintEvent use style_
    // without a check.
    UpdateStyle();
}

CTesseraView::~CTesseraView()
{
    // Members die in reverse order of declaration, so marks_ would be gone before waitEnded_.
    // Emptying it here, without calling it, lets whatever it holds still reach them.
    waitEnded_ = {}; // may hold marks of this view
}

// --- What is shown

void CTesseraView::SetSource(qv::MapSource* source)
{
    source_ = source;
    preview_ = {};
    history_.clear(); // of another job
    if (source)
        source->SetTextMeasure(font_);
    // The source gets its text measure and options before the store gets the source, so that no
    // tile is drawn with the defaults.
    UpdateOptions();
    tiles_.SetSource(source);
    ViewMoved();
}

void CTesseraView::SetRasters(std::vector<std::shared_ptr<const qv::MapRaster>> rasters)
{
    rasters_ = rasters;
    tiles_.SetRasters(std::move(rasters));
    UpdateStyle();
}

std::optional<qv::MapPicture> CTesseraView::GetPicture(const CQvRect& part, const qv::MapStyle& style, double scale,
                                                       bool isOverview, const std::function<bool()>& goesOn) const
{
    // Works in steps and asks `goesOn` just after an unfinished one, so a result that is ready is
    // still returned. Without a source the picture holds the rasters alone.
    std::optional<qv::MapPicture> picture;
    if (source_) {
        while (!source_->MakeReady())
            if (!goesOn())
                return {};
        const CQvRect reach = qv::WithReach(part, style, scale, source_->GetWidestPen());
        while (!(picture = qv::QueryPictureStep(*source_, reach, isOverview)))
            if (!goesOn())
                return {};
    } else {
        picture.emplace();
    }
    picture->rasters = rasters_;
    return picture;
}

void CTesseraView::SetMapScale(CQvBaseScale::QvScales scale)
{
    mapScale_ = scale;
    UpdateStyle();
}

void CTesseraView::Refresh(const CQvRect& part)
{
    tiles_.Invalidate(part);
}

void CTesseraView::Refresh()
{
    UpdateStyle();
}

void CTesseraView::SetSelected(std::vector<OBJHANDLE> objects)
{
    constexpr std::size_t manyObjects = 1'000; // lie everywhere, and asking for each place would take too long
    std::vector<CQvRect> parts;
    // Old and new selection count together: 600 objects replaced by 401 make 1001, and the whole
    // map is redrawn.
    if (objects.size() + selected_.size() > manyObjects)
        parts.push_back(qv::MapContent::Everywhere);
    else
        for (const std::vector<OBJHANDLE>* list : {&objects, &selected_})
            for (const OBJHANDLE object : *list)
                if (const auto shown = source_ ? source_->GetList(object) : nullptr)
                    parts.push_back(shown->extent);
    // Replaced after the loop, because the objects that lose their dots need a redraw too.
    selected_ = std::move(objects);
    // The store shares the present style, so a changed copy takes its place. Unlike UpdateStyle
    // this keeps the preview and names the parts to redraw.
    auto style = std::make_shared<qv::MapStyle>(*style_);
    style->selected = std::make_shared<qv::ObjectSet>(selected_);
    style_ = style;
    tiles_.SetStyle(style_, parts);
}

void CTesseraView::SetDocumentSettings(const DocumentSettings& settings)
{
    documentSettings_ = settings;
    UpdateOptions();
    UpdateStyle();
}

void CTesseraView::SetSettings(const qv::ViewSettings& settings)
{
    settings_ = settings;
    UpdateOptions();
    UpdateStyle();
    // The cursor depends on the size of the pick square.
    ModesChanged();
}

std::shared_ptr<const qv::MapFont> CTesseraView::GetFont()
{
    if (!font_ || fontSet_ != settings_.font) {
        fontSet_ = settings_.font;
        font_ = std::make_shared<qv::MapFont>(fontSet_);
        if (source_)
            source_->SetTextMeasure(font_);
    }
    return font_;
}

void CTesseraView::UpdateStyle()
{
    auto style = std::make_shared<qv::MapStyle>();
    // Scans are white paper: below their ink, and where a turned one ends, another ground would show.
    style->background = rasters_.empty() ? settings_.background : qv::Colour{0xFFFFFF};
    // A job without a scale counts as 1:500.
    const int denominator = CQvScale::GetScaleDenom(mapScale_);
    // Metres on the ground for a millimetre on paper: 1:2000 gives 2000 / 1000.0 = 2.
    style->metresPerMillimetre = denominator ? denominator / 1000.0 : 0.5;
    style->pixelRatio = devicePixelRatioF();
    style->lineWidths = documentSettings_.showLineWidths;
    style->transparentObjects = documentSettings_.showTransparentObjects;
    style->transparentLabels = documentSettings_.showTransparentLabels;
    style->smoothRasters = documentSettings_.highImageQuality;
    style->font = GetFont();
    // The style is built from nothing, so the selection has to be carried over; at the first call
    // there is none.
    style->selected = style_ ? style_->selected : nullptr;
    style_ = style;
    preview_ = {};
    tiles_.SetStyle(style_);
    update();
}

void CTesseraView::UpdateOptions()
{
    if (!source_)
        return;
    qv::MapOptions options;
    options.pointNames = documentSettings_.showPointNames;
    options.pointNameHeight = documentSettings_.pointNameHeight;
    options.pointCoordinates = documentSettings_.showPointCoordinates;
    options.invisibleEdges = documentSettings_.showInvisibleEdges;
    settings_.ColourChangesIn(options);
    source_->SetOptions(options);
}

// --- The view

CQvRect CTesseraView::GetPickRect(const CQvPoint2& place) const
{
    // Pixels divided by pixels per map unit, so the square keeps its size on the screen at any
    // zoom: 5 pixels at scale 10 reach 0.5 units each way.
    const double reach = qv::PickReach(settings_.largePickSquare) / frame_.Scale();
    return {place.x - reach, place.y - reach, place.x + reach, place.y + reach};
}

CQvRect CTesseraView::GetWholeExtent() const
{
    if (source_ && !qv::MakeReadyWithPatience(*source_))
        return {};
    CQvRect whole = source_ ? source_->GetWholeExtent() : CQvRect();
    for (const auto& raster : rasters_)
        whole.Include(raster->GetExtent());
    return whole;
}

void CTesseraView::Remember(const VIEW_RECORD& view)
{
    history_.push_back(view);
    if (history_.size() > longestHistory)
        history_.erase(history_.begin());
}

// What was shown so far can be had again, and no other navigation goes on.
void CTesseraView::BeginNavigation()
{
    Remember(GetView());
    commands_.End(ViewModes::Navigation);
}

void CTesseraView::SetView(const VIEW_RECORD& view)
{
    wanted_ = view;
    if (!hasSize_)
        return;
    // A refused view is replaced by the default one first, which then stays if the map is empty
    // and FitWhole does nothing.
    if (!frame_.SetView(view)) {
        frame_.SetView({});
        FitWhole();
    }
    ViewMoved();
}

void CTesseraView::FitWhole()
{
    const CQvRect whole = GetWholeExtent();
    if (whole.IsEmpty())
        return;
    frame_.ZoomTo(WithMargin(whole));
    // Noted after the zoom, for resizeEvent to tell whether the whole map is still what is shown.
    // The callers have to call ViewMoved.
    fitted_ = GetView();
}

void CTesseraView::SetViewParamsText(std::string_view text)
{
    SetView(qv::ParseView(text).value_or(VIEW_RECORD{0, 0, 0}));
}

VIEW_RECORD CTesseraView::ZoomToRect(const CQvRect& window)
{
    BeginNavigation();
    frame_.ZoomTo(window);
    ViewMoved();
    return history_.back();
}

VIEW_RECORD CTesseraView::RestoreView(const VIEW_RECORD& view)
{
    BeginNavigation();
    SetView(view);
    return history_.back();
}

void CTesseraView::ZoomIn()
{
    BeginNavigation();
    frame_.ZoomBy(commandZoom, QRectF(rect()).center());
    ViewMoved();
}

void CTesseraView::ZoomOut()
{
    BeginNavigation();
    frame_.ZoomBy(1 / commandZoom, QRectF(rect()).center());
    ViewMoved();
}

void CTesseraView::ZoomAll()
{
    // Asked before BeginNavigation, so that an empty map adds nothing to the history.
    if (GetWholeExtent().IsEmpty())
        return;
    BeginNavigation();
    FitWhole();
    ViewMoved();
}

void CTesseraView::PreviousView()
{
    if (history_.empty())
        return;
    const VIEW_RECORD view = history_.back();
    history_.pop_back();
    // Not BeginNavigation: it would save the present view, and repeated calls would swing between
    // two views.
    commands_.End(ViewModes::Navigation);
    SetView(view);
}

void CTesseraView::Step(int north, int east)
{
    Remember(GetView());
    // The picture moves against the step: one step east in a window 1005 wide shifts it 100 pixels
    // to the left.
    frame_.MoveBy(QPointF(-east * (width() / stepsAcross), north * (height() / stepsAcross)));
    ViewMoved();
}

qv::PixelWindow CTesseraView::Pixels() const
{
    const double ratio = devicePixelRatioF();
    const double scale = frame_.Scale() * ratio;
    // Left and top are rounded to whole device pixels. Map x grows upwards and pixels downwards,
    // hence the minus. The size is rounded up: 1001 at a ratio of 1.25 gives 1252.
    return {scale, std::llround(GetView().leftY * scale), std::llround(-frame_.TopX() * scale),
            static_cast<int>(std::ceil(width() * ratio)), static_cast<int>(std::ceil(height() * ratio))};
}

void CTesseraView::ViewMoved()
{
    if (!hasSize_)
        return;
    const qv::PixelWindow window = Pixels();
    // A new preview is needed only when the scale changes; after a mere move paintEvent shifts the
    // old one.
    if (window.scale != shownScale_) {
        shownScale_ = window.scale;
        preview_ = tiles_.IsComplete(window) ? QImage() : tiles_.Preview(window);
        previewWindow_ = window;
    }
    tiles_.Show(window);
    update();
    if (underMouse())
        emit pointerMoved(frame_.ToMap(pointer_)); // another place came below it
    emit viewChanged();
}

void CTesseraView::resizeEvent(QResizeEvent*)
{
    // Compared before SetSize, which may alter the view.
    const bool showsWhole = fitted_ == GetView();
    frame_.SetSize(size());
    commands_.End(ViewModes::Navigation);
    // The flag has to be set before SetView, which otherwise would just store the view again.
    if (!std::exchange(hasSize_, true)) {
        SetView(wanted_);
        return;
    }
    if (showsWhole)
        FitWhole(); // the desktop may give a window its size after the job was opened
    ViewMoved();
}

// --- Painting

void CTesseraView::paintEvent(QPaintEvent* event)
{
    const double ratio = devicePixelRatioF();
    if (style_->pixelRatio != ratio) {
        // The window came to another screen.
        UpdateStyle();
        ViewMoved();
    }
    QPainter painter(this);
    painter.scale(1 / ratio, 1 / ratio); // device pixels from here on
    const QRect dirty = event->rect();
    const QRectF area(dirty.x() * ratio, dirty.y() * ratio, dirty.width() * ratio, dirty.height() * ratio);
    const qv::PixelWindow window = Pixels();
    if (!tiles_.IsComplete(window)) {
        const qv::Colour ground = style_->background;
        painter.fillRect(area, QColor(ground.Red(), ground.Green(), ground.Blue()));
        // The preview fits its own scale alone. If the window has since moved from left 1000 to
        // 1040, it is drawn at -40.
        if (previewWindow_.scale == window.scale)
            painter.drawImage(QPoint(static_cast<int>(previewWindow_.left - window.left),
                                     static_cast<int>(previewWindow_.top - window.top)),
                              preview_);
    }
    tiles_.Paint(painter, window);

    const qv::MapToDevice toDevice{{frame_.TopX(), GetView().leftY}, window.scale};
    for (const auto& [number, items] : marks_)
        qv::PaintItems(painter, toDevice, area, items, *style_);

    // The rubber band is in logical pixels, unlike the tiles and marks above.
    painter.resetTransform();
    painter.setRenderHint(QPainter::Antialiasing, false);
    for (const QPolygonF& line : RubberBand()) {
        // Two colours, so that it shows on any map.
        painter.setPen(QPen(Qt::white, 0));
        painter.drawPolyline(line);
        painter.setPen(QPen(Qt::black, 0, Qt::DashLine));
        painter.drawPolyline(line);
    }
}

int CTesseraView::AddMark(std::vector<qv::DisplayItem> items)
{
    // Numbers count up from 1 and are not used again, even after RemoveMarks, so an old number
    // cannot remove a newer mark.
    marks_.emplace(++lastMark_, std::move(items));
    update();
    return lastMark_;
}

void CTesseraView::RemoveMark(int mark)
{
    marks_.erase(mark);
    update();
}

void CTesseraView::RemoveMarks()
{
    marks_.clear();
    update();
}
