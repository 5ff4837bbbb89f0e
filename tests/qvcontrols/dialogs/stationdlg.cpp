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
    // One line for each field: its label, its control and the value that it edits. The order is that of the Tab key.
    qv::Form form(this);
    form.Row(u"&Numer:"_s, Fields().Text(Make<QLineEdit>("name"), edited_.name, {.maxLength = 12, .required = true}));

    qv::Form place = form.Group(u"Położenie"_s);
    const qv::RealRules inPoland{.decimals = 3, .min = 5'400'000, .max = 8'600'000};
    place.Row(u"&X:"_s, Fields().Real(Make<QLineEdit>("north"), edited_.north, inPoland));
    place.Row(u"&Y:"_s, Fields().Real(Make<QLineEdit>("east"), edited_.east, inPoland));

    // Controls that are needed later are kept; several may share a row.
    kind_ = Make<QComboBox>("kind");
    Fields().Choice(kind_, edited_.kind, {{u"Naziemne"_s, StationKind::Ground}, {u"Wieża"_s, StationKind::Tower}});
    height_ = Make<QLineEdit>("height");
    Fields().Real(height_, edited_.height, {.decimals = 2, .min = 0, .max = 500, .empty = 1e30});
    form.Row(u"&Rodzaj:"_s, kind_, height_);

    form.Row(Fields().Check(Make<QCheckBox>("fixed", u"&Punkt stały"_s), edited_.fixed));
    form.Buttons({MakeOk(), MakeCancel()});

    connect(kind_, &QComboBox::currentIndexChanged, this, &StationDlg::UpdateState);
    UpdateState();
}

// A disabled field is neither checked nor read.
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
