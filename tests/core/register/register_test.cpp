// A register with its files: look-ups, change of scale, damaged files, named settings and copying.
#include "core/register/symbolfile.h"
#include "core/register/typedcode.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "registerfixture.h"

#include <QTemporaryDir>

#include <algorithm>

namespace fs = std::filesystem;

namespace {

// The point P, the line L and the document D, on which the tests below rely. The field x stands
// behind P and so belongs to that code, while ULI.n belongs to the table. P has descriptions for
// the scales 2 and 4 but a symbol for 2 alone. The line L leaves its width at 0 once, to take that
// of the code.
constexpr std::string_view registerText =
    "[TABLICE]\nWERSJA=V.9\nKATEGORIA=EGiB\nGRUPA=T,t\nPOLE=_code,1,2,8,0,0,Kod\n"
    "POLE=ULI.n,2,9,0,0,0,Ulica\nNAZWA=_number\n"
    "KOD=1,P,\"Punkt, zwykły\",1,0,,255,0,0\nPOLE=x,3,1,0,0,0,X\n"
    "KONFIGURACJA=2,30,0\nSYMBOL=2,1,'S',1,1,0,0,1;2;3;4\n"
    "OPIS=2,0.0,Nazwa,1,2,1,2,1,2,5,8,-1,ULI.n ', ' x\nOPIS=4,ULI.n,Ulica,,,,,,,,8,,x\n"
    "KOD=2,L,Linia,2,0,,0,0.35,1050624,,1\n" // 0x100800: a slope
    "LINIA=2,23,0,-1,'KRESKI',2,'S',4,1\nLINIA=2,4096,0.2,255,'INNA',,'S',4\n"
    "LINIA=2,23,0.2,0,\nKOD=3,D,Dokument,8,3,,0,0,0\n"_pl;

// Builds a complete set of register files in a temporary folder for each test, so a test may
// damage, remove or copy them freely.
class RegisterFiles : public testing::Test
{
protected:
    void SetUp() override
    {
        // Has to come before the first Load, so that named settings go into the temporary folder
        // and not among those of the user.
        qputenv("QV_SETTINGS_DIR", folder_.filePath("settings").toLocal8Bit());
        Write("QvOrvex.ini", registerText);
        // The first line shows what is tolerated: blanks, lower case, a value that is no number
        // and a negative length. The later KRESKI,9 must not replace it, and the line with the
        // semicolon is a comment.
        Write("Lines.def", " kreski , 4 , x, -2\nPELNA\n;BRAK,1\nKRESKI,9\n");
        def_symbol symbol;
        symbol.name = "S";
        symbol.lines = {{{255}, -1, {{0, 0}, {1, 2}}}};
        symbols_ = qv::WriteSymbols({&symbol, 1}, "").value;
        // Each scale has a symbol file of its own, all with the same content, so a test can damage
        // one and leave the others usable.
        for (const char* name : {"Symbols.def", "Symbols250.def", "Symbols500.def", "Symbols1000.def",
                                 "Symbols2000.def", "Symbols5000.def", "Symbols10000.def"})
            Write(name, symbols_);
    }
    void Write(const char* name, std::string_view text)
    {
        ASSERT_FALSE(qv::WriteWholeFile(Path() / name, text).IsError());
    }
    fs::path Path() const { return folder_.path().toStdString(); }
    std::unique_ptr<CGCodeRegister> Load()
    {
        auto loaded = CGCodeRegister::Load(Path() / "QvOrvex.ini", {0, {}, Path() / "Praca.pqf"}, host_);
        // Reports an error but goes on, so the returned pointer may be empty if loading failed.
        EXPECT_EQ(loaded.error.GetMessageExt(), "");
        return std::move(loaded.value);
    }

