/*
 * Checks how attribute values reach new objects: as defaults taken from a model, as a stamp from
 * the current job, and as lists of known values to choose from. Defaults go by StoreFrom into a
 * ChosenDefaults, by Save into a settings file, and by Load and ApplyTo to the next object. The
 * lists are asked of the database again after adds, commits, rollbacks, erasures and a load, so
 * they have to follow its contents. GetFieldValueList also narrows its answer by other values of
 * the object it is given.
 */
#include "attributesfixture.h"
#include "core/attributes/defaultvalues.h"
#include "core/attributes/dictionaries.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST_F(AttributesTest, DefaultsFillWhatIsMissing)
{
    const std::vector<std::string> fields{"KIND", "SIZE", "NOTE", "FLOORS", "USE"};
    MapObject model = Make("HOUSE", {{"KIND", "01"}, {"NOTE", "old"}, {"BUILT", "2020-01-01"}});
    // SIZE has a nil reason in place of a value, and the reason has to pass through the file like
    // a value.
    SetNilReason(database, model, "SIZE", NILREASON::Unknown);
    QTemporaryDir folder;
    const std::filesystem::path file = std::filesystem::path(folder.path().toStdString()) / "defaults.ini";
    CQvDefaultAttributeValue::List old;
    CQvDefaultAttributeValue::SetDefaultAttributeValue(old, "Houses", "Use", "gone from the list");
    ASSERT_FALSE(CQvDefaultAttributeValue::SaveDefaultAttributeValueArr(file, old, "WartościAtrybutów"_pl).IsError());
    ChosenDefaults here(file); // started before the file was written
    // The model has no USE and this store never loaded the file, yet the old default for Use must
    // be gone after Save.
    DefaultAttrValues(here).StoreFrom(database, model, fields);
    ASSERT_FALSE(here.Save().IsError());

    ChosenDefaults chosen(file);
    chosen.Load();
    const DefaultAttrValues defaults(chosen);
    // NOTE is already filled and keeps "own" against the stored "old". BUILT is on the model but
    // not among the fields, so it is not passed on.
    MapObject shed = Make("SHED", {{"NOTE", "own"}});
    defaults.ApplyTo(database, shed, fields);
    EXPECT_EQ(FormatAttrValue(database, shed, "KIND"), "01 - Budynek");
    EXPECT_EQ(ObjGetNilReason(shed, "SIZE"), NILREASON::Unknown);
    EXPECT_EQ(ObjGetAttrValue(shed, "NOTE"), "own");
    EXPECT_EQ(ObjGetAttrValue(shed, "USE"), std::nullopt);
    EXPECT_EQ(ObjGetAttrValue(shed, "BUILT"), std::nullopt);
}

TEST_F(AttributesTest, WhatNamesAJobOrItsLandStaysThere)
{
    QTemporaryDir folder;
    const std::filesystem::path file = std::filesystem::path(folder.path().toStdString()) / "defaults.ini";
    const std::vector<std::string> fields{"NOTE", "SOURCE", "KRG.n", "KRG.d", "KRUSKK", "NKW"};
    const MapObject model = Make("MARK", {{"NOTE", "oak"},
                                          {"SOURCE", "digitised"},
                                          {"KRG.n", "J.1"},
                                          {"KRG.d", "Client 1"},
                                          {"KRUSKK", "P.1"},
                                          {"NKW", "W.1"}});
    // An unfilled field gives an empty text, so the results have six entries in the order of the
    // fields.
    const auto begin = [&](const DefaultAttrValues& defaults) {
        MapObject next = Make("MARK");
        defaults.ApplyTo(database, next, fields);
        std::vector<std::string> values;
        for (const std::string& field : fields)
            values.emplace_back(next.ValueOf(field));
        return values;
    };
    ChosenDefaults chosen(file);
    DefaultAttrValues ofJob(chosen);
    ofJob.StoreFrom(database, model, fields);
    EXPECT_THAT(begin(ofJob), ElementsAre("oak", "digitised", "J.1", "Client 1", "P.1", "W.1"));
    // Another DefaultAttrValues over the same store misses the four values that ofJob kept to
    // itself. The file misses them too, as the next day shows.
    EXPECT_THAT(begin(DefaultAttrValues(chosen)), ElementsAre("oak", "digitised", "", "", "", ""));

    ASSERT_FALSE(chosen.Save().IsError());
    ChosenDefaults nextDay(file);
    nextDay.Load();
    EXPECT_THAT(begin(DefaultAttrValues(nextDay)), ElementsAre("oak", "digitised", "", "", "", ""));
}

