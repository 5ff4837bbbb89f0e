// What windows that compute take for their input, and what becomes of a result whose input has changed since: typed,
// computed, corrected, stored and put on paper, as a surveyor does it.
#include "../shell/ownjob.h"
#include "../shell/shellfixture.h"
#include "../typing/typist.h"
#include "core/attributes/attributes.h"
#include "core/settlement/gathering.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/fieldbook/gdataregister.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/network/networkdlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/settlement/accountresultdlg.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QClipboard>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>

#include <functional>

using namespace Qt::StringLiterals;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

constexpr std::string_view code = "GEPPGD";

class Computing : public testing::Test, protected qv::test::OwnJob
{
protected:
    Computing()
    {
        EXPECT_FALSE(program.Document().OpenJob(job).IsError());
        DocumentSettings changed = program.Document().GetSettings();
        changed.jobsFolder = job.parent_path();
        program.Document().SetSettings(changed);
        program.Frame().resize(1000, 800);
        program.Frame().show();
        program.View().ZoomToRect({origin.x - 60, origin.y - 10, origin.x + 60, origin.y + 110});
        boxes.answer = QvButton::Yes;
    }

    // --- The map

    OBJHANDLE Add(const CQvPoint2& place, std::string_view number, std::string_view codeName = code)
    {
        MapObject made(*program.Document().Register().GetCodeByName(codeName), place);
        SetAttrValue(program.Database(), made, codeName == code ? "NRI" : "_number", number);
        return program.Database().AddObject(made);
    }
    void Click(OBJHANDLE point)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {},
                          program.View().MapToScreen(program.Database().GetObjectByHandle(point)->position));
    }

    // --- Windows

    template <typename Window = QDialog>
    Window& Open(Command command, const char* name)
    {
        program.Commands().Run(command);
        return *program.Frame().findChild<Window*>(QLatin1StringView(name));
    }
    static void Press(QWidget& window, const char* button)
    {
        window.findChild<QAbstractButton*>(QLatin1StringView(button))->click();
        QCoreApplication::processEvents();
    }
    static void Fill(QWidget& window, const char* field, const QString& text)
    {
        auto* edit = window.findChild<QLineEdit*>(QLatin1StringView(field));
        ASSERT_TRUE(edit) << field;
        edit->setText(text);
        emit edit->editingFinished();
        QCoreApplication::processEvents();
    }
    static CQvListCtrlEx& List(QWidget& window, const char* name)
    {
        return *window.findChild<CQvListCtrlEx*>(QLatin1StringView(name));
    }
    void Type(std::string_view keys)
    {
        const qv::test::Desktop desktop;
        qv::test::Typist typist(desktop);
        typist.Type(keys);
        EXPECT_EQ(typist.Unanswered(), "") << typist.Trail();
    }
    template <typename Dialog, typename Answer>
    void WhenAsked(Answer answer)
    {
        QTimer::singleShot(0, &program, [answer] {
            auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            const QPointer<QDialog> window = dialog;
            answer(*dialog);
            window->accept();
            if (window && window->isVisible())
                window->reject();
        });
    }

    // --- Paper

    std::string Text(const std::filesystem::path& file) const
    {
        std::string text;
        EXPECT_FALSE(qv::ReadTextFile(file, text).IsError()) << file;
        return text;
    }
    std::string ReportOfTheDay() const
    {
        for (const auto& entry : std::filesystem::directory_iterator(job.parent_path()))
            if (entry.path().extension() == ".html")
                return Text(entry.path());
        return {};
    }
    // What a window writes into the file that it asks for, if it does.
    std::string Written(const std::filesystem::path& file, const std::function<void()>& ask)
    {
        std::filesystem::remove(file);
        QTimer answers;
        QObject::connect(&answers, &QTimer::timeout, [&] {
            auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            if (!question)
                return;
            question->selectNameFilter(question->nameFilters().filter(u"*.txt"_s).value(0));
            question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(qv::PathToQt(file));
            static_cast<QDialog*>(question)->accept();
        });
        answers.start(1);
        ask();
        QCoreApplication::processEvents();
        return std::filesystem::exists(file) ? Text(file) : std::string();
    }
    std::string Report(QWidget& window, const std::function<void()>& ask)
    {
        window.findChild<QAbstractButton*>(u"toFile"_s)->setChecked(true);
        return Written(job.parent_path() / "wykaz.txt", ask);
    }
    static std::vector<std::string> TextOf(CQvListCtrlEx& list, int column)
    {
        std::vector<std::string> texts;
        for (int row = 0; row < list.GetRowCount(); ++row)
            texts.push_back(list.GetDisplayInfo(row, column).text);
        return texts;
    }
    static int Count(const std::string& text, std::string_view part)
    {
        int count = 0;
        for (std::size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size())
            ++count;
        return count;
    }

    const CQvPoint2 origin{5705000, 6495000};
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

