#include "gui/transformation/coordinatetransdlg.h"

#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "core/transformation/systemtransformation.h"
#include "gui/editing/record/record.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/ucslists.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

// --- Look

CCoordinateTrans::CCoordinateTrans(qv::Workplace& place)
    : MapDialog(place, WindowNumber::CoordinateTrans, "transformation", u"Transformacja współrzędnych"_s)
{
    qv::Form form(this);
    const QList<qv::Form> columns = form.Columns(2);
    qv::Form method = columns[0], purpose = columns[1];
    MakeMethod(method);
    MakePurpose(purpose);
    MakePoints(form);
    MakeReport(form);
    form.Buttons({MakeOk(), MakeCancel()});
    WayChosen();
}

void CCoordinateTrans::MakeMethod(qv::Form& form)
{
    way_ = Make<QComboBox>("method");
    way_->addItem(u"Afiniczna"_s, static_cast<int>(Way::Affine));
    way_->addItem(u"Helmerta"_s, static_cast<int>(Way::Helmert));
    way_->addItem(u"Przeliczenie H"_s, static_cast<int>(Way::Heights));
    const int office = Document().Register().GetOffice();
    for (const auto& names : GetAllowedUcsTransformationNames(Database().GetJob().ucs.GetName(), office))
        way_->addItem(ToQt(names.name), static_cast<int>(Way::BuiltIn));
    way_->setCurrentIndex(1);
    form.Row(u"Metoda transformacji:"_s, way_);
    shiftsHeights_ = Make<QCheckBox>("shiftsHeights", u"&Przeliczenie wysokości"_s);
    shift_ = Make<QLineEdit>("heightShift");
    form.Row(shiftsHeights_, Fields().Real(shift_, heightShift_, {.decimals = 3, .empty = qv::NotSet}));
    usesHausbrandt_ = Make<QCheckBox>("hausbrandt", u"&Rozrzucenie odchyłek metodą Hausbrandta"_s);
    form.Row(usesHausbrandt_);
    hausbrandtFile_ = Make<QComboBox>("hausbrandtFile");
    form.Row(u"Plik parametrów:"_s, hausbrandtFile_);
    connect(way_, &QComboBox::currentIndexChanged, this, &CCoordinateTrans::WayChosen);
    connect(shiftsHeights_, &QCheckBox::toggled, this, &CCoordinateTrans::Follow);
    connect(usesHausbrandt_, &QCheckBox::toggled, this, &CCoordinateTrans::Follow);
}

void CCoordinateTrans::MakePurpose(qv::Form& form)
{
    auxiliary_ = Make<QRadioButton>("auxiliary", u"Wyz&naczenie współrzędnych dodatkowych"_s);
    auxiliary_->setChecked(true);
    form.Row(auxiliary_);
    choosePoints_ = Make<QPushButton>("choosePoints", u"Wy&bierz obiekty..."_s);
    chosenCount_ = Make<QLabel>("chosenCount", u"Wybrano obiektów: 0"_s);
    form.Row(choosePoints_, chosenCount_);
    wholeJob_ = Make<QRadioButton>("wholeJob", u"Z&miana rodzaju układu współrzędnych"_s);
    form.Row(wholeJob_);
    target_ = Make<QComboBox>("target");
    qv::FillUcsCombo(*target_, Document().Register().GetOffice());
    target_->setCurrentIndex(target_->findText(ToQt(std::string(Database().GetJob().ucs.GetName()))));
    form.Row(u"Układ docelowy:"_s, target_);
    takesAuxiliary_ = Make<QCheckBox>("takesAuxiliary", u"Przejmij współrzędne dodatkowe"_s);
    replacesAuxiliary_ = Make<QCheckBox>("replacesAuxiliary", u"Nadp&isywanie współrzędnych dodatkowych"_s);
    takesAuxiliary_->setChecked(true);
    replacesAuxiliary_->setChecked(true);
    form.Row(takesAuxiliary_);
    form.Row(replacesAuxiliary_);
    connect(choosePoints_, &QPushButton::clicked, this, &CCoordinateTrans::ChoosePoints);
    connect(auxiliary_, &QRadioButton::toggled, this, &CCoordinateTrans::Follow);
    connect(target_, &QComboBox::activated, this, &CCoordinateTrans::TargetChosen);
}

