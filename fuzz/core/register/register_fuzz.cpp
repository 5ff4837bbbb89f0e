// Register and symbol files lie beside data files from outside. The first byte chooses the reader.
#include "core/register/cataloguereader.h"
#include "core/register/presentation.h"
#include "core/register/symbolfile.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    const std::string_view content(reinterpret_cast<const char*>(data) + 1, size - 1);
    // Even first bytes go to the symbol reader and odd ones to the register. Symbols that were
    // read are also written.
    if (data[0] % 2 == 0) {
        const auto symbols = qv::ReadSymbols(content, "fuzz");
        if (!symbols.IsError())
            static_cast<void>(qv::WriteSymbols(symbols.value, ""));
        return 0;
    }
    using Origin = qv::CatalogueReader::Origin;
    qv::SilentHost host;
    qv::Catalogue catalogue;
    qv::CatalogueReader reader(catalogue, host);
    // The heading is put in front, so the input begins inside a section and the fuzzer need not
    // guess it.
    const qv::RegisterFile file("[TABLICE]\n" + std::string(content));
    // The same file is read twice into one catalogue, so the second reading meets every entry
    // again under another origin. It is skipped if the first fails.
    if (reader.Read(file, Origin::Job).IsError() || reader.Read(file, Origin::System).IsError())
        return 0;
    reader.ResolveRelations();
    catalogue.tables.push_back(qv::MakeAllGroupsTable(catalogue));
    qv::CompleteCatalogue(catalogue);
    // The same bytes serve once more as line patterns.
    const qv::LinePatterns patterns = qv::ParseLinePatterns(content, 0.5);
    qv::PresentationLines lines;
    lines.Gather(file, catalogue.version, catalogue);
    lines.Read(2, 1.8, catalogue, patterns);
    return 0;
}
