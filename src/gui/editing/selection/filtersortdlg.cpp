#include "gui/editing/selection/filtersortdlg.h"

#include "qvcommon/text/qttext.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The selection stays where it was, so that several fields in a row take one key each.
void Fill(QListWidget& list, const std::vector<const FIELDDEFSTC*>& fields, QPushButton& button)
{
    const int row = list.currentRow();
    list.clear();
    for (const FIELDDEFSTC* field : fields)
        list.addItem(ToQt(field->label));
    if (!fields.empty())
        list.setCurrentRow(std::clamp(row, 0, list.count() - 1));
    button.setEnabled(!fields.empty());
}

} // namespace

CFilterSortDlg::CFilterSortDlg(QUERYSTC& query, std::vector<const FIELDDEFSTC*> offered, QWidget* parent)
    : CGDialog(WindowNumber::FilterSort, "filterSort", u"Sortuj"_s, parent), query_(query),
      offered_(std::move(offered)), chosen_(query.sortFields), offeredList_(Make<QListWidget>("offered")),
      add_(Make<QPushButton>("add", u"&Dodaj ->"_s)), remove_(Make<QPushButton>("remove", u"<- &Usuń"_s)),
      chosenList_(Make<QListWidget>("chosen")), ascending_(Make<QRadioButton>("ascending", u"rosnącym"_s)),
      descending_(Make<QRadioButton>("descending", u"malejącym"_s))
{
    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(3);
    parts[0].Text(u"&Atrybut:"_s)->setBuddy(offeredList_);
    parts[0].Row(offeredList_);
    parts[1].Text({});
    parts[1].Row(add_);
    parts[1].Row(remove_);
    parts[2].Text(u"&Sortuj według:"_s)->setBuddy(chosenList_);
    parts[2].Row(chosenList_);
    form.Row(u"Sortuj w porządku:"_s, ascending_, descending_);
    form.Buttons({MakeOk(), MakeCancel()});
    offeredList_->setAccessibleName(u"Atrybut"_s);
    chosenList_->setAccessibleName(u"Sortuj według"_s);
    ascending_->setAccessibleName(ascending_->text());
    descending_->setAccessibleName(descending_->text());

    (query.descending ? descending_ : ascending_)->setChecked(true);
    FillLists();
    connect(add_, &QPushButton::clicked, this, &CFilterSortDlg::AddField);
    connect(offeredList_, &QListWidget::itemDoubleClicked, this, &CFilterSortDlg::AddField);
    connect(remove_, &QPushButton::clicked, this, &CFilterSortDlg::RemoveField);
    connect(chosenList_, &QListWidget::itemDoubleClicked, this, &CFilterSortDlg::RemoveField);
}

std::vector<const FIELDDEFSTC*> CFilterSortDlg::NotChosen() const
{
    std::vector<const FIELDDEFSTC*> fields = offered_;
    std::erase_if(fields, [&](const FIELDDEFSTC* field) { return std::ranges::count(chosen_, field) > 0; });
    return fields;
}

void CFilterSortDlg::FillLists()
{
    Fill(*offeredList_, NotChosen(), *add_);
    Fill(*chosenList_, chosen_, *remove_);
}

void CFilterSortDlg::AddField()
{
    if (const int row = offeredList_->currentRow(); row >= 0)
        chosen_.push_back(NotChosen()[static_cast<std::size_t>(row)]);
    FillLists();
}

void CFilterSortDlg::RemoveField()
{
    if (const int row = chosenList_->currentRow(); row >= 0)
        chosen_.erase(chosen_.begin() + row);
    FillLists();
}

CQvError CFilterSortDlg::Apply()
{
    query_.sortFields = chosen_;
    query_.descending = descending_->isChecked();
    return {};
}
