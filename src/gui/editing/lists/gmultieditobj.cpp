/*
 * A modeless window with a list of objects and commands for the selected ones, used for browsing
 * and for the results of the analysis. The commands come from one table that also says what each
 * needs, and toolbar and menu find them by name. TakeSelection copies the list's selection into
 * selected_ and enables the commands by it. Changes of the selection or of the document go through
 * it first, then on to the highlight on the map and the window with faults. OpenMultiEditObj
 * builds the window and afterwards gives it the workplace, without which editing stays disabled.
 */
#include "gui/editing/lists/gmultieditobj.h"

#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/settings.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/kit/icons.h"

#include <QAction>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QScreen>
#include <QShortcut>
#include <QToolBar>
#include <QToolButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Column = MultiEditObjList::Column;
using Columns = MultiEditObjList::Columns;

constexpr std::string_view settingsSection = "Settings";
constexpr std::string_view columnsSetting = "MultiEditObjDlgDataColumns"; // two bytes for each, the lower one first

QString TitleOf(CGMultiEditObj::Mode mode)
{
    return mode == CGMultiEditObj::Mode::Analysis ? u"Analiza obiektów"_s : u"Przeglądanie i edycja obiektów"_s;
}

Command CommandOf(CGMultiEditObj::Mode mode)
{
    return mode == CGMultiEditObj::Mode::Analysis ? Command::AnalyseObjects : Command::ObjectList;
}

Columns LoadColumns()
{
    // Nothing stored yet gives the full default set. Settings that are there but hold no usable
    // column give the shorter one at the end.
    const auto stored = qv::Settings().GetBytes(settingsSection, columnsSetting);
    if (!stored)
        return {Column::Code, Column::Name, Column::X, Column::Y, Column::Status, Column::Created, Column::Modified};
    Columns columns;
    // Goes by pairs, so an odd byte at the end is ignored.
    for (std::size_t i = 0; i + 1 < stored->size(); i += 2) {
        const auto column = static_cast<Column>((*stored)[i]);
        // Unknown numbers, a high byte other than zero and repeated columns are skipped. The bytes
        // 2, 0, 2, 0, 3, 1 leave column 2 alone: the second pair repeats it and the third has a
        // high byte.
        if (column < Column::Count && (*stored)[i + 1] == std::byte() &&
            std::ranges::find(columns, column) == columns.end())
            columns.push_back(column);
    }
    if (columns.empty())
        return {Column::Code, Column::Name, Column::X, Column::Y};
    return columns;
}

void SaveColumns(const Columns& columns)
{
    std::vector<std::byte> stored;
    for (const Column column : columns) {
        stored.push_back(static_cast<std::byte>(column));
        // The high byte, zero because LoadColumns accepts nothing else.
        stored.push_back({});
    }
    qv::Settings().SetBytes(settingsSection, columnsSetting, stored);
}

} // namespace

