/*
 * Offers the codes that pass the caller's Choice in a tree, an editable list and a search by
 * words. FillTree puts the allowed codes into rows_ once, and from then on a code is known by its
 * index there, with -1 for none. The check boxes hide and show rows without changing those
 * indexes. Picking, typing and searching all end in Choose, which brings the controls into line,
 * and Apply stores the result among the recent codes of the register.
 */
#include "gui/register/gselectcode.h"

#include "gui/register/descriptionwords.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/codeimages.h"
#include "qvcontrols/controls/qvcombobox.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QSignalBlocker>
#include <QStyle>
#include <QTreeWidget>

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

constexpr CodeTypes points = CodeType::Point | CodeType::Text | CodeType::Vertex;
// In the order of the check boxes.
constexpr std::array<CodeTypes, 4> typeGroups = {points, CodeType::Line, CodeType::Area, CodeType::Info};

// Of a code its row, of a group the row of its first code.
constexpr int rowRole = Qt::UserRole;

// FillTree makes a group just before it adds the first code to it, so an item without children is
// a code.
bool IsCode(const QTreeWidgetItem& item)
{
    return item.childCount() == 0;
}

CodeTypes TypesOfKind(int kind)
{
    switch (kind) {
    case 1:
        return CodeType::Info;
    case 2:
        return points;
    case 3:
        return CodeType::Line;
    case 4:
        return CodeType::Area;
    case 5:
        return CodeType::Line | CodeType::Area;
    case 6:
        return CodeTypes::FromBits(0xFF);
    default:
        // An unknown kind has no types, so it admits no code.
        return {};
    }
}

bool IsAnyKind(const std::vector<int>& kinds)
{
    return kinds.empty() || std::ranges::find(kinds, 6) != kinds.end();
}

template <typename Value>
bool Admits(const std::vector<Value>& wanted, const Value& value)
{
    return wanted.empty() || std::ranges::find(wanted, value) != wanted.end();
}

bool IsAllowed(const CODESTC& code, const CGSelectCode::Choice& choice)
{
    const auto isOfKind = [&](int kind) { return TypesOfKind(kind).HasAny(code.type); };
    // Vertices belong to the types of kind 2, yet they are refused here unless the caller asks for
    // them.
    const bool isOffered = code.type != CodeType::Vertex || choice.withPlainVertices;
    return isOffered && code.settings.rights.Has(choice.rights) &&
           (choice.kinds.empty() || std::ranges::any_of(choice.kinds, isOfKind)) && Admits(choice.codes, code.number) &&
           Admits(choice.tables, code.table);
}

QString Label(const CODESTC& code)
{
    return ToQt(code.name + " - " + code.description);
}

QIcon Icon(const CODESTC& code)
{
    // Only what tells kinds of lines apart; the other pictures speak of objects.
    constexpr int lineFlags = 0xC03;
    static std::map<int, QIcon> icons;
    const int index = CQvCodeImageList::GetCodeImageIndex(static_cast<int>(code.type),
                                                          static_cast<int>(code.flags.ToBits() & lineFlags), 1);
    // The icons are shared by all dialogs of this class; a picture is fetched when its index first
    // turns up, and later codes with that index reuse it.
    const auto [icon, isNew] = icons.try_emplace(index);
    if (isNew)
        icon->second = CQvCodeImageList::GetCodeIcon(index);
    return icon->second;
}

QTreeWidgetItem* AddItem(QTreeWidgetItem* parent, const QString& text, const QString& status, const QIcon& icon,
                         std::size_t row)
{
    // The constructor puts the item at the end of the parent's children, and the parent owns it
    // from then on.
    auto* item = new QTreeWidgetItem(parent, {text});
    item->setStatusTip(0, status);
    item->setIcon(0, icon);
    item->setData(0, rowRole, static_cast<int>(row));
    return item;
}

// What is typed next replaces the text from `start` on. The cursor stays there, so that long texts show their
// beginning.
void SelectText(QLineEdit& line, int start = 0)
{
    const int end = static_cast<int>(line.text().size());
    // The selection runs backwards from the end: with 10 characters and start 3 it is
    // setSelection(10, -7), which marks 3 to 9 and leaves the cursor at 3.
    line.setSelection(end, start - end);
}

} // namespace

