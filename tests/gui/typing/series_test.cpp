// What a surveyor types from his notebook, key by key, and what the job holds afterwards. A new window with numbers
// gets its rows in the table below.
#include "notebook.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/format.h"

#include <QLineEdit>
#include <QPointer>

using namespace Qt::StringLiterals;
using qv::test::Notebook;
using testing::ElementsAreArray;

namespace {

struct Series
{
    const char* name;
    void (Notebook::*begin)();
    std::string keys;
    std::vector<std::string> result;
    std::vector<std::string> (Notebook::*read)() = &Notebook::Points;
    int mostStrokes = 1000;

    friend void PrintTo(const Series& series, std::ostream* out) { *out << series.name; }
};

// Numbers of a notebook: 20 points with other values each.
Series TwentyByCoordinates()
{
    Series series{"twenty by coordinates", &Notebook::NewPointsNearby, {}, {}};
    for (int i = 0; i < 20; ++i) {
        const int number = 501 + i, x = 102 + 7 * i, y = 305 + 11 * i;
        const bool isFirst = i == 0;
        series.keys += qv::Format("%d{Tab}%s%d.11{Tab}%s%d.24{Ctrl+Enter}", number, isFirst ? "5701" : "", x,
                                  isFirst ? "6498" : "", y);
        series.result.push_back(qv::Format("%d 5701%d.1 6498%d.2", number, x, y));
    }
    series.mostStrokes = 400;
    return series;
}

Series TwentyPolar()
{
    Series series{"twenty polar", &Notebook::PolarMethod, "{Tab}", {}};
    for (int i = 0; i < 20; ++i) {
        const double distance = 20.09 + 1.36 * i, direction = 7.1234 + 4.5 * i;
        series.keys += qv::Format("%.2lf{Tab}%.4lf%s{Enter}%d{Ctrl+Enter}", distance, direction,
                                  i == 0 ? "{Tab}GUPGZA" : "", 501 + i);
        const double azimuth = (100 + direction) * qv::Pi / 200;
        series.result.push_back(qv::Format("%d %.1lf %.1lf", 501 + i, 5705000 + distance * std::cos(azimuth),
                                           6495000 + distance * std::sin(azimuth)));
    }
    series.mostStrokes = 400;
    return series;
}

// Kind of distance and code for all at the end: the computation selects the points that lack them.
Series TwentyOfAFieldBook()
{
    Series series{"twenty of a field book",
                  &Notebook::FieldBook,
                  "{Alt+D}{Tab}9003{Alt+O}{Down}{Enter}{Alt+D}{Tab}9004{Tab}{Tab}0{Alt+O}{Down}{Down}{Enter}",
                  {}};
    for (int i = 0; i < 20; ++i) {
        const double distance = 20.09 + 1.36 * i, direction = 7.1234 + 4.5 * i;
        series.keys += qv::Format("{Alt+D}{Tab}%d{Tab}%.2lf{Tab}%.4lf{Enter}", 501 + i, distance, direction);
        const double azimuth = (200 + direction) * qv::Pi / 200;
        series.result.push_back(qv::Format("%d %.1lf %.1lf", 501 + i, 5705020 + distance * std::cos(azimuth),
                                           6495030 + distance * std::sin(azimuth)));
    }
    series.keys += "{Alt+S}{Alt+O}{Enter}{Alt+M}GUPGZA{Alt+R}{Down}{Enter}{Alt+O}{Alt+Z}";
    series.mostStrokes = 480;
    return series;
}

const Series AllSeries[] = {
    {"the last digits of a point are corrected",
     &Notebook::Correction,
     "{click _number}{Tab}{Backspace}{Backspace}50{Tab}{Backspace}{Backspace}30{Ctrl+Enter}",
     {"7 5705000.5 6495100.3"}},
    {"points by coordinates",
     &Notebook::NewPoints,
     "501{Tab}5701102{Tab}6498105{Ctrl+Enter}502{Tab}5701110{Tab}6498120{Ctrl+Enter}{Enter}",
     {"501 5701102.0 6498105.0", "502 5701110.0 6498120.0"}},
    {"a wrong coordinate is typed again",
     &Notebook::NewPoints,
     "501{Tab}57o1102{Tab}{Enter}{Ctrl+A}5701102{Tab}6498105{Ctrl+Enter}",
     {"501 5701102.0 6498105.0"}},
    {"polar points",
     &Notebook::PolarMethod,
     "{Tab}50{Tab}100{Tab}GUPGZA{Enter}501{Ctrl+Enter}20{Tab}300{Enter}502{Ctrl+Enter}",
     {"501 5704950.0 6495000.0", "502 5705020.0 6495000.0"}},
    {"a forgotten direction is asked for",
     &Notebook::PolarMethod,
     "{Tab}50{Tab}{Tab}GUPGZA{Enter}{Enter}100{Enter}501{Ctrl+Enter}20{Enter}502{Ctrl+Enter}",
     {"501 5704950.0 6495000.0", "502 5704980.0 6495000.0"}},
    {"crossings of lines between known points",
     &Notebook::Crossings,
     "{F2}{Tab}9003{Tab}{Tab}9004{Tab}{Tab}9005{Tab}{Tab}9006{click "
     "code}GUPGZA{Ctrl+Enter}501{Ctrl+Enter}502{Ctrl+Enter}",
     {"501 5705000.0 6495030.0", "502 5705000.0 6495060.0"}},
    {"polar points over a slope",
     &Notebook::PolarMethod,
     "{Tab}{Alt+N}50{Tab}100{Tab}1,5{Tab}1,5{Tab}100{Tab}GUPGZA{Enter}501{Ctrl+Enter}",
     {"501 5704950.0 6495000.0"}},
    {"a wrong code is typed again",
     &Notebook::PolarMethod,
     "{Tab}50{Tab}100{Tab}XX{Enter}{Enter}GUPGZA{Enter}501{Ctrl+Enter}",
     {"501 5704950.0 6495000.0"}},
    {"offsets",
     &Notebook::Offsets,
     "{Tab}30{Tab}5{Tab}GUPGZA{Enter}501{Ctrl+Enter}40{Tab}-5{Enter}502{Ctrl+Enter}",
     {"501 5704995.0 6495030.0", "502 5705005.0 6495040.0"}},
    {"lengths from both ends",
     &Notebook::Lengths,
     "60{Tab}80{Tab}{Tab}GUPGZA{Enter}501{Ctrl+Enter}80{Tab}60{Enter}502{Ctrl+Enter}",
     {"501 5704952.0 6495036.0", "502 5704952.0 6495064.0"}},
    {"a line is moved by a number only",
     &Notebook::Crossings,
     "{F2}{Tab}9003{Tab}{Tab}9004{Tab}{click code}GUPGZA{Alt+O}2 m{Ctrl+Enter}{Enter}2{Ctrl+Enter}501{Ctrl+Enter}",
     {"501 5704998.0 6495030.0"}},
    {"one of two points of a name",
     &Notebook::Azimuths,
     "{F2}{Tab}9003{Tab}9007{Tab}{Enter}9006{Tab}",
     {"9003 ", "9007 10.00", "9006 56.57"},
     &Notebook::Distances},
    {"one of two points of a code and name",
     &Notebook::Azimuths,
     "{F2}GUPGZA{Tab}9003{Tab}GUPGZA{Tab}9007{Tab}{Enter}GUPGZA{Enter}",
     {"GUPGZA|9003|5705020.00|6495030.00|||", "GUPGZA|9007|5705020.00|6495020.00|100.0000|10.00|", "GUPGZA||||||"},
     &Notebook::Places},
    {"a known point behind one that the map lacks",
     &Notebook::Azimuths,
     "{F2}GUPGZA{Tab}Q{Tab}5705020{Tab}6495000{Tab}9003{Tab}",
     {"Q ", "9003 30.00"},
     &Notebook::Distances},
    {"azimuths between known points",
     &Notebook::Azimuths,
     "{F2}{Tab}9003{Tab}9004{Tab}9006{Tab}",
     {"9003 ", "9004 40.00", "9006 30.00"},
     &Notebook::Distances},
    {"a known point is replaced by another one",
     &Notebook::Azimuths,
     "{F2}{Tab}9003{Tab}9004{Enter}{Up}{F2}{Tab}9006{Enter}",
     {"9003 ", "9006 50.00"},
     &Notebook::Distances},
    {"a tap on a button removes the row that is being typed",
     &Notebook::Azimuths,
     "{F2}{Tab}9003{Tab}Q{Tab}5705000{Tab}6495100{click remove}",
     {"9003 "},
     &Notebook::Distances},
    {"places typed while the map has the keyboard",
     &Notebook::TypedPlaces,
     "5705001{Tab}6495002{Enter}{Esc}",
     {"||5705001.00|6495002.00|||", "||||||"},
     &Notebook::Places},
    {"places in a field book",
     &Notebook::FieldBook,
     "{Alt+D}XX{Enter}{Enter}GUPGZA{Tab}501{Alt+X}5701102{Tab}64981o5{Enter}{Enter}6498105{Enter}"
     "{Up}{Alt+M}{Alt+X}5701110{Enter}{Alt+O}{Alt+Z}",
     {"501 5701110.0 6498105.0"}},
    {"fixed points",
     &Notebook::FixedPoints,
     "{Alt+N}GUPGZA{Tab}K1{Tab}5701102{Tab}6498105{Enter}K2{Tab}5701110{Tab}6498120{Enter}{Esc}",
     {"GUPGZA|K1|5701102.00|6498105.00", "GUPGZA|K2|5701110.00|6498120.00", "|||"},
     &Notebook::NetworkRows},
    {"directions",
     &Notebook::Directions,
     "{Alt+N}1{Alt+S}{Enter}2{Tab}0{Tab}0,001{Tab}57,5{Enter}3{Tab}33,25{Tab}{Tab}41{Enter}{Esc}{Up}{F2}ST 1 {Enter}",
     {"ST 1||||", "2|0.0000|0.0010|57.50|", "3|33.2500|0.0010|41.00|", "||||"},
     &Notebook::NetworkRows},
    {"a place is replaced at once",
     &Notebook::TiePoint,
     "5701102{Tab}6498105{Ctrl+Enter}",
     {"5701102.00", "6498105.00"},
     &Notebook::Tie},
    {"the letter of a label begins a value anew",
     &Notebook::TiePoint,
     "5701{Alt+X}5701103{Alt+Y}6498106{Ctrl+Enter}",
     {"5701103.00", "6498106.00"},
     &Notebook::Tie},
    {"the current unit is replaced at once", &Notebook::CurrentUnit, "029903_2{Enter}", {"029903_2"}, &Notebook::Unit},
    {"a reading in place of the proposed one",
     &Notebook::StakedPoint,
     "{Alt+N}18,1{Enter}",
     {"18.1"},
     &Notebook::Reading},
    {"a letter that no button has",
     &Notebook::NewPoints,
     "501{Alt+E}{Tab}5701102{Tab}6498105{Ctrl+Enter}",
     {"501 5701102.0 6498105.0"}},
    {"a condition", &Notebook::Condition, "{Alt+W}5{Enter}", {"Kod obiektu = '5'"}, &Notebook::Conditions},
    {"vertices with an unknown number between",
     &Notebook::Vertices,
     "9003{Enter}9999{Enter}9004{Enter}9006{Enter}",
     {"9003", "9004", "9006"},
     &Notebook::AddedVertices},
    {"one tolerance after the other", &Notebook::Comparison, "{Alt+M}0,5{Enter}2{Enter}", {"2"}, &Notebook::Tolerance},
    TwentyByCoordinates(),
    TwentyPolar(),
    TwentyOfAFieldBook(),
};

class Typed : public Notebook, public testing::WithParamInterface<Series>
{
};

} // namespace

