// Which lines give a code its drawn form; how many values a line has depends on the version of its file.
#include "core/register/cataloguereader.h"
#include "core/register/presentation.h"
#include "registerfixture.h"

namespace {

constexpr int half = 2; // 1:500, half a metre for a millimetre

// Reads the lines as part of code A in a small register and returns its presentation for 1:500.
// The catalogue has to be filled first, because gathering needs its version and its codes.
CodePresentation Read(const std::string& version, const std::string& lines)
{
    LoudHost host;
    qv::Catalogue catalogue;
    // The two old versions name the code field differently; without it code A would be refused and
    // no presentation could be returned.
    const std::string codeField = version == "V.2" || version == "V.3" ? "_code.n" : "_code";
    const qv::RegisterFile file("[TABLICE]\nWERSJA=" + version + "\nKATEGORIA=K\nGRUPA=T,t\nPOLE=" + codeField +
                                ",1,2,8,0,0,Kod\nKOD=1,A,,2,0,,0,0.25,2048\n" + lines);
    EXPECT_FALSE(qv::CatalogueReader(catalogue, host).Read(file, qv::CatalogueReader::Origin::Job).IsError());
    qv::PresentationLines gathered;
    gathered.Gather(file, catalogue.version, catalogue);
    // The register holds one code, so its presentation is at index 0; at() throws if the code was
    // not taken.
    return gathered.Read(half, 2, catalogue, qv::ParseLinePatterns("KRESKI,2,1\n", 0.5)).codes.at(0);
}

TEST(Presentation, TakesOnlyLinesThatApply)
{
    struct Case
    {
        const char* version;
        const char* lines;
        std::size_t symbols;
        std::size_t styles;
        std::size_t labels;
    };
    // The first value of a line is a set of scales: 2 applies here, 4 does not. The number of
    // values needed depends on the version: SYMBOL takes 6 in V.9 and 5 in V.2, OPIS 13 in V.9 and
    // 12 in V.5. One LINIA can give a style, a symbol or both, and a symbol along it needs a
    // spacing above 0.
    const Case cases[] = {
        {"V.9", "SYMBOL=2,1,'S',1,1,0", 1, 0, 0},
        {"V.9", "SYMBOL=2,1,'S',1,1", 0, 0, 0},
        {"V.2", "SYMBOL=2,1,'S',1,1", 1, 0, 0},
        {"V.9", "SYMBOL=4,1,'S',1,1,0", 0, 0, 0},
        {"V.9", "OPIS=2,a,A,,,,,,,,8,-1,x", 0, 0, 1},
        {"V.9", "OPIS=2,a,A,,,,,,,,8,x", 0, 0, 0},
        {"V.5", "OPIS=2,a,A,,,,,,,,8,x", 0, 0, 1},
        {"V.5", "OPIS=2,a,A,,,,,,,8,x", 0, 0, 0},
        {"V.9", "LINIA=2,23,0.2,-1,'CONTINUOUS'", 0, 1, 0},
        {"V.9", "LINIA=2,23,0.2,-1", 0, 0, 0},
        {"V.9", "LINIA=2,23,0.2,-1,,0,'S',5", 1, 0, 0},
        {"V.9", "LINIA=2,23,0.2,-1,,0,'S',0", 0, 0, 0},
        {"V.9", "LINIA=2,32768,0.2,-1,,0,,5", 0, 0, 0}, // hatching is for slopes
        {"V.9", "KOD=7\nLINIA=2,23,0.2,-1,'CONTINUOUS'", 0, 0, 0},
        {"V.9", "GRUPA=\nLINIA=2,23,0.2,-1,'CONTINUOUS'", 0, 0, 0},
        {"V.9", "LINIA=2,23,0.2,-1,'CONTINUOUS'\nKOD=1", 0, 0, 0}, // a repeated code begins anew
    };
    for (const Case& each : cases) {
        const CodePresentation made = Read(each.version, each.lines);
        EXPECT_EQ(made.primitives.size(), each.symbols) << each.version << " " << each.lines;
        EXPECT_EQ(made.lines.size(), each.styles) << each.version << " " << each.lines;
        EXPECT_EQ(made.descriptions.size(), each.labels) << each.version << " " << each.lines;
    }
}

TEST(Presentation, NamesPatternsByVersion)
{
    // From V.9 on a pattern name stands in quotes; without them the text is kept as a format to be
    // evaluated. V.3 takes the bare word as the name.
    EXPECT_TRUE(Read("V.9", "LINIA=2,23,0.2,-1,'KRESKI'").lines[0].pattern);
    EXPECT_TRUE(Read("V.3", "LINIA=2,23,0.2,-1,KRESKI").lines[0].pattern);
    EXPECT_EQ(Read("V.9", "LINIA=2,23,0.2,-1,KRESKI").lines[0].patternFormat.GetText(), "KRESKI");
    // An unknown bare name of V.3 leaves neither a pattern nor a format.
    EXPECT_TRUE(Read("V.3", "LINIA=2,23,0.2,-1,INNA").lines[0].patternFormat.IsEmpty());
    // A bare symbol name of V.3 gets its quotes while being read, so it is later evaluated as
    // fixed text.
    EXPECT_EQ(Read("V.3", "LINIA=2,23,0.2,-1,,0,ZNAK,5").primitives[0].symbol.GetText(), "'ZNAK'");
}

} // namespace
