/*
 * Shows the job's rasters in a list, uppermost first, while the job itself stores them from the
 * lowest up. Each line carries the index of its raster in the job, so lines can be reordered
 * before the job is. Ticks, order and display quality wait for Apply; the other operations change
 * the job at once through ChangeRasters, and those that add or remove rasters also renumber the
 * lines. Loading, fitting and cutting happen in separate windows: this one hides, and Returned
 * brings the list up to date when they close.
 */
#include "gui/rasters/rastermanagerdlg.h"

#include "core/rasters/merging.h"
#include "core/rasters/rastercut.h"
#include "core/rasters/rasterpicture.h"
#include "gui/rasters/adjustrasterdlg.h"
#include "gui/rasters/areapick.h"
#include "gui/rasters/cutrasterdlg.h"
#include "gui/rasters/loadrasterdlg.h"
#include "gui/rasters/rasterlist.h"
#include "gui/rasters/rastersaving.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/controls/checklistbox.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/lists/emptyhint.h"
#include "qvcontrols/progress/workwindow.h"

#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// Index of the raster in the job, not the number of the line. With three rasters the top line
// starts with 2 and the bottom one with 0.
constexpr int rasterRole = Qt::UserRole;
constexpr int shownRole = Qt::UserRole + 1; // on the map, whatever its tick says by now

CQvRect ExtentOf(const RASTERSTC& raster)
{
    // A picture that cannot be read gives a default rectangle, so callers check IsWhole before
    // they use the extent.
    const auto image = raster.picture->GetImage();
    return image.IsError() ? CQvRect() : qv::RasterExtent(raster, image.value);
}

// A damaged picture stays in the job, but nothing can be done with it. The user is told.
bool IsWhole(const RASTERSTC& raster)
{
    const CQvError error = raster.picture->GetImage().error;
    if (error.IsError())
        DisplayError(CQvError(error.GetMessage() + "\n" + raster.name));
    return !error.IsError();
}

int DepthOf(const RASTERSTC& raster)
{
    return raster.picture->GetImage().value.Depth();
}

} // namespace

CRasterManagerDlg::CRasterManagerDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::RasterManager, "rasters", u"Rastry"_s)
{
    LayOut();
    for (std::size_t i = 0; i < qv::RastersOf(Database()).size(); ++i)
        AddLine(0, i);
    list_->setCurrentRow(0);
    (Document().GetSettings().highImageQuality ? fine_ : draft_)->setChecked(true);

    connect(list_, &QListWidget::itemSelectionChanged, this, &CRasterManagerDlg::UpdateButtons);
    // The list sends itemChanged for ticks, but also for any text or data set by code. That is why
    // the methods below block the list's signals while they edit lines; otherwise Apply would
    // light up without a change by the user.
    connect(list_, &QListWidget::itemChanged, this, &CRasterManagerDlg::OrderChanged);
    connect(list_, &QListWidget::itemDoubleClicked, this, &CRasterManagerDlg::Change);
    connect(draft_, &QRadioButton::clicked, this, &CRasterManagerDlg::OrderChanged);
    connect(fine_, &QRadioButton::clicked, this, &CRasterManagerDlg::OrderChanged);
    // A window opened from here may close after this one has finished; Returned checks the flag
    // before it touches the job.
    connect(this, &QDialog::finished, this, [this] { isDone_ = true; });
    UpdateButtons();
    // The state of this button also serves as the mark of pending changes: OrderChanged enables
    // it, and Apply leaves the job alone while it is disabled.
    apply_->setEnabled(false);
}

CRasterManagerDlg::~CRasterManagerDlg()
{
    Database().ForgetRasterHistory();
}