TEST_P(Typed, ArrivesWhereItBelongs)
{
    const Series& series = GetParam();
    (this->*series.begin)();
    qv::test::Typist typist(desktop);
    typist.Type(series.keys);
    EXPECT_THAT((this->*series.read)(), ElementsAreArray(series.result)) << typist.Trail();
    EXPECT_EQ(typist.Unanswered(), "") << typist.Trail();
    EXPECT_LE(typist.Strokes(), series.mostStrokes);
}

INSTANTIATE_TEST_SUITE_P(Notebook, Typed, testing::ValuesIn(AllSeries), [](const auto& series) {
    std::string name = series.param.name;
    std::ranges::replace(name, ' ', '_');
    return name;
});

namespace {

// A value that a cell refuses, and how the surveyor may go on there.
struct Slip
{
    const char* name;
    void (Notebook::*begin)();
    std::string keys, typed, refusal;
    const char *list, *tap, *letter, *otherPlace;

    friend void PrintTo(const Slip& slip, std::ostream* out) { *out << slip.name; }
};
const Slip slips[] = {
    {"a place", &Notebook::Azimuths, "{F2}{Tab}9003{Tab}Q{Tab}", "57x", "Wprowadź liczbę.", "points", "{click remove}",
     "{Alt+U}", "{click points}"},
    {"an end of a line", &Notebook::Crossings, "{F2}{Tab}9003{Tab}{Tab}9004{Tab}{Tab}Q{Tab}", "57x", "Wprowadź liczbę.",
     "lines", "{click remove}", "{Alt+U}", "{click lines}"},
    {"a code", &Notebook::FixedPoints, "{Alt+N}GUPGZA{Tab}K1{Tab}5701102{Tab}6498105{Enter}{Esc}{Up}{F2}", "X,X",
     "znaków", "networkRows1", "{click new}", "{Alt+N}", "{click pages 1}"},
    {"a taken number", &Notebook::FixedPoints,
     "{Alt+N}GUPGZA{Tab}K1{Tab}5701102{Tab}6498105{Enter}K2{Tab}5701110{Tab}6498120{Enter}{Esc}{Up}{F2}{Tab}", "K2",
     "Istnieje", "networkRows1", "{click delete}", "{Alt+U}", "{click pages 1}"},
    {"a computed code", &Notebook::Directions,
     "{Alt+N}1{Alt+S}{Enter}2{Enter}{Esc}{click pages 5}{click computedPoints}{F2}", "XX", "Nieprawidłowy",
     "computedPoints", "{click change}", "{Alt+M}", "{click pages 1}"},
};

enum class Place
{
    Cell,
    Elsewhere,
    Gone
};
struct WayOn
{
    const char* name;
    Place place;
    const char* keys;
    const char* Slip::*ownKeys = nullptr;

