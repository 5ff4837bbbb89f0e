/*
 * Stores attribute values through the setters and reads back what was kept. SetAttrChecked
 * converts typed text, while SetAttrNumber and SetNilReason replace each other's result on a
 * field; their result tells whether the value was stored, stored though unlisted, or refused. A
 * refusal leaves the field as it was. The rest covers repeated groups, whose fields share one
 * numbering, and lists that depend on another field or on the job's addresses.
 */
#include "attributesfixture.h"
#include "core/attributes/dictionaries.h"
#include "core/database/groupoccurrences.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr SetResult stored = SetResult::Stored;
constexpr SetResult refused = SetResult::Refused;
constexpr SetResult unlisted = SetResult::StoredUnlisted;

// Puts the value and its list description around a bar, with "-" for no value: "01|Budynek" or
// "-|".
std::string Described(const MapObject& object, std::string_view field)
{
    return ObjGetAttrValue(object, field).value_or("-") + "|" + std::string(ObjGetAttrDictText(object, field));
}

} // namespace

TEST_F(AttributesTest, TypedTextsAreTestedAndConverted)
{
    struct Case
    {
        const char* field;
        const char* typed;
        SetResult result;
        const char* kept;
    };
    // Typed units are converted: a SIZE of 1.5 is kept as 15000. TURN counts 400 to the circle and
    // is taken from a full turn, so 100 becomes 2π - π/2 = 4.712 and 0 is kept as 2π. NOTE is cut
    // to 32 bytes and reported as unlisted.
    for (const auto& [field, typed, result, kept] : std::initializer_list<Case>{
             {"KIND", " 01 ", stored, "01|Budynek"},
             {"KIND", "budynek", stored, "01|Budynek"},
             {"KIND", "01 - budynek", stored, "01|Budynek"},
             {"KIND", "99", unlisted, "99|"},
             {"SIZE", "1.5", stored, "15000|"},
             {"SIZE", "1,5", refused, "-|"},
             {"SIZE", "-", refused, "-|"},
             {"TURN", "100", stored, "4.71238898038469|"},
             {"TURN", "0", stored, "6.28318530717959|"},
             {"FLOORS", "12", stored, "12|"},
             {"FLOORS", "-", refused, "-|"},
             {"BUILT", "12.05.2023", stored, "2023-05-12|"},
             {"BUILT", "2023-02-29", refused, "-|"},
             {"SEEN", "12/05/2023 10:30:00", stored, "2023-05-12 10:30:00|"},
             {"SEEN", "2023-05-12", stored, "2023-05-12|"},
             {"SEEN", "2023-05-12 25:00:00", refused, "-|"},
             {"_number", "12/3", stored, "12/3|"},
             {"_number", "12/3/4", refused, "-|"},
             {"NOTE", "a text of more than thirty-two bytes", unlisted, "a text of more than thirty-two b|"},
             {"UNKNOWN", "1", refused, "-|"},
             {"_status", "removed", stored, "0|removed"},
             {"_X", "12.5", stored, "12.5|"},
         }) {
        MapObject house = Make("HOUSE");
        EXPECT_EQ(SetAttrChecked(database, house, field, typed), result) << field << typed;
        EXPECT_EQ(Described(house, field), kept) << field << typed;
    }
}

TEST_F(AttributesTest, ValuesAndNilReasonsTakeEachOthersPlace)
{
    MapObject house = Make("HOUSE", {{"SIZE", "5"}, {"NOTE", "x"}});
    EXPECT_EQ(SetNilReason(database, house, "SIZE", NILREASON::Missing), stored);
    EXPECT_EQ(FormatAttrValue(database, house, "SIZE"), "<brak danych>");
    EXPECT_EQ(ObjGetAttrValue(house, "SIZE"), std::nullopt);
    // NOTE takes no such reason, and the refusal must not cost it its value.
    EXPECT_EQ(SetNilReason(database, house, "NOTE", NILREASON::Missing), refused);
    EXPECT_EQ(ObjGetAttrValue(house, "NOTE"), "x");

    EXPECT_EQ(SetAttrNumber(database, house, "SIZE", 7), stored);
    EXPECT_EQ(ObjGetNilReason(house, "SIZE"), NILREASON::None);
    // NotSet clears the field and is not kept as a number.
    EXPECT_EQ(SetAttrNumber(database, house, "SIZE", qv::NotSet), stored);
    EXPECT_EQ(CountFieldValues(database, house, "SIZE"), 0u);

    EXPECT_EQ(SetNilReason(database, house, "part of", NILREASON::Unknown), stored);
    EXPECT_EQ(ObjGetNilReason(house, "Part of"), NILREASON::Unknown);
    // None removes the entry itself, so no empty record is left in nilReasons.
    EXPECT_EQ(SetNilReason(database, house, "Part of", NILREASON::None), stored);
    EXPECT_TRUE(house.Parts().nilReasons.empty());
    EXPECT_EQ(SetNilReason(database, house, "Plain", NILREASON::Unknown), refused);
}