void CCoordinateTrans::MakePoints(qv::Form& form)
{
    qv::Form points = form.Group(u"Punkty łączne"_s);
    auto* pick = Make<QPushButton>("pick", u"&Wskaż>"_s);
    auto* choose = Make<QPushButton>("choose", u"Wybierz..."_s);
    record_ = Make<QPushButton>("record", u"Więc&ej..."_s);
    tieButtons_ = {pick, choose};
    points.Row(pick, choose, record_);
    ties_ = new TiePointPanel(Place(), true, this);
    points.Row(ties_);
    connect(pick, &QPushButton::clicked, this, [this] { PickTies(); });
    connect(choose, &QPushButton::clicked, this, &CCoordinateTrans::ChooseTies);
    connect(ties_, &TiePointPanel::changed, this, [this] {
        Follow();
        if (const TiePointPanel::Row* row = ties_->Table().SelectedRow())
            shownRecord_.Follow({row->point.data.object});
    });
    connect(record_, &QPushButton::clicked, this, [this] {
        if (const TiePointPanel::Row* row = ties_->Table().SelectedRow())
            shownRecord_.Show(Place(), row->point.data.object, this);
    });
    connect(&ties_->Table(), &CQvListCtrlEx::cellActivated, record_, &QPushButton::click);
}

void CCoordinateTrans::MakeReport(qv::Form& form)
{
    hasReport_ = Make<QCheckBox>("hasReport", u"Plik raportu:"_s);
    reportPath_ = Make<QLineEdit>("reportPath");
    reportPath_->setReadOnly(true);
    auto* choose = Make<QPushButton>("chooseReport", u"..."_s);
    choose->setEnabled(false);
    form.Row(hasReport_, reportPath_, choose);
    connect(hasReport_, &QCheckBox::toggled, choose, &QPushButton::setEnabled);
    connect(choose, &QPushButton::clicked, this, [this] {
        const auto& before = reportFile_.empty() ? Document().GetPath() : reportFile_;
        if (const auto chosen = QvSelectReportFile(before.parent_path(), this)) {
            reportFile_ = chosen->file;
            reportStyle_ = chosen->style;
            reportPath_->setText(qv::PathToQt(reportFile_));
        }
    });
}

CCoordinateTrans::Way CCoordinateTrans::ChosenWay() const
{
    return static_cast<Way>(way_->currentData().toInt());
}

std::string CCoordinateTrans::TargetName() const
{
    return FromQt(target_->currentText());
}

void CCoordinateTrans::WayChosen()
{
    const Way way = ChosenWay();
    hausbrandtFile_->clear();
    if (way == Way::BuiltIn) {
        const std::string name = FromQt(way_->currentText());
        for (const auto& file : qv::ListHausbrandtFiles(name))
            hausbrandtFile_->addItem(ToQt(file.userName), ToQt(file.fileName));
        const auto found = GetAllowedUcsTransformationByName(name, Document().Register().GetOffice());
        if (!found.IsError())
            target_->setCurrentIndex(target_->findText(ToQt(found.value.GetTrgCoordSystemName())));
    }
    const bool canSpread = UsesTies() || hausbrandtFile_->count() > 0;
    usesHausbrandt_->setEnabled(canSpread);
    if (!canSpread)
        usesHausbrandt_->setChecked(false);
    if (way == Way::Heights)
        shiftsHeights_->setChecked(true);
    Follow();
}

void CCoordinateTrans::Follow()
{
    const Way way = ChosenWay();
    if (UsesTies())
        ties_->SetMethod(way == Way::Affine ? TiePointPanel::Method::Affine : TiePointPanel::Method::Conformal,
                         usesHausbrandt_->isChecked());
    ties_->setEnabled(UsesTies());
    for (QPushButton* button : tieButtons_)
        button->setEnabled(UsesTies());
    const TiePointPanel::Row* row = ties_->Table().SelectedRow();
    record_->setEnabled(UsesTies() && row && row->point.data.object);
    shiftsHeights_->setEnabled(way != Way::Heights);
    shift_->setEnabled(shiftsHeights_->isChecked());
    hausbrandtFile_->setEnabled(usesHausbrandt_->isChecked() && way == Way::BuiltIn);
    target_->setEnabled(way != Way::BuiltIn);
    choosePoints_->setEnabled(auxiliary_->isChecked());
    takesAuxiliary_->setEnabled(wholeJob_->isChecked());
    replacesAuxiliary_->setEnabled(auxiliary_->isChecked() ||
                                   !qv::EqualNoCase(TargetName(), Database().GetJob().ucs.GetName()));
}