QWidget* CRasterManagerDlg::MakeList()
{
    list_ = Make<CQvCheckListBox>("list");
    list_->setMinimumSize(fontMetrics().averageCharWidth() * 60, fontMetrics().height() * 16);
    // Names that are too long lose a part in the middle: folders matter least.
    list_->setTextElideMode(Qt::ElideMiddle);
    list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list_->setWordWrap(true);
    qv::HintWhileEmpty(*list_, u"Skan mapy wczytuje przycisk 'Nowy...'."_s);
    return list_;
}

QPushButton* CRasterManagerDlg::AddButton(qv::Form& form, const char* name, const QString& text, Selection selection,
                                          void (CRasterManagerDlg::*action)())
{
    auto* button = Make<QPushButton>(name, text);
    // Push buttons in a dialog are auto-default unless told otherwise, and Enter would then press
    // the one that has the focus.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, action);
    // UpdateButtons goes through these pairs, so a button added here needs no further code unless
    // its condition is narrower than Selection can say.
    buttons_.emplace_back(button, selection);
    form.Row(button);
    return button;
}

void CRasterManagerDlg::LayOut()
{
    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(3);
    QLabel* title = parts[0].Text(u"Załadowane pliki &rastrowe:"_s);
    parts[0].Row(MakeList());
    // The title is made before the list to stand above it, so the link for its shortcut key can
    // only be set now.
    title->setBuddy(list_);
    AddButton(parts[1], "new", u"&Nowy..."_s, Selection::Any, &CRasterManagerDlg::Add);
    AddButton(parts[1], "change", u"&Zmień..."_s, Selection::One, &CRasterManagerDlg::Change);
    AddButton(parts[1], "remove", u"&Usuń"_s, Selection::Some, &CRasterManagerDlg::Remove);
    AddButton(parts[1], "fit", u"&Wpasuj..."_s, Selection::One, &CRasterManagerDlg::Fit);
    AddButton(parts[1], "rotate", u"&Obróć>"_s, Selection::One, &CRasterManagerDlg::Rotate);
    AddButton(parts[1], "cut", u"Wy&tnij..."_s, Selection::One, &CRasterManagerDlg::Cut);
    AddButton(parts[1], "erase", u"Wy&maż>"_s, Selection::One, &CRasterManagerDlg::Erase);
    // Some is only the first condition here; UpdateButtons then narrows it to exactly two lines.
    merge_ = AddButton(parts[2], "merge", u"S&klej"_s, Selection::Some, &CRasterManagerDlg::Merge);
    AddButton(parts[2], "save", u"Za&pisz..."_s, Selection::One, &CRasterManagerDlg::Save);
    AddButton(parts[2], "zoom", u"Zoom>"_s, Selection::Some, &CRasterManagerDlg::Zoom);
    undo_ = AddButton(parts[2], "undo", u"&Cofnij"_s, Selection::One, &CRasterManagerDlg::Undo);
    up_ = AddButton(parts[2], "up", u"Przesuń w górę"_s, Selection::One, &CRasterManagerDlg::MoveUp);
    down_ = AddButton(parts[2], "down", u"Przesuń w dół"_s, Selection::One, &CRasterManagerDlg::MoveDown);

    qv::Form quality = form.Group(u"Jakość rastrów na ekranie"_s);
    draft_ = Make<QRadioButton>("draft", u"ro&bocza"_s);
    fine_ = Make<QRadioButton>("fine", u"w&ysoka (wolniejsze wyświetlanie)"_s);
    quality.Row(draft_, fine_);
    apply_ = Make<QPushButton>("apply", u"Za&stosuj"_s);
    connect(apply_, &QPushButton::clicked, this, &CRasterManagerDlg::Apply);
    form.Buttons({apply_, MakeOk(), MakeCancel()});
}

