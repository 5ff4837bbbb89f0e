/*
 * Fills a tick list with the given groups in their order, so that a row number doubles as the
 * position in the caller's list, and turns OK down with a beep while no row is ticked.
 */
#include "gui/editing/selection/selectobjsfiltercopydlg.h"

#include "qvcontrols/controls/checklistbox.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

CSelectObjsFilterCopyDlg::CSelectObjsFilterCopyDlg(const QStringList& groups, QWidget* parent)
    : CGDialog(WindowNumber::SelectObjsFilterCopy, "selectObjsFilterCopy", u"Kopiuj filtr"_s, parent),
      groups_(Make<CQvCheckListBox>("groups"))
{
    for (const QString& group : groups)
        groups_->AddItem(group);
    groups_->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);

    qv::Form form(this);
    groups_->setAccessibleName(form.Text(u"Kopiuj filtr dla grup:"_s)->text());
    form.Row(groups_);
    form.Buttons({MakeOk(), MakeCancel()});
}

// Ticking the first and third of three groups gives {0, 2}: ascending, without duplicates, and
// empty when none is ticked.
std::vector<int> CSelectObjsFilterCopyDlg::GetTicked() const
{
    std::vector<int> ticked;
    for (int row = 0; row < groups_->count(); ++row)
        if (groups_->GetCheck(row))
            ticked.push_back(row);
    return ticked;
}

void CSelectObjsFilterCopyDlg::accept()
{
    if (GetTicked().empty())
        QApplication::beep();
    else
        CGDialog::accept();
}
