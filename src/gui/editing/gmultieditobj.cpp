/*
 * Keeps a window with a list of map objects and runs commands on the rows selected in it.
 * MakeCommand pairs each command that has a handler with its Need, and TakeSelection copies the
 * selection to selected_ and enables the commands whose Need it meets. ShowDetails and the
 * highlight read selected_ rather than the list, so a change of selection or of the document must
 * pass through TakeSelection before ShowOnMap. The shown columns are read from the settings when
 * the window is built and written back when it is destroyed.
 */
#include "gui/editing/gmultieditobj.h"

#include "gui/editing/recordmoredlg.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/tesseraapp.h"
#include "qvcommon/files/settings.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QAction>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QScreen>
#include <QToolBar>
#include <QToolButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Column = MultiEditObjList::Column;
using Columns = MultiEditObjList::Columns;

constexpr int windowNumber = 161;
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

// Reads the columns in their stored order. Without a stored value it gives seven default columns,
// and with one that holds no usable column the first four of them. For example, the bytes 3 0 3 0
// 1 1 5 give only column 3: the second pair repeats it, the third has an upper byte other than
// zero, and the last byte has no partner.
Columns LoadColumns()
{
    const auto stored = qv::Settings().GetBytes(settingsSection, columnsSetting);
    if (!stored)
        return {Column::Code, Column::Name, Column::X, Column::Y, Column::Status, Column::Created, Column::Modified};
    Columns columns;
    for (std::size_t i = 0; i + 1 < stored->size(); i += 2) {
        const auto column = static_cast<Column>((*stored)[i]);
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
        stored.push_back({});
    }
    qv::Settings().SetBytes(settingsSection, columnsSetting, stored);
}

} // namespace

CGMultiEditObj::CGMultiEditObj(CTesseraDoc& document, CTesseraView& view, const std::vector<OBJHANDLE>& objects,
                               Mode mode, const QString& title, QWidget* parent)
    : CGDialog(windowNumber, "multiEditObj", title.isEmpty() ? TitleOf(mode) : title, parent, CommandOf(mode)),
      mode_(mode), document_(document), view_(&view), menu_(new QMenu(this))
{
    auto* bar = Make<QToolBar>("commands");
    count_ = Make<QLabel>("count");
    list_ = Make<MultiEditObjList>("objects", document.Database(), LoadColumns());
    // Filled before the signals are connected below, so this does not reach SelectionChanged while
    // the commands are still to be made.
    list_->SetObjects(objects);
    ShowCount();
    MakeCommands(*bar);
    qv::Form form(this);
    form.Row(bar);
    form.Row(count_);
    form.Row(list_);
    // Room for the columns and about twenty rows. Width and height are limited separately: 2000 by
    // 700 wanted on a free screen of 1600 by 1000 becomes 1440 by 700.
    const QSize wanted(list_->horizontalHeader()->length() + 60, list_->GetApproximateViewHeight(20) + 90);
    resize(wanted.boundedTo(screen()->availableSize() * 0.9));
    // The commands start disabled, so they need this first pass even when nothing is selected yet.
    TakeSelection();
    list_->setFocus();

    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CGMultiEditObj::SelectionChanged);
    connect(&document, &CTesseraDoc::objectsChanged, this, &CGMultiEditObj::ObjectsChanged);
    connect(&document, &CTesseraDoc::presentationChanged, this, &CGMultiEditObj::ObjectsChanged);
    // The handles in the list belong to the job, so the window does not outlast it.
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, &QWidget::close);
}

CGMultiEditObj::~CGMultiEditObj()
{
    // The list still exists here, since child widgets are deleted later, by the destructor of
    // QWidget.
    SaveColumns(list_->GetColumns());
}