CGMultiEditObj::CGMultiEditObj(CTesseraDoc& document, CTesseraView& view, const std::vector<OBJHANDLE>& objects,
                               Mode mode, const QString& title, QWidget* parent)
    : CGDialog(WindowNumber::MultiEditObj, "multiEditObj", title.isEmpty() ? TitleOf(mode) : title, parent),
      mode_(mode), document_(document), view_(&view), menu_(new QMenu(this))
{
    // The order matters: the column menu asks the list which columns it has, toolbar and menu look
    // up commands that must already exist, and TakeSelection needs both list and commands.
    auto* bar = Make<QToolBar>("commands");
    count_ = Make<QLabel>("count");
    list_ = Make<MultiEditObjList>("objects", document.Database(), LoadColumns());
    list_->SetObjects(objects);
    ShowCount();
    MakeCommands();
    FillToolbar(*bar);
    FillMenu();
    qv::Form form(this);
    form.Row(bar);
    form.Row(count_);
    form.Row(list_);
    // The width follows the columns, but the window takes at most nine tenths of the free screen:
    // on 1920 by 1040 that is 1728 by 936.
    const QSize wanted(list_->horizontalHeader()->length() + 60, list_->GetApproximateViewHeight(20) + 90);
    resize(wanted.boundedTo(screen()->availableSize() * 0.9));
    TakeSelection();
    list_->setFocus();

    // The list's own menu would compete with the one here, which takes in the list's entries as a
    // submenu.
    list_->SetOwnMenu(false);
    list_->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list_, &QWidget::customContextMenuRequested, this, &CGMultiEditObj::ShowMenu);
    // A y of -1 lies just above the rows, in the header, while x still tells the column.
    connect(list_->horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](const QPoint& position) {
        ShowMenu({position.x(), -1});
    });
    // Editing comes first, details are the fallback, for instance before the workplace is set.
    // Triggering a disabled action does nothing, so with no single row selected the fallback has
    // no effect.
    const auto open = [this] {
        QAction* change = FindCommand("edit-object");
        (change->isEnabled() ? change : FindCommand("object-info"))->trigger();
    };
    connect(list_, &CQvListCtrlEx::cellActivated, this, open);
    auto* enter = new QAction(list_);
    enter->setShortcuts({Qt::Key_Return, Qt::Key_Enter});
    // Works only while the list itself has the focus, so Enter keeps its meaning elsewhere in the
    // window.
    enter->setShortcutContext(Qt::WidgetShortcut);
    connect(enter, &QAction::triggered, this, open);
    list_->addAction(enter);
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CGMultiEditObj::SelectionChanged);
    connect(&document, &CTesseraDoc::objectsChanged, this, &CGMultiEditObj::ObjectsChanged);
    connect(&document, &CTesseraDoc::presentationChanged, this, &CGMultiEditObj::ObjectsChanged);
    // The handles belong to the job that is about to go, so the window closes before they lose
    // their meaning.
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, [this] { done(Rejected); });
}

CGMultiEditObj::~CGMultiEditObj()
{
    // Saved here so that it happens however the window was closed. The list still exists, since
    // child widgets are deleted after this body has run.
    SaveColumns(list_->GetColumns());
}

void CGMultiEditObj::MakeCommands()
{
    using Window = CGMultiEditObj;
    // A new command needs a row here and its name in FillToolbar or FillMenu to be seen.
    static constexpr struct
    {
        const char* icon; // names the command, too
        QStringView text, tip;
        Need need;
        void (Window::*run)();
    } rows[] = {
        {"select-all", u"Wy&bierz wszystkie", u"Wybierz wszystko z listy", Need::Rows, &Window::SelectAll},
        {"object-info", u"&Więcej", u"Więcej o obiekcie", Need::OneSelected, &Window::ShowDetails},
        {"edit-object", u"&Zmień", u"Zmień obiekty", Need::SelectedAndWorkplace, &Window::Change},
        {"change-code", u"Zmień kod", u"Zmień kod obiektom", Need::SelectedOfOneKind, &Window::ChangeCode},
        {"revert-object", u"Wy&cofaj zmianę", u"Wycofaj zmianę obiektów", Need::Selected, &Window::Revert},
        {"remove-object", u"&Usuń", u"Usuń obiekty", Need::Selected, &Window::Remove},
        {"restore-object", u"Przywróć", u"Przywróć usunięte obiekty", Need::Selected, &Window::Restore},
        {"erase-object", u"&Kasuj", u"Kasuj obiekty", Need::Selected, &Window::Erase},
        {"show-objects", u"Pokaż", u"Pokaż obiekty", Need::Selected, &Window::HighlightSelection},
        {"mark-objects", u"Z&aznacz", u"Zaznacz obiekty", Need::Selected, &Window::MarkOnMap},
        {"print", u"&Drukuj wykaz", u"Drukuj wykaz", Need::Selected, &Window::PrintList},
        {"describe-error", u"&Opis błędu", u"Opis błędu", Need::OneSelected, &Window::DescribeFaults},
    };
    for (const auto& row : rows) {
        const QLatin1StringView name(row.icon);
        auto* action = new QAction(qv::CommandIcon(name), row.text.toString(), this);
        action->setObjectName(name);
        action->setToolTip(row.tip.toString());
        // Disabled until TakeSelection has compared the need with the selection.
        action->setEnabled(false);
        connect(action, &QAction::triggered, this, row.run);
        commands_.push_back({action, row.need});
    }
    // A switch: it runs HighlightSelection like a plain command, and RefreshHighlight reads
    // whether it is checked.
    FindCommand("show-objects")->setCheckable(true);
}