void CRasterManagerDlg::AddLine(int line, std::size_t raster)
{
    const RASTERSTC& shown = qv::RastersOf(Database())[raster];
    auto* item = new QListWidgetItem(ToQt(shown.name));
    // The span makes Qt treat the tip as rich text, which wraps long names. The name must be
    // escaped for that, or a "<" or "&" in it would be read as markup.
    item->setToolTip(u"<span>%1</span>"_s.arg(item->text().toHtmlEscaped()));
    item->setCheckState(shown.shown ? Qt::Checked : Qt::Unchecked);
    item->setData(rasterRole, static_cast<int>(raster));
    item->setData(shownRole, shown.shown);
    // The setters above send nothing, because the item belongs to no list yet; the blocker covers
    // the insertion itself.
    const QSignalBlocker unchanged(list_);
    list_->insertItem(line, item);
}

// Right only while the lines are renumbered after every change to the job's order or count, as
// Apply, Remove and Merge do.
std::size_t CRasterManagerDlg::RasterOf(int line) const
{
    return static_cast<std::size_t>(list_->item(line)->data(rasterRole).toInt());
}

// The lines come in ascending order, from the top of the list. Remove and Merge rely on that.
std::vector<int> CRasterManagerDlg::SelectedLines() const
{
    std::vector<int> lines;
    for (int line = 0; line < list_->count(); ++line)
        if (list_->item(line)->isSelected())
            lines.push_back(line);
    return lines;
}

// The reference leads into the job's own list, so do not keep it across ChangeRasters, which
// replaces the job.
const RASTERSTC& CRasterManagerDlg::SelectedRaster() const
{
    return qv::RastersOf(Database())[Selected()];
}

// Ticks and order that are not yet applied stay.
void CRasterManagerDlg::RefreshLines()
{
    const QSignalBlocker unchanged(list_);
    for (int line = 0; line < list_->count(); ++line) {
        const RASTERSTC& raster = qv::RastersOf(Database())[RasterOf(line)];
        QListWidgetItem& item = *list_->item(line);
        item.setText(ToQt(raster.name));
        // The job is compared with what it held last time, not with the tick. If the user has
        // cleared a tick without applying it, both remembered and current values are still true
        // and the tick stays cleared; only a real change in the job overwrites it.
        if (item.data(shownRole).toBool() == raster.shown)
            continue;
        item.setData(shownRole, raster.shown); // whoever changes a raster sees it
        item.setCheckState(raster.shown ? Qt::Checked : Qt::Unchecked);
    }
    UpdateButtons();
}

void CRasterManagerDlg::UpdateButtons()
{
    const std::vector<int> lines = SelectedLines();
    // One selected line satisfies every kind. With three lines only Any and Some remain enabled,
    // with none only Any.
    for (const auto& [button, selection] : buttons_)
        button->setEnabled(selection == Selection::Any || lines.size() == 1 ||
                           (selection == Selection::Some && !lines.empty()));
    const bool isOne = lines.size() == 1;
    // These stricter conditions must come after the loop, which has already set the same buttons
    // by their Selection alone.
    up_->setEnabled(isOne && lines.front() > 0);
    down_->setEnabled(isOne && lines.front() < list_->count() - 1);
    // The count is tested first, since SelectedRaster takes the front of the selected lines and
    // needs one to be there.
    undo_->setEnabled(isOne && SelectedRaster().previous);
    const auto& rasters = qv::RastersOf(Database());
    // Merging takes exactly two rasters, both with one bit per pixel.
    merge_->setEnabled(lines.size() == 2 &&
                       std::ranges::all_of(lines, [&](int line) { return DepthOf(rasters[RasterOf(line)]) == 1; }));
}

void CRasterManagerDlg::OrderChanged()
{
    apply_->setEnabled(true);
}

