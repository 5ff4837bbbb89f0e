/*
 * Follows a query from its text to the objects found: ExecuteSelect turns the text into a QUERYSTC
 * or an error, RunSelectQuery searches the database, and ObjectMatchesQuery judges a single
 * object. Run takes a text through all three and returns the numbers found, or the message of the
 * error. Further tests turn a parsed query back into text and check the order of ValueKey by
 * itself.
 */
#include "../attributes/attributesfixture.h"
#include "core/selection/query.h"
#include "core/selection/queryrun.h"
#include "core/selection/valueorder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class QueryTest : public AttributesTest
{
protected:
    // Being a member, it is in force before the constructor body adds the first object, and it
    // lasts as long as the fixture.
    const CGDatabase::Untracked fromCentre{database}; // no dates and identifiers of today

    QueryTest()
    {
        // 10 goes in before 9, so that the order of adding, in which unsorted queries answer,
        // differs from the order of the numbers.
        AddNumbered("HOUSE", "10", {{"KIND", "01"}, {"SIZE", "150"}, {"BUILT", "2020-05-01"}});
        AddNumbered("HOUSE", "9",
                    {{"KIND", "02"}, {"SIZE", "90"}, {"BUILT", "2021-01-01"}, {"SEEN", "2024-05-06 13:45:10"}});
        AddNumbered("SHED", "9a", {{"KIND", "02"}, {"NOTE", "it's wood"}, {"WOOD", "oak"}});
        MapObject nameless = Make("SHED", {}, {4, 0});
        // This shed has a reason for the absence of KIND instead of a value. Conditions find it by
        // that reason, as '<missing>' or '<brak danych>', and not by an empty text.
        SetNilReason(database, nameless, "KIND", NILREASON::Missing);
        Set(nameless, "USE", "a", 0);
        Set(nameless, "USE", "b", 1);
        Add(std::move(nameless));
        AddNumbered("MARK", "101", {{"KIND", "01"}});
        // A vertex point must not turn up in any result; Run leaves it out of its own count as
        // well.
        database.AddVertexPoint({50, 50});
    }

    void AddNumbered(std::string_view code, std::string_view number, Values values)
    {
        MapObject object = Make(code, values, {static_cast<double>(database.TableSize(ObjectKind::Point)), 0});
        Set(object, "_number", number);
        Add(std::move(object));
    }

    // Of the scope, the count made here respects modifiedSince alone. Tests that limit by flags or
    // visible codes therefore call RunSelectQuery directly.
    std::string Run(const std::string& text, const QueryScope& scope = {})
    {
        const qv::Result<QUERYSTC> query = ExecuteSelect(*codes, text);
        if (query.IsError())
            return query.error.GetMessage();
        // Whatever index finds them: these are the objects that match one by one.
        const std::vector<OBJHANDLE> found = RunSelectQuery(database, query.value, scope);
        std::size_t matching = 0;
        database.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            matching +=
                !object.IsVertexPoint() && ObjectMatchesQuery(database, query.value, object, scope.modifiedSince);
        });
        EXPECT_EQ(found.size(), matching) << text;
        std::string numbers;
        for (const OBJHANDLE handle : found)
            numbers += ObjGetAttrValue(Get(handle), "_number").value_or("-") + " ";
        // The negation counts as 1 or 0: it cuts the last space, and when nothing was found it
        // keeps the unsigned length from wrapping around.
        return numbers.substr(0, numbers.size() - !numbers.empty());
    }
};

} // namespace

