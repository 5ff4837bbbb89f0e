/*
 * Lets the user move columns between two lists, the unused ones and the ones to sort by, and give
 * each chosen one a direction. The items themselves hold the state: each carries an index into
 * columns_, and a chosen one its direction too. Moving an item takes it out of one list and makes
 * a new one in the other, then UpdateButtons fits the buttons to the current rows. keys_ stays
 * untouched until Apply rebuilds it from the chosen list, top to bottom.
 */
#include "qvcontrols/lists/selectsortcolumnsdlg.h"

#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QStyle>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// An index into columns_, not the column number that a CSortCol holds; KeyAt translates between
// them.
constexpr int columnRole = Qt::UserRole;
constexpr int directionRole = Qt::UserRole + 1;

} // namespace

CSelectSortColumnsDlg::CSelectSortColumnsDlg(const std::vector<Column>& columns, std::vector<CSortCol>& keys,
                                             QWidget* parent)
    : CQvDialog("selectSortColumns", u"Sortowanie"_s, parent), columns_(columns), keys_(keys)
{
    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(3);
    others_ = Make<QListWidget>("others");
    parts[0].Text(u"&Kolumny:"_s)->setBuddy(others_);
    parts[0].Row(others_);
    add_ = Make<QPushButton>("add", u"&Dodaj ->"_s);
    remove_ = Make<QPushButton>("remove", u"<- &Usuń"_s);
    parts[1].Text({});
    parts[1].Row(add_);
    parts[1].Row(remove_);
    chosen_ = Make<QListWidget>("chosen");
    parts[2].Text(u"&Sortuj według:"_s)->setBuddy(chosen_);
    parts[2].Row(chosen_);
    ascending_ = Make<QRadioButton>("ascending", u"&rosnącym"_s);
    descending_ = Make<QRadioButton>("descending", u"&malejącym"_s);
    parts[2].Text(u"Sortuj w porządku:"_s);
    parts[2].Row(ascending_, descending_);
    form.Buttons({MakeOk(), MakeCancel()});

    for (int i = 0; i < int(columns_.size()); ++i)
        if (std::ranges::find(keys, columns_[std::size_t(i)].column, &CSortCol::column) == keys.end())
            AddOther(i);
    others_->setCurrentRow(0);
    // AddKey relies on finding its column, so keys for columns that are not offered are left out
    // here, and Apply drops them from keys_.
    for (const CSortCol& key : keys)
        if (std::ranges::find(columns_, key.column, &Column::column) != columns_.end())
            AddKey(chosen_->count(), key);

    connect(add_, &QAbstractButton::clicked, this, &CSelectSortColumnsDlg::AddChosen);
    connect(others_, &QListWidget::itemDoubleClicked, this, &CSelectSortColumnsDlg::AddChosen);
    connect(remove_, &QAbstractButton::clicked, this, &CSelectSortColumnsDlg::RemoveChosen);
    connect(chosen_, &QListWidget::itemDoubleClicked, this, &CSelectSortColumnsDlg::RemoveChosen);
    // clicked comes only from the user, so the setChecked in UpdateButtons does not lead back into
    // SetDirection.
    connect(ascending_, &QAbstractButton::clicked, this, [this] { SetDirection(1); });
    connect(descending_, &QAbstractButton::clicked, this, [this] { SetDirection(-1); });
    connect(others_, &QListWidget::currentRowChanged, this, &CSelectSortColumnsDlg::UpdateButtons);
    connect(chosen_, &QListWidget::currentRowChanged, this, &CSelectSortColumnsDlg::UpdateButtons);
    UpdateButtons();
}

// The other columns stay in the order of the list.
void CSelectSortColumnsDlg::AddOther(int index)
{
    // With the indexes 0 and 3 in the list, index 2 goes to place 1.
    int place = 0;
    while (place < others_->count() && others_->item(place)->data(columnRole).toInt() < index)
        ++place;
    auto* item = new QListWidgetItem(columns_[std::size_t(index)].title);
    item->setData(columnRole, index);
    others_->insertItem(place, item);
}

void CSelectSortColumnsDlg::AddKey(int place, const CSortCol& key)
{
    const auto column = std::ranges::find(columns_, key.column, &Column::column);
    auto* item = new QListWidgetItem(column->title);
    item->setData(columnRole, int(column - columns_.begin()));
    item->setData(directionRole, key.direction);
    item->setIcon(style()->standardIcon(key.direction < 0 ? QStyle::SP_ArrowDown : QStyle::SP_ArrowUp));
    chosen_->insertItem(place, item);
}

// The row must exist, so callers check for -1 or rely on disabled buttons.
CSortCol CSelectSortColumnsDlg::KeyAt(int row) const
{
    const QListWidgetItem* item = chosen_->item(row);
    return {columns_[item->data(columnRole).toUInt()].column, item->data(directionRole).toInt()};
}

void CSelectSortColumnsDlg::AddChosen()
{
    const int row = others_->currentRow();
    if (row < 0)
        return;
    const std::unique_ptr<QListWidgetItem> item(others_->takeItem(row));
    const int column = columns_[item->data(columnRole).toUInt()].column;
    const int place = chosen_->currentRow();
    // The new key goes in front of the current one, or to the end without one, and starts
    // ascending.
    AddKey(place < 0 ? chosen_->count() : place, {column, 1});
    // After the last of three items is taken, row 2 becomes 1; an emptied list gets -1, which
    // means no current row.
    others_->setCurrentRow(std::min(row, others_->count() - 1));
    UpdateButtons();
}

void CSelectSortColumnsDlg::RemoveChosen()
{
    const int row = chosen_->currentRow();
    if (row < 0)
        return;
    const std::unique_ptr<QListWidgetItem> item(chosen_->takeItem(row));
    AddOther(item->data(columnRole).toInt());
    chosen_->setCurrentRow(std::min(row, chosen_->count() - 1));
    UpdateButtons();
}

// Replaces the item, so that its icon changes too. Row and column are read first, because taking
// the item moves the current row; setting it again at the end also brings the radio buttons back
// to this key.
void CSelectSortColumnsDlg::SetDirection(int direction)
{
    const int row = chosen_->currentRow();
    const int column = KeyAt(row).column;
    delete chosen_->takeItem(row);
    AddKey(row, {column, direction});
    chosen_->setCurrentRow(row);
}

void CSelectSortColumnsDlg::UpdateButtons()
{
    const int row = chosen_->currentRow();
    add_->setEnabled(others_->currentRow() >= 0);
    for (QAbstractButton* button : {remove_, ascending_, descending_})
        button->setEnabled(row >= 0);
    // Only a direction below 0 counts as descending, as for the icon in AddKey.
    if (row >= 0)
        (KeyAt(row).direction < 0 ? descending_ : ascending_)->setChecked(true);
}

CQvError CSelectSortColumnsDlg::Apply()
{
    keys_.clear();
    for (int row = 0; row < chosen_->count(); ++row)
        keys_.push_back(KeyAt(row));
    return {};
}