CQvError CRasterManagerDlg::Apply()
{
    DocumentSettings settings = Document().GetSettings();
    // Settings are written only when the quality really differs from the stored one.
    if (settings.highImageQuality != fine_->isChecked()) {
        settings.highImageQuality = fine_->isChecked();
        Document().SetSettings(settings);
    }
    // With nothing pending, the job is not set again and gets no needless step.
    if (!apply_->isEnabled() || list_->count() == 0)
        return {};
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) {
        std::vector<RASTERSTC> ordered;
        // Going from the bottom line up restores the job's order, lowest first. If the lines hold
        // 1, 2, 0 from the top, the new list is built from the old rasters 0, 2, 1.
        for (int line = list_->count() - 1; line >= 0; --line) {
            ordered.push_back(rasters[RasterOf(line)]);
            ordered.back().shown = list_->GetCheck(line);
        }
        rasters = std::move(ordered);
    });
    const QSignalBlocker unchanged(list_);
    for (int line = 0; line < list_->count(); ++line) {
        list_->item(line)->setData(rasterRole, list_->count() - 1 - line);
        list_->item(line)->setData(shownRole, list_->GetCheck(line));
    }
    apply_->setEnabled(false);
    return {};
}

// Takes a step of -1 or 1 and needs one selected line. UpdateButtons disables the buttons at both
// ends of the list, which keeps the target within it.
void CRasterManagerDlg::Move(int lines)
{
    const int line = SelectedLines().front();
    {
        // While the item is out of the list the selection passes through states nobody should
        // react to, so the buttons are updated once, after the block.
        const QSignalBlocker unchanged(list_);
        QListWidgetItem* moved = list_->takeItem(line);
        list_->insertItem(line + lines, moved);
        list_->clearSelection();
        list_->setCurrentRow(line + lines);
    }
    UpdateButtons();
    OrderChanged();
}

template <typename Window, typename... Arguments>
void CRasterManagerDlg::Open(Arguments&&... arguments)
{
    hide();
    auto* window = qv::OpenModeless<Window>(nullptr, Place(), std::forward<Arguments>(arguments)...);
    // With this window as the receiver, Qt drops the connection if the window is destroyed first.
    connect(window, &QDialog::finished, this, &CRasterManagerDlg::Returned);
}

void CRasterManagerDlg::Returned()
{
    if (isDone_)
        return;
    // Lines exist for the first rasters of the job, so anything from index count() on was added
    // meanwhile. With two lines and three rasters, index 2 gets a new line at the top. This holds
    // as long as the opened windows add at the end of the job's list.
    for (auto raster = static_cast<std::size_t>(list_->count()); raster < qv::RastersOf(Database()).size(); ++raster) {
        AddLine(0, raster);
        list_->clearSelection();
        list_->setCurrentRow(0);
    }
    // Catches names and visibility changed in rasters that already had a line.
    RefreshLines();
    show();
    activateWindow();
}

void CRasterManagerDlg::Add()
{
    // No index stands for a new raster; Change passes the index of an existing one to the same
    // window.
    Open<CLoadRasterDlg>(std::nullopt);
}

void CRasterManagerDlg::Change()
{
    Open<CLoadRasterDlg>(Selected());
}

void CRasterManagerDlg::Fit()
{
    Open<CAdjustRasterDlg>(Selected());
}

void CRasterManagerDlg::Cut()
{
    if (IsWhole(SelectedRaster()))
        Open<CCutRasterDlg>(Selected());
}

