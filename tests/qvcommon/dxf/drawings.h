// Drawings for tests: written from a list of elements, and read into one.
#pragma once

#include "qvcommon/dxf/dxfexportmngr.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <QTemporaryDir>

#include <deque>

// Gives the export its elements from a queue, which is used up by writing, and answers its
// questions about definitions from `known`. A test fills both before the export starts.
class ListWriter : public CQvDxfExportMngr
{
public:
    using CQvDxfExportMngr::CQvDxfExportMngr;

    std::deque<CQvDxfEntity> entities;
    qv::DxfDefinitions known;

protected:
    qv::Result<std::optional<CQvDxfEntity>> GetNextEntity() override
    {
        // An optional without a value says that there are no more elements; it is not an error.
        if (entities.empty())
            return std::optional<CQvDxfEntity>();
        std::optional<CQvDxfEntity> next = std::move(entities.front());
        entities.pop_front();
        return next;
    }
    // Gives a copy of the definition, or nothing when the table does not have the name.
    template <typename Definition>
    static std::optional<Definition> Find(const qv::DxfTable<Definition>& table, std::string_view name)
    {
        const Definition* found = table.Find(name);
        return found ? std::optional(*found) : std::nullopt;
    }
    std::optional<CQvDxfLayerTable> FillLayerDef(std::string_view name) override { return Find(known.layers, name); }
    std::optional<CQvDxfBlock> FillSymbolDef(std::string_view name) override { return Find(known.blocks, name); }
    std::optional<CQvDxfHatchType> FillHatchDef(std::string_view name) override { return Find(known.hatches, name); }
    std::optional<CQvDxfLineType> FillLineDef(std::string_view name) override { return Find(known.lineTypes, name); }
    std::optional<CQvDxfFontStyle> FillFontStyleDef(std::string_view name) override
    {
        return Find(known.fontStyles, name);
    }
};

// Keeps what the import hands over, in the order of reading, and the errors on the way. The using
// declarations make the names they list public for tests.
class ListReader : public CQvDxfImportMngr
{
public:
    using CQvDxfImportMngr::CQvDxfImportMngr;
    using CQvDxfImportMngr::DefaultLineWidth;
    using CQvDxfImportMngr::Definitions;

    std::vector<CQvDxfEntity> entities;
    std::vector<CQvError> errors;

    // Copies the elements of one type in their order and passes over the others; the result is
    // empty if there are none.
    template <typename Entity>
    std::vector<Entity> All() const
    {
        std::vector<Entity> all;
        for (const CQvDxfEntity& entity : entities)
            if (const Entity* one = std::get_if<Entity>(&entity))
                all.push_back(*one);
        return all;
    }

protected:
    // The overrides below share this; the empty error it returns reports success.
    template <typename Entity>
    CQvError Keep(const Entity& entity)
    {
        entities.emplace_back(entity);
        return {};
    }
    // Returning false lets reading go on after a bad element, so one drawing can yield several
    // errors and still its good elements.
    bool BreakDxf(const CQvError& error) override
    {
        errors.push_back(error);
        return false;
    }
    CQvError ImportAreaEntity(const CQvDxfAreaEntity& area) override { return Keep(area); }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity& hatch) override { return Keep(hatch); }
    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override { return Keep(text); }
    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override { return Keep(line); }
    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) override { return Keep(insert); }
};

// A drawing in a temporary folder that is deleted with this object, so it has to live as long as a
// reader needs the file.
class DrawingFile
{
public:
    std::filesystem::path Path() const { return folder_.filePath("a.dxf").toStdString(); }
    // As pairs of code and value with bars between them.
    void Put(std::string_view pairs) const
    {
        qv::DxfOutput out;
        out.Pairs(pairs);
        PutText(out.GetText());
    }
    // Replaces what was there, which lets a test put several drawings one after another.
    void PutText(std::string_view text) const { static_cast<void>(qv::WriteWholeFile(Path(), text)); }
    // Adds its own bar after `pairs`. Some tests end theirs with a bar as well, so two in a row
    // must do no harm.
    void PutEntities(const std::string& pairs) const { Put("0 SECTION|2 ENTITIES|" + pairs + "|0 ENDSEC|0 EOF"); }
    std::string Content() const
    {
        std::string content;
        static_cast<void>(qv::ReadWholeFile(Path(), content));
        return content;
    }

private:
    QTemporaryDir folder_;
};
