/*
 * Asks what is to be settled against which parcels and how to round, then computes the result and
 * opens it in a window of its own. A choice of parcels passes through TakeParcels, which drops
 * those that cannot serve for the current kind. Apply filters them once more, gathers the objects
 * of the classifying codes, settles the areas and hands result, rules and codes over to
 * CAccountResultDlg. From the gathering on the dialog is hidden, and a path that returns to the
 * user must show it again.
 */
#include "gui/settlement/accountparamdlg.h"

#include "core/attributes/units.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/picks/singlewindow.h"
#include "gui/settlement/accountresultdlg.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/busy.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using qv::SettlementKind;

CAccountParamDlg::CAccountParamDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::AccountParam, "settlement", u"Rozliczanie obiektów powierzchniowych"_s)
{
    qv::Form form(this);
    kinds_ = Fields().Choice(Make<CQvComboBox>("kind"), kind_,
                             {{u"Kontury klasyfikacyjne i użytki w działkach"_s, SettlementKind::ContoursAndUses},
                              {u"Klasoużytki w działkach"_s, SettlementKind::LandClasses},
                              {u"Działki w nowych i projektowanych działkach"_s, SettlementKind::OldParcels}});
    form.Row(u"&Rozliczane obiekty:"_s, kinds_);
    count_ = Make<QLineEdit>("count", u"0"_s);
    count_->setReadOnly(true);
    auto* choose = Make<QPushButton>("choose", u"&Wybierz..."_s);
    form.Row(u"Wybrano obiektów rozliczających:"_s, count_, choose);
    std::vector<std::pair<QString, int>> decimals;
    // Each entry shows as many decimals as it stands for: 3 gives "0.123", and 0 gives "0" without
    // a point. The digits in the text limit the choice to eight.
    for (int i = 0; i <= 8; ++i)
        decimals.emplace_back(i == 0 ? u"0"_s : u"0."_s + u"12345678"_s.first(i), i);
    form.Row(u"&Precyzja wyników:"_s, Fields().Choice(Make<CQvComboBox>("decimals"), decimals_, decimals));
    std::vector<std::pair<QString, int>> units;
    for (const int unit : {4, 2, 1})
        units.emplace_back(ToQt(UnitName(unit)), unit);
    form.Row(u"&Jednostka:"_s, Fields().Choice(Make<CQvComboBox>("unit"), unit_, units));
    form.Row(Fields().Check(Make<QCheckBox>("corrected", u"&Uwzględnij poprawkę odwzorowawczą"_s), isCorrected_));
    qv::Form rounding = form.Group(u"Poprawianie błędów zaokrągleń"_s);
    auto* methods = new QButtonGroup(this);
    for (const auto& [name, text, method] : {std::tuple("absolute", u"Bł. &bezwzględny"_s, QvRoundErrType::Absolute),
                                             {"relative", u"Bł. w&zględny"_s, QvRoundErrType::Relative},
                                             {"bySize", u"Wg p&owierzchni"_s, QvRoundErrType::BySize}}) {
        auto* button = Make<QRadioButton>(name, text);
        // The id of a button is the value of its method, which ties the group to rounding_.
        methods->addButton(button, static_cast<int>(method));
        rounding.Row(button);
    }
    Fields().Option(methods, rounding_);
    form.Buttons({MakeOk(), MakeCancel()});
    // Connected after the fields are made, because KindChosen may go on to TakeParcels, which
    // writes to count_.
    connect(kinds_, &QComboBox::currentIndexChanged, this, &CAccountParamDlg::KindChosen);
    connect(choose, &QPushButton::clicked, this, &CAccountParamDlg::ChooseParcels);
}

// Only new parcels are settled against old ones, so a choice holds for either kind alone.
void CAccountParamDlg::KindChosen()
{
    const auto kind = static_cast<SettlementKind>(kinds_->currentData().toInt());
    // kind_ must still hold the previous kind here. Going from contours to land classes keeps the
    // parcels, while going to old parcels or back from them empties the choice.
    if ((kind == SettlementKind::OldParcels) != (kind_ == SettlementKind::OldParcels))
        TakeParcels({});
    kind_ = kind;
}