void CGMultiEditObj::SetWorkplace(qv::Workplace& place)
{
    place_ = &place;
    // Commands that need the workplace may be available from now on, so the needs are looked at
    // again.
    TakeSelection();
}

QAction* CGMultiEditObj::FindCommand(const char* name) const
{
    // The actions are direct children of this window. An unknown name gives null, and callers use
    // the result at once, so names must match the table.
    return findChild<QAction*>(QLatin1StringView(name), Qt::FindDirectChildrenOnly);
}

void CGMultiEditObj::AddCommands(QWidget& bar, std::initializer_list<const char*> names) const
{
    for (const char* name : names)
        bar.addAction(FindCommand(name));
}

void CGMultiEditObj::FillToolbar(QToolBar& bar) const
{
    AddCommands(bar, {"select-all"});
    bar.addSeparator();
    AddCommands(bar, {"object-info", "edit-object", "change-code"});
    // Withdrawing a change stands on the toolbar in edit mode only; in analysis mode the
    // description of faults is added instead.
    if (mode_ == Mode::Edit)
        AddCommands(bar, {"revert-object"});
    AddCommands(bar, {"remove-object", "restore-object", "erase-object"});
    bar.addSeparator();
    AddCommands(bar, {"show-objects", "mark-objects", "print"});
    if (mode_ == Mode::Analysis) {
        bar.addSeparator();
        AddCommands(bar, {"describe-error"});
    }
    // Comes last, because the buttons exist only once their actions have been added.
    for (QToolButton* button : bar.findChildren<QToolButton*>())
        button->setFocusPolicy(Qt::TabFocus); // some commands stand here only
}

void CGMultiEditObj::FillMenu()
{
    menu_->addMenu(MakeColumnMenu());
    menu_->addSeparator();
    AddCommands(*menu_, {"select-all"});
    menu_->addSeparator();
    AddCommands(*menu_, {"object-info", "edit-object"});
    if (mode_ == Mode::Analysis)
        AddCommands(*menu_, {"erase-object", "mark-objects", "print", "describe-error"});
    else
        AddCommands(*menu_, {"remove-object", "erase-object", "revert-object", "mark-objects", "print"});
    menu_->addSeparator();
    menu_->addAction(u"&Sortuj wg statusu modyfikacji"_s, list_, &MultiEditObjList::SortByModification);
    // Left empty here and filled when the menu is opened.
    listMenu_ = menu_->addMenu(u"&Lista"_s);
}

QMenu* CGMultiEditObj::MakeColumnMenu()
{
    auto* menu = new QMenu(u"Widocz&ne kolumny"_s, this);
    const auto add = [&](const QString& text, Columns columns) {
        QAction* action = menu->addAction(text);
        action->setCheckable(true);
        // The first column speaks for the group, so X stands for X and Y.
        action->setChecked(list_->HasColumn(columns.front()));
        // Only columns that differ from the wanted state are toggled, so a group ends up uniform:
        // with X shown and Y hidden, unchecking toggles X and leaves Y alone.
        connect(action, &QAction::triggered, list_, [this, columns = std::move(columns)](bool isShown) {
            for (const Column column : columns)
                if (list_->HasColumn(column) != isShown)
                    list_->ToggleColumn(column);
        });
        return action;
    };
    add(u"Kod"_s, {Column::Code})->setEnabled(false); // its pictures tell the rows apart
    add(u"Nazwa"_s, {Column::Name});
    add(u"Identyfikator"_s, {Column::Identifier});
    add(u"Współrzędne XY"_s, {Column::X, Column::Y});
    add(u"Status"_s, {Column::Status});
    add(u"Data utworzenia"_s, {Column::Created});
    add(u"Data modyfikacji"_s, {Column::Modified});
    return menu;
}

void CGMultiEditObj::ShowMenu(const QPoint& position)
{
    // What the list offers may depend on the place, so the position is passed on just before the
    // menu opens.
    list_->AppendDefaultPopupMenu(*listMenu_, position);
    menu_->exec(list_->viewport()->mapToGlobal(position));
}

