// The code set that every new user sees first. Other parts of the program rely on codes, fields and relations by name.
#include "qvcommon/report/qvdescriptionformat.h"
#include "qvcommon/text/codepage.h"
#include "registerfixture.h"

#include <algorithm>
#include <array>

namespace {

// Loads the demonstration set anew for each test, so a change of scale in one of them cannot
// affect another.
class DemonstrationSet : public testing::Test
{
protected:
    void SetUp() override
    {
        auto loaded = CGCodeRegister::Load(DemonstrationRegister(), {}, host_);
        // Comparing the text and not just the state prints the reason when the set does not load.
        // A failure here skips the test body, which would otherwise use an empty codes_.
        ASSERT_EQ(loaded.error.GetMessageExt(), "");
        codes_ = std::move(loaded.value);
    }
    // Covers loading as well as the test itself: the set must not raise a single message or
    // question.
    void TearDown() override { EXPECT_EQ(host_.messages, 0); }

    // Declared before codes_ and so destroyed after it, as the register is loaded with this host.
    LoudHost host_;
    std::unique_ptr<CGCodeRegister> codes_;
};

// Knows the fields of a code and the keywords that objects add to them.
class FieldsOfCode : public DescriptionSource
{
public:
    // Keeps references, so the register and the code must outlive this object.
    FieldsOfCode(const CGCodeRegister& codes, const CODESTC& code) : codes_(codes), code_(code) {}

