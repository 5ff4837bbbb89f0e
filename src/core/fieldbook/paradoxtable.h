// Tables of the Paradox database, as other surveying programs keep their points. Only reading, and only what a list of
// points needs: texts and numbers.
//
// The file begins with a header: sizes, counts, the type and width of every field, and the names. Blocks of one size
// follow; each holds some records and names the next block. Numbers in the header are little-endian. Those in the
// records are big-endian with the sign turned, so that bytes sort like values.
#pragma once

#include "qvcommon/base/result.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class ParadoxTable
{
public:
    // The bytes must outlive the table.
    static Result<ParadoxTable> Open(std::string_view bytes);

    // The records of the named fields as texts, in their order in the table. Names are compared without case.
    Result<std::vector<std::vector<std::string>>> Read(const std::vector<std::string_view>& fields) const;

private:
    enum class Type : std::uint8_t
    {
        Alpha = 1,
        Date = 2,
        Short = 3,
        Long = 4,
        Currency = 5,
        Number = 6,
        Logical = 9,
        Time = 0x14,
        Timestamp = 0x15,
        AutoIncrement = 0x16,
        Decimal = 0x17
    };
    struct Field
    {
        Type type;
        std::size_t offset;
        std::size_t size;
        std::string_view name;
    };

    static std::size_t SizeOf(Type type, std::uint8_t size);
    bool ReadFields(std::size_t count, int version);
    static std::string ValueOf(const Field& field, std::string_view record);
    Result<std::vector<Field>> FindFields(const std::vector<std::string_view>& names) const;

    std::string_view bytes_;
    std::vector<Field> fields_;
    std::size_t recordSize_ = 0;
    std::size_t headerSize_ = 0;
    std::size_t blockSize_ = 0;
    std::size_t recordCount_ = 0;
    std::size_t firstBlock_ = 0;
};

} // namespace qv
