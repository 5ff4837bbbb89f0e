#include "stationdlg.h"

#include "qvcommon/text/codepage.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

StationDlg::StationDlg(Station& station, QWidget* parent)
    : CQvDialog("station", u"Stanowisko"_s, parent), station_(station), edited_(station)
{
    // 1. The controls, in the order of the Tab key, each bound to its value.
    auto* name = Make<QLineEdit>("name");
    Fields().Text(name, edited_.name, {.maxLength = 12, .required = true});
    auto* north = Make<QLineEdit>("north");
    Fields().Real(north, edited_.north, {.decimals = 3, .min = 5'400'000, .max = 6'100'000});
    auto* east = Make<QLineEdit>("east");
    Fields().Real(east, edited_.east, {.decimals = 3});
    kind_ = Make<QComboBox>("kind");
    Fields().Choice(kind_, edited_.kind, {{u"Naziemne"_s, StationKind::Ground}, {u"Wieża"_s, StationKind::Tower}});
    height_ = Make<QLineEdit>("height");
    Fields().Real(height_, edited_.height, {.decimals = 2, .min = 0, .max = 500, .empty = 1e30});
    auto* fixed = Make<QCheckBox>("fixed", u"&Punkt stały"_s);
    Fields().Check(fixed, edited_.fixed);

    // 2. Their places.
    qv::Form form(this);
    form.Row(u"&Numer:"_s, name);
    qv::Form place = form.Group(u"Położenie"_s);
    place.Row(u"&X:"_s, north);
    place.Row(u"&Y:"_s, east);
    form.Row(u"&Rodzaj:"_s, kind_, height_);
    form.Row(fixed);
    form.Buttons({MakeOk(), MakeCancel()});

    // 3. What depends on what.
    connect(kind_, &QComboBox::currentIndexChanged, this, &StationDlg::UpdateState);
    UpdateState();
}

void StationDlg::UpdateState()
{
    height_->setEnabled(kind_->currentData() == int(StationKind::Tower));
}

CQvError StationDlg::Apply()
{
    if (edited_.kind == StationKind::Tower && edited_.height == 1e30)
        return CQvError("Podaj wysokość wieży."_pl);
    station_ = edited_;
    return {};
}
