// Loading of a code register, its change of scale, and the copying of its files.
#include "core/coretext.h"
#include "core/register/cataloguereader.h"
#include "core/register/registercontent.h"
#include "qvcommon/files/fileset.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view linesFile = "Lines.def";
constexpr std::string_view commonSymbolsFile = "Symbols.def";

fs::path SystemFile(std::string_view name)
{
    return qv::FindWithoutCase(qv::DataFolder() / "System_cfg" / name);
}

// The overload with an error code does not throw for a failed check; such a file counts as absent.
bool Exists(const fs::path& path)
{
    std::error_code error;
    return fs::exists(path, error);
}

// A scale without a denominator would give a name ending in "0.def", so SetMapScale refuses such a
// scale before it asks for a name.
std::string SymbolsFile(std::string_view beginning, int scaleBit)
{
    return std::string(beginning) + std::to_string(qv::ScaleDenominator(scaleBit)) + ".def";
}

// The dashes come out in metres of ground, so the same file has to be parsed again for each scale.
qv::Result<qv::LinePatterns> ReadLinePatterns(const fs::path& path, int scaleBit)
{
    constexpr std::uint64_t sizeLimit = 16 << 20;
    std::string text;
    if (const CQvError error = qv::ReadWholeFile(path, text, sizeLimit); error.IsError())
        return CQvError(qv::CoreText(1051) + (":\n" + qv::TextFromPath(path)), error.GetMessageExt())
            .SetErrFileAndLine();
    return qv::ParseLinePatterns(text, qv::GroundPerMillimetre(scaleBit));
}

// Only the bare file name of the source is passed on, so every copy lands directly in the target
// folder, whatever the folder of the source.
CQvError Copy(const fs::path& source, qv::FileSet& copies)
{
    std::string content;
    CQvError error = qv::ReadWholeFile(source, content);
    if (!error.IsError())
        error = copies.Add(source.filename(), content);
    if (!error.IsError())
        return {};
    return CQvError(qv::Format("Błąd kopiowania pliku '%s'\ndo katalogu '%s'."_pl, qv::TextFromPath(source),
                               qv::TextFromPath(copies.GetFolder())),
                    error.GetMessageExt())
        .SetErrFileAndLine();
}

// Blocks of a drawing point to symbols, so these stay where they are; in another scale they only look different.
void ReplaceSymbols(qv::SymbolSet& symbols, qv::SymbolSet& others, qv::SymbolSet made)
{
    // The two sets share no names, so this empties `symbols`. With A and B shown and B and C made,
    // `others` first holds A and B; B is then taken out, overwritten in place and put back, C is
    // added, and A stays behind. Merging and extracting move the nodes of the map, not the
    // symbols, so the address of B stays the same.
    others.merge(symbols);
    for (auto& [name, symbol] : made)
        if (auto known = others.extract(name)) {
            known.mapped() = std::move(symbol);
            symbols.insert(std::move(known));
        } else {
            symbols.emplace(name, std::move(symbol));
        }
}

// The nine files without which a code set is incomplete: the register, two common files and one
// symbol file for each of six scales. Checking, comparing and copying share this list, so a new
// required file belongs here.
std::vector<fs::path> RequiredFiles(const fs::path& registerFile)
{
    std::vector<fs::path> names = {registerFile.filename(), commonSymbolsFile, linesFile};
    for (const int scaleBit : {1, 2, 4, 8, 16, 32})
        names.emplace_back(SymbolsFile("Symbols", scaleBit));
    return names;
}

// Files that may be absent. PrepareCopies takes them along when they exist, but WouldReplaceFiles
// and HasCopyIn do not look at them.
std::vector<fs::path> FurtherSymbols()
{
    std::vector<fs::path> names;
    for (const int scaleBit : {1, 2, 4, 8, 16, 32})
        names.emplace_back(SymbolsFile("SymbolsOG", scaleBit));
    return names;
}

} // namespace

