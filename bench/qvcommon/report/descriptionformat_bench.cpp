// Labels of a county job: the aim is a million evaluations of a three-part format below one second.
#include "qvcommon/report/qvdescriptionformat.h"

#include <benchmark/benchmark.h>

namespace {

class Parcel : public DescriptionSource
{
public:
    DescriptionValue GetFieldValue(std::string_view name, int) const override
    {
        return {name == "_number" ? "123/4" : "1234.567", true};
    }
    CQvError CheckFieldName(std::string_view) const override { return {}; }
};

void Evaluate(benchmark::State& state, const char* text)
{
    const CQvDescriptionFormat format(text);
    const Parcel parcel;
    for (auto _ : state)
        benchmark::DoNotOptimize(format.Evaluate(parcel));
}
BENCHMARK_CAPTURE(Evaluate, Name, "_number");
BENCHMARK_CAPTURE(Evaluate, ThreeParts, "_number ' ' _area#.2#");
BENCHMARK_CAPTURE(Evaluate, Condition, "_number='123/4'?_area/10000#.4#:'brak'?");

} // namespace
