#include "../attributes/attributesfixture.h"
#include "core/checks/attributerules.h"
#include "qvcommon/base/qvdatetime.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// A copy of the register's code whose fields a test may change.
class AttributeRulesTest : public AttributesTest
{
protected:
    using Flags = FieldFlags;

    FIELDDEFSTC& AddField(std::string name, FieldType type, Flags flags = {})
    {
        FIELDDEFSTC field;
        field.name = field.label = std::move(name);
        field.type = type;
        field.flags = flags;
        return code.fields.emplace_back(std::move(field));
    }

    MapObject MakeOwn(Values values) const
    {
        MapObject object(code, {1, 2});
        for (const auto& [name, value] : values)
            for (const FIELDDEFSTC& field : code.fields)
                if (field.name == name)
                    SetEntry(object.EditParts().attributes, field, database.Texts().Add(value));
        return object;
    }

    CQvError Check(Values values) const { return CheckObjectAttributes(database, MakeOwn(values)); }

    CODESTC code = [] {
        CODESTC made;
        made.type = CodeType::Point;
        made.fields.reserve(16); // tests hold references
        return made;
    }();
};

} // namespace

TEST_F(AttributeRulesTest, WrongValuesAreErrors)
{
    FIELDDEFSTC& range = AddField("RANGE", FieldType::Real);
    range.minimum = 1;
    range.maximum = 10;
    AddField("FREE", FieldType::Real);
    AddField("DAY", FieldType::Date);
    AddField("TIME", FieldType::DateTime);
    AddField("LIST", FieldType::List).values = {{"1", {}, "one", {}}};
    AddField("HIDDEN", FieldType::Integer, FieldFlag::NotEditable);
    const std::string today = CQvDateTime::GetCurrentDate();
    for (const auto& [field, value, isRight] : std::initializer_list<std::tuple<const char*, std::string, bool>>{
             {"RANGE", "10", true},
             {"RANGE", "10.5", false},
             {"FREE", "-5", true},
             {"FREE", "x", false},
             {"DAY", today, true},
             {"DAY", "2099-01-01", false}, // registers of version 9 ask for it
             {"TIME", "2020-01-01 25:00:00", false},
             {"TIME", today, true},
             {"LIST", "1", false}, // without its description
             {"HIDDEN", "x", true},
         })
        EXPECT_EQ(Check({{field, value}}).GetCode(), isRight ? 0 : qv::WrongValue) << field << value;
    EXPECT_THAT(Check({{"RANGE", "0"}}).GetMessage(), HasSubstr("<1,10>"));
}

TEST_F(AttributeRulesTest, ValuesAgreeWithTheirParent)
{
    const auto check = [&](Values values) {
        MapObject pipe = Make("PIPE", {{"WIA", "0"}, {"SSN", "1"}});
        for (const auto& [field, value] : values)
            Set(pipe, field, value);
        return CheckObjectAttributes(database, pipe).GetCode();
    };
    EXPECT_EQ(check({{"STATE", "1"}, {"MEDIUM", "steam"}}), 0); // the second entry of this value
    EXPECT_EQ(check({{"STATE", "1"}, {"MEDIUM", "gas"}}), qv::WrongValue);
    EXPECT_EQ(check({{"STATE", "1"}}), qv::WrongValue);
    EXPECT_EQ(check({{"STATE", "2"}}), 0);
    EXPECT_EQ(check({{"STATE", "2"}, {"MEDIUM", "gas"}}), qv::WrongValue);
}

TEST_F(AttributeRulesTest, AddressesAreThoseOfTheJob)
{
    const auto check = [&](Values values) {
        MapObject house = Make("HOUSE", values);
        return CheckObjectAttributes(database, house).GetCode();
    };
    EXPECT_EQ(check({{"MJS.n", "Nowhere"}}), 0); // the job has no addresses
    JobData job;
    job.addresses = {{"Town", "", {"Long"}}, {"Village", "", {"Short"}}};
    database.SetJob(job);
    EXPECT_EQ(check({{"MJS.n", "town"}, {"ULI.n", "LONG"}}), 0);
    EXPECT_EQ(check({{"MJS.n", "Nowhere"}}), qv::WrongValue);
    EXPECT_EQ(check({{"MJS.n", "Town"}, {"ULI.n", "Short"}}), qv::WrongValue);
    EXPECT_EQ(check({{"ULI.n", "Long"}}), qv::MissingValue);
}

TEST_F(AttributeRulesTest, ConduitsHaveASizeAndANumber)
{
    struct Case
    {
        Values values;
        const char* text; // empty: nothing to say
    };
    for (const auto& [values, text] : std::initializer_list<Case>{
             {{{"WIA", "1"}, {"LPW", "2"}, {"SSN", "1"}}, ""},
             {{{"WIA", "1"}, {"LPW", "1"}, {"SSN", "1"}}, "od 1"},
             {{{"WIA", "1"}, {"SSN", "1"}}, "pusta"},
             {{{"WIA", "0"}, {"LPW", "2"}, {"SSN", "1"}}, "uzupe"},
             {{{"WIA", "0"}, {"WPO", "1"}, {"WPI", "1"}}, ""},
             {{{"WIA", "0"}, {"WPO", "1"}}, "nominalna"},
         }) {
        const CQvError warning = CheckObjectAttributes(database, Make("PIPE", values));
        EXPECT_FALSE(warning.IsError());
        EXPECT_EQ(warning.GetCode() == 0, *text == 0) << warning.GetMessage();
        EXPECT_THAT(warning.GetMessage(), HasSubstr(text));
    }
}

TEST_F(AttributeRulesTest, MissingValuesAreErrorsOrWarnings)
{
    AddField("MUST", FieldType::Text, FieldFlag::Required | FieldFlag::NilReasons);
    EXPECT_EQ(Check({}).GetCode(), qv::MissingValue);
    EXPECT_TRUE(Check({}).IsError());
    MapObject excused = MakeOwn({});
    excused.EditParts().nilReasons.push_back({&code.fields[0], nullptr, 0, NILREASON::Unknown});
    EXPECT_EQ(CheckObjectAttributes(database, excused).GetCode(), 0);

    AddField("SHOULD", FieldType::Text, FieldFlag::RequiredWithWarning);
    FIELDDEFSTC& grouped = AddField("GROUPED", FieldType::Text, FieldFlag::Required);
    grouped.group = "G";
    grouped.groupPosition = 3;
    const CQvError warning = Check({{"MUST", "x"}});
    EXPECT_TRUE(warning.IsWarning());
    EXPECT_EQ(warning.GetCode(), qv::MissingValue);
    EXPECT_THAT(warning.GetMessage(), HasSubstr("'SHOULD'"));
    EXPECT_THAT(warning.GetMessage(), HasSubstr("'G'"));
    EXPECT_EQ(Check({{"MUST", "x"}, {"SHOULD", "y"}, {"GROUPED", "z"}}).GetCode(), 0);
}

TEST_F(AttributeRulesTest, ElevationsStandInTheirOrder)
{
    code.codeClass = 4;
    AddField("RZD", FieldType::Real);
    AddField("RZG", FieldType::Real);
    EXPECT_EQ(Check({}).GetCode(), qv::ElevationsMissing);
    EXPECT_EQ(Check({{"RZG", "5"}}).GetCode(), 0);
    EXPECT_EQ(Check({{"RZD", "5"}, {"RZG", "5"}}).GetCode(), qv::ElevationsSwapped);
    EXPECT_EQ(Check({{"RZD", "4"}, {"RZG", "5"}}).GetCode(), 0);
}