// Makes an action owned by the window, with the tip as its text when no text is given. The icon
// name serves as the object name too. An action without a handler is not entered in commands_, so
// TakeSelection never enables it; the revert command in analysis mode relies on this.
QAction* CGMultiEditObj::MakeCommand(const char* icon, const QString& text, const QString& tip, Need need,
                                     std::function<void()> run)
{
    auto* action =
        new QAction(QIcon(u":/icons/%1.svg"_s.arg(QLatin1StringView(icon))), text.isEmpty() ? tip : text, this);
    action->setObjectName(QLatin1StringView(icon));
    action->setToolTip(tip);
    action->setEnabled(false);
    if (run) {
        connect(action, &QAction::triggered, this, std::move(run));
        commands_.push_back({action, need});
    }
    return action;
}

void CGMultiEditObj::MakeCommands(QToolBar& bar)
{
    const bool isAnalysis = mode_ == Mode::Analysis;
    QAction* all = MakeCommand("select-all", u"Wy&bierz wszystkie"_s, u"Wybierz wszystko z listy"_s, Need::Rows,
                               [this] { list_->SelectAllItems(); });
    QAction* more =
        MakeCommand("object-info", u"&Więcej"_s, u"Więcej o obiekcie"_s, Need::OneSelected, [this] { ShowDetails(); });
    QAction* change = MakeCommand("edit-object", u"&Zmień"_s, u"Zmień obiekty"_s, Need::Selected);
    QAction* changeCode =
        MakeCommand("change-code", {}, u"Zmień kod obiektom"_s, Need::SelectedOfOneKind, [this] { ChangeCode(); });
    QAction* revert = MakeCommand(
        "revert-object", u"Wy&cofaj zmianę"_s, u"Wycofaj zmianę obiektów"_s, Need::Selected,
        isAnalysis ? std::function<void()>() : [this] { Revert(); });
    QAction* remove = MakeCommand("remove-object", u"&Usuń"_s, u"Usuń obiekty"_s, Need::Selected, [this] { Remove(); });
    QAction* restore =
        MakeCommand("restore-object", {}, u"Przywróć usunięte obiekty"_s, Need::Selected, [this] { Restore(); });
    QAction* erase = MakeCommand("erase-object", u"&Kasuj"_s, u"Kasuj obiekty"_s, Need::Selected, [this] { Erase(); });
    // Qt flips the check mark before it emits triggered, so ShowOnMap already reads the new state
    // and either draws or removes the highlight.
    showsOnMap_ = MakeCommand("show-objects", {}, u"Pokaż obiekty"_s, Need::Selected, [this] { ShowOnMap(true); });
    showsOnMap_->setCheckable(true);
    QAction* mark =
        MakeCommand("mark-objects", u"Z&aznacz"_s, u"Zaznacz obiekty"_s, Need::Selected, [this] { MarkOnMap(); });
    QAction* print = MakeCommand("print", u"&Drukuj wykaz"_s, u"Drukuj wykaz"_s, Need::Selected);
    QAction* describe = MakeCommand("describe-error", u"&Opis błędu"_s, u"Opis błędu"_s, Need::OneSelected,
                                    [this] { DescribeFaults(); });

    bar.addAction(all);
    bar.addSeparator();
    bar.addActions({more, change, changeCode, revert, remove, restore, erase});
    bar.addSeparator();
    bar.addActions({showsOnMap_, mark, print});
    if (isAnalysis) {
        bar.addSeparator();
        bar.addAction(describe);
    }
    // Runs after the actions are added, because the bar makes its buttons for them only then.
    for (QToolButton* button : bar.findChildren<QToolButton*>())
        button->setFocusPolicy(Qt::TabFocus); // some commands stand here only

    menu_->addMenu(MakeColumnMenu());
    menu_->addSeparator();
    menu_->addAction(all);
    menu_->addSeparator();
    if (isAnalysis)
        menu_->addActions({more, change, erase, mark, print, describe});
    else
        menu_->addActions({more, change, remove, erase, revert, mark, print});
    menu_->addSeparator();
    menu_->addAction(u"&Sortuj wg statusu modyfikacji"_s, list_, &MultiEditObjList::SortByModification);
    listMenu_ = menu_->addMenu(u"&Lista"_s);
    list_->SetOwnMenu(false);
    list_->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list_, &QWidget::customContextMenuRequested, this, &CGMultiEditObj::ShowMenu);
    connect(list_->horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](const QPoint& position) {
        ShowMenu({position.x(), -1});
    });
    // Falls back to the details when changing is disabled, since triggering a disabled action does
    // nothing.
    connect(list_, &CQvListCtrlEx::cellActivated, this, [=] { (change->isEnabled() ? change : more)->trigger(); });
}