// --- Networks

class NetworkInput : public Computing
{
protected:
    struct Station
    {
        const char* number;
        CQvPoint2 place;
    };
    const std::vector<Station> truth{{"1", origin},
                                     {"2", {origin.x + 10, origin.y + 90}},
                                     {"3", {origin.x + 60, origin.y + 20}},
                                     {"4", {origin.x + 50, origin.y + 80}},
                                     {"5", {origin.x - 30, origin.y + 40}},
                                     {"6", {origin.x + 30, origin.y - 50}}};

    const CQvPoint2& PlaceOf(std::string_view number) const
    {
        return std::ranges::find_if(truth, [=](const Station& one) { return one.number == number; })->place;
    }
    double Azimuth(std::string_view from, std::string_view to) const
    {
        return GMRad2Grad(GMVectAngle(PlaceOf(from), PlaceOf(to)));
    }
    double Length(std::string_view from, std::string_view to) const
    {
        const double length = GMVectLen(PlaceOf(from), PlaceOf(to));
        return length - program.Document().Database().GetJob().ucs.LenCorrection(PlaceOf(from), length);
    }
    // Every point sees every other one, or only the first one does. The first two are known.
    std::string Data(std::size_t stations = 6) const
    {
        std::string text;
        for (std::size_t i = 0; i < stations; ++i) {
            const char* const from = truth[i].number;
            text += qv::Format("[KIERUNKI_B]\n%s\n", from);
            for (std::size_t j = 0; j < truth.size(); ++j)
                if (const char* const to = truth[j].number; j != i)
                    text += qv::Format("%s,%.5lf,0.0005,%.4lf,0.01\n", to, Azimuth(from, to),
                                       Length(from, to) + ((i + j) % 2 ? 0.003 : -0.003));
        }
        text += "[PUNKTY STAŁE]\n"_pl;
        for (std::size_t i = 0; i < 2; ++i)
            text += qv::Format("%s,%s,%.3lf,%.3lf\n", code, truth[i].number, truth[i].place.x, truth[i].place.y);
        return text;
    }

    CAdjustmentHorizontalNetworkDlg& OpenNetwork(Command command = Command::NetworkAdjustment)
    {
        return Open<CAdjustmentHorizontalNetworkDlg>(command, "network");
    }
    void Load(QWidget& window, const std::string& text)
    {
        const std::filesystem::path data = job.parent_path() / "dane.txt";
        ASSERT_FALSE(qv::WriteTextFile(data, text).IsError());
        WhenAsked<QFileDialog>([&](QFileDialog& files) { files.selectFile(qv::PathToQt(data)); });
        Press(window, "load");
    }
    void Adjust(QWidget& window)
    {
        Press(window, "approximate");
        Press(window, "adjust");
    }
    // 0: the data, 1: the results.
    std::string Paper(QWidget& window, int content = 1)
    {
        return Written(job.parent_path() / "siec.txt", [&] {
            WhenAsked<QDialog>([content](QDialog& dialog) {
                dialog.findChild<QComboBox*>(u"content"_s)->setCurrentIndex(content);
                dialog.findChild<QAbstractButton*>(u"toFile"_s)->setChecked(true);
            });
            Press(window, "report");
        });
    }
};

} // namespace

TEST_F(NetworkInput, WhatNothingUsesIsTold)
{
    auto& window = OpenNetwork();
    Load(window, Data() + "[CIĄGI_B]\n1,12.5,0.001,,\n3,50,0.001,63.246,0.01\n4,77,0.001,60.828,0.01\n"_pl);
    boxes.texts.clear();
    Press(window, "approximate");
    EXPECT_THAT(boxes.texts, Contains(AllOf(HasSubstr("Ciągi, wiersz 1: kąt"), HasSubstr("Ciągi, wiersz 3: kąt"))));
    EXPECT_GT(List(window, "computedPoints").GetRowCount(), 0);
}