// isFree_ means that neither kinds, codes nor tables narrow the choice; rights and plain vertices
// do not count. In that case the check boxes follow the types remembered in the register, and
// Apply stores them again.
CGSelectCode::CGSelectCode(CGCodeRegister& codes, Choice choice, QWidget* parent)
    : CGDialog(WindowNumber::SelectCode, "selectCode", choice.title.isEmpty() ? u"Katalog kodów"_s : choice.title,
               parent),
      codes_(codes), isFree_(IsAnyKind(choice.kinds) && choice.codes.empty() && choice.tables.empty()),
      combo_(Make<CQvComboBox>("code")), words_(Make<QLineEdit>("words")), next_(Make<QPushButton>("next", u">"_s)),
      tree_(Make<QTreeWidget>("tree")), types_{Make<QCheckBox>("points", u"&punktowe"_s),
                                               Make<QCheckBox>("lines", u"lini&owe"_s),
                                               Make<QCheckBox>("areas", u"po&wierzchniowe"_s),
                                               Make<QCheckBox>("info", u"&niegraficzne"_s)},
      allTypes_(Make<QPushButton>("allTypes", u"W&szystkie"_s))
{
    // The order matters: InitTypes and FindRow read the rows that FillTree makes, and Refresh
    // reads the check boxes. The signals are connected afterwards, so this first filling does not
    // reach the handlers.
    LayOut();
    FillTree(choice);
    InitTypes();
    chosen_ = FindRow(choice.proposed);
    Refresh();

    // The signals activated, textEdited and clicked come from the user and not from changes made
    // by code, so Choose and ShowAllTypes can set the controls without calling these handlers
    // again.
    connect(combo_, &QComboBox::activated, this, [this](int index) {
        Choose(combo_->itemData(index).toInt());
        SelectText(*combo_->lineEdit());
    });
    connect(combo_->lineEdit(), &QLineEdit::textEdited, this, &CGSelectCode::FollowTyping);
    connect(next_, &QPushButton::clicked, this, &CGSelectCode::FindNext);
    connect(tree_, &QTreeWidget::currentItemChanged, this, &CGSelectCode::FollowTree);
    connect(tree_, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem* item) {
        if (IsCode(*item))
            accept();
    });
    for (const QCheckBox* box : types_)
        connect(box, &QCheckBox::clicked, this, &CGSelectCode::Refresh);
    connect(allTypes_, &QPushButton::clicked, this, &CGSelectCode::ShowAllTypes);
}

void CGSelectCode::LayOut()
{
    combo_->setEditable(true);
    combo_->setInsertPolicy(QComboBox::NoInsert);
    // The completer of Qt is removed because FollowTyping does the completing itself.
    combo_->setCompleter(nullptr);
    combo_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    words_->setMaxLength(63);
    next_->setToolTip(u"Znajdź następny"_s);
    next_->setAccessibleName(next_->toolTip());
    tree_->setHeaderHidden(true);
    tree_->setAccessibleName(u"Kody"_s);
    tree_->setMinimumSize(fontMetrics().averageCharWidth() * 70, fontMetrics().lineSpacing() * 16);

    qv::Form form(this);
    form.Row(u"&Kod obiektu:"_s, combo_);
    form.Row(u"&Znajdź:"_s, words_, next_);
    status_ = form.Text({});
    status_->setObjectName("status"_L1);
    status_->setTextFormat(Qt::PlainText);
    // Room for long descriptions, so that the tree does not jump.
    status_->setMinimumHeight(2 * fontMetrics().lineSpacing());
    form.Row(tree_);
    form.Row(types_[0], types_[1], types_[2], types_[3], allTypes_);
    form.Buttons({MakeOk(), MakeCancel()});
}