void CGMultiEditObj::TakeSelection()
{
    // Highlight, details and commands work from this copy, so it must be renewed before any of
    // them is brought up to date.
    selected_ = list_->GetSelectedObjects();
    const auto isMet = [this](Need need) {
        switch (need) {
        case Need::Rows:
            return !list_->GetObjects().empty();
        case Need::OneSelected:
            return selected_.size() == 1;
        case Need::Selected:
            return !selected_.empty();
        case Need::SelectedAndWorkplace:
            return place_ && !selected_.empty();
        case Need::SelectedOfOneKind:
            // The test for emptiness comes first, as the comparison reads the front element. Kinds
            // are read from the handles, without asking the database.
            return !selected_.empty() && std::ranges::all_of(selected_, [this](OBJHANDLE object) {
                return object.Kind() == selected_.front().Kind();
            });
        }
        return false;
    };
    for (const auto& [action, need] : commands_)
        action->setEnabled(isMet(need));
}

void CGMultiEditObj::ShowCount()
{
    count_->setText((mode_ == Mode::Analysis ? u"Znalezione błędne obiekty (%1):"_s : u"Wybrane obiekty (%1):"_s)
                        .arg(list_->GetObjects().size()));
}

void CGMultiEditObj::SelectionChanged()
{
    // First, because every step after it reads selected_ or depends on it.
    TakeSelection();
    HighlightSelection();
    record_.Follow(selected_);
    if (mode_ == Mode::Analysis)
        FollowFaults();
}

// By whatever command, here or on the map.
void CGMultiEditObj::ObjectsChanged()
{
    list_->Refresh();
    const std::vector<OBJHANDLE> before = selected_;
    TakeSelection();
    // The highlight is made anew if there is none, if it cannot follow changes by itself, or if
    // the selection is no longer the same. The view is not moved, unlike after a selection by the
    // user, since the change may come from work elsewhere on the map.
    if (!shown_ || !shown_->FollowsChanges() || selected_ != before)
        RefreshHighlight();
    if (mode_ == Mode::Analysis)
        FollowFaults(); // one may be mended
}

void CGMultiEditObj::SelectAll()
{
    list_->SelectAllItems();
}

void CGMultiEditObj::ShowDetails()
{
    // Taking the front element relies on the command being enabled for exactly one selected
    // object.
    if (place_)
        record_.Show(*place_, selected_.front(), this);
}

void CGMultiEditObj::HighlightSelection()
{
    RefreshHighlight();
    // Moving the view is kept apart from RefreshHighlight, so that changes of objects do not shift
    // the map.
    if (shown_)
        shown_->BringIntoView();
}

void CGMultiEditObj::RefreshHighlight()
{
    // The old highlight goes in any case, so switching the command off or losing the view leaves
    // nothing marked.
    shown_.reset();
    if (FindCommand("show-objects")->isChecked() && view_)
        shown_.emplace(*view_, document_.Database(), selected_, document_.GetSettings().markColour);
}

CGMultiEditObj* OpenMultiEditObj(qv::Workplace& place, const std::vector<OBJHANDLE>& objects, CGMultiEditObj::Mode mode,
                                 const QString& title)
{
    // The token names the command that fits the mode and is handed to the window, so either the
    // analysis or the object list counts as running.
    auto* list = qv::OpenModeless<CGMultiEditObj>(std::make_shared<RunningCommand>(place.Running(), CommandOf(mode)),
                                                  place.Document(), place.View(), objects, mode, title, &place.Frame());
    // The constructor takes only document and view, so the workplace follows here and enables what
    // depends on it.
    list->SetWorkplace(place);
    // The menu's keys belong to the main window, and this one stays open for hours.
    auto* save = new QShortcut(QKeySequence::Save, list);
    // With the list as context the connection ends together with the window.
    QObject::connect(save, &QShortcut::activated, list, [&place] { place.Commands().Run(Command::SaveJob); });
    return list;
}

void qv::RegisterMultiEditObj(qv::Workplace& place)
{
    const auto choose = [&place](RunningToken running) {
        // Removed objects can be chosen too, which gives the commands for restoring and erasing
        // something to work on.
        SelectObjectsFor(place, std::move(running),
                         {.limits = {.withRemoved = true}, .chosen = [&place](const std::vector<OBJHANDLE>& objects) {
                              OpenMultiEditObj(place, objects);
                          }});
    };
    place.Commands().SetHandler(Command::ObjectList, {.run = choose, .needs = CommandNeed::CoordinateSystem});
}
