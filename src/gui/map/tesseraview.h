// The map on the screen. It shows what it has at once and sharpens the picture as its tiles get ready; rubber bands
// and marks lie above the map and are no part of the job.
#pragma once

#include "gui/map/documentsettings.h"
#include "gui/map/tilestore.h"
#include "gui/map/viewcommands.h"
#include "gui/map/viewframe.h"
#include "gui/map/viewsettings.h"
#include "qvcommon/base/qvscale.h"

#include <QWidget>

#include <map>

class CTesseraView : public QWidget
{
    Q_OBJECT

public:
    using Snapping = std::function<std::optional<CQvPoint2>(qv::ViewMode, const qv::ViewClick&)>;

    explicit CTesseraView(QWidget* parent = nullptr);
    ~CTesseraView() override;

    // --- What is shown. The source stays the caller's; null shows an empty map.
    void SetSource(qv::MapSource* source);
    const qv::MapSource* GetSource() const { return source_; }
    void SetRasters(std::vector<std::shared_ptr<const qv::MapRaster>> rasters);
    void SetMapScale(CQvBaseScale::QvScales scale);
    // The objects in this part of the map changed.
    void Refresh(const CQvRect& part);
    void Refresh();
    // Drawn dotted.
    void SetSelected(std::vector<OBJHANDLE> objects);

    const DocumentSettings& GetDocumentSettings() const { return documentSettings_; }
    void SetDocumentSettings(const DocumentSettings& settings);
    // By a command of the view: the document hears of it.
    void ChangeDocumentSettings(const DocumentSettings& settings) { emit documentSettingsChanged(settings); }
    const qv::ViewSettings& GetSettings() const { return settings_; }
    void SetSettings(const qv::ViewSettings& settings);
    // For paper and pictures in files: how the map is drawn now, and everything that a part of it shows when it is
    // drawn in some other way. It is found in steps; nothing when `goesOn` says no between them.
    const qv::MapStyle& GetStyle() const { return *style_; }
    std::optional<qv::MapPicture> GetPicture(const CQvRect& part, const qv::MapStyle& style, double scale,
                                             bool isOverview, const std::function<bool()>& goesOn) const;
    // Measures as the map is drawn.
    std::shared_ptr<const qv::TextMeasure> GetTextMeasure() const { return style_->font; }

    // --- Places
    QPoint MapToScreen(const CQvPoint2& point) const { return frame_.ToPixel(point); }
    CQvPoint2 ScreenToMap(QPointF point) const { return frame_.ToMap(point); }
    CQvRect GetWindow() const { return frame_.Window(); }
    // Of objects, drawing and rasters. A drawing that was just imported is made ready first, with the window alive;
    // nothing once the user pressed Esc.
    CQvRect GetWholeExtent() const;
    // The square around a place in which a click finds things.
    CQvRect GetPickRect(const CQvPoint2& place) const;

    // --- The view. What cannot be shown gives the whole map.
    const VIEW_RECORD& GetView() const { return frame_.View(); }
    void SetView(const VIEW_RECORD& view);
    std::string GetViewParamsText() const { return qv::FormatView(GetView()); }
    void SetViewParamsText(std::string_view text);
    // Both give the view before.
    VIEW_RECORD ZoomToRect(const CQvRect& window);
    VIEW_RECORD RestoreView(const VIEW_RECORD& view);
    void ZoomIn();
    void ZoomOut();
    void ZoomAll();
    void PreviousView();
    bool HasPreviousView() const { return !history_.empty(); }
    // By a tenth of the window; north and east are positive.
    void Step(int north, int east);

    // --- Modes
    qv::ViewCommandStack& Commands() { return commands_; }
    const qv::ViewCommandStack& Commands() const { return commands_; }
    // How the user points: freely, exactly at something on the map, by typing. Each kind of question has its own way.
    struct PickWays
    {
        qv::PickWay places = qv::BeginningWith(qv::ViewMode::FreePoint);
        qv::PickWay points = qv::BeginningWith(qv::ViewMode::PickObject); // of the map, or places
        qv::PickWay mapPoints = qv::BeginningWith(qv::ViewMode::PickObject);
        qv::PickWay objects = qv::BeginningWith(qv::ViewMode::PickObject);
    };
    const PickWays& GetPickWays() const { return pickWays_; }
    qv::ViewMode GetPointMode() const { return *pickWays_.places; }
    // For the question that is open and those of its kind; without one for all that ask for a point.
    void SetPointMode(qv::ViewMode mode);
    // Finds the exact place that a click means; without it every click is taken as it is.
    void SetSnapping(Snapping snapping) { snapping_ = std::move(snapping); }
    // Until the user presses Enter, Escape or the button, or begins something else. The pick that runs goes on
    // afterwards when it is kept.
    void WaitForClick(const QString& prompt, QObject* owner, std::function<void()> then, bool keepsPick = false);
    // Escape is meant for what the map asks, and would close another window.
    void TakeKeyboard();

    // --- Marks over the map, by the number that adding them gave
    int AddMark(std::vector<qv::DisplayItem> items);
    void RemoveMark(int mark);
    void RemoveMarks();

signals:
    void pointerMoved(const CQvPoint2& position);
    void modeChanged(const QString& prompt); // empty: none
    void viewChanged();
    void menuRequested(const QPoint& globalPosition);
    void pictureSharp();
    void documentSettingsChanged(const DocumentSettings& settings);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    std::shared_ptr<const qv::MapFont> GetFont();
    void UpdateStyle();
    void UpdateOptions();
    void Remember(const VIEW_RECORD& view);
    void BeginNavigation();
    void FitWhole();
    void ViewMoved();
    qv::PixelWindow Pixels() const;

    void ModesChanged();
    void Click(qv::ViewMode mode, const CQvPoint2& place);
    void StartPan(qv::ViewMode mode);
    void FinishPan();
    bool IsWaiting() const;
    void EndWait();
    std::vector<QPolygonF> RubberBand() const;
    void UpdateRubberBand();

    qv::ViewFrame frame_;
    bool hasSize_ = false;
    VIEW_RECORD wanted_{0, 0, 0};       // until the window has its size
    std::optional<VIEW_RECORD> fitted_; // shows the whole map, until something else is shown
    std::vector<VIEW_RECORD> history_;
    VIEW_RECORD beforePan_;
    QPointF panFrom_;
    int wheelTurn_ = 0;

    qv::MapSource* source_ = nullptr;
    DocumentSettings documentSettings_;
    qv::ViewSettings settings_;
    std::vector<OBJHANDLE> selected_;
    std::shared_ptr<const qv::MapStyle> style_;
    QFont fontSet_;
    std::shared_ptr<const qv::MapFont> font_;
    CQvBaseScale::QvScales mapScale_ = CQvBaseScale::Scale500;
    std::vector<std::shared_ptr<const qv::MapRaster>> rasters_;
    qv::TileStore tiles_;
    QImage preview_; // what older tiles give, until the sharp ones are there
    qv::PixelWindow previewWindow_;
    double shownScale_ = 0;

    qv::ViewCommandStack commands_;
    const PickWays pickWays_;
    Snapping snapping_;
    QPointF pointer_;
    QRect bandBox_; // of the rubber band as it was drawn last
    QString waitPrompt_;
    QPointer<QObject> waitOwner_;
    std::function<void()> waitEnded_;
    int picksBeforeWait_ = 0;

    std::map<int, std::vector<qv::DisplayItem>> marks_;
    int lastMark_ = 0;
};
