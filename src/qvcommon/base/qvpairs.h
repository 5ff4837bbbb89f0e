// Small records of two values and the comparisons that sort lists of them by either one; the result is 1, 0 or -1.
#pragma once

#include <cstdint>
#include <string>

namespace qv {

// 0 also when the values have no order, as with a real that is no number.
template <typename Value>
int CompareValues(const Value& a, const Value& b)
{
    return a > b ? 1 : a < b ? -1 : 0;
}

} // namespace qv

struct CQvDoubleAndString
{
    std::string text;
    double value = 0;

    using Self = CQvDoubleAndString;
    static int DoubleCmp(const Self& a, const Self& b) { return qv::CompareValues(a.value, b.value); }
    static int StringCmp(const Self& a, const Self& b) { return qv::CompareValues(a.text, b.text); }
};

struct CQvIntAndInt
{
    int first = 0;
    int second = 0;

    using Self = CQvIntAndInt;
    static int Int1Cmp(const Self& a, const Self& b) { return qv::CompareValues(a.first, b.first); }
    static int Int2Cmp(const Self& a, const Self& b) { return qv::CompareValues(a.second, b.second); }
};

struct CQvIntAndString
{
    std::string text;
    int value = 0;
};

struct CQvULongLongAndInt
{
    std::uint64_t value = 0;
    int number = 0;

    using Self = CQvULongLongAndInt;
    static int ULLValCmp(const Self& a, const Self& b) { return qv::CompareValues(a.value, b.value); }
    static int IntValCmp(const Self& a, const Self& b) { return qv::CompareValues(a.number, b.number); }
};

struct CQvULongLongAndString
{
    std::string text;
    std::uint64_t value = 0;
};
