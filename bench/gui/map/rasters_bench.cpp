// Scanned map sheets of 20,000 x 20,000 pixels: fitting one, and keeping twenty of them ready to be drawn.
#include "core/rasters/rasterpicture.h"
#include "core/rasters/resampling.h"
#include "gui/map/rasterpyramid.h"
#include "qvimage/data/copypixels.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

constexpr int side = 20'000;

// Makes the same sheet each time, from a fixed start. At a depth of 1 it takes 20,000 * 20,000 / 8
// = 50 million bytes, at 8 it takes 400 million.
qv::RasterImage Sheet(int depth)
{
    qv::RasterImage image(side, side, depth);
    std::uint32_t value = 1;
    for (std::uint8_t& byte : image.EditRows()) {
        // Unsigned arithmetic wraps round, which this generator of numbers relies on.
        value = value * 1664525 + 1013904223;
        // The shift comes before the comparison: the top byte is below 250 in about 250 of 256
        // cases, and the result is then 0xFF. Otherwise the cast keeps the next lower byte.
        byte = static_cast<std::uint8_t>(value >> 24 < 250 ? 0xFF : value >> 16); // mostly paper
    }
    return image;
}

void FitSheet(benchmark::State& state)
{
    RASTERSTC raster;
    raster.pixelSizeX = raster.pixelSizeY = 0.1;
    raster.SetImage(Sheet(static_cast<int>(state.range(0))));
    // The sheet is 20,000 * 0.1 = 2000 on each side. The new corners move it by (3, 1) and turn it
    // by 30 / 1998, a little under one degree, so the rows of pixels no longer match and the
    // picture has to be resampled.
    const QvPoints2 from = {{0, 0}, {2000, 0}, {2000, 2000}, {0, 2000}};
    const QvPoints2 to = {{3, 1}, {2001, 31}, {1971, 2029}, {-27, 1999}};
    QvCommonPointsTransformation turn;
    // The points are set first and the parameters are calculated from them only if that worked.
    if (turn.SetTransParam(from, to, QvCommonPointsTransformation::TransformationType::Affine, false).IsError() ||
        turn.CalculateTransParam().IsError())
        return state.SkipWithError("no transformation");
    for (auto _ : state)
        if (qv::FitRaster(raster, turn).IsError())
            state.SkipWithError("not fitted");
}
BENCHMARK(FitSheet)->Arg(1)->Arg(8)->Iterations(2)->UseRealTime()->Unit(benchmark::kMillisecond);

void PrepareSheets(benchmark::State& state)
{
    // Packed once, outside the loop. Each picture is made from this packed form, so the pass times
    // the unpacking and the pyramids, not the making of the sheet.
    const qv::RasterPicture packed(Sheet(1));
    for (auto _ : state) {
        std::vector<std::unique_ptr<qv::RasterPicture>> pictures;
        std::vector<std::unique_ptr<qv::RasterPyramid>> drawn;
        for (int i = 0; i < state.range(0); ++i) {
            pictures.push_back(std::make_unique<qv::RasterPicture>(packed.GetPacked(), packed.GetUnpackedSize()));
            drawn.push_back(std::make_unique<qv::RasterPyramid>(pictures.back()->GetImage().value, std::nullopt));
        }
        // Read while both vectors are still alive, so all the sheets count. Large blocks are
        // mapped apart from the heap and reported in hblkhd, hence the sum. It covers the whole
        // process, with the packed sheet too.
        const struct mallinfo2 info = mallinfo2();
        state.counters["MB"] = static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
    }
}
BENCHMARK(PrepareSheets)->Arg(20)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void DrawTile(benchmark::State& state)
{
    const qv::RasterPyramid sheet(Sheet(1), std::nullopt);
    // The same rectangle is asked for at each level from 0 to 4, from a pyramid built before the
    // loop.
    const int level = static_cast<int>(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(sheet.Part(level, {100, 100, 512, 512}));
}
BENCHMARK(DrawTile)->DenseRange(0, 4)->Unit(benchmark::kMillisecond);

} // namespace