TEST_F(NetworkInput, ANewSightGoesBehindThoseOfTheBook)
{
    auto& window = OpenNetwork();
    window.findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(1);
    CQvListCtrlEx& rows = List(window, "networkRows2");
    rows.SelectRow(0); // the empty one
    Load(window, Data());
    window.findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(1);
    const int count = rows.GetRowCount();
    WhenAsked<QDialog>([](QDialog& dialog) {
        dialog.findChild<QLineEdit*>(u"Numer"_s)->setText(u"7"_s);
        dialog.findChild<QLineEdit*>(u"Kierunek"_s)->setText(u"12"_s);
    });
    Press(window, "new");
    EXPECT_EQ(rows.GetDisplayInfo(count - 1, 0).text, "7");
}

TEST_F(NetworkInput, TheHeightOfTheTerrainIsInputLikeAnyOther)
{
    auto& window = OpenNetwork();
    Load(window, Data());
    Adjust(window);
    Fill(window, "terrainHeight", u"600"_s);
    boxes.texts.clear();
    boxes.answer = QvButton::No;
    EXPECT_EQ(Paper(window), "");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Dane wejściowe zostały zmienione")));
    boxes.answer = QvButton::Yes;
    Adjust(window);
    boxes.texts.clear();
    EXPECT_THAT(Paper(window), HasSubstr("WSPÓŁRZĘDNE WYRÓWNANE"_pl));
    EXPECT_THAT(boxes.texts, IsEmpty());

    // The saved data give the same network again.
    const std::string data = Paper(window, 0);
    window.done(QDialog::Rejected);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    auto& again = OpenNetwork();
    Load(again, data);
    EXPECT_EQ(again.findChild<QLineEdit*>(u"terrainHeight"_s)->text().toDouble(), 600);
}

TEST_F(NetworkInput, TheMapCompletesPointsWithoutCoordinates)
{
    const OBJHANDLE wrong = Add({PlaceOf("3").x + 1, PlaceOf("3").y}, "3");
    Add(PlaceOf("3"), "3");
    Add(PlaceOf("4"), "4");
    auto& next = OpenNetwork();
    Load(next, qv::Format("[PUNKTY STAŁE]\n%s,3,,\n%s,4,5705001,6495002\n%s,5,,\n"_pl, code, code, code));
    boxes.texts.clear();
    Press(next, "complete");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("w różnych miejscach: 1.\nGEPPGD 3\n")));
    EXPECT_THAT(TextOf(List(next, "networkRows1"), 2), ElementsAre("", "5705001.00", "", ""));
    ASSERT_FALSE(program.Database().EraseObject(wrong).IsError());
    boxes.texts.clear();
    Press(next, "complete");
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_THAT(TextOf(List(next, "networkRows1"), 2), ElementsAre("5705060.00", "5705001.00", "", ""));
}

TEST_F(NetworkInput, WhatNothingControlsIsAsGoodAsTheFixedPoints)
{
    auto& window = OpenNetwork();
    std::string data = qv::Format("[KIERUNKI_B]\n1\n2,%.5lf,0.0005,,\n3,%.5lf,0.0005,%.4lf,0.01\n[PUNKTY STAŁE]\n"_pl,
                                  Azimuth("1", "2"), Azimuth("1", "3"), Length("1", "3"));
    for (const char* known : {"1", "2"})
        data += qv::Format("%s,%s,%.3lf,%.3lf\n", code, known, PlaceOf(known).x, PlaceOf(known).y);
    Load(window, data);
    Adjust(window);
    CQvListCtrlEx& computed = List(window, "computedPoints");
    EXPECT_EQ(computed.GetDisplayInfo(0, 8).text, "");
    WhenAsked<QDialog>([](QDialog& dialog) { dialog.findChild<QLineEdit*>(u"Kod"_s)->setText(ToQt(code)); });
    Press(window, "change");
    Fill(window, "fixedError", u"0,12"_s);
    WhenAsked<QDialog>([](QDialog&) {});
    Press(window, "save");
    const auto stored = program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName(code));
    EXPECT_EQ(program.Database().GetObjectByHandle(stored.back())->ValueOf("BLP"), "2");
}

