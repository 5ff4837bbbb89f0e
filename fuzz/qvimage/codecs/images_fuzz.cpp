// Picture files of the kinds that everybody uses: plain bitmaps, and whether a file ends too early.
#include "qvimage/codecs/cutoff.h"
#include "qvimage/codecs/imagefiles.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    (void)qv::IsCutOff(bytes);
    const auto image = qv::DecodeImage(bytes);
    if (!image.IsError() && image.value.IsNull())
        std::abort();
    return 0;
}
