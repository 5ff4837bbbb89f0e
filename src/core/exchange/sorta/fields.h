// The fields of a text record, cut at commas. A record is described once, by a template that takes its fields in
// order, and serves both classes: one fills the values, the other writes them.
#pragma once

#include "core/database/poolcache.h"
#include "qvcommon/base/qvpoint.h"

#include <numbers>
#include <string>
#include <string_view>

namespace qv {

inline constexpr double RadiansPerGrad = std::numbers::pi / 200;

class FieldReader
{
public:
    static constexpr bool Reads = true;

    FieldReader(std::string_view fields, PoolCache& pool) : rest_(fields), pool_(pool) {}

    // Empty behind the last field.
    std::string_view Next();
    std::string NextQuoted();

    void Skip() { Next(); }
    void Text(std::string_view& value, std::size_t longest) { value = Next().substr(0, longest); }
    void Name(PooledText& value, std::size_t longest) { value = pool_.Add(Next().substr(0, longest)); }
    void Quoted(PooledText& value, std::size_t longest) { value = pool_.Add(NextQuoted().substr(0, longest)); }
    // An empty field leaves a measure unset, and a real 0.
    void Measure(double& value);
    void Real(double& value);
    // Where no map reaches counts as unset.
    void Position(CQvPoint2& position);
    void Grads(double& value);
    void GradsOrZero(double& value);
    template <typename Number>
    void Integer(Number& value, int otherwise = 0)
    {
        value = static_cast<Number>(NextInteger(otherwise));
    }

    template <typename Number>
    void OptionalInteger(Number& value)
    {
        Integer(value);
    }
    void Fixed(double& value) { Measure(value); }
    std::size_t CountLeft() const;

    PoolCache& Pool() const { return pool_; }

private:
    int NextInteger(int otherwise);

    std::string_view rest_;
    PoolCache& pool_;
};

// Appends each field behind a comma of its own.
class FieldWriter
{
public:
    static constexpr bool Reads = false;

    explicit FieldWriter(std::string& line) : line_(line) {}

    void Skip() { line_ += ','; }
    // Names stand without quotes: one with a comma cannot be written.
    void Text(std::string_view value, std::size_t = 0);
    void Name(std::string_view value, std::size_t = 0) { Text(value); }
    void Quoted(std::string_view value, std::size_t = 0);
    void Measure(double value);
    void Real(double value) { Measure(value); }
    void Position(const CQvPoint2& position)
    {
        Measure(position.x);
        Measure(position.y);
    }
    void Grads(double radians) { Measure(IsSet(radians) ? radians / RadiansPerGrad : radians); }
    void GradsOrZero(double radians) { Grads(radians); }
    void Integer(long long value, int = 0);
    // 0 leaves the field empty.
    void OptionalInteger(long long value);
    void Fixed(double value); // six decimals

    bool IsValid() const { return isValid_; }

private:
    std::string& line_;
    bool isValid_ = true;
};

// A text that stays on its line.
void AppendOnLine(std::string& line, std::string_view text);
void AppendNumber(std::string& line, double value);

} // namespace qv