    // Declared first and so destroyed last: the folder outlives the other members of the fixture.
    QTemporaryDir folder_;
    LoudHost host_;
    std::string symbols_;
};

TEST_F(RegisterFiles, AnswerLookUps)
{
    const auto codes = Load();
    const CODESTC* point = codes->GetCodeByName("p");
    ASSERT_TRUE(point);
    // The quotes in the file keep the comma inside one value.
    EXPECT_EQ(point->description, "Punkt, zwykły"_pl);
    // P has no format of its own and takes the one from the NAZWA line of its table.
    EXPECT_EQ(point->settings.nameFormat.GetText(), "_number");
    // The second argument asks for a right: D may be removed but, as the next line shows, not
    // edited, and is then reported as not found.
    EXPECT_EQ(codes->GetCodeByNumber(3, CodeRight::Remove), codes->GetCodeByName("D"));
    EXPECT_FALSE(codes->GetCodeByNumber(3, CodeRight::Edit)); // a protected code
    EXPECT_TRUE(codes->GetCodeFieldDef("uli.N", point));
    EXPECT_TRUE(codes->GetCodeFieldDef("X", point, CGCodeRegister::FieldKey::Label));
    // The field x was given to P, so L does not have it, but the table holds a copy for all its
    // codes.
    EXPECT_FALSE(codes->GetCodeFieldDef("x", codes->GetCodeByName("L")));
    EXPECT_TRUE(codes->GetTableFieldDef("x", point->table));
    EXPECT_EQ(codes->GetCategoryTables("egib").size(), 1u);
    // The table made of all groups is added behind those of the file.
    EXPECT_EQ(codes->GetTables().back()->name, "<Wszystkie grupy>");
    // A register without files answers with null, even for a code that belongs to another
    // register.
    CGCodeRegister empty;
    EXPECT_FALSE(empty.GetCodeByNumber(1));
    EXPECT_FALSE(empty.GetSettings(point));
}

TEST_F(RegisterFiles, GiveThePresentationOfOneScale)
{
    const auto codes = Load();
    // The 1.8 is the height of names in millimetres on the map; at 1:500 it becomes 1.8 * 0.5 =
    // 0.9 m.
    ASSERT_EQ(codes->SetMapScale(2, 1.8).GetMessageExt(), "");
    EXPECT_TRUE(codes->HasNameDescriptions());
    const CodePresentation& point = codes->GetCodeByNumber(1)->presentation;
    EXPECT_EQ(point.drawingOrder, 30);
    EXPECT_EQ(point.display, 0u);
    ASSERT_EQ(point.primitives.size(), 1u);
    EXPECT_TRUE(point.primitives[0].upright);
    EXPECT_DOUBLE_EQ(point.primitives[0].grid->stepY, 2);
    // The second OPIS line is for scale 4 and does not count here.
    ASSERT_EQ(point.descriptions.size(), 1u);
    EXPECT_EQ(point.descriptions[0].format.GetText(), "ULI.n ', ' x"); // with its comma
    EXPECT_DOUBLE_EQ(point.descriptions[0].height, 0.9);               // names have the height that the user chose
    EXPECT_EQ(point.descriptions[0].colour, qv::InheritedColour);

    const CodePresentation& line = codes->GetCodeByNumber(2)->presentation;
    // Three LINIA lines apply to this scale, but the last one names no pattern and adds no style.
    ASSERT_EQ(line.lines.size(), 2u);
    ASSERT_TRUE(line.lines[0].pattern);
    // The lengths 4 and -2 become 2 and 1: each is halved for the scale, the sign is dropped and
    // the x between them is passed over.
    EXPECT_EQ(line.lines[0].pattern->dashes, (std::vector{2.0, 1.0}));
    EXPECT_DOUBLE_EQ(line.lines[0].width, 0.35); // that of the code
    // Distances are given in millimetres too: the offset 2 becomes 1, and the symbol spacing 4
    // becomes 2 below.
    EXPECT_DOUBLE_EQ(line.lines[0].offset, 1);
    // This pattern is not in Lines.def, so its name stays as a format, with the quotes.
    EXPECT_EQ(line.lines[1].patternFormat.GetText(), "'INNA'");
    ASSERT_EQ(line.primitives.size(), 2u);
    EXPECT_EQ(line.primitives[0].placement, SymbolPlacement::AlongLine);
    EXPECT_DOUBLE_EQ(line.primitives[0].spacing, 2);
    EXPECT_EQ(line.primitives[1].placement, SymbolPlacement::Band);

    // The width -1 comes through as it is and is not halved with the scale.
    EXPECT_EQ(codes->GetScaleSymbolDef("s")->lines[0].width, -1);
    EXPECT_FALSE(codes->GetLinePatternDef("BYLAYER"));

    // Nothing of the former scale may remain: P has a description for scale 4 but neither a symbol
    // nor a name description.
    ASSERT_FALSE(codes->SetMapScale(4, 2).IsError());
    EXPECT_FALSE(codes->HasNameDescriptions());
    EXPECT_TRUE(codes->GetCodeByNumber(1)->presentation.primitives.empty());
    const CODESTC* code = codes->GetCodeByNumber(1);
    EXPECT_TRUE(codes->GetCodeDescDef("ULI.n", code));
    EXPECT_TRUE(codes->GetCodeDescDef("ULI.d", code)); // the shown form of the same value
    EXPECT_FALSE(codes->GetCodeDescDef("ULI", code));
    codes->GetSettings(code)->descriptionsVisible = false;
    // Changing the setting is followed by this call, which brings the descriptions in line with
    // it.
    codes->ApplyDescriptionVisibility(code);
    EXPECT_FALSE(codes->GetCodeDescDef("ULI.d", code));
}

// A change of scale either succeeds as a whole or changes nothing: scale, line styles and symbols
// must all be those of 1:500 after each failure.
TEST_F(RegisterFiles, ThatAreDamagedLeaveTheScaleAsItWas)
{
    const auto codes = Load();
    ASSERT_FALSE(codes->SetMapScale(2, 2).IsError());
    const auto expectFailure = [&](const std::string& beginning) {
        const CQvError error = codes->SetMapScale(4, 2);
        // Compares the beginning alone, as some messages go on with the path of the file.
        EXPECT_EQ(error.GetMessage().substr(0, beginning.size()), beginning);
        EXPECT_EQ(codes->GetMapScale(), 2);
        EXPECT_EQ(codes->GetCodeByNumber(2)->presentation.lines.size(), 2u);
        EXPECT_TRUE(codes->GetScaleSymbolDef("S"));
    };
    Write("Symbols1000.def", "#2.0");
    expectFailure("Błędna wersja formatu pliku z symbolami!"_pl);
    // One byte less is enough to make the file damaged.
    Write("Symbols1000.def", symbols_.substr(0, symbols_.size() - 1));
    expectFailure("Błędny format pliku z symbolami!"_pl);
    fs::remove(Path() / "Symbols1000.def");
    expectFailure("Błąd otwarcia pliku "_pl);
    // Puts the symbols right again, so that the next failure can come from Lines.def alone.
    Write("Symbols1000.def", symbols_);
    fs::remove(Path() / "Lines.def");
    expectFailure("Błąd otwarcia pliku "_pl);
    EXPECT_EQ(codes->SetMapScale(64, 2).GetMessage(), "Błędna skala mapy!"_pl);

    fs::remove(Path() / "Symbols.def");
    EXPECT_TRUE(CGCodeRegister::Load(Path() / "QvOrvex.ini", {}, host_).IsError());
    Write("QvOrvex.ini", "[INNE]\n");
    // The missing section is what gets reported although Symbols.def and Lines.def are gone as
    // well, so the register text is checked before them.
    EXPECT_EQ(CGCodeRegister::Load(Path() / "QvOrvex.ini", {}, host_).error.GetMessage(),
              "Nie znaleziono sekcji TABLICE w pliku QVOrvex.INI!");
}

TEST_F(RegisterFiles, KeepNamedSettings)
{
    auto codes = Load();
    const fs::path job = Path() / "Praca.pqf";
    CodeSettings& settings = *codes->GetSettings(codes->GetCodeByNumber(1));
    // The rights are carried over and the rest is replaced. The format holds a comma, a quotation
    // mark and blanks, which must survive being written and read.
    settings = {settings.rights, false, false, qv::InheritedColour, CQvDescriptionFormat("_number ', \"' x")};
    // Saves the settings of the job first and then a set under a name without a job; both are read
    // back below.
    ASSERT_FALSE(codes->SaveVisibilityConfig("", job).IsError());
    ASSERT_FALSE(codes->SaveVisibilityConfig("Moja", {}).IsError());
    EXPECT_TRUE(codes->SaveVisibilityConfig("a]b", {}).IsError());
    EXPECT_TRUE(fs::exists(Path() / "Praca_pqf_Konfig.ini"));

    const auto expectChanged = [](const CGCodeRegister& loaded) {
        const CodeSettings& read = loaded.GetCodeByNumber(1)->settings;
        EXPECT_FALSE(read.visible);
        EXPECT_FALSE(read.descriptionsVisible);
        EXPECT_EQ(read.colour, qv::InheritedColour);
        EXPECT_EQ(read.nameFormat.GetText(), "_number ', \"' x");
    };
    // Replaces the register to which settings refers, so that reference must not be used from here
    // on.
    codes = Load(); // takes the settings of its job
    expectChanged(*codes);
    // Brings back the visibility from the register file as well as the format, so the named set
    // loaded below has something to change.
    ASSERT_FALSE(codes->RestoreNameFormats().IsError());
    EXPECT_TRUE(codes->GetCodeByNumber(1)->settings.visible);
    EXPECT_EQ(codes->GetCodeByNumber(1)->settings.nameFormat.GetText(), "_number");
    // An unknown name is answered with false, whereas moja finds the set saved as Moja.
    EXPECT_FALSE(codes->LoadVisibilityConfig("Inna", {}));
    EXPECT_TRUE(codes->LoadVisibilityConfig("moja", {}));
    expectChanged(*codes);
}

TEST_F(RegisterFiles, AreCopiedWithTheJob)
{
    const auto codes = Load();
    const fs::path target = Path() / "kopia";
    fs::create_directory(target);
    ASSERT_EQ(codes->CopyRegisterFiles(target, true).GetMessageExt(), "");
    // After copying, the register works with the files in the target folder.
    EXPECT_EQ(codes->GetRegisterFile(), target / "QvOrvex.ini");
    // This scale was not loaded before, so its files have to be read now, after the move.
    EXPECT_FALSE(codes->SetMapScale(32, 2).IsError());
    EXPECT_FALSE(codes->CopyRegisterFiles(target, true).IsError()); // onto itself
    // Source and target are the same file here, and the copy must not have emptied it.
    EXPECT_TRUE(fs::file_size(target / "QvOrvex.ini") > 0);
    fs::remove(target / "Lines.def");
    // The register now lives in the target folder, where Lines.def is missing. The copy back fails
    // although the first folder still has one.
    EXPECT_TRUE(codes->CopyRegisterFiles(Path(), false).IsError());
}

TEST_F(RegisterFiles, ResetRights)
{
    const auto codes = Load();
    codes->ResetCodeRights(false);
    // Without rights the code is still known, and the message for the typed number names P instead
    // of calling it unknown.
    EXPECT_TRUE(codes->GetCodeByNumber(1)->settings.rights.IsEmpty());
    EXPECT_NE(qv::CheckPointCode(*codes, "1").GetMessage().find("'P'"), std::string::npos) << "it is no wrong code";
    codes->ResetCodeRights(true);
    EXPECT_FALSE(qv::CheckPointCode(*codes, "1").IsError());
    EXPECT_EQ(codes->GetCodeByNumber(1)->settings.rights.ToBits(), 0x1F000000u);
    // D lacks the two bits of 0x03000000 that the point has: resetting does not lift the
    // protection of a document code.
    EXPECT_EQ(codes->GetCodeByNumber(3)->settings.rights.ToBits(), 0x1C000000u);
}

TEST(SymbolFile, HoldsWhatWasWritten)
{
    // One symbol with lines, a filled shape of two contours and a text, so that each kind of
    // content is written and read.
    def_symbol symbol;
    symbol.name = "ZNAK";
    symbol.lines = {{{1}, 0.25, {{0, 0}, {1, -2}}}, {{2}, -1, {{0.5, 0.5}}}};
    symbol.solids = {{qv::MaskingColour, {{{0, 0}, {3, 0}, {3, 3}}, {{1, 1}}}}};
    symbol.texts = {{"ż"_pl, "Arial", {3}, {0.5, 1}, 1.8, 0.5, 5, 1}};
    const std::string content = qv::WriteSymbols({&symbol, 1}, "opis").value;
    const auto read = qv::ReadSymbols(content, "x");
    ASSERT_FALSE(read.IsError());
    ASSERT_EQ(read.value.size(), 1u);
    const def_symbol& same = read.value[0];
    // The extent is worked out from the content: the highest point comes from the filled shape and
    // the lowest from the first line. The size is the larger side, 3 - (-2) = 5.
    EXPECT_EQ(same.highest, (CQvPoint2{3, 3}));
    EXPECT_EQ(same.lowest, (CQvPoint2{0, -2}));
    EXPECT_EQ(same.size, 5);
    EXPECT_EQ(same.lines[0].points, symbol.lines[0].points);
    EXPECT_EQ(same.lines[0].width, 0.25);
    EXPECT_EQ(same.solids[0].contours, symbol.solids[0].contours);
    EXPECT_EQ(same.texts[0].text, "ż"_pl);
    // Writing again must give the same bytes, which also covers the members not compared above.
    EXPECT_EQ(qv::WriteSymbols(read.value, "opis").value, content);

    // Any file that ends early is damaged, except behind the header.
    const std::size_t header = 48;
    // Tries every length from one byte behind the header to one byte short of the end. The header
    // alone is left out, as it makes a valid file without symbols.
    for (std::size_t size = header + 1; size < content.size(); ++size)
        EXPECT_TRUE(qv::ReadSymbols(content.substr(0, size), "x").IsError()) << size;
    EXPECT_TRUE(qv::ReadSymbols(content.substr(0, header), "x").value.empty());
    // A name of 32 characters is too long and must be refused instead of being cut.
    symbol.name = std::string(32, 'x');
    EXPECT_TRUE(qv::WriteSymbols({&symbol, 1}, "").IsError());
}

} // namespace
