// The contour lines of a county have 50,000 vertices; drawing one more must not be felt.
#include "../database/county.h"
#include "core/editing/vertexedit.h"

#include <benchmark/benchmark.h>

namespace {

void EditLongContour(benchmark::State& state)
{
    // Only the register and an empty database are needed here; MakeObjects is not called.
    County county(1);
    MapObject contour(*county.codes->GetCodeByName("GESDZI"));
    for (int i = 0; i < state.range(0); ++i) {
        // 6.28 is slightly less than a full turn, so the last vertex stops just short of the
        // first.
        const double turn = 6.28 * i / static_cast<double>(state.range(0));
        const CQvPoint2 place{10'000 * std::cos(turn), 10'000 * std::sin(turn)};
        contour.EditParts().visible.push_back({county.database.AddVertexPoint(place).Index(), {}});
    }
    qv::ObjectEdit edit(county.database);
    qv::VertexEdit vertices(edit);
    edit.BeginNew(contour);
    vertices.SetCurrent(static_cast<std::size_t>(state.range(0) / 2));
    for (auto _ : state) {
        // Two edits are followed by two undos, so each pass starts from the same contour and its
        // length does not grow.
        vertices.InsertAt({1, 1});
        vertices.SetMarks({10, 20}, VertexFlag::ArcStart);
        vertices.Undo();
        vertices.Undo();
    }
}
BENCHMARK(EditLongContour)->Arg(1'000)->Arg(50'000)->Unit(benchmark::kMillisecond);

} // namespace
