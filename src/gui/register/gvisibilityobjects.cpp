/*
 * Lets the user change how the objects of the codes look on the map, on a working copy of the
 * settings held in choices_. A tree entry decides which rows the list shows, each row stands for a
 * range of codes, and the fields show what the codes of the selected rows have in common. Edits go
 * through Change into the copy, and ApplyChoices passes the differences to the document. Loading a
 * configuration or restoring the standard goes the other way: the register changes first,
 * NotifyChanges reports what differs from a copy taken before, and Restart builds a fresh working
 * copy.
 */
#include "gui/register/gvisibilityobjects.h"

#include "core/attributes/objectdescformat.h"
#include "gui/picks/singlewindow.h"
#include "gui/register/descriptionwords.h"
#include "gui/register/gtableproperty.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/choosecolor.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace {

// Of a category: -1 and its place; of a group: its place and that of the category.
constexpr int categoryRole = Qt::UserRole, tableRole = Qt::UserRole + 1;

// An empty value means that the codes disagree, which the box shows as partly checked. It is
// tested first because the value may be read only when there is one.
Qt::CheckState CheckStateOf(const std::optional<bool>& common)
{
    return !common ? Qt::PartiallyChecked : *common ? Qt::Checked : Qt::Unchecked;
}

} // namespace

// The register pointer is initialised before choices_, which is built from it. The three steps
// below must keep their order: Connect needs the widgets made by LayOut, and FillTree fills the
// list and the fields as its last step.
CGVisibilityObjects::CGVisibilityObjects(qv::Workplace& place)
    : CGCfgDialog(WindowNumber::VisibilityObjects, "objectVisibility", u"Widoczność obiektów"_s, "Konfig.ini",
                  &place.Frame()),
      place_(place), document_(place.Document()), register_(&document_.Register()), choices_(*register_)
{
    LayOut();
    Connect();
    FillTree();
    SetCfgName(register_->GetConfigurationName().empty() ? CGCodeRegister::CurrentJobConfiguration()
                                                         : register_->GetConfigurationName());
}

void CGVisibilityObjects::LayOut()
{
    tree_ = Make<QTreeWidget>("groups");
    tree_->setHeaderHidden(true);
    // Makes a cell function for one yes-or-no setting, so that the columns for objects and for
    // labels share StateText and differ just in the member they read.
    const auto state = [this](bool CodeSettings::*shown) {
        return [this, shown](const Row& row) { return ListCell{StateText(row, shown)}; };
    };
    list_ = new qv::TableList<Row>(
        {{{.title = u"Nazwa"_s, .width = 230}, [](const Row& row) { return ListCell{row.name}; }},
         {{.title = u"Obiekty"_s, .width = 95}, state(&CodeSettings::visible)},
         {{.title = u"Opisy"_s, .width = 95}, state(&CodeSettings::descriptionsVisible)}},
        this);
    list_->setObjectName("rows"_L1);
    const int letter = fontMetrics().averageCharWidth();
    tree_->setMinimumSize(letter * 40, fontMetrics().height() * 11);
    list_->setMinimumWidth(letter * 72);
    status_ = new QLabel;

    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(2);
    parts[0].Row(tree_);
    LayOutDetails(parts[0]);
    parts[1].Row(list_);
    form.Row(status_);
    AddConfigurations(form, u"Kon&figuracja:"_s, CGCodeRegister::CurrentJobConfiguration());
    auto* apply = Make<QPushButton>("apply", u"&Zastosuj"_s);
    connect(apply, &QPushButton::clicked, this, &CGVisibilityObjects::ApplyChoices);
    form.Buttons({MakeOk(), MakeCancel(), apply});
}