// Each entry stands for one or more columns that are shown and hidden together, such as X and Y.
// Its check mark is set from the first of them when the menu is built.
QMenu* CGMultiEditObj::MakeColumnMenu()
{
    auto* menu = new QMenu(u"Widoczne kolumny"_s, this);
    const auto add = [&](const QString& text, Columns columns) {
        QAction* action = menu->addAction(text);
        action->setCheckable(true);
        action->setChecked(list_->HasColumn(columns.front()));
        connect(action, &QAction::triggered, list_, [this, columns = std::move(columns)](bool isShown) {
            // Only columns that differ from the wanted state are toggled: with X shown and Y
            // hidden, clearing the mark hides X and leaves Y alone.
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
    list_->AppendDefaultPopupMenu(*listMenu_, position);
    menu_->exec(list_->viewport()->mapToGlobal(position));
}

void CGMultiEditObj::TakeSelection()
{
    selected_ = list_->GetSelectedObjects();
    const auto isMet = [this](Need need) {
        switch (need) {
        case Need::Rows:
            return !list_->GetObjects().empty();
        case Need::OneSelected:
            return selected_.size() == 1;
        case Need::Selected:
            return !selected_.empty();
        case Need::SelectedOfOneKind:
            // The first object sets the kind. Without the test for an empty selection, all_of
            // would be true for no objects and enable the command.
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
    TakeSelection();
    ShowOnMap(true);
    // One selected object is followed, several give a null handle, and with none selected no call
    // is made.
    if (!selected_.empty())
        CRecordMoreDlg::Follow(selected_.size() == 1 ? selected_.front() : OBJHANDLE());
    if (mode_ == Mode::Analysis)
        FollowFaults();
}

// By whatever command, here or on the map.
void CGMultiEditObj::ObjectsChanged()
{
    // Refreshed first, because the selection is then taken from the new rows. The last call passes
    // false so that a change made elsewhere does not move the map.
    list_->Refresh();
    TakeSelection();
    ShowOnMap(false);
}

void CGMultiEditObj::ShowDetails()
{
    CRecordMoreDlg::Show(document_, selected_.front(), this);
}

void CGMultiEditObj::ShowOnMap(bool bringIntoView)
{
    // Dropped before the tests, so that clearing the check mark removes the old highlight.
    shown_.reset();
    if (!showsOnMap_->isChecked() || !view_)
        return;
    shown_.emplace(*view_, document_.Database(), selected_, document_.GetSettings().markColour);
    if (bringIntoView)
        shown_->BringIntoView();
}

CGMultiEditObj* OpenMultiEditObj(CTesseraApp& program, const std::vector<OBJHANDLE>& objects, CGMultiEditObj::Mode mode,
                                 const QString& title)
{
    return qv::OpenModeless<CGMultiEditObj>(
        std::make_shared<RunningCommand>(program.Frame().Running(), CommandOf(mode)), program.Document(),
        program.View(), objects, mode, title, &program.Frame());
}

void qv::RegisterMultiEditObj(CTesseraApp& program)
{
    program.Frame().Commands().SetHandler(Command::ObjectList, {[&program] {
                                              // The window opens from the chosen callback, after
                                              // the user has picked objects; without a coordinate
                                              // system the picking does not begin. The handler
                                              // refers to program, which has to outlive it.
                                              if (RequireCoordinateSystem(program))
                                                  SelectObjectsFor(
                                                      program, Command::ObjectList,
                                                      {.chosen = [&program](const std::vector<OBJHANDLE>& objects) {
                                                          OpenMultiEditObj(program, objects);
                                                      }});
                                          }});
}