// What the points of the list have in the other system depends on which one that is.
void CCoordinateTrans::TargetChosen()
{
    if (UsesTies()) {
        std::vector<TiePointPanel::Row*> others, same;
        for (TiePointPanel::Row& row : ties_->Table().Rows()) {
            const MapObject* object = Database().GetLiveObject(row.point.data.object);
            const std::string_view system = object ? object->ValueOf(SystemField::OtherSystem) : std::string_view();
            if (!system.empty())
                (qv::EqualNoCase(system, TargetName()) ? same : others).push_back(&row);
        }
        const bool clears =
            !others.empty() && QvAskYesNo(u"Czy wyczyścić współrzędne w układzie wtórnym dla punktów, które nie mają "
                                          "współrzędnych dodatkowych w wybranym układzie?"_s);
        const bool takes = !same.empty() && QvAskYesNo(u"Czy zastąpić współrzędne w układzie wtórnym współrzędnymi "
                                                       "dodatkowymi wybranego układu?"_s);
        if (clears)
            for (TiePointPanel::Row* row : others)
                row->point.secondary = {};
        if (takes)
            for (TiePointPanel::Row* row : same)
                TakeAuxiliary(row->point, *Database().GetLiveObject(row->point.data.object));
        if (clears || takes)
            ties_->Reset();
    }
    Follow();
}

// --- Points

bool CCoordinateTrans::TakeAuxiliary(qv::TiePoint& tie, const MapObject& point) const
{
    const auto value = [&point](std::string_view field) {
        return qv::ParseReal(point.ValueOf(field)).value_or(qv::NotSet);
    };
    tie.secondary = {value(SystemField::OtherX), value(SystemField::OtherY), value(SystemField::OtherHeight)};
    return !tie.secondary.IsNull();
}

qv::TiePoint CCoordinateTrans::TieOf(const MapObject& point) const
{
    qv::TiePoint tie{ties_->PlaceOf(qv::PickedPoint(point)), {}};
    const auto value = [&point](std::string_view field) { return std::string(point.ValueOf(field)); };
    tie.data = {point.handle,
                point.code->name,
                Database().GetObjectName(point),
                value("Nowy_numer"),
                value("Dotychczasowy_numer"),
                value("Numer_obrębu"_pl),
                value("Numer_arkusza_ew"),
                value("KRG.n")};
    return tie;
}

// Pair after pair, until the user ends it.
qv::MapSteps CCoordinateTrans::PickTies()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    while (true) {
        qv::PointAsk ask{.prompt = u"Wskaż punkt w układzie pierwotnym"_s};
        ask.way = primaryWay_;
        const auto primary = co_await map.PickPoint(ask);
        if (!primary)
            co_return;
        const MapObject* object = primary->Object(Database());
        qv::TiePoint tie = object ? TieOf(*object) : qv::TiePoint{ties_->PlaceOf(*primary), {}};
        const bool isKnown = object && qv::EqualNoCase(object->ValueOf(SystemField::OtherSystem), TargetName()) &&
                             TakeAuxiliary(tie, *object);
        if (!isKnown) {
            ask.prompt = u"Wskaż punkt w układzie wtórnym"_s;
            ask.from = tie.primary;
            ask.way = secondaryWay_;
            const auto secondary = co_await map.PickPoint(ask);
            if (!secondary)
                co_return;
            tie.secondary = ties_->PlaceOf(*secondary);
        }
        ties_->AddPoint(std::move(tie));
    }
}

void CCoordinateTrans::ChooseObjects(std::function<void(const std::vector<OBJHANDLE>&)> chosen, CodeRights rights)
{
    ObjectChoice choice;
    choice.limits.kind = OBJSEL::Points;
    choice.limits.rights = rights;
    choice.chosen = std::move(chosen);
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void CCoordinateTrans::ChoosePoints()
{
    ChooseObjects(
        [this](const std::vector<OBJHANDLE>& points) {
            chosen_ = points;
            chosenCount_->setText(u"Wybrano obiektów: %1"_s.arg(points.size()));
        },
        CodeRight::Edit);
}

void CCoordinateTrans::ChooseTies()
{
    ChooseObjects(
        [this](const std::vector<OBJHANDLE>& points) {
            std::vector<TiePointPanel::Row> rows = ties_->Table().Rows();
            qv::RunBeside([&] {
                for (const OBJHANDLE handle : points)
                    if (const MapObject* point = Database().GetLiveObject(handle)) {
                        qv::TiePoint tie = TieOf(*point);
                        TakeAuxiliary(tie, *point);
                        rows.push_back({std::move(tie)});
                    }
            });
            ties_->Table().SetRows(std::move(rows));
            ties_->Reset();
        },
        {});
}