void CRasterManagerDlg::Remove()
{
    const std::vector<int> lines = SelectedLines();
    std::vector<int> removed;
    // Each raster is confirmed on its own, so the user may keep some of the selected ones.
    for (const int line : lines)
        if (QvAskYesNo(u"Czy usunąć z mapy raster:\n%1"_s.arg(list_->item(line)->text())))
            removed.push_back(line);
    if (removed.empty())
        return;
    std::vector<std::size_t> rasters;
    for (const int line : removed)
        rasters.push_back(RasterOf(line));
    // Highest index first: erasing 3 and then 1 leaves both right, while erasing 1 first would
    // move raster 3 to 2. The lines need not hold indices in any order, because moves may be
    // pending.
    std::ranges::sort(rasters, std::greater());
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& all) {
        for (const std::size_t raster : rasters)
            all.erase(all.begin() + static_cast<std::ptrdiff_t>(raster));
    });
    {
        const QSignalBlocker unchanged(list_);
        // The lines are ascending, so they are taken from the last for the same reason. takeItem
        // hands over the item, which must then be deleted here.
        for (auto line = removed.rbegin(); line != removed.rend(); ++line)
            delete list_->takeItem(*line);
        for (int line = 0; line < list_->count(); ++line) {
            // An index falls by the number of removed rasters below it. After 1 and 3 are gone,
            // raster 4 becomes 2 and raster 2 becomes 1.
            const auto before = std::ranges::count_if(rasters, [&](std::size_t one) { return one < RasterOf(line); });
            list_->item(line)->setData(rasterRole, static_cast<int>(RasterOf(line)) - static_cast<int>(before));
        }
        // If the user kept some, those are still selected. Otherwise the line that moved into the
        // first gap is selected, or the last line when the gap was at the end; an empty list gives
        // -1, which is no line.
        if (removed.size() == lines.size())
            list_->setCurrentRow(std::min(lines.front(), list_->count() - 1));
    }
    UpdateButtons();
}

bool CRasterManagerDlg::Edited(std::size_t raster, const QString& title, const Edit& edit)
{
    qv::WorkWindow work(title, this, u"Wpasowanie rastra nie zostało do końca wykonane. Czy przerwać?"_s);
    work.BeginStep(title);
    // The edit builds a new raster while the job keeps the old one, so an error can simply be
    // shown and nothing has to be restored.
    auto edited = edit(qv::RastersOf(Database())[raster], [&](double percent) { return work.Progress(percent); });
    if (edited.IsError()) {
        DisplayError(edited.error);
        return false;
    }
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) { rasters[raster] = std::move(edited.value); });
    UpdateButtons();
    return true;
}

qv::MapSteps CRasterManagerDlg::PickRotation(std::size_t index)
{
    // A copy, because the method waits for the user below and a reference into the job might not
    // outlast that.
    const RASTERSTC raster = qv::RastersOf(Database())[index];
    const CQvPoint2 corner{raster.x0, raster.y0};
    const qv::MapAsker map = Map();
    std::optional<double> angle;
    CQvPoint2 centre = corner;
    {
        // Ends with this block, before the edit starts, so the window is back when it becomes the
        // parent of the progress window.
        const qv::Suspended hidden(*this);
        qv::PlaceAsk ask{.prompt =
                             u"Wskaż punkt bazowy rastra <%1, %2>"_s.arg(corner.x, 0, 'f', 2).arg(corner.y, 0, 'f', 2)};
        ask.from = corner;
        ask.takesEnter = true;
        const auto base = co_await map.PickPlace(ask);
        if (!base)
            co_return;
        // Enter accepts the proposed corner, which centre already holds; a point picked on the map
        // replaces it.
        if (!base->isEntered)
            centre = base->place;
        QvPoints2 outline;
        for (const CQvPoint3& point : qv::OutlineOf(ExtentOf(raster)))
            outline.push_back(point);
        const QString prompt = u"Wskaż kąt obrotu"_s;
        angle = co_await map.PickAngle(prompt, centre, outline);
    }
    // No angle means the user gave up, and the raster stays as it is.
    if (angle)
        Edited(index, u"Obracanie rastra"_s, [&](const RASTERSTC& turned, const qv::ProgressFunction& progress) {
            return qv::RotateRaster(turned, centre, *angle, progress);
        });
}

void CRasterManagerDlg::Rotate()
{
    if (IsWhole(SelectedRaster()))
        PickRotation(Selected());
}

