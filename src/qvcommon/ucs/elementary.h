// Sines and arcs for loops over many points. They are free of branches and of library calls, so that the compiler can
// take several points at once, and they give the same digits whether it does or not.
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <span>

// For a function that loops over points: everything it calls goes into its loops, and processors with wider registers
// get a version of their own. The thread sanitizer isn't ready yet when that version is chosen.
#if defined(__GLIBC__) && defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) &&                           \
    !defined(__SANITIZE_THREAD__)
#define QV_MANY_POINTS [[gnu::flatten, gnu::target_clones("avx2", "default")]]
#elif defined(__GNUC__)
#define QV_MANY_POINTS [[gnu::flatten]]
#else
#define QV_MANY_POINTS
#endif

// The same for a single point, which gains nothing from wider registers.
#if defined(__GNUC__)
#define QV_ONE_POINT [[gnu::flatten]]
#else
#define QV_ONE_POINT
#endif

namespace qv {

// Each function serves circles and hyperbolas alike: their series differ only in a sign.
constexpr int Circle = -1;
constexpr int Hyperbola = 1;

// The terms from `First` on, `Step` apart, of the polynomial in the variable whose `Step`th power is `power`. Even and
// odd terms are summed apart: the processor works on both at once, where the usual scheme waits for each term.
template <std::size_t First, std::size_t Step, std::size_t Count>
constexpr double SumOfTerms(double power, const std::array<double, Count>& coefficients)
{
    if constexpr (First + Step >= Count)
        return coefficients[First];
    else
        return SumOfTerms<First, 2 * Step>(power * power, coefficients) +
               power * SumOfTerms<First + Step, 2 * Step>(power * power, coefficients);
}

template <typename... Coefficients>
constexpr double Polynomial(double x, Coefficients... coefficients)
{
    return SumOfTerms<0, 1>(x, std::array{static_cast<double>(coefficients)...});
}

struct SineCosine
{
    double sine;
    double cosine;
};

// The series of a quarter of the angle converges fast; doubling it twice costs no digits that matter.
template <int Sign>
inline SineCosine Sines(double angle)
{
    const double x = angle / 4;
    const double sine = x * Polynomial(Sign * x * x, 1, 1. / 6, 1. / 120, 1. / 5040, 1. / 362880, 1. / 39916800,
                                       1. / 6227020800, 1. / 1307674368000);
    const double sine2 = 2 * sine * std::sqrt(1 + Sign * sine * sine);
    const double cosine2 = 1 + Sign * 2 * sine * sine;
    return {2 * sine2 * cosine2, 1 + Sign * 2 * sine2 * sine2};
}

// The same for angles of a few minutes.
template <int Sign>
inline SineCosine SmallSines(double angle)
{
    const double q = Sign * angle * angle;
    return {angle * Polynomial(q, 1, 1. / 6, 1. / 120), Polynomial(q, 1, 1. / 2, 1. / 24)};
}

template <int Sign>
inline SineCosine Turned(SineCosine a, SineCosine b)
{
    return {a.sine * b.cosine + a.cosine * b.sine, a.cosine * b.cosine + Sign * a.sine * b.sine};
}

// arctan or artanh of x, for small x.
template <int Sign>
inline double SmallArc(double x)
{
    return x * Polynomial(Sign * x * x, 1, 1. / 3, 1. / 5, 1. / 7, 1. / 9, 1. / 11, 1. / 13, 1. / 15, 1. / 17, 1. / 19,
                          1. / 21);
}

// arctan or artanh of rise/run. Each root halves the angle; two are enough for every zone and its neighbours.
template <int Sign>
inline double Arc(double rise, double run)
{
    run += std::sqrt(run * run - Sign * rise * rise);
    run += std::sqrt(run * run - Sign * rise * rise);
    return 4 * SmallArc<Sign>(rise / run);
}

// results[i] = function(points[i]); what comes from an unset point is unset. `function` holds what it needs by value,
// so that the compiler knows that writing results cannot change it.
template <typename From, typename To, typename Function>
inline void ForEachPoint(std::span<const From> points, std::span<To> results, Function function)
{
    const std::size_t count = points.size();
    for (std::size_t i = 0; i < count; ++i)
        results[i] = function(points[i]);
    // In a loop of their own: the condition would keep the one above from taking several points at once.
    for (std::size_t i = 0; i < count; ++i)
        if (points[i].IsNull())
            results[i] = {};
}

} // namespace qv
