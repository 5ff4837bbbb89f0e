// Texts of the common library and the core are in code page 1250, source files in UTF-8: a plain literal with a
// Polish letter would put two wrong characters into the program.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <iterator>
#include <regex>

namespace {

// The literals with letters outside ASCII that no "_pl" or "u" marks, each with its line.
std::vector<std::string> PlainLiterals(const std::string& source)
{
    // Comments and characters come first, so that a quote inside them begins no literal. Literals that follow each
    // other are one text with one mark.
    static const std::regex token(
        R"re(//[^\n]*|/\*[^]*?\*/|'(?:\\.|[^'\\\n])+'|(\w*)("(?:\\.|[^"\\\n])*"(?:\s*"(?:\\.|[^"\\\n])*")*)(\w*))re");
    std::vector<std::string> found;
    for (std::sregex_iterator match(source.begin(), source.end(), token), end; match != end; ++match) {
        const std::string text = (*match)[2], prefix = (*match)[1], suffix = (*match)[3];
        const bool plain = std::ranges::all_of(text, [](unsigned char character) { return character < 0x80; });
        if (!plain && suffix != "_pl" && prefix != "u")
            found.push_back(std::to_string(1 + std::count(source.begin(), source.begin() + match->position(), '\n')) +
                            ": " + text);
    }
    return found;
}

} // namespace

TEST(Literals, TheSearchFindsThem)
{
    EXPECT_THAT(PlainLiterals("f(\"ż\"_pl, u\"ż\", 'x', '\"'); // \"ż\"\n \"ó\"\n \"x\"_pl;\n g(\"a\\\"ż\");"),
                testing::ElementsAre("4: \"a\\\"ż\""));
}

TEST(Literals, PolishTextsAreMarked)
{
    const char* root = std::getenv("QV_SOURCE_DIR");
    ASSERT_TRUE(root) << "QV_SOURCE_DIR names the folder of the sources";
    for (const char* room : {"src/qvcommon", "src/core"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(std::filesystem::path(root) / room)) {
            if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h")
                continue;
            std::ifstream file(entry.path());
            const std::string source(std::istreambuf_iterator<char>(file), {});
            EXPECT_THAT(PlainLiterals(source), testing::IsEmpty()) << entry.path();
        }
}