void CGVisibilityObjects::LayOutDetails(qv::Form& form)
{
    objects_ = Make<QCheckBox>("objects", u"O&biekt"_s);
    labels_ = Make<QCheckBox>("labels", u"&Opis"_s);
    swatch_ = Make<CQvColorButton>("swatch", CQvColorButton::Options{.flat = true});
    // It only shows a colour; a disabled one would show a paler one.
    swatch_->setAttribute(Qt::WA_TransparentForMouseEvents);
    // Together with the mouse attribute above this keeps the swatch out of reach of clicks and the
    // Tab key while it stays enabled. ShowSelected hides it when colours differ, and the retained
    // size keeps the rows around it from jumping.
    swatch_->setFocusPolicy(Qt::NoFocus);
    QSizePolicy size = swatch_->sizePolicy();
    size.setRetainSizeWhenHidden(true);
    swatch_->setSizePolicy(size);
    colour_ = Make<QPushButton>("colour", u"&Kolor"_s);
    nameFormat_ = Make<QLineEdit>("nameFormat");
    nameFormat_->setReadOnly(true);
    changeName_ = Make<QPushButton>("changeName", u"Z&mień nazwę"_s);
    auto* standard = Make<QPushButton>("standard", u"&Standard"_s);
    words_ = Make<QLineEdit>("words");
    auto* next = Make<QPushButton>("next", u">"_s);
    auto* pick = Make<QPushButton>("pick", u"&Wskaż ob.>"_s);

    qv::Form shown = form.Group(u"Widoczny"_s);
    shown.Row(objects_, labels_);
    form.Row(swatch_, colour_);
    form.Row(u"Format nazwy:"_s, nameFormat_);
    form.Row(changeName_, standard);
    form.Row(u"Zna&jdź:"_s, words_);
    form.Row(next, pick);
    next->setMaximumWidth(QWIDGETSIZE_MAX); // the row took it for one beside a field
    connect(standard, &QPushButton::clicked, this, &CGVisibilityObjects::RestoreStandard);
    connect(next, &QPushButton::clicked, this, &CGVisibilityObjects::FindNext);
    connect(pick, &QPushButton::clicked, this, &CGVisibilityObjects::PickObject);
}

void CGVisibilityObjects::Connect()
{
    connect(tree_, &QTreeWidget::currentItemChanged, this, &CGVisibilityObjects::FillList);
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CGVisibilityObjects::ShowSelected);
    connect(list_, &CQvListCtrlEx::cellActivated, this, [this](int row) {
        // Works when the list shows groups, that is, when a top-level entry is current. GetIndex
        // turns the sorted position into the order in which FillList made the rows, and the
        // children of the category stand in that same order.
        QTreeWidgetItem* const category = tree_->currentItem();
        if (category && !category->parent())
            tree_->setCurrentItem(category->child(list_->GetIndex(row)));
    });
    // The clicked signal comes from the user alone. ShowSelected sets the check states from code,
    // and with a signal for state changes that would toggle the settings again.
    connect(objects_, &QCheckBox::clicked, this, [this] { Toggle(&CodeSettings::visible); });
    connect(labels_, &QCheckBox::clicked, this, [this] { Toggle(&CodeSettings::descriptionsVisible); });
    connect(colour_, &QPushButton::clicked, this, &CGVisibilityObjects::ChooseColour);
    connect(changeName_, &QPushButton::clicked, this, &CGVisibilityObjects::ChangeName);
    connect(&document_, &CTesseraDoc::aboutToReplaceJob, this, &QDialog::reject);
    // Addresses are compared, so a change that keeps the same register leaves the edits in
    // progress alone. A new register calls for a rebuild, as choices_ still refers to codes of the
    // old one.
    connect(&document_, &CTesseraDoc::presentationChanged, this, [this] {
        if (register_ != &document_.Register())
            Restart();
    });
}

void CGVisibilityObjects::Restart()
{
    // The chosen place must be read before FillTree clears the tree. Without one the first
    // category is opened as a whole: category 0, group -1.
    const QTreeWidgetItem* chosen = tree_->currentItem();
    if (register_ != &document_.Register())
        chosen = nullptr; // in its place another code set has another group
    const int category = chosen ? chosen->data(0, categoryRole).toInt() : 0;
    const int table = chosen ? chosen->data(0, tableRole).toInt() : -1;
    register_ = &document_.Register();
    // A new copy drops edits that were not applied. It must exist before FillTree, which stores
    // places within its categories in the tree entries.
    choices_ = qv::CodeChoices(*register_);
    FillTree(category, table);
}