void CGSelectCode::FillTree(const Choice& choice)
{
    const QIcon categoryIcon = style()->standardIcon(QStyle::SP_DirIcon);
    const QIcon tableIcon = style()->standardIcon(QStyle::SP_FileDialogDetailedView);
    for (const auto& category : codes_.GetCategories()) {
        QTreeWidgetItem* categoryItem = nullptr;
        for (const TABLESTC* table : category->tables) {
            QTreeWidgetItem* tableItem = nullptr;
            for (const CODESTC* code : table->codes) {
                if (!IsAllowed(*code, choice))
                    continue;
                // Groups are made when their first allowed code turns up, so none stays empty.
                // They carry the row that this code is about to get: with 7 rows so far, a new
                // category, its table and the code all carry 7.
                if (!categoryItem)
                    categoryItem = AddItem(tree_->invisibleRootItem(), ToQt(category->name),
                                           ToQt(category->description), categoryIcon, rows_.size());
                if (!tableItem)
                    tableItem =
                        AddItem(categoryItem, ToQt(table->name), ToQt(table->description), tableIcon, rows_.size());
                rows_.push_back(
                    {code, AddItem(tableItem, ToQt(code->name + "  -  " + code->description),
                                   QString::number(code->number) + u' ' + Label(*code), Icon(*code), rows_.size())});
            }
        }
    }
}

void CGSelectCode::InitTypes()
{
    // A narrowed choice takes its types from the codes that were let in, so a box is checked when
    // it has something to show.
    CodeTypes types = isFree_ ? codes_.GetShownTypes() : CodeTypes();
    if (!isFree_)
        for (const Row& row : rows_)
            types |= row.code->type;
    for (std::size_t i = 0; i < types_.size(); ++i)
        types_[i]->setChecked(types.HasAny(typeGroups[i]));

    // When the choice is narrowed, a box without codes is disabled, and so is a single checked
    // one, as clearing it would empty the tree. Kind 3 alone disables all four; kind 5, with lines
    // and areas present, leaves those two to the user.
    const bool isSingleType = std::ranges::count_if(types_, &QCheckBox::isChecked) <= 1;
    for (QCheckBox* box : types_)
        box->setEnabled(isFree_ || (!isSingleType && box->isChecked()));
    allTypes_->setEnabled(isFree_);

    // With one type and one category there is little to look through, so the tree opens down to
    // the codes if there is also one table.
    if (!isFree_ && isSingleType && tree_->topLevelItemCount() == 1) {
        QTreeWidgetItem* category = tree_->topLevelItem(0);
        category->setExpanded(true);
        if (category->childCount() == 1)
            category->child(0)->setExpanded(true);
    }
}

CodeTypes CGSelectCode::ShownTypes() const
{
    CodeTypes types;
    for (std::size_t i = 0; i < types_.size(); ++i)
        if (types_[i]->isChecked())
            types |= typeGroups[i];
    return types;
}

void CGSelectCode::ShowAllTypes()
{
    // setChecked does not send clicked, so Refresh runs once, after the last box.
    for (QCheckBox* box : types_)
        box->setChecked(true);
    Refresh();
}

void CGSelectCode::Refresh()
{
    const CodeTypes types = ShownTypes();
    {
        // Keeps FollowTree from answering if the current item changes while rows are hidden and
        // shown.
        const QSignalBlocker notByUser(tree_);
        for (QTreeWidgetItemIterator item(tree_); *item; ++item)
            (*item)->setHidden(true);
        // Everything was hidden first; a shown code now brings back its table and category, so
        // groups without a shown code stay hidden.
        for (const Row& row : rows_)
            if (types.HasAny(row.code->type))
                for (QTreeWidgetItem* item = row.item; item; item = item->parent())
                    item->setHidden(false);
    }
    // Comes after the hiding, because FillCombo asks IsShown. It also clears the list and its
    // text, which Choose sets again below.
    FillCombo();
    // With nothing chosen, the first recent code that has a row is taken. If its type is hidden,
    // the choice ends up empty.
    for (const CODESTC* recent : codes_.GetRecentCodes())
        if (chosen_ < 0)
            chosen_ = FindRow(recent);
    Choose(IsShown(chosen_) ? chosen_ : -1);
}

void CGSelectCode::FillCombo()
{
    combo_->clear();
    const auto add = [this](int row) { combo_->addItem(Label(*rows_[row].code), row); };
    // Recent codes come first, even those of hidden types, and a shown one appears again at its
    // place in the tree order.
    for (const CODESTC* recent : codes_.GetRecentCodes())
        if (const int row = FindRow(recent); row >= 0)
            add(row);
    for (int row = 0; row < std::ssize(rows_); ++row)
        if (IsShown(row))
            add(row);
}

