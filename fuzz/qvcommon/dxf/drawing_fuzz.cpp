// Drawings come from every program there is. What could be read is written again.
#include "qvcommon/dxf/dxfexportmngr.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"

#include <QTemporaryDir>

#include <deque>

namespace {

// Takes in all five kinds of entity as one queue in the order of arrival. Definitions is named in
// the public part so that Writer can look up layers, blocks and styles in what was read.
class Reader : public CQvDxfImportMngr
{
public:
    using CQvDxfImportMngr::CQvDxfImportMngr;
    using CQvDxfImportMngr::Definitions;

    // Keep adds at the back and Writer takes from the front, so the drawing is written in the
    // order in which it was read.
    std::deque<CQvDxfEntity> entities;

protected:
    CQvError Keep(const CQvDxfEntity& entity)
    {
        entities.push_back(entity);
        return {};
    }
    CQvError ImportAreaEntity(const CQvDxfAreaEntity& area) override { return Keep(area); }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity& hatch) override { return Keep(hatch); }
    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override { return Keep(text); }
    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override { return Keep(line); }
    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) override { return Keep(insert); }
};

class Writer : public CQvDxfExportMngr
{
public:
    // Holds only a reference, so the reader must outlive the writer; writing also empties its
    // queue.
    Writer(const std::filesystem::path& path, Reader& reader) : CQvDxfExportMngr(path, {}), reader_(reader) {}

protected:
    qv::Result<std::optional<CQvDxfEntity>> GetNextEntity() override
    {
        // An empty optional in a good result means that no entity is left, which is not an error.
        if (reader_.entities.empty())
            return std::optional<CQvDxfEntity>();
        // The entity is moved out first, because pop_front destroys the element.
        std::optional<CQvDxfEntity> next = std::move(reader_.entities.front());
        reader_.entities.pop_front();
        return next;
    }
    template <typename Definition>
    static std::optional<Definition> Find(const qv::DxfTable<Definition>& table, std::string_view name)
    {
        // The table gives a pointer to its own entry. The caller gets a copy, or nothing for an
        // unknown name.
        const Definition* found = table.Find(name);
        return found ? std::optional(*found) : std::nullopt;
    }
    const qv::DxfDefinitions& Known() const { return reader_.Definitions(); }
    std::optional<CQvDxfLayerTable> FillLayerDef(std::string_view name) override { return Find(Known().layers, name); }
    std::optional<CQvDxfBlock> FillSymbolDef(std::string_view name) override { return Find(Known().blocks, name); }
    std::optional<CQvDxfHatchType> FillHatchDef(std::string_view name) override
    {
        // Unlike the other definitions, this one is not looked up: every name gets a hatch type
        // with that name and an empty second member.
        return CQvDxfHatchType{std::string(name), {}};
    }
    std::optional<CQvDxfLineType> FillLineDef(std::string_view name) override { return Find(Known().lineTypes, name); }
    std::optional<CQvDxfFontStyle> FillFontStyleDef(std::string_view name) override
    {
        return Find(Known().fontStyles, name);
    }

private:
    Reader& reader_;
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // One folder serves all runs of the process, and each run writes a.dxf anew.
    static const QTemporaryDir folder;
    const std::filesystem::path path = qv::PathFromQt(folder.filePath("a.dxf"));
    static_cast<void>(qv::WriteWholeFile(path, {reinterpret_cast<const char*>(data), size}));
    Reader reader(path);
    // A failed load does not end the run: the entities kept before the error are still written.
    static_cast<void>(reader.LoadDxf());
    static_cast<void>(Writer(path, reader).WriteDxf());
    return 0;
}