CQvError CGCodeRegister::Content::ReadFiles(const fs::path& path, qv::OperationHost& host)
{
    using Origin = qv::CatalogueReader::Origin;
    qv::Result<qv::RegisterFile> jobFile = qv::RegisterFile::Read(path);
    if (jobFile.IsError())
        return jobFile.error;
    qv::CatalogueReader reader(catalogue, host);
    CQvError error = reader.Read(jobFile.value, Origin::Job);
    if (error.IsError())
        return error;
    // Kept because reading the system file changes catalogue.version, which must end up as that of
    // the job. `versions` runs parallel to `files`, so that each file is gathered with its own
    // version.
    const int version = catalogue.version;
    std::vector<int> versions{version};
    files.push_back(std::move(jobFile.value));

    // The codes that belong to the program are an extra: without their file the register is complete.
    if (qv::Result<qv::RegisterFile> systemFile = qv::RegisterFile::Read(SystemFile("QvOrvexOG.ini"));
        !systemFile.IsError()) {
        // Only a system file that cannot be read or lacks its section is passed over; one whose
        // content the reader rejects makes the whole loading fail.
        error = reader.Read(systemFile.value, Origin::System);
        if (error.IsError())
            return error;
        versions.push_back(catalogue.version);
        files.push_back(std::move(systemFile.value));
        catalogue.version = version;
    }
    // Runs after both files are read, so that it sees the definitions of either.
    reader.ResolveRelations();
    catalogue.tables.push_back(qv::MakeAllGroupsTable(catalogue));
    qv::CompleteCatalogue(catalogue);
    // The job file comes first, so what the system file says of the same code replaces it. The
    // order of catalogue.codes must not change from here on, because SetMapScale matches
    // presentations to codes by position.
    for (std::size_t i = 0; i < files.size(); ++i)
        presentationLines.Gather(files[i], versions[i], catalogue);
    return {};
}

// Leaves the register without a map scale: line patterns, scale symbols and presentations are
// empty until SetMapScale succeeds. On an error the partly filled register is discarded and only
// the error is returned.
qv::Result<std::unique_ptr<CGCodeRegister>> CGCodeRegister::Load(const fs::path& registerFile,
                                                                 const LoadOptions& options, qv::OperationHost& host)
{
    auto loaded = std::make_unique<CGCodeRegister>();
    Content& content = *loaded->content_;
    content.registerFile = registerFile;
    content.office = options.officeIndex;
    content.officeName = options.officeName;
    if (CQvError error = content.ReadFiles(registerFile, host); error.IsError())
        return error.SetErrFileAndLine();
    const fs::path symbols = qv::FindWithoutCase(registerFile.parent_path() / commonSymbolsFile);
    if (CQvError error = qv::LoadSymbolFile(symbols, content.commonSymbols); error.IsError())
        return error.SetErrFileAndLine();
    content.index = qv::CatalogueIndex(content.catalogue);
    // Copied before the visibility settings are loaded, so that the values from the files remain
    // known.
    for (const auto& code : content.catalogue.codes)
        content.fileSettings.push_back(code->settings);
    // Most jobs have no settings of their own.
    static_cast<void>(loaded->LoadVisibilityConfig(options.configurationName, options.jobFile));
    return loaded;
}