void CAccountParamDlg::ChooseParcels()
{
    ObjectChoice choice;
    choice.limits.kind = OBJSEL::Areas;
    // A code that the register lacks is left out, so one of the two is enough to go on.
    for (const char* name : {"GESDZI", "GPSDZI"})
        if (const CODESTC* code = Document().Register().GetCodeByName(name))
            choice.limits.codes.push_back(code->number);
    if (choice.limits.codes.empty()) {
        QvMessageBox(u"Nie znaleziono w rejestrach kodu działki - GESDZI!"_s, {.icon = QvIcon::Warning});
        return;
    }
    choice.title = u"Wybór obiektów rozliczających"_s;
    // The chosen objects go through TakeParcels like the rest, so parcels unfit for the current
    // kind are dropped and the count shows what is left.
    choice.chosen = [this](const std::vector<OBJHANDLE>& parcels) { TakeParcels(parcels); };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void CAccountParamDlg::TakeParcels(std::vector<OBJHANDLE> parcels)
{
    // The list is taken by value, so Apply can pass parcels_ itself to have it checked again.
    // Handles whose object is gone or no longer active are dropped.
    std::erase_if(parcels, [this](OBJHANDLE handle) {
        const MapObject* parcel = Database().GetLiveObject(handle);
        if (!parcel || !parcel->active) // its parts stand for a removed one
            return true;
        // Just a GESDZI parcel without the Entered flag counts as old, and it is dropped only when
        // new parcels are settled against old ones. For the other kinds it may stay.
        const bool isOld = parcel->code->name == "GESDZI" && !parcel->flags.Has(ObjectFlag::Entered);
        return kind_ == SettlementKind::OldParcels && isOld;
    });
    parcels_ = std::move(parcels);
    count_->setText(QString::number(parcels_.size()));
}

CQvError CAccountParamDlg::Apply()
{
    // The map can change while the dialog is open. Of 5 chosen parcels with 2 divided since, 3 are
    // left and gone is 2. The shortened list is kept, so confirming again goes on with those 3.
    const std::size_t chosen = parcels_.size();
    TakeParcels(parcels_);
    if (const std::size_t gone = chosen - parcels_.size(); gone > 0) { // divided, say, while this window stood open
        qv::LeadTo(findChild<QPushButton*>(u"choose"_s));
        return CQvError(qv::Format("Wybrane działki, które od tego czasu podzielono lub usunięto: %i.\n"
                                   "Wybierz działki, które są na ich miejscu."_pl,
                                   gone));
    }
    if (parcels_.empty()) {
        qv::LeadTo(findChild<QPushButton*>(u"choose"_s));
        return CQvError("Nie wybrano obiektów rozliczających!"_pl);
    }
    const qv::ClassifyingCodes codes = Codes();
    // Missing codes are reported, but the settlement goes on with those that were found.
    if (!codes.missing.empty())
        QvMessageBox(codes.missing, {.icon = QvIcon::Warning});
    if (codes.codes.empty())
        return {};
    hide();
    // The lambda refers to locals and members, which is possible because the result is waited for
    // here.
    const qv::SettlementInput input =
        qv::Beside([&] { return GatherSettlement(Database(), parcels_, codes.codes, unit_); });
    if (input.withoutKey > 0 &&
        !QvAskYesNo(
            u"Obiekty, których opisu nie można utworzyć: %1\n%2\n\nCzy rozliczyć je bez opisu?"_s.arg(input.withoutKey)
                .arg(ToQt(input.keyError.GetMessage())),
            QvButton::Yes)) {
        show();
        return CQvError::Cancelled();
    }
    const qv::SettlementRules rules{decimals_, ValueFromBaseUnit(unit_, 1), isCorrected_, rounding_};
    const auto host = Place().MakeHost(u"Rozliczanie powierzchni"_s);
    host->BeginStep("Rozliczanie działek..."_pl);
    auto settled = SettleAreas(input.parcels, input.classified, rules,
                               [&host](double percent) { return host->Progress(percent); });
    // No result means that the settlement was broken off, so the dialog comes back with its fields
    // as they were.
    if (!settled) {
        show();
        return CQvError::Cancelled();
    }
    std::string names;
    std::vector<const CODESTC*> settledCodes;
    for (const qv::ClassifyingCode& code : codes.codes) {
        // The space before each name separates it from the previous one, and the first from the
        // colon in the message below.
        names += ' ' + code.code->name;
        settledCodes.push_back(code.code);
    }
    // Contours may lie all around the parcels.
    if (std::ranges::all_of(*settled, [](const qv::SettledParcel& parcel) { return parcel.pieces.empty(); })) {
        show();
        qv::LeadTo(kinds_);
        return CQvError("Nie ma czego rozliczyć: w wybranych działkach nie leży żaden obiekt o kodach:"_pl + names +
                        ".\nWybierz inny rodzaj rozliczanych obiektów."_pl);
    }
    // Faulty geometry is a warning and no obstacle: the result opens all the same.
    if (!input.faulty.empty())
        QvMessageBox(u"Niektóre obiekty wybrane do rozliczenia mają błędną geometrię!\n"
                     "Proszę uruchomić analizę obiektów."_s,
                     {.icon = QvIcon::Warning});
    // The result window gets a token of its own for the running command, since it stays open after
    // this dialog. The codes go along so that it can tell which later changes of the map matter.
    qv::OpenModeless<CAccountResultDlg>(std::make_shared<RunningCommand>(Place().Running(), Command::SettleAreas),
                                        Place(), std::move(*settled), rules, unit_,
                                        "Rozliczanie obiektów o kodach: "_pl + names, std::move(settledCodes));
    return {};
}

void qv::RegisterSettlement(Workplace& place)
{
    const auto open = [&place](RunningToken running) { OpenSingle<CAccountParamDlg>(place, std::move(running)); };
    place.Commands().SetHandler(Command::SettleAreas, {.run = open, .needs = CommandNeed::CoordinateSystem});
}