TEST_F(AttributesTest, GroupsAreRenumberedWithoutGaps)
{
    MapObject house = Make("HOUSE");
    Set(house, "USE", "a", 0);
    Set(house, "USE", "b", 5);
    SetNilReason(database, house, "SHARE", NILREASON::Missing, 2); // a repetition of its own
    Set(house, "NOTE", "x", 3);
    // USE and SHARE are one group, so "b" at occurrence 5 makes six for both. Compacting moves the
    // filled occurrences 0, 2 and 5 to 0, 1 and 2.
    EXPECT_EQ(CountFieldValues(database, house, "SHARE"), 6u);
    CompactGroupOccurrences(house);
    EXPECT_EQ(CountFieldValues(database, house, "SHARE"), 3u);
    EXPECT_EQ(ObjGetNilReason(house, "SHARE", 1), NILREASON::Missing);
    EXPECT_EQ(ObjGetAttrValue(house, "USE", 2), "b");
    EXPECT_EQ(ObjGetAttrValue(house, "NOTE"), "x");

    std::vector<std::string> counts;
    for (const auto& [field, count] : CollectAttrFields(house))
        counts.push_back(field->name + std::to_string(count));
    EXPECT_THAT(counts, ElementsAre("_code1", "_status1", "_X1", "_Y1", "NOTE1", "USE3", "SHARE3"));

    RemoveAttrValue(house, "USE", 2);
    EXPECT_EQ(ObjGetAttrValue(house, "USE", 0), "a");
    RemoveAttrGroup(house, "usage");
    EXPECT_EQ(ObjGetAttrValue(house, "USE", 0), std::nullopt);
}

TEST_F(AttributesTest, AddressesComeFromTheJob)
{
    JobData job;
    // "Dolna" and "DOLNA" with the same number are one locality: the first spelling is offered,
    // with the streets of both.
    AddCityStreet(job, 0, "Dolna", "1", "Kwiatowa");
    AddCityStreet(job, 0, "DOLNA", "1", "Lipowa");
    AddCityStreet(job, 0, "Gorna", "2", "Polna");
    database.SetJob(job);

    MapObject house = Make("HOUSE");
    const auto offered = [&](const char* field) {
        return GetFieldValueList(database, house, *codes->GetCodeFieldDef(field, house.code));
    };
    EXPECT_THAT(offered("MJS.n"), ElementsAre("Dolna", "Gorna"));
    // No street is offered until a locality is chosen.
    EXPECT_THAT(offered("ULI.n"), ElementsAre());
    EXPECT_EQ(SetAttrValue(database, house, "MJS.n", "dolna"), stored);
    EXPECT_EQ(ObjGetAttrValue(house, "MJS.n"), "Dolna");
    EXPECT_THAT(offered("ULI.n"), ElementsAre("Kwiatowa", "Lipowa"));
    // Polna lies in Gorna, so for Dolna it is stored but reported as unlisted.
    EXPECT_EQ(SetAttrValue(database, house, "ULI.n", "Polna"), unlisted);
}

TEST_F(AttributesTest, ParentValuesNarrowAList)
{
    FIELDDEFSTC field;
    field.type = FieldType::List;
    field.parentField = "KIND";
    // A value without a parent, like "c", is offered while KIND is empty and drops out once KIND
    // is 02.
    field.values = {{"a", "01", "first", {}}, {"b", "02", "", {}}, {"c", std::nullopt, "", {}}};
    EXPECT_THAT(GetFieldValueList(database, Make("HOUSE"), field), ElementsAre("a - first", "b", "c"));
    EXPECT_THAT(GetFieldValueList(database, Make("HOUSE", {{"KIND", "02"}}), field), ElementsAre("b"));
}
