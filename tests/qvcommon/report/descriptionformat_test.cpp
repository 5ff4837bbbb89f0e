/*
 * Checks the small language that builds descriptions from fields, literals, arithmetic and
 * conditions. Fields supplies the values: the evaluator asks it for a name and an occurrence, and
 * the format check asks it whether a name is known. Evaluate returns text and error together, so
 * the text made before a mistake can be checked as well. The last test joins land use codes
 * without evaluating a format.
 */
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/report/qvdescriptionformat.h"
#include "qvcommon/text/codepage.h"

#include <gtest/gtest.h>
#include <map>

namespace {

// Fields with their occurrences; "FREE" is a keyword that has the same value for every occurrence.
class Fields : public DescriptionSource
{
public:
    // The transparent comparator lets a string_view be looked up without making a string.
    std::map<std::string, std::vector<std::string>, std::less<>> fields = {
        {"A", {"12", "7"}},
        {"B", {"3"}},
        {"name", {"Polna"}},
        {"low", {"-0.04"}},
        {"area", {"1234.5678"}},
        {"empty", {""}},
        {"rel.'Adres przy'.x", {"related"}},
    };

    // The flag set with a real field tells the evaluator that the occurrence exists. FREE comes
    // without it, so it cannot keep a loop over occurrences going.
    DescriptionValue GetFieldValue(std::string_view name, int occurrence) const override
    {
        if (name == "FREE")
            return {"free"};
        const auto field = fields.find(name);
        // A negative occurrence turns into a huge index and fails the size test below.
        const auto index = static_cast<std::size_t>(occurrence);
        if (field == fields.end() || index >= field->second.size())
            return {};
        return {field->second[index], true};
    }
    CQvError CheckFieldName(std::string_view name) const override
    {
        return fields.contains(name) || name == "FREE" ? CQvError() : CQvError("unknown " + std::string(name));
    }
};

// Returns the message in place of the text on failure, so one expected string covers both
// outcomes.
std::string Evaluate(std::string_view format)
{
    const auto [text, error] = CQvDescriptionFormat(format).Evaluate(Fields());
    return error.IsError() ? error.GetMessage() : text;
}

struct Case
{
    const char* format;
    const char* result;
};

// Operators run from left to right without precedence: 1+2*3 is (1+2)*3 = 9. Adding two fields
// joins their texts, "12" and "3" to "123", while adding a numeric literal calculates, 12 + 1 =
// 13.
TEST(DescriptionFormat, MakesTexts)
{
    // A number format may stand before or after its value: #7.1# pads 5 to seven characters, and
    // the dollar form writes a decimal comma. Spaces between parts leave no trace in the result. A
    // condition reads test?then:else? and the closing question mark is needed, which is how a
    // nested one knows its end.
    const Case cases[] = {
        {"", ""},
        {"name", "Polna"},
        {"nothing", ""},
        {"2.50", "2.5"},
        {"2.50#.2#", "2.50"},
        {"#.2#2.50", "2.50"},
        {"$.2$2.50 1.5", "2,501.5"},
        {"5#7.1#", "    5.0"},
        {"1+2*3", "9"},
        {"7/2", "3.5"},
        {"A+B", "123"},
        {"A+1", "13"},
        {"A*B", "36"},
        {"A-nothing", ""},
        {"A+'/'+B", "12/3"},
        {"low#.1#", "0.0"},
        {"area/10000#.4#", "0.1235"},
        {"'x' 'y'", "xy"},
        {"'x' ' ' 'y'", "x y"},
        {R"('it\'s \\ \n')", R"(it's \ \n)"},
        {"^name 'x'", "POLNAx"},
        {"(A B)+' m'", "123 m"},
        {"(A+1)*2", "26"},
        {"rel.'Adres przy'.x", "related"},
        // Conditions
        {"A='12'?'yes':'no'?", "yes"},
        {"A='X'?'yes':'no'?", "no"},
        {"A!'X'?'yes':'no'?", "yes"},
        {"A<'2'?'yes':'no'?", "no"},
        {"A<#20?'yes':'no'?", "yes"},
        {"A>#5&B>#5?'yes':'no'?", "no"},
        {"A>#5|B>#5?'yes':'no'?", "yes"},
        {"empty=''?'none':name?", "none"},
        {"A='1'?'one':A='12'?'twelve':'more'??", "twelve"},
        {"A='12'?B='3'?'both':'A'?:'none'? '!'", "both!"},
        {"(A='12'?area:B?)#.1#", "1234.6"},
    };
    for (const auto& [format, result] : cases)
        EXPECT_EQ(Evaluate(format), result) << format;
    // Parts side by side need a space between them, so the keyword fails here but works alone.
    EXPECT_EQ(Evaluate("^'ż'_date"), "Błędny format opisu."_pl);
    EXPECT_EQ(Evaluate("_date"), CQvDateTime::GetCurrentDate());
}

TEST(DescriptionFormat, NamesMistakesAndKeepsWhatCameBefore)
{
    const char* const wrongFormat = "Błędny format opisu."_pl;
    // Each format starts with a correct name, whose value must still be returned next to the
    // error.
    const Case cases[] = {
        {"name 'open", wrongFormat},        {"name (A", wrongFormat},
        {"name A)", wrongFormat},           {"name A#.2", wrongFormat},
        {"name A#x#", wrongFormat},         {"name A#999999999999.1#", wrongFormat},
        {"name A(B)", wrongFormat},         {"name 'a''b'", wrongFormat},
        {"name A=", wrongFormat},           {"name A='x'?1", wrongFormat},
        {"name A='x'?1:2", wrongFormat},    {"name A?1:2?", "Błędny format warunku!"_pl},
        {"name 1/0", "Dzielenie przez 0!"}, {"name 'x'-1", "Zmienne tekstowe można tylko dodawać!"_pl},
    };
    for (const auto& [format, message] : cases) {
        const auto [text, error] = CQvDescriptionFormat(format).Evaluate(Fields());
        EXPECT_EQ(error.GetMessage(), message) << format;
        EXPECT_EQ(text, "Polna") << format;
    }
    // A name this long is an error, although a short unknown name merely gives an empty text.
    EXPECT_TRUE(CQvDescriptionFormat(std::string(300, 'a')).Evaluate(Fields()).IsError());
    // The depth of nesting has to be bounded, or a parser that calls itself for each parenthesis
    // would run out of stack.
    EXPECT_EQ(Evaluate(std::string(100000, '(')), wrongFormat);
}

TEST(DescriptionFormat, TellsWhenNoFieldHasTheOccurrence)
{
    const Fields fields;
    const CQvDescriptionFormat format("A+'.'");
    // Occurrences count from 0, so 1 picks "7". The literal has no occurrences and does not count
    // when the evaluator decides whether one was found.
    EXPECT_EQ(format.Evaluate(fields, 1).value, "7.");
    EXPECT_EQ(format.Evaluate(fields, 2).error.GetCode(), CQvDescriptionFormat::CodeNoOccurrence);
    EXPECT_TRUE(CQvDescriptionFormat("FREE").Evaluate(fields, 1).IsError());
    EXPECT_FALSE(CQvDescriptionFormat("FREE").Evaluate(fields, 0).IsError());
}

TEST(DescriptionFormat, ChecksNamesInAllParts)
{
    const Fields fields;
    // A is "12", so evaluation would take the second branch, but the check visits names in both.
    // The keyword _date passes although Fields does not know it.
    EXPECT_FALSE(CQvDescriptionFormat("A='x'?B:(name _date)?").CheckIsFormatOk(fields).IsError());
    EXPECT_EQ(CQvDescriptionFormat("A='x'?B:(name wrong)?").CheckIsFormatOk(fields).GetMessage(), "unknown wrong");
    EXPECT_TRUE(CQvDescriptionFormat("A 'x").CheckIsFormatOk(fields).IsError());
}

TEST(DescriptionFormat, JoinsLandUseCodes)
{
    const auto join = [](const char* first, const char* second, const char* third) {
        return CQvDescriptionFormat::CreateKLUcode(first, second, third);
    };
    // A hyphen joins the first two codes. The second is left out when it is empty, equal to the
    // first, or already the part after the hyphen in the first.
    EXPECT_EQ(join("R", "Ł"_pl, "IV"), "R-ŁIV"_pl);
    EXPECT_EQ(join("R", "", "IV"), "RIV");
    EXPECT_EQ(join("R", "R", "IV"), "RIV");
    EXPECT_EQ(join("", "Ps", "V"), "PsV");
    EXPECT_EQ(join("E-R", "R", "IV"), "E-RIV");
    EXPECT_EQ(join("E-R", "E-R", "IV"), "IV");
}

} // namespace
