// Writes a drawing. What stands in it comes from a derived class, one element at a time, and so do the definitions that
// the elements refer to, each asked for once.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/dxf/dxfaxes.h"
#include "qvcommon/dxf/dxfdefinitions.h"
#include "qvcommon/dxf/dxfspool.h"
#include "qvcommon/geometry/qvrect.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace qv {
class SafeFile;
}

class CQvDxfExportMngr
{
public:
    struct Options
    {
        qv::DxfAxes axes = qv::DxfAxes::Geodetic;
        CQvPoint2 origin{0, 0}; // is taken off all places
        bool sortsByLevel = false;
    };

    CQvDxfExportMngr(std::filesystem::path file, const Options& options);
    virtual ~CQvDxfExportMngr();
    CQvDxfExportMngr(const CQvDxfExportMngr&) = delete;
    CQvDxfExportMngr& operator=(const CQvDxfExportMngr&) = delete;

    // A file of that name stays as it was when this fails.
    CQvError WriteDxf();
    // Puts the shape font beside the drawing when a line type needs it.
    bool CopyQvShx(const std::filesystem::path& sourceFolder) const;

protected:
    // The user wants to stop.
    virtual bool UserBreak() { return false; }
    virtual void Progress(int) {} // while all that is left is writing the file
    // Nothing behind the last element.
    virtual qv::Result<std::optional<CQvDxfEntity>> GetNextEntity() = 0;
    // Without a definition the element is drawn plainly.
    virtual std::optional<CQvDxfLayerTable> FillLayerDef(std::string_view layer) = 0;
    virtual std::optional<CQvDxfBlock> FillSymbolDef(std::string_view block) = 0;
    virtual std::optional<CQvDxfHatchType> FillHatchDef(std::string_view pattern) = 0;
    virtual std::optional<CQvDxfLineType> FillLineDef(std::string_view lineType) = 0;
    virtual std::optional<CQvDxfFontStyle> FillFontStyleDef(std::string_view style) = 0;
    // The name that a layer gets in the file.
    virtual std::string GetLayerName(std::string_view layer) { return std::string(layer); }

private:
    CQvError WriteFile();
    CQvError CreateEntities();
    // And all that stands behind them.
    CQvError WriteEntities(qv::SafeFile& file, std::uint64_t lastHandle);
    void Prepare(std::monostate&) {}
    void Prepare(CQvDxfPolylineEntity& line);
    void Prepare(CQvDxfTextEntity& text);
    void Prepare(CQvDxfBlockInsertEntity& insert);
    void Prepare(CQvDxfHatchEntity& hatch);
    void Prepare(CQvDxfAreaEntity& area);
    void Shift(CQvPoint2& point) const;
    void Shift(QvPoints3& points) const;

    void UseLayer(CQvDxfGraphEntity& entity);
    bool InsertLineDef(std::string_view name);
    bool InsertSymbolDef(std::string_view name);
    bool InsertFontStyleDef(std::string_view name);
    void GiveStyles(CQvDxfBlock& block);

    std::filesystem::path path_;
    Options options_;
    qv::DxfDefinitions definitions_;
    qv::DxfSpool entities_;
    CQvPoint2 hatchAnchor_;
    CQvRect extent_;
};
