// Record streams that also know the name table of a job file and the pool of the database's texts.
#pragma once

#include "core/database/place.h"
#include "core/exchange/pqf/nametable.h"
#include "qvcommon/files/recordstream.h"

#include <limits>

namespace qv {

class JobReader : public RecordReader
{
public:
    JobReader(ByteReader bytes, const ReadNames& names, TextPool& pool)
        : RecordReader(bytes), names_(names), pool_(pool)
    {
    }

    void Name(PooledText& text) { text = names_[Bytes().Read<std::uint16_t>()]; }
    void Name(std::string_view& text) { text = names_[Bytes().Read<std::uint16_t>()]; }
    void Pooled(PooledText& text, std::size_t width) { text = pool_.Add(Bytes().ReadFixedText(width)); }
    // Files mark a missing measure by 1e30 or by the largest number of the type. Infinity and NaN count as missing.
    template <typename Stored>
    void Measure(double& value, Stored = {})
    {
        value = Bytes().Read<Stored>();
        if (!(std::abs(value) < NotSet))
            value = NotSet;
    }
    void Real(double& value)
    {
        value = Bytes().Read<double>();
        if (!std::isfinite(value))
            value = NotSet;
    }
    // Where no map reaches counts as missing.
    void Position(CQvPoint2& position, double = 0)
    {
        Measure<double>(position.x);
        Measure<double>(position.y);
        if (!IsOnEarth(position))
            position.SetNull();
    }
    TextPool& Pool() { return pool_; }
    // The next bytes as a stream with borders of its own.
    JobReader Inner(std::size_t size) { return JobReader(Bytes().ReadBlock(size), names_, pool_); }

private:
    const ReadNames& names_;
    TextPool& pool_;
};

class JobWriter : public RecordWriter
{
public:
    explicit JobWriter(const NameTable& names) : names_(names) {}

    std::uint16_t IndexOf(std::string_view name) const { return names_.Find(name); }
    // A stream of its own over the same names, for content whose size stands in front of it.
    JobWriter Part() const { return JobWriter(names_); }
    void Name(std::string_view text) { Number<std::uint16_t>(names_.Find(text)); }
    void Pooled(PooledText text, std::size_t width) { Text(text, width); }
    template <typename Stored>
    void Measure(double value, Stored missing = std::numeric_limits<Stored>::max())
    {
        Number<Stored>(IsSet(value) ? static_cast<Stored>(value) : missing);
    }
    void Real(double value) { Number<double>(value); }
    void Position(const CQvPoint2& position, double missing = std::numeric_limits<double>::max())
    {
        Measure<double>(position.x, missing);
        Measure<double>(position.y, missing);
    }

private:
    const NameTable& names_;
};

} // namespace qv
