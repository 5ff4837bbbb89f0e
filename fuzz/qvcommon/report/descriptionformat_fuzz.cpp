/*
 * Reads any bytes as a description format, then evaluates and checks it against a source that
 * accepts every field name.
 */
#include "qvcommon/report/qvdescriptionformat.h"

#include <cstdint>

namespace {

class AnyFields : public DescriptionSource
{
public:
    DescriptionValue GetFieldValue(std::string_view name, int occurrence) const override
    {
        // The value is at most five characters of the name itself, and the flag turns false from
        // occurrence 2 on.
        return {std::string(name.substr(0, 5)), occurrence < 2};
    }
    CQvError CheckFieldName(std::string_view) const override { return {}; }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const CQvDescriptionFormat format(std::string_view(reinterpret_cast<const char*>(data), size));
    const AnyFields fields;
    static_cast<void>(format.Evaluate(fields, size % 3));
    static_cast<void>(format.CheckIsFormatOk(fields));
    return 0;
}
