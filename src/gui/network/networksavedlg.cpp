/*
 * Asks whether computed or fixed points are saved, and whether only the selected ones. The
 * constructor draws the first choice from the offer and locks what the offer lacks. FollowChoice
 * then fits the box for selected rows to each new choice.
 */
#include "gui/network/networksavedlg.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

// Starts with Computed only if there are such points and they are preferred or stand alone. With
// both kinds and no preference it is Fixed.
CHNetworkSave2BaseDlg::CHNetworkSave2BaseDlg(const NetworkSaveOffer& offer, QWidget* parent)
    : CGDialog(WindowNumber::NetworkSave, "saveNetworkPoints", u"Do bazy"_s, parent), offer_(offer),
      choice_(offer.hasComputed && (offer.prefersComputed || !offer.hasFixed) ? Computed : Fixed),
      onlySelected_(offer.prefersSelected), points_(new QButtonGroup(this))
{
    auto* computed = Make<QRadioButton>("computed", u"Punkty &obliczone"_s);
    auto* fixed = Make<QRadioButton>("fixed", u"Punkty &stałe"_s);
    computed->setEnabled(offer.hasComputed);
    fixed->setEnabled(offer.hasFixed);
    points_->addButton(computed, Computed);
    points_->addButton(fixed, Fixed);
    Fields().Option(points_, choice_);
    selectedRows_ = Make<QCheckBox>("onlySelected", u"&Tylko zaznaczone punkty"_s);
    Fields().Check(selectedRows_, onlySelected_);
    connect(points_, &QButtonGroup::idToggled, this, &CHNetworkSave2BaseDlg::FollowChoice);

    qv::Form form(this);
    qv::Form group = form.Group(u"Zapisz do bazy danych:"_s);
    group.Row(computed);
    group.Row(fixed);
    form.Row(selectedRows_);
    form.Buttons({MakeOk(), MakeCancel()});
    // Needed at the start too: the offer may prefer selected rows where the chosen kind has none.
    FollowChoice();
}

void CHNetworkSave2BaseDlg::FollowChoice()
{
    const bool canSelect = points_->checkedId() == Computed ? offer_.hasSelectedComputed : offer_.hasSelectedFixed;
    selectedRows_->setEnabled(canSelect);
    // A locked box that stayed checked would still be stored as true.
    if (!canSelect)
        selectedRows_->setChecked(false);
}