void CRasterManagerDlg::Erase()
{
    const std::size_t raster = Selected();
    if (!IsWhole(SelectedRaster()))
        return;
    // The index is captured by value and the raster looked up again in Edited, so the callback
    // depends on no local of this method.
    qv::PickArea(Map(), Place().View(), qv::OutlineOf(ExtentOf(SelectedRaster())),
                 std::make_shared<qv::Suspended>(*this), [this, raster](const QvPoints2& area) {
                     // Fewer than three points enclose no area, so the user is not even asked.
                     if (area.size() > 2 && QvAskYesNo(u"Czy wyczyścić wskazany obszar?"_s))
                         Edited(raster, u"Wymazywanie obszaru"_s,
                                [&](const RASTERSTC& erased, const qv::ProgressFunction&) {
                                    return qv::EraseArea(erased, area);
                                });
                 });
}

void CRasterManagerDlg::Merge()
{
    const std::vector<int> lines = SelectedLines();
    // The first selected line is the higher one on screen, and the merged raster will go just
    // above it.
    const std::size_t upper = RasterOf(lines[0]);
    const auto& rasters = qv::RastersOf(Database());
    // The wait cursor lives only inside this lambda, so it is gone before an error or the file
    // window appears.
    qv::Result<RASTERSTC> merged = [&] {
        const CQvWaitCursor wait;
        return qv::MergeRasters(rasters[RasterOf(lines[1])], rasters[upper]);
    }();
    if (merged.IsError()) {
        DisplayError(merged.error);
        return;
    }
    // The result enters the job only once it has a file, whose path becomes its name. If saving is
    // abandoned or fails, the job is unchanged.
    const auto saved = qv::SaveRasterAs(Place(), merged.value, this);
    if (!saved)
        return;
    merged.value.name = qv::TextFromPath(*saved);
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& all) {
        // Both sources stay in the job. If the upper one has index 3, the merged raster gets 4 and
        // the old 4 becomes 5.
        all.insert(all.begin() + static_cast<std::ptrdiff_t>(upper) + 1, merged.value);
    });
    {
        // Renumber before AddLine: the new line already holds its final index, upper + 1, and
        // would otherwise be shifted as well.
        const QSignalBlocker unchanged(list_);
        for (int line = 0; line < list_->count(); ++line)
            if (RasterOf(line) > upper)
                list_->item(line)->setData(rasterRole, static_cast<int>(RasterOf(line)) + 1);
    }
    AddLine(lines[0], upper + 1);
    list_->clearSelection();
    list_->setCurrentRow(lines[0]);
    UpdateButtons();
}

void CRasterManagerDlg::Save()
{
    // The returned path is not used, so the raster keeps its name in the job, unlike in Merge.
    qv::SaveRasterAs(Place(), SelectedRaster(), this);
}

void CRasterManagerDlg::Zoom()
{
    CQvRect all;
    std::vector<QvPoints3> outlines;
    for (const int line : SelectedLines()) {
        const RASTERSTC& raster = qv::RastersOf(Database())[RasterOf(line)];
        // One damaged picture stops the whole operation, before the window is hidden.
        if (!IsWhole(raster))
            return;
        const CQvRect extent = ExtentOf(raster);
        all.Include(extent);
        outlines.push_back(qv::OutlineOf(extent));
    }
    const auto hidden = std::make_shared<qv::Suspended>(*this);
    const auto marks = std::make_shared<qv::MapLines>(Place().View(), std::move(outlines));
    // Fractions are cut from the lower bounds and the upper ones are rounded: for positive
    // coordinates 10.7 to 20.6 becomes 10 to 21.
    Place().View().ZoomToRect(
        {std::trunc(all.minX), std::trunc(all.minY), std::trunc(all.maxX + 0.5), std::trunc(all.maxY + 0.5)});
    Place().View().WaitForClick({}, this, [hidden, marks] {}); // both live as long as this function
}

void CRasterManagerDlg::Undo()
{
    const std::size_t index = Selected();
    qv::ChangeRasters(Database(),
                      [&](std::vector<RASTERSTC>& rasters) { rasters[index] = RASTERSTC(*rasters[index].previous); });
    // The earlier state may have another name or visibility, which the line must show.
    RefreshLines();
}
