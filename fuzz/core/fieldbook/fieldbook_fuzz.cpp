// Field books of every format from arbitrary bytes; the first byte chooses the format. What was read must survive the
// steps behind it.
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/tacheometry.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    static const CQvUcs ucs = CQvUcs::GetQvUcs("2000_18").value;
    const auto formats = qv::FieldBookFormats();
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    auto book = qv::ReadFieldBook(formats[data[0] % formats.size()], bytes, ucs);
    if (book.IsError())
        return 0;
    const std::size_t count = book.value.records.size();
    qv::Observations records = qv::MergeRecords(std::move(book.value.records));
    (void)qv::ComputeTacheometry(records, ucs, 0.01);
    if (records.size() > count)
        std::abort();
    return 0;
}