// All that can fail works on local values first; content_ changes only afterwards, so an error
// leaves the previous scale complete. A returned warning is different: the new scale is then in
// force.
CQvError CGCodeRegister::SetMapScale(int scaleBit, double nameHeight)
{
    if (qv::ScaleDenominator(scaleBit) == 0)
        return CQvError("Błędna skala mapy!"_pl).SetErrFileAndLine();
    const fs::path folder = content_->registerFile.parent_path();
    qv::Result<qv::LinePatterns> patterns = ReadLinePatterns(qv::FindWithoutCase(folder / linesFile), scaleBit);
    if (patterns.IsError())
        return patterns.error;
    qv::SymbolSet symbols;
    CQvError error = qv::LoadSymbolFile(qv::FindWithoutCase(folder / SymbolsFile("Symbols", scaleBit)), symbols);
    if (error.IsError())
        return error;
    // A damaged file of further symbols costs only these.
    CQvError warning;
    // Loading adds only new names, so a symbol of the code set wins over a further one with the
    // same name.
    if (const fs::path further = SystemFile(SymbolsFile("SymbolsOG", scaleBit)); Exists(further))
        if (const CQvError problem = qv::LoadSymbolFile(further, symbols); problem.IsError())
            warning = CQvError::Warning(problem.GetMessage());

    // Takes the new patterns from the local result, as content_->patterns still holds those of the
    // old scale; they may be moved only after this call.
    qv::ScalePresentation made =
        content_->presentationLines.Read(scaleBit, nameHeight, content_->catalogue, patterns.value);
    content_->patterns = std::move(patterns.value);
    ReplaceSymbols(content_->scaleSymbols, content_->symbolsOfOtherScales, std::move(symbols));
    content_->hasNameDescriptions = made.hasNameDescriptions;
    content_->mapScale = scaleBit;
    for (std::size_t i = 0; i < made.codes.size(); ++i) {
        content_->catalogue.codes[i]->presentation = std::move(made.codes[i]);
        // Must follow the assignment above, which would otherwise overwrite what it does to the
        // presentation.
        content_->ShowDescriptions(*content_->catalogue.codes[i]);
    }
    return warning;
}

// One file of the nine is enough, whatever its content. HasCopyIn needs all nine to match, so a
// folder with a partial or differing set gives true here and false there.
bool CGCodeRegister::WouldReplaceFiles(const fs::path& folder) const
{
    return std::ranges::any_of(RequiredFiles(content_->registerFile),
                               [&](const fs::path& name) { return Exists(qv::FindWithoutCase(folder / name)); });
}

bool CGCodeRegister::HasCopyIn(const fs::path& folder) const
{
    return std::ranges::all_of(RequiredFiles(content_->registerFile), [&](const fs::path& name) {
        return qv::HaveSameContent(qv::FindWithoutCase(content_->registerFile.parent_path() / name),
                                   qv::FindWithoutCase(folder / name));
    });
}

CQvError CGCodeRegister::CopyRegisterFiles(const fs::path& folder, bool adopt)
{
    const fs::path source = content_->registerFile.parent_path();
    std::error_code isNew;
    // Compares the folders themselves, not their spelling. If the target does not exist yet the
    // result is false and copying goes ahead. For the same folder nothing is left to adopt either.
    if (fs::equivalent(source, folder, isNew))
        return {};
    qv::FileSet copies(folder);
    CQvError error = PrepareCopies(copies);
    if (!error.IsError())
        error = copies.Commit();
    // Adopting before the commit has succeeded would leave the register pointing to a folder
    // without a full set.
    if (!error.IsError() && adopt)
        AdoptCopies(folder);
    return error;
}

// A code set of two origins would be worse than none.
CQvError CGCodeRegister::PrepareCopies(qv::FileSet& copies) const
{
    const fs::path source = content_->registerFile.parent_path();
    const auto copy = [&](const std::vector<fs::path>& names, bool areRequired) {
        // A required file is not checked for existence, so that its absence surfaces as a copying
        // error; an optional one is skipped silently. The first failure ends the copying.
        for (const fs::path& name : names)
            if (const fs::path file = qv::FindWithoutCase(source / name); areRequired || Exists(file))
                if (CQvError failure = Copy(file, copies); failure.IsError())
                    return failure;
        return CQvError();
    };
    CQvError error = copies.Open();
    if (!error.IsError())
        error = copy(RequiredFiles(content_->registerFile), true);
    if (!error.IsError())
        error = copy(FurtherSymbols(), false);
    // Ends with the copies prepared; committing them is left to the caller.
    return error.IsError() ? error : copies.Prepare();
}

// Only the path changes and nothing is read again; the next SetMapScale takes its files from the
// new folder.
void CGCodeRegister::AdoptCopies(const fs::path& folder)
{
    content_->registerFile = folder / content_->registerFile.filename();
}
