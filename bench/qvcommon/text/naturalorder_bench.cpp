// Sorting a county's parcel numbers.
#include "qvcommon/text/naturalorder.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>
#include <vector>

namespace {

std::vector<std::string> ParcelNumbers(std::size_t count)
{
    // The fixed seed gives the same numbers in every run, so timings can be compared.
    std::mt19937 random(1);
    std::vector<std::string> numbers(count);
    for (std::string& number : numbers) {
        number = std::to_string(random() % 3000 + 1);
        if (random() % 2)
            number += '/' + std::to_string(random() % 60 + 1);
    }
    return numbers;
}

void SortParcelNumbers(benchmark::State& state)
{
    const auto numbers = ParcelNumbers(1'000'000);
    for (auto _ : state) {
        // Each pass needs a fresh unsorted copy, since a second sort would meet a list already in
        // order. The time of the copy is counted too.
        auto sorted = numbers;
        std::ranges::sort(sorted, qv::LessNumber());
        benchmark::DoNotOptimize(sorted);
    }
}
BENCHMARK(SortParcelNumbers)->Unit(benchmark::kMillisecond);

} // namespace
