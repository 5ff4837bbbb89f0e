// A surveyor's desk: a job with some points, the windows that he types into, and what they hold afterwards.
#pragma once

#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/editing/record/record.h"
#include "gui/editing/record/recordvertsadddlg.h"
#include "gui/editing/selection/filterdlg.h"
#include "gui/methods/oppositechangepoint.h"
#include "gui/picks/selectsingleobjdlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/transformation/tiepointdlg.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/trim.h"
#include "qvcontrols/lists/qvlistctrlex.h"
#include "typist.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>

namespace qv::test {

using namespace Qt::StringLiterals;

// The job has the points A, B (100 m to the east of A) and those from 9003 on; two have the number 9007.
class Notebook : public testing::Test
{
protected:
    Notebook()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings settings = program.Document().GetSettings();
        settings.jobsFolder = std::filesystem::path(reports.path().toStdString());
        program.Document().SetSettings(settings);
        program.Frame().resize(1000, 800);
        program.Frame().show();
        QApplication::processEvents(); // it has the keyboard before the first window does
        a = Add({5705000, 6495000}, "A");
        b = Add({5705000, 6495100}, "B");
        Add({5705020, 6495030}, "9003");
        Add({5704980, 6495030}, "9004");
        Add({5705020, 6495060}, "9005");
        Add({5704980, 6495060}, "9006");
        Add({5705020, 6495020}, "9007");
        last = Add({5705030, 6495020}, "9007");
        program.View().ZoomToRect({5704940, 6494990, 5705060, 6495110});
    }

public:
    const CODESTC& Code() { return *program.Document().Register().GetCodeByName("GUPGZA"); }
    OBJHANDLE Add(const CQvPoint2& place, const char* number)
    {
        MapObject made(Code(), place);
        SetAttrValue(program.Database(), made, "_number", number);
        return program.Database().AddObject(made);
    }
    void Click(OBJHANDLE point)
    {
        const CQvPoint2 place = program.Database().GetObjectByHandle(point)->position;
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    template <typename Window = QDialog>
    Window& Open(Command command, const char* name)
    {
        program.Commands().Run(command);
        return *program.Frame().findChild<Window*>(QLatin1StringView(name));
    }

    // --- Where series begin

    void NewPoints() { OpenRecord(program, {.mode = qv::RecordMode::Enter, .prepared = MapObject(Code())}); }
    void NewPointsNearby() // of coordinates only the last three digits before the point differ
    {
        DocumentSettings settings = program.Document().GetSettings();
        settings.erasedDigitsX = settings.erasedDigitsY = 3;
        program.Document().SetSettings(settings);
        NewPoints();
    }
    void Correction() // of the point 7
    {
        OpenRecord(program, {.mode = qv::RecordMode::Edit, .object = Add({5705000, 6495100}, "7")});
    }
    void PolarMethod() { OpenWithLine(Command::PolarMethod, "polarMethod"); }
    void Offsets() { OpenWithLine(Command::RectangularMethod, "rectangularMethod"); }
    void Lengths() { OpenWithLine(Command::LinearIntersection, "linearIntersection"); }
    void Crossings() { OpenWithLine(Command::LineIntersection, "lineIntersection"); }
    void Azimuths() { Open(Command::AzimuthDistanceAngle, "azimuths"); }
    void TypedPlaces() // after "Podaj XY", which gives the map the keyboard
    {
        Open(Command::AzimuthDistanceAngle, "azimuths").findChild<QPushButton*>(u"pick"_s)->click();
        program.Commands().Run(Command::EnterXY);
        do
            QApplication::processEvents();
        while (desktop.IsActivating());
        QApplication::setActiveWindow(&program.Frame());
        program.View().setFocus();
    }
    void FieldBook()
    {
        // Stations that have no code are control points.
        const CODESTC& control = *program.Document().Register().GetCodeByName("OSPPOM");
        for (const auto& [north, number] : {std::pair(5705020, "9003"), {5704980, "9004"}}) {
            MapObject point(control, {static_cast<double>(north), 6495030});
            SetAttrValue(program.Database(), point, "_number", number);
            program.Database().AddObject(point);
        }
        Later([this] { program.Commands().Run(Command::FieldBook); });
    }
    void FixedPoints() { OpenNetwork(0); }
    void Directions() { OpenNetwork(1); }

    // --- Windows that show a value already

    void TiePoint()
    {
        Later([this] { CSecondCoordinateDlg(tie, program.Document(), false, &program.Frame()).exec(); });
    }
    void CurrentUnit()
    {
        JobData job = program.Database().GetJob();
        job.cadastralUnit = "029902_2";
        program.Database().SetJob(std::move(job));
        Later([this] { program.Commands().Run(Command::CurrentSheet); });
    }
    void StakedPoint() // whose reading the map proposes
    {
        Later([this] {
            const COppositeChangePoint::Rules rules{
                .valueLabel = u"Miara:"_s, .value = &CQvOppositePoint::distance, .proposal = [] { return 18.03; }};
            COppositeChangePoint(staked, rules, &program.Frame()).exec();
        });
    }
    void Condition()
    {
        query = ExecuteSelect(program.Document().Register(), "SELECT * FROM \"" + Code().table->name + '"').value;
        Later([this] { CFilterDlg(program.Database(), {}, {&query}, &program.Frame()).exec(); });
    }
    void Vertices()
    {
        auto* window = new CRecordVertsAddDlg(
            program, {Code().number}, [] { return nullptr; },
            [this](OBJHANDLE point) {
                vertices.emplace_back(program.Database().GetObjectByHandle(point)->ValueOf("_number"));
            });
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->show();
    }
    void Comparison() { Open(Command::CompareCoordinates, "compareCoordinates"); }

    // --- What is there afterwards

    std::vector<std::string> Tie() { return {qv::FormatFixed(tie.primary.x, 2), qv::FormatFixed(tie.primary.y, 2)}; }
    std::vector<std::string> Unit() { return {program.Database().GetJob().cadastralUnit}; }
    std::vector<std::string> Reading() { return {qv::FormatGeneral(staked.distance)}; }
    std::vector<std::string> Conditions() { return {std::string(qv::Trim(QueryGetFilterText(query, true)))}; }
    std::vector<std::string> AddedVertices() { return vertices; }
    std::vector<std::string> Tolerance()
    {
        return {program.Frame().findChild<QLineEdit*>(u"tolerance"_s)->text().toStdString()};
    }

    std::vector<std::string> Points()
    {
        std::vector<std::string> texts;
        for (const OBJHANDLE handle : program.Database().GetObjectsOfCode(Code()))
            if (const MapObject& point = *program.Database().GetObjectByHandle(handle); last < handle)
                texts.push_back(
                    qv::Format("%s %.1lf %.1lf", point.ValueOf("_number"), point.position.x, point.position.y));
        return texts;
    }
    std::vector<std::string> Places() { return RowsOf(*program.Frame().findChild<CQvListCtrlEx*>(u"points"_s)); }
    std::vector<std::string> Distances()
    {
        auto& list = *program.Frame().findChild<CQvListCtrlEx*>(u"points"_s);
        std::vector<std::string> texts;
        for (int row = 0; row + 1 < list.GetRowCount(); ++row)
            texts.push_back(list.GetDisplayInfo(row, 1).text + ' ' + list.GetDisplayInfo(row, 5).text);
        return texts;
    }

    static std::vector<std::string> RowsOf(CQvListCtrlEx& list)
    {
        std::vector<std::string> texts;
        for (int row = 0; row < list.GetRowCount(); ++row) {
            std::string text;
            for (int column = 0; column < list.GetColumnCount(); ++column)
                text += (column > 0 ? "|" : "") + list.GetDisplayInfo(row, column).text;
            texts.push_back(text);
        }
        return texts;
    }
    std::vector<std::string> NetworkRows() { return RowsOf(NetworkList()); }

    qv::test::Desktop desktop;
    qv::test::OwnSettings settings;
    QTemporaryDir reports;
    CTesseraApp program;
    OBJHANDLE a, b, last;
    qv::TiePoint tie{{5701100.01, 6498100.01, qv::NotSet}, {5701100.01, 6498100.01, qv::NotSet}};
    CQvOppositePoint staked;
    QUERYSTC query;
    std::vector<std::string> vertices;

private:
    void Later(std::function<void()> open) // for a window that holds up whoever opens it
    {
        QTimer::singleShot(0, &program.Frame(), std::move(open));
    }
    CQvListCtrlEx& NetworkList()
    {
        auto& pages = *program.Frame().findChild<QTabWidget*>(u"pages"_s);
        auto* page = pages.currentWidget();
        auto* list = qobject_cast<CQvListCtrlEx*>(page);
        return list ? *list : *page->findChild<CQvListCtrlEx*>();
    }
    void OpenNetwork(int page) // and click into the empty row
    {
        Open(Command::NetworkAdjustment, "network").findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(page);
        CQvListCtrlEx& list = NetworkList();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(list.model()->index(0, 0)).center());
    }
    void OpenWithLine(Command command, const char* name)
    {
        auto& window = Open(command, name);
        window.template findChild<QPushButton*>(u"pickLine"_s)->click();
        Click(a);
        Click(b);
    }
};

} // namespace qv::test
