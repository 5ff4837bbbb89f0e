// Makes the symbol files of a code set from their readable text: symbols [--check] TEXT
// The files are written beside the text; --check only tells whether they are up to date.
#include "core/register/presentation.h"
#include "core/register/symbolfile.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/qttext.h"
#include "symboltext.h"

#include <filesystem>
#include <iostream>

namespace {

struct MadeFile
{
    std::string name;
    std::string content;
};

// The first error ends the work and is returned in place of the list, so a caller gets the whole
// set or none of it.
qv::Result<std::vector<MadeFile>> MakeFiles(const SymbolText& text, const std::string& beginning)
{
    std::vector<MadeFile> files;
    const auto add = [&](const std::string& name, const std::vector<def_symbol>& symbols, double ground) -> CQvError {
        qv::Result<std::string> content = qv::WriteSymbols(ScaleSymbols(symbols, ground), beginning);
        if (!content.IsError())
            files.push_back({name, std::move(content.value)});
        return content.error;
    };
    constexpr double commonGround = 1;
    CQvError error = text.common.empty() ? CQvError() : add(beginning + ".def", text.common, commonGround);
    // The doubling takes the scale bits 1, 2, 4, 8, 16 and 32, and each gets a file of the same
    // symbols at its own size.
    for (int scaleBit = 1; scaleBit <= 32 && !error.IsError(); scaleBit *= 2) {
        const int denominator = qv::ScaleDenominator(scaleBit);
        const auto factor = text.factors.find(denominator);
        // With a factor of 0.9, a scale where a millimetre covers 0.5 m gets 0.45 m for each
        // millimetre of the text.
        error = add(beginning + std::to_string(denominator) + ".def", text.scaled,
                    qv::GroundPerMillimetre(scaleBit) * (factor == text.factors.end() ? 1 : factor->second));
    }
    if (error.IsError())
        return error;
    return files;
}

CQvError Run(const std::filesystem::path& source, bool check)
{
    std::string utf8;
    CQvError error = qv::ReadWholeFile(source, utf8);
    if (error.IsError())
        return error;
    // The file is UTF-8, while the parser expects code page 1250, hence the way through QString.
    const qv::Result<SymbolText> text = ParseSymbolText(FromQt(QString::fromStdString(utf8)));
    if (text.IsError())
        return text.error;
    // All contents are made in memory before the first file is written, so a mistake in the text
    // leaves the old files as they were.
    const qv::Result<std::vector<MadeFile>> files = MakeFiles(text.value, qv::TextFromPath(source.stem()));
    if (files.IsError())
        return files.error;
    for (const MadeFile& file : files.value) {
        const std::filesystem::path target = source.parent_path() / file.name;
        std::string old;
        // A target that can't be read counts as out of date: it is written anew, or reported with
        // --check.
        const bool isCurrent = !qv::ReadWholeFile(target, old).IsError() && old == file.content;
        if (check && !isCurrent)
            return CQvError(file.name + " does not match the text; make the files anew");
        if (!check && !isCurrent)
            error = qv::WriteWholeFile(target, file.content);
        if (error.IsError())
            return error;
    }
    return {};
}

} // namespace

int main(int argumentCount, char** arguments)
{
    // The option counts only together with a text; a single argument is taken as the path,
    // whatever it says.
    const bool check = argumentCount == 3 && std::string_view(arguments[1]) == "--check";
    if (argumentCount != 2 && !check) {
        std::cerr << "symbols [--check] TEXT\n";
        return 2;
    }
    const CQvError error = Run(arguments[argumentCount - 1], check);
    if (error.IsError())
        std::cerr << ToQt(error.GetMessage()).toStdString() << "\n";
    return error.IsError() ? 1 : 0;
}