// How old points are checked against a new measurement.
TEST_F(NetworkInput, KnownPointsGetTheirCorrections)
{
    auto& window = OpenNetwork(Command::Traverses);
    const double angle = Azimuth("1", "3") - Azimuth("1", "2") + 400;
    std::string data = qv::Format("[KĄTY_B]\n2,1,%.3lf,0.01,3,%.3lf,0.01,%.4lf,0.001\n[PUNKTY STAŁE]\n"_pl,
                                  Length("1", "2") + 0.02, Length("1", "3"), angle);
    for (const char* known : {"1", "2", "3"})
        data += qv::Format("%s,%s,%.3lf,%.3lf\n", code, known, PlaceOf(known).x, PlaceOf(known).y);
    Load(window, data);
    boxes.texts.clear();
    Press(window, "adjust");
    EXPECT_THAT(boxes.texts, IsEmpty());
    const double correction = qv::LeadingReal(List(window, "adjustedSides").GetDisplayInfo(1, 6).text);
    EXPECT_NEAR(correction, -0.02, 0.0005) << "from 2 to 1";
}

// --- Methods

namespace {

class MethodInput : public Computing
{
protected:
    MethodInput() : a(Add(origin, "A", "GUPGZA")), b(Add({origin.x, origin.y + 100}, "B", "GUPGZA")) {}

    void PickLine(QWidget& window, OBJHANDLE from, OBJHANDLE to)
    {
        Press(window, "pickLine");
        Click(from);
        Click(to);
    }
    // The report is written when the window goes.
    std::string Close(QDialog& window)
    {
        window.reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return ReportOfTheDay();
    }
    std::size_t CountPoints() { return program.Database().CountObjects(OBJSEL::Points); }

    OBJHANDLE a, b;
};

} // namespace