bool CGSelectCode::IsShown(int row) const
{
    // isHidden tells the item's own flag, so a code in a collapsed group still counts as shown.
    return row >= 0 && !rows_[row].item->isHidden();
}

int CGSelectCode::FindRow(const CODESTC* code) const
{
    // No row holds a null code, so a missing proposal gives -1.
    const auto found = std::ranges::find(rows_, code, &Row::code);
    return found == rows_.end() ? -1 : static_cast<int>(found - rows_.begin());
}

// A number or a whole name means just that code, also when the names of earlier ones begin alike.
int CGSelectCode::FindTyped(std::string_view typed) const
{
    const auto number = qv::ParseInteger(typed);
    int beginning = -1;
    for (int row = 0; row < std::ssize(rows_); ++row) {
        const CODESTC& code = *rows_[row].code;
        if (!IsShown(row))
            continue;
        if (number == code.number || qv::EqualNoCase(code.name, typed))
            return row;
        // A name that merely begins with the text is remembered while the search goes on. With
        // "AB1" in row 0 and "AB" in row 1, "AB" remembers 0 and then returns 1; "A" returns 0.
        if (beginning < 0 && qv::StartsWithNoCase(code.name, typed))
            beginning = row;
    }
    return beginning;
}

// Whether more letters or digits could lead to another code.
bool CGSelectCode::MayGoOn(std::string_view typed, int found) const
{
    for (int row = 0; row < std::ssize(rows_); ++row) {
        const CODESTC& code = *rows_[row].code;
        // Numbers are compared as text, so "12" may go on to 123. The code already found is left
        // out, as it would match itself.
        if (row != found && IsShown(row) &&
            (qv::StartsWithNoCase(code.name, typed) || std::to_string(code.number).starts_with(typed)))
            return true;
    }
    return false;
}

// Every way to choose ends here, so that list, tree and status line agree.
void CGSelectCode::Choose(int row)
{
    chosen_ = row;
    // Cleared for every way of choosing, so FollowTyping has to store the typed text after this
    // call.
    typed_.clear();
    // A recent code of a hidden type can be picked from the list; it is chosen, but the tree then
    // has no current item.
    QTreeWidgetItem* item = IsShown(row) ? rows_[row].item : nullptr;
    if (item != tree_->currentItem()) {
        // Without the blocker FollowTree would call Choose again for the same row.
        const QSignalBlocker notByUser(tree_);
        tree_->setCurrentItem(item);
        if (item)
            tree_->scrollToItem(item);
    }
    // A recent code stands in the list twice, and findData gives the first place. If the current
    // entry already has this row it is kept, so picking the second one does not jump to the first.
    if (row < 0 || combo_->currentData() != row)
        combo_->setCurrentIndex(row < 0 ? -1 : combo_->findData(row));
    // Set even when the index stays the same, because typed text may still stand in the field.
    combo_->setEditText(row < 0 ? QString() : Label(*rows_[row].code));
    combo_->lineEdit()->home(false); // of a long text the beginning tells more
    status_->setText(row < 0 ? QString() : rows_[row].item->statusTip(0));
}

void CGSelectCode::FollowTree(const QTreeWidgetItem* item)
{
    if (item && IsCode(*item))
        Choose(item->data(0, rowRole).toInt());
    else if (item)
        status_->setText(item->statusTip(0));
}