TEST_F(QueryTest, ConditionsSelectObjects)
{
    struct Case
    {
        const char* conditions;
        const char* found;
    };
    // Connectors group from the right, so "_number = 7 AND KIND = '01' OR SIZE = 90" means 7 AND
    // (01 OR 90) and finds nothing, although house 9 has the size 90. Times are equal to the
    // minute: 13:45:10 matches 13:45:00 but not 13:46:00. Midnight stands for the whole day with =
    // and <>, but with > it is a moment that 13:45:10 lies after.
    for (const auto& [conditions, found] : std::initializer_list<Case>{
             {"_number = '9A'", "9a"},
             {"_number = 9", "9"},
             {"_number>9", "10 9a"},
             {"_number LIKE '%0'", "10"},
             {"_name LIKE '9 gar%'", "9"},
             {"KIND = 'budynek'", "10"},
             {"KIND = '02 - Garage'", "9 9a"},
             {"KIND LIKE 'gar_ge'", "9 9a"},
             {"KIND = ''", ""},
             {"KIND = '<missing>'", "-"},
             {"KIND = '<brak danych>'", "-"},
             {"KIND <> '<missing>'", "10 9 9a"},
             {"NOTE = ''", "10 9 -"},
             {"NOTE = 'it''s wood'", "9a"},
             {"SIZE < 100.5 AND SIZE <> ''", "9"},
             {"BUILT >= '01.01.2021'", "9"},
             {"BUILT > 2020", "10 9"},
             {"SEEN = '2024-05-06 00:00:00'", "9"}, // on that day
             {"SEEN = '2024-05-06 13:45:00'", "9"},
             {"SEEN = '2024-05-06 13:46:00'", ""},
             {"SEEN <> '' AND SEEN <> '2024-05-06 00:00:00'", ""},
             {"SEEN > '2024-05-06 00:00:00'", "9"},
             {"USE = 'work'", "-"}, // one of its repetitions
             {"_code = SHED", "9a -"},
             {"WOOD = 'oak'", "9a"},
             {"_number = 9 AND KIND = '01' OR SIZE = 90", "9"}, // 9 AND (01 OR 90)
             {"_number = 9 OR KIND = '02' AND SIZE = 1", "9"},  // 9 OR (02 AND 1)
             {"_number = 7 AND KIND = '01' OR SIZE = 90", ""},
             {"SIZE = 90 AND _number = 9", "9"},
             {"_number = 9 AND", "9"}, // a connector with nothing behind it
             {"_number = 9 OR ", "9"},
             {"_number = 9 OR WOOD = 'oak'", "9 9a"},
         })
        EXPECT_EQ(Run(std::string("SELECT * FROM Houses WHERE ") + conditions), found) << conditions;
}

// Objects and saved filters keep the old description.
TEST_F(QueryTest, FindsAValueThatTheCodeSetHasRenamed)
{
    MapObject house = Make("HOUSE", {{"_number", "11"}}, {5, 0});
    // Written as an entry of its own in order to keep the text Dom beside the value 01, which the
    // code set now calls Budynek.
    SetEntry(house.EditParts().attributes, *codes->GetCodeFieldDef("KIND", house.code), database.Texts().Add("01"), 0,
             database.Texts().Add("Dom"));
    Add(std::move(house));
    const std::string houses = "SELECT * FROM \"Houses\" WHERE ";
    EXPECT_EQ(Run(houses + "KIND = '01 - Budynek'"), "10 11");
    // The old text finds house 10 too, which was given only the value 01.
    EXPECT_EQ(Run(houses + "KIND = '01 - Dom'"), "10 11");
    EXPECT_EQ(Run(houses + "KIND <> '01 - Budynek'"), "9 9a -");
}

TEST_F(QueryTest, GroupsAndScopesLimitTheSearch)
{
    EXPECT_EQ(Run("select x, y from Houses"), "10 9 9a -");
    // Descending by value and not by letters: 101, 10, 9a, 9, and the shed without a number last.
    EXPECT_EQ(Run("SELECT * FROM EGiB WHERE _object_type = 1 ORDER BY _number DESC"), "101 10 9a 9 -");
    EXPECT_EQ(Run("SELECT * FROM \"<Wszystkie grupy>\" WHERE _object_type = 'Linia'"), "");
    EXPECT_EQ(Run("SELECT * FROM Marks ORDER BY KIND"), "101");
    codes->GetSettings(&Code("SHED"))->visible = false;
    const QUERYSTC houses = ExecuteSelect(*codes, "SELECT * FROM Houses").value;
    // Both sheds drop out with their code, which leaves houses 10 and 9.
    EXPECT_EQ(RunSelectQuery(database, houses, {.visibleCodesOnly = true}).size(), 2u);
    // Everything was added while fromCentre was in force, and none of it counts as changed.
    EXPECT_EQ(RunSelectQuery(database, houses, {.flags = ObjectFlag::Changed}).size(), 0u);
}