// --- What is shown

void CGVisibilityObjects::FillTree(int chosenCategory, int chosenTable)
{
    QSignalBlocker filling(tree_); // its old rows may name groups that are gone
    tree_->clear();
    const auto& categories = choices_.Categories();
    for (std::size_t i = 0; i < categories.size(); ++i) {
        auto* category = new QTreeWidgetItem(tree_, {ToQt(categories[i].category->name)});
        category->setData(0, categoryRole, int(i));
        category->setData(0, tableRole, -1);
        for (std::size_t j = 0; j < categories[i].tables.size(); ++j) {
            auto* table = new QTreeWidgetItem(category, {ToQt(categories[i].tables[j].table->name)});
            table->setData(0, categoryRole, int(i));
            table->setData(0, tableRole, int(j));
        }
    }
    // From here on a change of the current entry reaches FillList, which is possible now that the
    // entries match choices_.
    filling.unblock();
    QTreeWidgetItem* const category = tree_->topLevelItem(chosenCategory);
    tree_->setCurrentItem(chosenTable < 0 ? category : category->child(chosenTable)); // opens the category of a group
    // Called directly as well, because setCurrentItem sends no signal when the current entry does
    // not change, as in an empty tree.
    FillList();
}

// Makes one row per group for a category and one per code for a group. The place stored in the
// entry tells which: -1 stands for the category itself.
void CGVisibilityObjects::FillList()
{
    std::vector<Row> rows;
    if (const QTreeWidgetItem* item = tree_->currentItem()) {
        const auto& tables = choices_.Categories()[item->data(0, categoryRole).toUInt()].tables;
        const int chosen = item->data(0, tableRole).toInt();
        if (chosen < 0)
            for (const auto& [table, codes] : tables)
                rows.push_back({table->name, table->description, codes, table, nullptr});
        else {
            const auto& [table, codes] = tables[std::size_t(chosen)];
            // The end of a range is not part of it. A group with the range 5 to 8 gives the rows
            // {5, 6}, {6, 7} and {7, 8}, so single codes and groups can be changed by the same
            // code.
            for (std::size_t i = codes.first; i < codes.last; ++i) {
                const CODESTC& code = *choices_.All()[i].code;
                rows.push_back({code.name + " - " + code.description, code.description, {i, i + 1}, table, &code});
            }
        }
    }
    list_->SetRows(std::move(rows));
    // With the selection cleared, the fields describe the rows as a whole until the user selects
    // some.
    list_->SetSelected({});
    ShowSelected();
}

// Gives the text of a cell from the working copy, so edits show in the list before they are
// applied.
std::string CGVisibilityObjects::StateText(const Row& row, bool CodeSettings::*shown) const
{
    const std::array codes = {row.codes};
    const auto common = [&](bool CodeSettings::*one) {
        return choices_.Common(codes, [one](const CodeSettings& settings) { return settings.*one; });
    };
    // Labels of hidden objects get an empty cell. Where some objects are visible and some are not,
    // the common value is empty, which does not equal false, so the state of the labels is still
    // shown.
    if (shown == &CodeSettings::descriptionsVisible && common(&CodeSettings::visible) == false)
        return {};
    const std::optional<bool> state = common(shown);
    return !state ? "Różne"_pl : *state ? "Widoczne" : "Niewidoczne";
}

// Selected rows are places in Rows(), not positions in the sorted view, so they index it directly.
// Falling back to the whole list lets a colour or a name format be changed for a group without
// selecting its codes.
std::vector<qv::CodeRange> CGVisibilityObjects::Selected() const
{
    std::vector<qv::CodeRange> codes;
    for (const int row : list_->GetSelected())
        codes.push_back(list_->Rows()[std::size_t(row)].codes);
    if (codes.empty())
        for (const Row& row : list_->Rows())
            codes.push_back(row.codes);
    return codes;
}