    // Gives an empty value for every field: the names are what is checked here, and no object
    // exists that could supply values.
    DescriptionValue GetFieldValue(std::string_view, int) const override { return {}; }
    CQvError CheckFieldName(std::string_view name) const override
    {
        // These names are accepted for every code, although GetCodeFieldDef need not find them
        // among its fields.
        constexpr std::array<std::string_view, 3> keywords = {"_name", "_KLUcode", "_seglen"};
        const bool isKnown =
            codes_.GetCodeFieldDef(name, &code_) || std::ranges::find(keywords, name) != keywords.end();
        // The error carries the code and the unknown name, so a failed check tells which entry of
        // the set to mend.
        return isKnown ? CQvError() : CQvError(code_.name + ": " + std::string(name));
    }

private:
    const CGCodeRegister& codes_;
    const CODESTC& code_;
};

// Private notes once had a number that centres use, too.
TEST_F(DemonstrationSet, NotesOfOlderJobsAreStillNotes)
{
    // Stops the test if the number is unknown, because the next line reads through the pointer.
    ASSERT_NE(codes_->GetCodeByNumber(9001), nullptr);
    EXPECT_EQ(codes_->GetCodeByNumber(9001)->name, "QVNOTA");
}

TEST_F(DemonstrationSet, DrawsEveryScaleWithKnownSymbolsPatternsAndFields)
{
    // Scales are single bits, so doubling goes through all six from 1 to 32; 2, for example, is
    // 1:500.
    for (int scale = 1; scale <= 32; scale *= 2) {
        ASSERT_EQ(codes_->SetMapScale(scale, 2).GetMessageExt(), "") << scale;
        // SetMapScale replaces the presentation of the codes, so the formats have to be gone
        // through again for each scale.
        for (const auto& code : codes_->GetCodes()) {
            const FieldsOfCode fields(*codes_, *code);
            const auto check = [&](const CQvDescriptionFormat& format) {
                EXPECT_EQ(format.CheckIsFormatOk(fields).GetMessage(), "") << code->name << " " << format.GetText();
            };
            check(code->settings.nameFormat);
            check(code->colourFormat);
            for (const CODEDESCSTC& description : code->presentation.descriptions)
                check(description.format);
            // A pattern that is found by its name leaves this format empty, and a name that is not
            // found stays in it as text. Any text here therefore means a line whose pattern is not
            // settled.
            for (const CODELINESTC& line : code->presentation.lines)
                EXPECT_EQ(line.patternFormat.GetText(), "") << code->name;
            for (const CODEPRIMITIVESTC& primitive : code->presentation.primitives) {
                check(primitive.symbol);
                const auto name = primitive.symbol.Evaluate(fields).value;
                // The name is evaluated with empty field values, so one that is made from fields
                // alone may come out empty. Any other result must be a symbol of the current
                // scale.
                EXPECT_TRUE(name.empty() || codes_->GetScaleSymbolDef(name)) << code->name << " " << name;
            }
        }
    }
    EXPECT_TRUE(codes_->GetCommonSymbolDef("PUNKT"));
}

TEST_F(DemonstrationSet, HoldsWhatOtherPartsNeedByName)
{
    // The program asks for these codes by name, so renaming one in the set breaks its caller
    // without any error while loading. Each loop prints the name that is missing.
    for (const char* code :
         {"GESDZI", "GPSDZI", "GESKLU", "GESKKL", "GESUZY", "GEPPGK", "GEPPGW", "GEPPGP", "GEPPGG", "GEPPGJ", "GEPPGO",
          "GEPPGD", "GSPPRB", "USPPRE", "GOSRBG", "GESMSC", "GELULI", "GULEJN", "GULEWN", "GULESN", "GULENN", "GULEPI",
          "GULTPR", "GULCWP", "GULCNP", "GULCPI", "GULGWP", "GULGPP", "GULGSP", "GULGNP", "GULGPI", "GULKOP", "GULKSP",
          "GULKDP", "GULKPP", "GULKLP", "GULKPI", "GULBPR", "GULZPR", "GULNPR", "GULIPR", "GULWOP", "GULWLP", "GULWPI"})
        EXPECT_TRUE(codes_->GetCodeByName(code)) << code;
    for (const char* category :
         {"EGiB", "GESUT", "PRPOG i BDSOG", "BDOT500", "Proj. EGiB", "Proj. GESUT", "Proj. BDSOG", "Proj. BDOT500"})
        EXPECT_FALSE(codes_->GetCategoryTables(category).empty()) << category;
    // The shortened forms are part of the names and must match the set as they stand here.
    for (const char* table :
         {"Punkty graniczne", "Urządzenia tech. cieplne"_pl, "Urządzenia tech. elektroener."_pl,
          "Urządzenia tech. gazowe"_pl, "Urządzenia tech. kanalizacyjne"_pl, "Urządzenia tech. specjalne"_pl,
          "Urządzenia tech. telekom."_pl, "Urządzenia tech. wodociągowe"_pl, "Proj. urządz. tech. cieplne"_pl,
          "Proj. urządz. tech. elektroen."_pl, "Proj. urządz. tech. gazowe"_pl, "Proj. urządz. tech. kanalizac."_pl,
          "Proj. urządz. tech. specjalne"_pl, "Proj. urządz. tech. telekom."_pl, "Proj. urządz. tech. wodociągowe"_pl})
        EXPECT_TRUE(codes_->GetTable(table)) << table;
    // The relation has to exist before its codes are read, hence ASSERT in the first check and
    // EXPECT in the second.
    for (const char* relation : {"Adresy w miejscowości"_pl, "Ulice w miejscowości"_pl, "Adresy przy ulicy"_pl}) {
        ASSERT_TRUE(codes_->GetRelation(relation)) << relation;
        EXPECT_FALSE(codes_->GetRelation(relation)->secondCodes.empty()) << relation;
    }
    EXPECT_EQ(codes_->GetHeatPipeMode(), 2);
    EXPECT_TRUE(codes_->IsSkippedCode("gesark"));
}

TEST_F(DemonstrationSet, KeepsTheRulesOfAnalysis)
{
    const CODESTC* vertex = codes_->GetVertexPointCode();
    ASSERT_TRUE(vertex);
    for (const auto& code : codes_->GetCodes()) {
        // Codes of the job's own register have numbers of four characters, such as 9001; those
        // from the system file are exempt.
        EXPECT_TRUE(code->flags.Has(CodeFlag::FromSystemFile) || std::to_string(code->number).size() == 4)
            << code->name; // all of one length
        EXPECT_NE(code->type, CodeType::None) << code->name;
        // Every code must offer these fields, except for codes of the system file and the vertex
        // point itself.
        for (const char* field : {"_code", "_identifier", "_status", "_creation_date", "_modification_date", "_counter",
                                  "_version_number", "_number"})
            EXPECT_TRUE(code->flags.Has(CodeFlag::FromSystemFile) || code.get() == vertex ||
                        codes_->GetCodeFieldDef(field, code.get()))
                << code->name << " " << field;
        // The rules below concern vertices and plain drawing, so codes that are not plainly a line
        // or an area are done here.
        if (code->type != CodeType::Line && code->type != CodeType::Area)
            continue;
        EXPECT_TRUE(code->flags.HasAny(CodeFlag::PlainVisible | CodeFlag::PlainPrimary)) << code->name;
        EXPECT_TRUE(std::ranges::count(code->vertexCodes, vertex->number)) << code->name;
        // Reading keeps vertex numbers that belong to no code and does not complain, so a wrong
        // number in the set would first show up here.
        for (const int number : code->vertexCodes)
            EXPECT_TRUE(codes_->GetCodeByNumber(number)) << code->name << " " << number;
    }
}

} // namespace