TEST_F(QueryTest, MistakesAreNamed)
{
    struct Case
    {
        const char* text;
        int code;
        const char* word;
    };
    // The number gives the kind of mistake: 104 an unknown group, 105 an unknown field, 106 an
    // operator, 108 a connector, 109 the frame of the query. The message quotes the wrong word, or
    // names the keyword that was expected, as FROM after a bare SELECT.
    for (const auto& [text, code, word] : std::initializer_list<Case>{
             {"", 109, "''"},
             {"FIND x", 109, "'FIND'"},
             {"SELECT", 109, "FROM"},
             {"SELECT * FROM Nowhere", 104, "'Nowhere'"},
             {"SELECT * FROM Houses WHERE X = 1", 105, "'X'"},
             {"SELECT * FROM Houses WHERE NOTE == 1", 106, "'=='"},
             {"SELECT * FROM Houses WHERE NOTE = 1 XOR KIND = 2", 108, "'XOR'"},
             {"SELECT * FROM Houses ORDER _number", 109, "SORTUJ"},
             {"SELECT * FROM Houses ORDER BY X", 105, "'X'"},
         }) {
        const CQvError error = ExecuteSelect(*codes, text).error;
        EXPECT_EQ(error.GetCode(), code) << text;
        EXPECT_THAT(error.GetMessage(), HasSubstr(word));
    }
}

TEST_F(QueryTest, TextsReadBack)
{
    const char* text = "SELECT * FROM \"Houses\" WHERE NOTE = 'it''s' AND KIND <> '<missing>' OR SIZE > '25000'  "
                       "ORDER BY _number,KIND,_number DESC";
    const QUERYSTC query = ExecuteSelect(*codes, text).value;
    // Holds because the text is already in the form that is written out, down to the quotes around
    // 25000 and the two spaces before ORDER BY.
    EXPECT_EQ(QueryGetSelectText(query), text);
    EXPECT_EQ(query.conditions[0].value, "it's");
    EXPECT_EQ(QueryGetFilterText(query, true), "Note = 'it's' ORAZ Kind <> '<brak danych>' LUB Size > '2.5000' ha  ");
    const QUERYSTC unmeasured = ExecuteSelect(*codes, "SELECT * FROM Houses WHERE SIZE = ''").value;
    EXPECT_EQ(QueryGetFilterText(unmeasured, true), "Size = ''  "); // not the same as 0 ha
    // 25000.5 is 2.50005 ha: the fifth decimal must stay, or the filter shown would differ from
    // the one that runs.
    const QUERYSTC precise = ExecuteSelect(*codes, "SELECT * FROM Houses WHERE SIZE > 25000.5").value;
    EXPECT_EQ(QueryGetFilterText(precise, true), "Size > '2.50005' ha  ");
}

TEST(ValueOrder, IsTotal)
{
    const std::vector<std::string> sorted{"", "abc", "Abd", "9", "9a", "10", "99", "100", "12.05.2023", "2023-05-13"};
    // Each pair is compared both ways round, and each value with itself, so an order that
    // contradicts itself fails even where a sorted list would look right.
    for (std::size_t i = 0; i < sorted.size(); ++i)
        for (std::size_t j = 0; j < sorted.size(); ++j)
            EXPECT_EQ(ValueKey(sorted[i]) <=> ValueKey(sorted[j]), i <=> j) << sorted[i] << " " << sorted[j];
    EXPECT_LT(ValueKey("-7", FieldType::Real), ValueKey("-5", FieldType::Real));
    EXPECT_EQ(ValueKey("1.50", FieldType::Real), ValueKey("1.5", FieldType::Real));
    // Without a type the two stay different texts; only as Real are they one number.
    EXPECT_NE(ValueKey("1.50"), ValueKey("1.5"));
    // The part before the slash decides first, then the part behind it as a number, so 10/2 comes
    // before 10/10, and a plain 10 before both.
    for (const auto& [less, greater] : {std::pair("9/1", "10"), {"10", "10/2"}, {"10/2", "10/10"}, {"10/10", "11"}})
        EXPECT_LT(ValueKey(less, FieldType::ParcelNumber), ValueKey(greater, FieldType::ParcelNumber)) << less;
}