// Brings the fields in line with the selection and has to run after each change of rows, selection
// or settings. Both check boxes need a selection to be enabled, though without one they still show
// the state of the whole list.
void CGVisibilityObjects::ShowSelected()
{
    const std::vector<qv::CodeRange> codes = Selected();
    const std::vector<int> selected = list_->GetSelected();
    const auto visible = choices_.Common(codes, [](const CodeSettings& one) { return one.visible; });
    objects_->setEnabled(!selected.empty());
    objects_->setCheckState(CheckStateOf(visible));
    // The label box is disabled when the objects are all hidden. Mixed visibility is an empty
    // value, differs from false and leaves the box enabled.
    labels_->setEnabled(!selected.empty() && visible != false);
    labels_->setCheckState(
        CheckStateOf(choices_.Common(codes, [](const CodeSettings& one) { return one.descriptionsVisible; })));

    const auto colour = choices_.Common(codes, [](const CodeSettings& one) { return one.colour; });
    swatch_->setVisible(colour.has_value());
    if (colour)
        swatch_->SetButtonColor(*colour);
    // Formats are compared by their text. Differing ones leave the field empty, and ChangeName
    // then starts its editor with that empty text.
    const auto format = choices_.Common(codes, [](const CodeSettings& one) { return one.nameFormat.GetText(); });
    nameFormat_->setText(ToQt(format.value_or(std::string())));
    // A group in a category, or codes.
    const bool showsCodes = !list_->Rows().empty() && list_->Rows().front().code;
    // Several groups at once, or none, are ruled out because the editor takes the format for one
    // code or one table.
    changeName_->setEnabled(showsCodes || selected.size() == 1);
    status_->setText(selected.size() == 1             ? ToQt(list_->Rows()[std::size_t(selected.front())].description)
                     : selected.empty() && showsCodes ? ToQt(list_->Rows().front().table->description)
                                                      : u""_s);
}

// --- What the user changes

void CGVisibilityObjects::Change(const std::function<void(CodeSettings&)>& change)
{
    // Changes the working copy alone; the map follows in ApplyChoices. isUnsaved_ is kept apart
    // from SetModified because applying does not clear it: that takes loading or saving a
    // configuration. The list is refreshed, not refilled, so the selection stays.
    choices_.Change(Selected(), change);
    isUnsaved_ = true;
    SetModified();
    list_->Refresh();
    ShowSelected();
}

// Where some are shown and some are not, the first click hides them all.
void CGVisibilityObjects::Toggle(bool CodeSettings::*shown)
{
    const auto common = choices_.Common(Selected(), [shown](const CodeSettings& one) { return one.*shown; });
    // Codes that are all hidden become shown, and codes that are all shown become hidden. A
    // mixture gives an empty value, which does not equal false, so it counts as shown.
    // ShowSelected then replaces the check state that the click itself has set.
    const bool isShown = common == false;
    Change([=](CodeSettings& settings) { settings.*shown = isShown; });
}

void CGVisibilityObjects::ChooseColour()
{
    const auto common = choices_.Common(Selected(), [](const CodeSettings& one) { return one.colour; });
    constexpr qv::Colour none = qv::InheritedColour; // stays when the user gives up
    const qv::Colour chosen = QvChooseColor(common.value_or(none), ColourChoice::AnyColour, this);
    // Picking the colour that the codes already share changes nothing, so it does not mark the
    // configuration as unsaved. With mixed colours there is no common one, and a picked colour is
    // applied to them all.
    if (chosen != none && chosen != common)
        Change([=](CodeSettings& settings) { settings.colour = chosen; });
}

