// Drawings of a whole county: a million lines, symbols and texts.
#include "qvcommon/dxf/dxfexportmngr.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// Writes a generated drawing to a temporary file and reads it back, timing the two separately. The
// exporter asks the writer for one entity after another until it gets an empty one, and the
// importer hands what it finds to a counter. Reading counts as successful when the counter has met
// as many entities as were written. Both sides share one path, so a later writing replaces the
// file.
class Writer : public CQvDxfExportMngr
{
public:
    Writer(const std::filesystem::path& path, std::int64_t count)
        : CQvDxfExportMngr(path, {qv::DxfAxes::Geodetic, {0, 0}, true}), count_(count)
    {
    }

protected:
    qv::Result<std::optional<CQvDxfEntity>> GetNextEntity() override
    {
        // An empty optional without an error tells the exporter that the drawing is complete.
        if (made_ == count_)
            return std::optional<CQvDxfEntity>();
        // Places entities on a grid, a thousand along y before x moves on by one. Number 12345
        // stands at x = 5700012.12, y = 6500345.34 on level 5.
        const double x = 5700000.12 + static_cast<double>(made_ / 1000),
                     y = 6500000.34 + static_cast<double>(made_ % 1000);
        const double level = static_cast<double>(made_ % 20);
        // Counts the entity only after its place is computed. Numbers 2, 5, 8 and so on become
        // texts, a third of the drawing, and the rest closed outlines of five points.
        if (++made_ % 3 == 0) {
            CQvDxfTextEntity text;
            text.text = "123/4";
            text.position = {x, y, level};
            text.height = 1.8;
            return std::optional<CQvDxfEntity>(std::move(text));
        }
        CQvDxfPolylineEntity line;
        line.points = {{x, y}, {x + 10.05, y}, {x + 10.05, y + 10.05}, {x, y + 10.05}, {x, y}};
        line.level = level;
        line.colour = qv::Colour::FromRgb(200, 10, 10);
        return std::optional<CQvDxfEntity>(std::move(line));
    }
    std::optional<CQvDxfLayerTable> FillLayerDef(std::string_view name) override
    {
        // Accepts any layer name the exporter asks about, with nothing but the name set.
        return CQvDxfLayerTable{std::string(name)};
    }
    // The entities made above set no symbol, hatch or line type, so there is nothing to define
    // here or in the next two methods.
    std::optional<CQvDxfBlock> FillSymbolDef(std::string_view) override { return std::nullopt; }
    std::optional<CQvDxfHatchType> FillHatchDef(std::string_view) override { return std::nullopt; }
    std::optional<CQvDxfLineType> FillLineDef(std::string_view) override { return std::nullopt; }
    std::optional<CQvDxfFontStyle> FillFontStyleDef(std::string_view) override { return CQvDxfFontStyle(); }

private:
    std::int64_t count_;
    std::int64_t made_ = 0;
};

class Counter : public CQvDxfImportMngr
{
public:
    using CQvDxfImportMngr::CQvDxfImportMngr;
    std::int64_t count = 0;

protected:
    CQvError Count()
    {
        // The empty error lets the import go on to the next entity.
        ++count;
        return {};
    }
    CQvError ImportAreaEntity(const CQvDxfAreaEntity&) override { return Count(); }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity&) override { return Count(); }
    CQvError ImportTextEntity(const CQvDxfTextEntity&) override { return Count(); }
    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity&) override { return Count(); }
    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity&) override { return Count(); }
};

std::filesystem::path TheFile()
{
    // Static, so the folder and the file in it last until the program ends, when QTemporaryDir
    // removes them.
    static const QTemporaryDir folder;
    return qv::PathFromQt(folder.filePath("a.dxf"));
}

void Write(benchmark::State& state)
{
    for (auto _ : state)
        if (Writer(TheFile(), state.range(0)).WriteDxf().IsError())
            state.SkipWithError("not written");
}

void Read(benchmark::State& state)
{
    // Written anew before the timing, because the file left by another run may hold a different
    // number of entities.
    static_cast<void>(Writer(TheFile(), state.range(0)).WriteDxf());
    for (auto _ : state) {
        Counter counter(TheFile());
        // The count is checked too, since an import that leaves out entities may still end without
        // an error.
        if (counter.LoadDxf().GetCode() != 0 || counter.count != state.range(0))
            state.SkipWithError("not read");
    }
}

BENCHMARK(Write)->Arg(100000)->Arg(1000000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Read)->Arg(100000)->Arg(1000000)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