    friend void PrintTo(const WayOn& way, std::ostream* out) { *out << way.name; }
};
const WayOn waysOn[] = {
    {"Enter", Place::Cell, "{Enter}"},
    {"Tab", Place::Cell, "{Tab}"},
    {"a letter", Place::Cell, "", &Slip::letter},
    {"a tap on a button", Place::Cell, "", &Slip::tap},
    {"another place", Place::Elsewhere, "", &Slip::otherPlace},
    {"the map", Place::Elsewhere, "{click map}"},
    {"the cross", Place::Gone, "{close}"},
};

class Refused : public Notebook, public testing::WithParamInterface<std::tuple<Slip, WayOn>>
{
};

} // namespace

// Who types a wrong value hears of it once, wherever he goes on, and nothing else happens.
TEST_P(Refused, IsToldOnce)
{
    const auto& [slip, next] = GetParam();
    program.View().setObjectName(u"map"_s);
    (this->*slip.begin)();
    qv::test::Typist before(desktop), typist(desktop);
    before.Type(slip.keys);
    auto& list = *program.Frame().findChild<CQvListCtrlEx*>(QLatin1StringView(slip.list));
    const std::vector<std::string> rows = RowsOf(list);
    typist.Type(slip.typed + (next.ownKeys ? slip.*next.ownKeys : next.keys));

    const bool isTold = typist.Unanswered().find(slip.refusal) != std::string::npos;
    const bool isRepeated = typist.Unanswered().find(slip.refusal) != typist.Unanswered().rfind(slip.refusal);
    EXPECT_EQ(isTold, next.place != Place::Gone) << typist.Trail();
    EXPECT_FALSE(isRepeated) << typist.Unanswered() << typist.Trail();
    EXPECT_EQ(RowsOf(list), rows) << typist.Trail();
    if (const auto* field = qobject_cast<QLineEdit*>(QApplication::focusWidget()); next.place != Place::Gone) {
        EXPECT_EQ(field && field->text().toStdString() == slip.typed, next.place == Place::Cell) << typist.Trail();
    }

    qv::test::BoxAnswers boxes;
    boxes.answer = QvButton::Yes;
    const QPointer<QWidget> window = list.window();
    window->close();
    QApplication::processEvents();
    EXPECT_FALSE(window && window->isVisible());
    EXPECT_THAT(boxes.texts, testing::Not(testing::Contains(testing::HasSubstr(slip.refusal))));
}

INSTANTIATE_TEST_SUITE_P(Notebook, Refused, testing::Combine(testing::ValuesIn(slips), testing::ValuesIn(waysOn)),
                         [](const auto& way) {
                             std::string name =
                                 std::get<0>(way.param).name + std::string(" then ") + std::get<1>(way.param).name;
                             std::ranges::replace(name, ' ', '_');
                             return name;
                         });