void CGVisibilityObjects::ChangeName()
{
    // Without a selection the first row stands in for its table. The button is enabled then just
    // for a list of codes, whose rows share one table.
    const std::vector<int> selected = list_->GetSelected();
    const Row& row = list_->Rows()[std::size_t(selected.empty() ? 0 : selected.front())];
    const std::string format = FromQt(nameFormat_->text());
    // One selected code is edited as a code. Two codes selected out of ten open the editor for
    // their table, but the loop below still gives the new format to those two alone.
    auto editor = row.code && selected.size() == 1
                      ? std::make_unique<CGTableProperty>(*register_, *row.code, format, this)
                      : std::make_unique<CGTableProperty>(*register_, *row.table, format, this);
    if (editor->exec() != QDialog::Accepted)
        return;
    const CQvDescriptionFormat changed(editor->GetFormat());
    CQvError refused;
    for (const qv::CodeRange& range : Selected())
        for (std::size_t i = range.first; i < range.last; ++i) {
            // The format is checked for each code on its own: one that cannot take it keeps its
            // old format and adds a warning, while the others are changed.
            CTesseraDoc::CodeLook& choice = choices_.At(i);
            if (const CQvError error = CheckDescFormatForCode(*register_, *choice.code, changed); error.IsError())
                refused.Merge(CQvError::Warning(qv::Format("W kodzie '%s' nie zmodyfikowano formatu Nazwy.\n%s",
                                                           choice.code->name, error.GetMessage())));
            else
                choice.settings.nameFormat = changed;
        }
    // The formats are already written, so the change itself is empty. The call is made for what
    // follows it: the marks for unsaved changes, the list and the fields.
    Change([](CodeSettings&) {});
    if (refused.GetCode() != 0)
        DisplayError(refused, {.parent = this});
}

void CGVisibilityObjects::RestoreStandard()
{
    if (!QvAskYesNo(u"Czy chcesz przywrócić standard widoczności obiektów?"_s, QvButton::No))
        return;
    // The copy must be taken before the register changes, since NotifyChanges finds the changed
    // codes by comparing the two. The standard goes straight into the register, so the map shows
    // it at once and edits not yet applied are lost.
    const qv::CodeChoices before(*register_);
    if (const CQvError error = document_.Register().RestoreNameFormats(); error.IsError())
        DisplayError(error, {.parent = this});
    NotifyChanges(before);
    isUnsaved_ = true;
    SetModified();
}

// The register has changed already: the map hears which codes look different.
void CGVisibilityObjects::NotifyChanges(const qv::CodeChoices& before)
{
    // The copy holds the old settings, so each difference is sent on with the settings its code
    // has now, not with those in the copy.
    std::vector<CTesseraDoc::CodeLook> looks;
    for (const CTesseraDoc::CodeLook& changed : before.Changed())
        looks.push_back({changed.code, changed.code->settings});
    document_.ChangeCodeLooks(looks);
    Restart();
}

// --- Finding codes

void CGVisibilityObjects::SelectCode(std::size_t place)
{
    // Takes a place in choices_.All(), finds the group whose range holds it and selects its row. A
    // place outside the ranges changes nothing.
    const auto& categories = choices_.Categories();
    for (std::size_t i = 0; i < categories.size(); ++i)
        for (std::size_t j = 0; j < categories[i].tables.size(); ++j) {
            const qv::CodeRange& codes = categories[i].tables[j].codes;
            if (place < codes.first || place >= codes.last)
                continue;
            tree_->collapseAll();
            QTreeWidgetItem* const category = tree_->topLevelItem(int(i));
            category->setExpanded(true);
            // Making the group current refills the list at once, so the row below exists when it
            // is selected. For place 12 in a group from 10 to 15 that is row 2, which GetViewPos
            // turns into its position in the sorted list.
            tree_->setCurrentItem(category->child(int(j)));
            tree_->scrollToItem(category->child(int(j)));
            list_->SelectRow(list_->GetViewPos(int(place - codes.first)));
            return;
        }
}

void CGVisibilityObjects::FindNext()
{
    const QStringList words = qv::DescriptionWords(words_->text());
    const auto& all = choices_.All();
    if (words.isEmpty() || all.empty())
        return;
    const std::vector<int> selected = list_->GetSelected();
    // The search goes on behind the last selected row, past the whole range if that row is a
    // group. Without a selection it starts with the first row shown.
    const std::size_t start = !selected.empty()       ? list_->Rows()[std::size_t(selected.back())].codes.last
                              : list_->Rows().empty() ? 0
                                                      : list_->Rows().front().codes.first;
    for (std::size_t i = 0; i < all.size(); ++i) {
        // Wraps round at the end: with 10 codes and start 8 the places are 8, 9, 0 and so on up to
        // 7. The selected code therefore comes last and is found again if no other one matches.
        const std::size_t place = (start + i) % all.size();
        if (!qv::Describes(all[place].code->description, words))
            continue;
        SelectCode(place);
        // With the focus back on the words, Enter goes to accept, which looks for the next match
        // instead of closing the dialog.
        words_->setFocus();
        return;
    }
    status_->setText(u"Żaden kod nie ma takich słów w opisie."_s);
}