TEST_F(MethodInput, OfThePolarMethodIsWhatAnInstrumentShows)
{
    const struct
    {
        const char* name;
        std::vector<std::pair<const char*, QString>> fields;
        bool bySlope, byDifference;
        bool isTaken;
    } cases[] = {
        {"behind the station", {{"distance", u"-10"_s}}, false, false, false},
        {"no distance", {{"distance", u"0"_s}}, false, false, false},
        {"rise above the slope", {{"distance", u"10"_s}, {"heightDifference", u"12"_s}}, true, true, false},
        {"a possible rise", {{"distance", u"10"_s}, {"heightDifference", u"-6"_s}}, true, true, true},
        {"more than a circle", {{"distance", u"10"_s}, {"angle", u"950"_s}}, true, false, false},
        {"plumb", {{"distance", u"10"_s}, {"angle", u"200"_s}}, true, false, false},
        {"second face", {{"distance", u"10"_s}, {"angle", u"300"_s}}, true, false, true},
        {"directions go round", {{"distance", u"10"_s}, {"direction", u"450"_s}}, false, false, true},
    };
    auto& window = Open(Command::PolarMethod, "polarMethod");
    PickLine(window, a, b);
    for (const auto& one : cases) {
        Press(window, one.bySlope ? "slope" : "horizontal");
        if (one.bySlope)
            Press(window, one.byDifference ? "byDifference" : "byAngle");
        Fill(window, "direction", u"100"_s);
        for (const auto& [field, text] : one.fields)
            Fill(window, field, text);
        Fill(window, "code", u"GUPGZA"_s);
        boxes.texts.clear();
        Press(window, "ok");
        EXPECT_EQ(!window.isVisible(), one.isTaken) << one.name << testing::PrintToString(boxes.texts);
        EXPECT_EQ(boxes.texts.empty(), one.isTaken) << one.name;
        for (QDialog* record : program.Frame().findChildren<QDialog*>())
            if (record != &window && record->isVisible())
                record->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST_F(MethodInput, TheInstrumentStandsAsHighAsBeforeOnlyAtItsStation)
{
    auto& window = Open(Command::PolarMethod, "polarMethod");
    auto& height = *window.findChild<QLineEdit*>(u"instrumentHeight"_s);
    const OBJHANDLE c = Add({origin.x + 40, origin.y + 50}, "C", "GUPGZA");
    PickLine(window, a, b);
    Press(window, "slope");
    height.setText(u"1.55"_s);
    PickLine(window, a, c);
    EXPECT_EQ(height.text(), u"1.55"_s);
    PickLine(window, c, b);
    EXPECT_EQ(height.text(), u""_s);
}

TEST_F(MethodInput, CorrectedReadingsStandInAHeadOfTheirOwn)
{
    auto& window = Open(Command::RectangularMethod, "rectangularMethod");
    PickLine(window, a, b);
    Type("110{Tab}30{Tab}5{Tab}GUPGZA{Enter}501{Ctrl+Enter}40{Tab}5{Enter}502{Ctrl+Enter}"); // two points of one head
    Fill(window, "endReading", u"100.05"_s);
    window.findChild<QLineEdit*>(u"measure"_s)->setFocus();
    Type("30{Tab}5{Enter}503{Ctrl+Enter}");
    const std::string report = Close(window);
    EXPECT_EQ(Count(report, "Miara w punkcie końcowym"_pl), 2) << report;
    EXPECT_LT(report.find(">502<"), report.find("100.05"));
    EXPECT_LT(report.find("100.05"), report.find(">503<"));
}

TEST_F(MethodInput, HeightsOfOneManholeAreNotThoseOfTheNext)
{
    auto& window = Open(Command::LinearIntersection, "linearIntersection");
    PickLine(window, a, b);
    for (int round = 0; round < 2; ++round) {
        Fill(window, "fromStart", u"60"_s);
        Fill(window, "fromEnd", round == 0 ? u"80"_s : u"70"_s);
        Fill(window, "code", u"USPPRE"_s);
        Press(window, "ok");
        CRecordDlg* record = nullptr;
        for (CRecordDlg* one : program.Frame().findChildren<CRecordDlg*>())
            if (one->isVisible())
                record = one;
        ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
        EXPECT_EQ(record->Edit().Object().ValueOf("RZG"), "");
        EXPECT_EQ(record->Edit().Object().ValueOf("RZD"), "");
        record->Edit().Change(qv::EditedPart::Values, [&](MapObject& manhole) {
            SetAttrValue(program.Database(), manhole, "RZG", "186.25");
            SetAttrValue(program.Database(), manhole, "RZD", "184.10");
        });
        record->reject(); // what was typed serves the next try
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST_F(MethodInput, AzimuthsFollowTheMap)
{
    auto& window = Open(Command::AzimuthDistanceAngle, "azimuths");
    Type("{F2}{Tab}A{Tab}B{Tab}");
    CQvListCtrlEx& points = List(window, "points");
    const std::string before = points.GetDisplayInfo(1, 5).text;
    ASSERT_FALSE(program.Database().MovePoint(b, {origin.x, origin.y + 50}).IsError());
    EXPECT_NEAR(qv::LeadingReal(points.GetDisplayInfo(1, 5).text), qv::LeadingReal(before) / 2, 0.01);
}

// --- Coordinates

TEST_F(MethodInput, PairsAreThoseOfTheTypedTolerance)
{
    Add({origin.x, origin.y + 0.15}, "A2", "GUPGZA");
    auto& window = Open(Command::CompareCoordinates, "compareCoordinates");
    Press(window, "choose");
    program.Frame().findChild<QDialog*>(u"selectObjects"_s)->accept(); // all points
    EXPECT_THAT(TextOf(List(window, "pairs"), 1), Not(Contains("A2")));
    window.findChild<QLineEdit*>(u"tolerance"_s)->setText(u"0,2"_s); // and at once:
    const std::string report = Report(window, [&] { Press(window, "report"); });
    EXPECT_THAT(report, AllOf(HasSubstr("[m]: 0.2"), HasSubstr("A2")));
    ASSERT_FALSE(program.Database().MovePoint(a, {origin.x + 5, origin.y}).IsError());
    EXPECT_THAT(Report(window, [&] { Press(window, "report"); }), Not(HasSubstr("A2")));
}

// --- Field books

namespace {

class FieldBookInput : public Computing
{
protected:
    // As GTS-700 writes it: two details under one number.
    static std::string Book()
    {
        return "UNITS M,G\nSTN S1,1.500,\nXYZ 5705000.000,6495000.000,100.000\nBKB R1,,10.0000\n"
               "XYZ 5705000.000,6495100.000,100.000\nSS 101,1.500,GUPGZA\nSD 60.0000,100.0000,50.000\n"
               "SS 102,1.500,GUPGZA\nSD 110.0000,100.0000,20.000\nSS 102,1.500,GUPGZA\nSD 210.0000,100.0000,30.000\n";
    }
    void Load(CGReadRegisterFile& window)
    {
        ASSERT_FALSE(qv::WriteTextFile(job.parent_path() / "survey.gts7", Book()).IsError());
        auto* formats = window.findChild<QComboBox*>(u"format"_s);
        formats->setCurrentIndex(formats->findText(u"Topcon GTS-700"_s));
        emit formats->activated(formats->currentIndex());
        Fill(window, "file", qv::PathToQt(job.parent_path() / "survey.gts7"));
    }
    void Change(QWidget& window, int row, std::vector<std::pair<const char*, QString>> fields)
    {
        List(window, "observations").SetSelected({row});
        WhenAsked<CGDataRegister>([fields](CGDataRegister& dialog) {
            for (const auto& [name, text] : fields)
                dialog.findChild<QLineEdit*>(QLatin1StringView(name))->setText(text);
        });
        Press(window, "change");
    }
    std::vector<CQvPoint2> Details(const char* number)
    {
        std::vector<CQvPoint2> places;
        for (const OBJHANDLE point :
             program.Database().FindByNumber(*program.Document().Register().GetCodeByName("GUPGZA"), number))
            places.push_back(program.Database().GetLiveObject(point)->position);
        return places;
    }
};

} // namespace

TEST_F(FieldBookInput, PointsThatWereStoredFollowACorrection)
{
    CGReadRegisterFile window(program.Document());
    window.show();
    Load(window);
    Change(window, 4, {{"number", u"102"_s}, {"dist", u"30"_s}, {"targetHeight", u"1.51"_s}}); // something typed
    Press(window, "compute");
    boxes.texts.clear();
    Press(window, "ok");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Zapisano punktów: 2.\nNie zapisano punktów: 1")));
    boxes.answer = QvButton::No;
    boxes.texts.clear();
    window.reject();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("zostaną utracone"))) << "one is stored nowhere";
    ASSERT_TRUE(window.isVisible());

    boxes.answer = QvButton::Yes;
    const CQvPoint2 before = Details("101").front();
    Change(window, 4, {{"number", u"103"_s}});
    Change(window, 1, {{"direction", u"13"_s}}); // of the reference: 3 g
    Press(window, "compute");
    boxes.texts.clear();
    Press(window, "ok");
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_FALSE(window.isVisible());
    ASSERT_THAT(Details("101"), SizeIs(1));
    EXPECT_NEAR(GMVectLen(before, Details("101").front()), 50 * 3 * qv::Pi / 200, 0.01);
    EXPECT_THAT(Details("102"), SizeIs(1));
    EXPECT_THAT(Details("103"), SizeIs(1));
}

// --- Settled areas

TEST_F(Computing, OldAreasAreNotPrintedWithoutAQuestion)
{
    const CGCodeRegister& codes = program.Document().Register();
    const OBJHANDLE parcel = program.Database().GetObjectsOfCode(*codes.GetCodeByName("GESDZI")).front();
    const std::vector<qv::ClassifyingCode> classes = GetClassifyingCodes(codes, qv::SettlementKind::LandClasses).codes;
    const qv::SettlementInput input = GatherSettlement(program.Database(), std::array{parcel}, classes, 2);
    const qv::SettlementRules rules{4, 1e-4, true, QvRoundErrType::BySize};
    auto* window = new CAccountResultDlg(program, *SettleAreas(input.parcels, input.classified, rules), rules, 2,
                                         "GESKLU", {classes.front().code});
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->show();
    const auto report = [&] {
        return Report(*window,
                      [&] { window->findChild<QPushButton*>(u"report"_s)->menu()->actions().front()->trigger(); });
    };
    EXPECT_NE(report(), "");
    Add(origin, "7"); // somewhere else
    EXPECT_THAT(boxes.texts, IsEmpty());
    const MapObject& object = *program.Database().GetLiveObject(parcel);
    const OBJHANDLE corner(ObjectKind::Point, object.TopologyVertices().front().point);
    const CQvPoint2 place = program.Database().GetLiveObject(corner)->position;
    ASSERT_FALSE(program.Database().MovePoint(corner, {place.x + 1, place.y}).IsError());
    EXPECT_TRUE(window->findChild<QWidget*>(u"oldMark"_s)->isVisible());
    boxes.answer = QvButton::No;
    EXPECT_EQ(report(), "");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Dane wejściowe zostały zmienione")));
    window->reject();
}
