#include "qvcontrols/controls/checklistbox.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/hyperlink.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/test/windows.h"

#include <gmock/gmock.h>

using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

class AllControls : public CQvDialog
{
public:
    AllControls() : CQvDialog("controls", u"Kontrolki"_s)
    {
        qv::Form form(this);
        auto* combo = Make<CQvComboBox>("combo");
        combo->addItems({u"1:500"_s, u"Układ 2000 strefa 7"_s});
        form.Row(u"&Lista:"_s, combo);
        auto* checks = Make<CQvCheckComboBox>("checks");
        checks->addItems({u"10 - Działki"_s, u"20 - Budynki"_s, u"30 - Użytki"_s});
        checks->SetCheck(0, true);
        checks->SetCheck(2, true);
        form.Row(u"&Warstwy:"_s, checks);
        auto* yellow = Make<CQvColorButton>("yellow");
        yellow->SetButtonColor(qv::Colour::FromRgb(255, 255, 0));
        auto* values = Make<CQvColorButton>("values", CQvColorButton::Options{.showValues = true});
        values->SetButtonColor(qv::Colour::FromRgb(0, 0, 120));
        auto* flat = Make<CQvColorButton>("flat", CQvColorButton::Options{.flat = true});
        flat->SetButtonColor(qv::Colour::FromRgb(200, 0, 0));
        form.Row(u"&Kolory:"_s, Make<CQvColorButton>("asLayer"), yellow, values, flat);
        auto* extended = Make<CQvExtColorButton>("extended", u"Kolor &tła"_s);
        extended->SetButtonColor(qv::Colour::FromRgb(0, 160, 90));
        form.Row(extended);
        auto* date = Make<CQvDateTimeCtrl>("date", CQvDateTimeCtrl::DateAndTime, true);
        date->SetDateTime(CQvDateTime(2024, 5, 6, 13, 45));
        form.Row(u"&Data:"_s, date, Make<CQvDateTimeCtrl>("noDate", CQvDateTimeCtrl::Date, true));
        auto* split = Make<CQvMenuButton>("split", CQvMenuButton::Split);
        split->AddCommand(1, u"Raport &skrócony"_s);
        auto* drop = Make<CQvMenuButton>("drop", CQvMenuButton::DropDown);
        drop->setText(u"&Zmiany"_s);
        form.Row(split, drop);
        auto* list = Make<CQvCheckListBox>("list");
        list->AddItem(u"Żółwin"_s, true);
        list->AddItem(u"Łąki"_s);
        form.Row(list);
        form.Row(Make<CHyperLink>("link", u"Geoportal"_s, u"https://www.geoportal.gov.pl"_s));
    }
};

} // namespace

TEST(Look, NothingIsCutOff)
{
    EXPECT_THAT(qv::test::CheckLook(u"controls"_s, [] { return std::make_unique<AllControls>(); }), IsEmpty());
}