void CGSelectCode::FollowTyping(const QString& typed)
{
    QLineEdit& line = *combo_->lineEdit();
    // Read before Choose, which replaces the text and moves the cursor.
    const int cursor = line.cursorPosition();
    // Text that begins what was typed before counts as deleting. After "sł" the completed rest is
    // selected; Backspace removes it and leaves "sł", which equals typed_, so it is not completed
    // again.
    const bool isDeleting = typed_.startsWith(typed, Qt::CaseInsensitive);
    const std::string text = FromQt(typed);
    const int row = text.empty() ? -1 : FindTyped(text);
    Choose(row);
    typed_ = typed;

    const bool isName = row >= 0 && qv::StartsWithNoCase(rows_[row].code->name, text);
    // The code was given in full, either by its number or by its whole name.
    const bool isWhole = row >= 0 && (!isName || qv::EqualNoCase(rows_[row].code->name, text));
    const bool mayGoOn = isWhole && MayGoOn(text, row);
    // Completing what the user just deleted would bring it back; completing a number would hinder a longer one.
    if (row < 0 || isDeleting || (!isName && mayGoOn)) {
        // Choose has put the label, or nothing, into the field, so the user's own text and cursor
        // are brought back.
        line.setText(typed);
        line.setCursorPosition(cursor);
        return;
    }
    // After "sł" the first 2 letters are kept and the rest of the label is selected, so that
    // further letters replace it. A full name or number that no other shown code continues keeps
    // 0, and the next key starts afresh.
    const int kept = isWhole && !mayGoOn ? 0 : static_cast<int>(typed.size());
    SelectText(line, kept);
}

void CGSelectCode::FindNext()
{
    const QStringList words = qv::DescriptionWords(words_->text());
    if (words.isEmpty())
        return;
    const QTreeWidgetItem* current = tree_->currentItem();
    // On a group the search starts with its first code, otherwise behind the chosen one, or at 0
    // when none is chosen.
    const int start = current && !IsCode(*current) ? current->data(0, rowRole).toInt() : chosen_ + 1;
    const int count = static_cast<int>(rows_.size());
    for (int i = 0; i < count; ++i) {
        // Wraps around: with 10 rows and row 4 chosen it tries 5 to 9 and then 0 to 4, so the
        // present code comes last. Without rows the loop does not run, and nothing is divided by
        // zero.
        const int row = (start + i) % count;
        if (IsShown(row) && qv::Describes(rows_[row].code->description, words))
            return Choose(row);
    }
    status_->setText(u"Żaden z pokazanych kodów nie ma takich słów w opisie."_s);
}

void CGSelectCode::showEvent(QShowEvent* event)
{
    CGDialog::showEvent(event);
    SelectText(*combo_->lineEdit());
    // Choose scrolled while the dialog was still being built, before the tree had its place on the
    // screen.
    if (QTreeWidgetItem* item = tree_->currentItem())
        tree_->scrollToItem(item, QAbstractItemView::PositionAtCenter);
}

void CGSelectCode::accept()
{
    // Enter among the words to find looks for them.
    if (focusWidget() == words_)
        FindNext();
    else
        CGDialog::accept();
}

CQvError CGSelectCode::Apply()
{
    if (chosen_ < 0) {
        combo_->setFocus();
        // The text is looked up in the whole register, to tell a code that is barred here from one
        // that is not known.
        if (const CODESTC* known = codes_.FindCode(FromQt(combo_->currentText())))
            return CQvError(qv::Format(
                "Kodu %s nie można tu wybrać: robota nie ma do niego praw albo należy do innych obiektów."_pl,
                known->name));
        return CQvError("Nie wybrano kodu obiektu."_pl, "Słów z nazwy szuka pole 'Znajdź'."_pl);
    }
    codes_.AddRecentCode(*rows_[chosen_].code);
    // In a narrowed choice the boxes show the caller's limits rather than the user's wish, so they
    // are not remembered.
    if (isFree_)
        codes_.SetShownTypes(ShownTypes());
    return {};
}

const CODESTC* CGSelectCode::GetSelectedCode() const
{
    // The index relies on Apply, which refuses to finish while chosen_ is -1.
    return result() == Accepted ? rows_[chosen_].code : nullptr;
}

std::optional<std::string> qv::ChoosePointCode(CGCodeRegister& codes, std::string_view present, QWidget* parent)
{
    // The number of the kind in Choice::kinds. Plain vertices are not asked for, so they are not
    // offered.
    constexpr int ofPoints = 2;
    CGSelectCode catalogue(
        codes,
        {.kinds = {ofPoints}, .rights = CodeRight::Insert, .proposed = codes.GetCodeByName(present, CodeRight::Insert)},
        parent);
    if (catalogue.exec() != QDialog::Accepted || !catalogue.GetSelectedCode())
        return {};
    // The name is copied into the result, so it does not depend on the dialog, which ends here.
    return catalogue.GetSelectedCode()->name;
}
