/*
 * A dialog that analyses either chosen objects or all of them and lists the faulty ones. The form
 * is tied to scope_ and showsWarnings_, and Choose fills chosen_ through a callback. Apply gathers
 * the objects, drops those that are gone, runs the analysis with progress and passes the result to
 * the list window, or says that nothing was found.
 */
#include "gui/editing/lists/checkobjsdefdlg.h"

#include "core/checks/objectanalysis.h"
#include "core/exchange/fileerrors.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/dialoghost.h"
#include "gui/shell/workplace.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// Free points are looked for as well as faults in the definitions.
constexpr AnalysisParts everything = ObjectDefinition | AnalysisPart::FreePoints;

// Nothing when the user stopped it.
std::optional<std::vector<OBJHANDLE>> FindFaulty(const CGDatabase& database, std::span<const OBJHANDLE> objects,
                                                 bool withWarnings)
{
    qv::DialogHost host(u"Analiza obiektów"_s);
    host.BeginStep("Analiza obiektów"_pl);
    // What Progress returns goes back to the analysis, which is how a stop by the user reaches it.
    const auto found =
        qv::AnalyseObjects(database, objects, everything, [&](double percent) { return host.Progress(percent); });
    // A stopped analysis must not look like one without findings, so it gives no value and not an
    // empty list.
    if (!found)
        return std::nullopt;
    std::vector<OBJHANDLE> faulty;
    // Warnings are dropped after the analysis, so leaving them out changes the list and not the
    // work done.
    for (const qv::FaultyObject& object : *found)
        if (withWarnings || !object.isWarning)
            faulty.push_back(object.object);
    return faulty;
}

} // namespace

CCheckObjsDefDlg::CCheckObjsDefDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::CheckObjsDef, "checkObjects", u"Analiza obiektów"_s),
      chosenOnly_(Make<QRadioButton>("chosen", u"Wy&brane"_s)), count_(new QLabel(u"Wybrano 0 obiektów."_s))
{
    auto* scope = new QButtonGroup(this);
    auto* allActive = Make<QRadioButton>("active", u"Wszystkie &aktywne"_s);
    // The button ids are the Scope values, which is how the group and scope_ understand each
    // other.
    scope->addButton(chosenOnly_, static_cast<int>(Scope::Chosen));
    scope->addButton(allActive, static_cast<int>(Scope::AllActive));
    Fields().Option(scope, scope_);
    auto* choose = Make<QPushButton>("choose", u"&Wybierz..."_s);
    connect(choose, &QPushButton::clicked, this, &CCheckObjsDefDlg::Choose);

    qv::Form form(this);
    form.Row(chosenOnly_);
    form.Row(count_, choose);
    form.Row(allActive);
    form.Row(Fields().Check(Make<QCheckBox>("warnings", u"Wyświetlaj &ostrzeżenia"_s), showsWarnings_));
    form.Buttons({MakeOk(), MakeCancel()});
}

void CCheckObjsDefDlg::Choose()
{
    ObjectChoice choice;
    // A new choice replaces the former one and is not added to it. It also switches the scope, so
    // the chosen objects are the ones analysed on OK.
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) {
        chosen_ = objects;
        count_->setText(u"Wybrano %1 obiektów."_s.arg(chosen_.size()));
        chosenOnly_->setChecked(true);
    };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

std::vector<OBJHANDLE> CCheckObjsDefDlg::ObjectsToCheck() const
{
    if (scope_ == Scope::Chosen)
        return chosen_;
    std::vector<OBJHANDLE> all;
    Database().ForEachObject(OBJSEL::All, [&](const MapObject& object) { all.push_back(object.handle); });
    return all;
}

CQvError CCheckObjsDefDlg::Apply()
{
    std::vector<OBJHANDLE> objects = ObjectsToCheck();
    // Objects may have been removed while this modeless dialog stood open after the choice. Only
    // the local copy is thinned out, and chosen_ keeps its handles.
    std::erase_if(objects, [this](OBJHANDLE object) { return !Database().GetLiveObject(object); });
    if (objects.empty()) // what was not looked at is not sound
        return CQvError(scope_ == Scope::Chosen ? "Nie wybrano obiektów do analizy."_pl
                                                : "W robocie nie ma obiektów do analizy."_pl);
    // The dialog gives way to the progress and the results. It comes back when the user stops the
    // analysis, with the settings still there for another try, and the stop is returned as an
    // error so that it does not pass for a finished analysis.
    hide();
    const auto faulty = FindFaulty(Database(), objects, showsWarnings_);
    if (!faulty) {
        show();
        return qv::StoppedByUser();
    }
    if (faulty->empty())
        QvMessageBox(u"Nie znaleziono błędnych obiektów."_s, {.icon = QvIcon::Information});
    else
        OpenMultiEditObj(Place(), *faulty, CGMultiEditObj::Mode::Analysis);
    return {};
}

void qv::RegisterObjectAnalysis(qv::Workplace& place)
{
    const auto open = [&place](RunningToken running) { OpenModeless<CCheckObjsDefDlg>(std::move(running), place); };
    place.Commands().SetHandler(Command::AnalyseObjects, {.run = open, .needs = CommandNeed::CoordinateSystem});
}