qv::MapSteps CGVisibilityObjects::PickObject()
{
    // The guard lives as long as the coroutine, so it holds while the user picks on the map and
    // ends on the early return too.
    const qv::Suspended hidden(*this);
    const qv::MapAsker map(place_, this);
    const auto picked = co_await map.PickObject({.prompt = u"Wskaż obiekt:"_s});
    const MapObject* object = picked ? document_.Database().GetLiveObject(*picked) : nullptr;
    if (!object)
        co_return;
    // Codes are matched by address. The place found counts from the start of All(), which is what
    // SelectCode expects.
    const auto found = std::ranges::find(choices_.All(), object->code, &CTesseraDoc::CodeLook::code);
    if (found != choices_.All().end())
        SelectCode(std::size_t(found - choices_.All().begin()));
}

// --- Handing over

void CGVisibilityObjects::ApplyChoices()
{
    document_.ChangeCodeLooks(choices_.Changed());
}

void CGVisibilityObjects::accept()
{
    // Enter among the words to find looks for them.
    if (focusWidget() == words_)
        return FindNext();
    CGCfgDialog::accept();
}

CQvError CGVisibilityObjects::Apply()
{
    // The map gets the choice before the question is asked. Answering no cancels the closing but
    // does not take the choice back.
    ApplyChoices();
    const bool mayClose = !isUnsaved_ || QvAskYesNo(u"Nie zapisano zmian w konfiguracji widoczności obiektów.\n"
                                                    "Wykonane modyfikacje będą widoczne tylko w bieżącej sesji.\n"
                                                    "Czy kontynuować bez zapisu konfiguracji?"_s,
                                                    QvButton::Yes);
    return mayClose ? CQvError() : CQvError::Cancelled();
}

CQvError CGVisibilityObjects::LoadCfg(const std::string& name, const std::filesystem::path&)
{
    // Taken before loading so that NotifyChanges can tell which codes differ. Edits that were not
    // applied are dropped, as the working copy is built anew.
    const qv::CodeChoices before(*register_);
    // register_ gives read access alone, so whatever changes the register goes through the
    // document.
    CGCodeRegister& codes = document_.Register();
    const bool isKept = codes.LoadVisibilityConfig(name, document_.GetPath());
    // A job without a view of its own shows what its code set says, as when it is opened.
    const CQvError error =
        isKept || name != CGCodeRegister::CurrentJobConfiguration() ? CQvError() : codes.RestoreNameFormats();
    NotifyChanges(before);
    isUnsaved_ = false;
    return error;
}

CQvError CGVisibilityObjects::SaveCfg(const std::string& name, const std::filesystem::path&)
{
    // The register is what gets saved, not choices_, so the choice has to reach the document
    // first. It therefore stays applied even if saving is refused or fails below, and isUnsaved_
    // stays as it was.
    ApplyChoices();
    if (name == CGCodeRegister::CurrentJobConfiguration() && document_.GetPath().empty())
        return CQvError("Najpierw zapisz robotę: jej konfiguracja jest obok pliku roboty."_pl);
    if (CQvError error = register_->SaveVisibilityConfig(name, document_.GetPath()); error.IsError())
        return error;
    document_.Register().LoadVisibilityConfig(name, document_.GetPath()); // from now on it is the one in force
    isUnsaved_ = false;
    return {};
}

void qv::RegisterObjectVisibility(Workplace& place)
{
    // The handler holds the workplace by reference, so the workplace must outlive its commands.
    const auto open = [&place](RunningToken running) { OpenSingle<CGVisibilityObjects>(place, std::move(running)); };
    place.Commands().SetHandler(Command::ObjectVisibility, {.run = open, .needs = CommandNeed::CoordinateSystem});
}