TEST_F(AttributesTest, ObjectsAreStampedWithTheirJob)
{
    MapObject mark = Make("MARK");
    StampJobNumber(database, mark);
    EXPECT_EQ(ObjGetAttrValue(mark, "KRG.n"), std::nullopt);

    // J.1 comes with two descriptions. The stamp takes "First", though "second" was added before
    // it.
    Add(Make("MARK", {{"KRG.n", "J.1"}, {"KRG.d", "second"}}));
    Add(Make("SIGN", {{"KRG.n", "J.1"}, {"KRG.d", "First"}}, {5, 5}));
    Add(Make("MARK", {{"KRG.n", "J.2"}, {"KRG.d", "another"}}, {6, 6}));
    JobData job;
    job.jobIdentifier = "J.1";
    database.SetJob(job);
    StampJobNumber(database, mark);
    EXPECT_EQ(ObjGetAttrValue(mark, "KRG.n"), "J.1");
    EXPECT_EQ(ObjGetAttrValue(mark, "KRG.d"), "First");
    EXPECT_THAT(GetFieldValueList(database, mark, *codes->GetCodeFieldDef("KRG.d", mark.code)),
                ElementsAre("First", "second"));
    // No object narrows this list, so J.2 counts as well. The order ignores case: by bytes "First"
    // would precede "another".
    EXPECT_THAT(CollectFieldValues(database, *codes->GetCodeFieldDef("KRG.d", mark.code), {&mark.code->table, 1}),
                ElementsAre("another", "First", "second"));
}

TEST_F(AttributesTest, KnownValuesFollowEveryChange)
{
    const FIELDDEFSTC& note = *codes->GetCodeFieldDef("NOTE", &Code("MARK"));
    const TABLESTC* marks = Code("MARK").table;
    const auto known = [&] { return CollectFieldValues(database, note); };
    const OBJHANDLE mark = Add(Make("MARK", {{"NOTE", "b"}}, {1, 1}));
    const OBJHANDLE house = Add(Make("HOUSE", {{"NOTE", "b"}}, {2, 2}));
    EXPECT_THAT(known(), ElementsAre("b"));

    Add(Make("HOUSE", {{"NOTE", "a"}}, {3, 3}));
    {
        // Ends without a commit, so the house with "c" is rolled back and its value must not be
        // remembered.
        CGDatabase::Transaction dropped(database);
        Add(Make("HOUSE", {{"NOTE", "c"}}, {4, 4}));
    }
    EXPECT_THAT(known(), ElementsAre("a", "b"));
    EXPECT_THAT(CollectFieldValues(database, note, {&marks, 1}), ElementsAre("b"));

    // The house still has "b", so the value stays until that house is erased below.
    MapObject edited = Get(mark);
    Set(edited, "NOTE", "d");
    ASSERT_FALSE(database.CommitObjectChange(edited).IsError());
    EXPECT_THAT(known(), ElementsAre("a", "b", "d"));
    ASSERT_FALSE(database.EraseObject(house).IsError());
    EXPECT_THAT(known(), ElementsAre("a", "d"));
    ASSERT_FALSE(database.Load({}, {Make("MARK", {{"NOTE", "e"}})}).IsError());
    EXPECT_THAT(known(), ElementsAre("e"));
}

TEST_F(AttributesTest, UnitAndPrecinctNarrowWhatIsOffered)
{
    const std::string_view unit = "_s.Jednostka_ewidencyjna.n", precinct = "_s.Obręb.n"_pl,
                           sheet = "_s.Arkusz_ewidencyjny.n";
    double x = 0;
    for (const auto& [ofUnit, ofPrecinct, ofSheet] : {std::tuple("A", "1", "a1"), {"A", "2", "a2"}, {"B", "1", "b1"}})
        Add(Make("MARK", {{unit, ofUnit}, {precinct, ofPrecinct}, {sheet, ofSheet}}, {++x, 0}));
    // The mark is made but not added, so its values steer the list without appearing in it.
    const auto offered = [&](Values values, std::string_view field) {
        const MapObject mark = Make("MARK", values);
        return GetFieldValueList(database, mark, *codes->GetCodeFieldDef(field, mark.code));
    };
    EXPECT_THAT(offered({}, sheet), ElementsAre("a1", "a2", "b1"));
    EXPECT_THAT(offered({{unit, "A"}}, sheet), ElementsAre("a1", "a2"));
    EXPECT_THAT(offered({{unit, "A"}, {precinct, "1"}}, sheet), ElementsAre("a1"));
    EXPECT_THAT(offered({{precinct, "1"}}, sheet), ElementsAre("a1", "b1"));
    // Narrowing runs one way, from unit to precinct to sheet: "a1" does not occur in unit B, yet
    // B's precinct is offered.
    EXPECT_THAT(offered({{unit, "B"}, {sheet, "a1"}}, precinct), ElementsAre("1"));
    // Neither the precinct nor the field's own value limits the units.
    EXPECT_THAT(offered({{unit, "B"}, {precinct, "1"}}, unit), ElementsAre("A", "B"));
}
