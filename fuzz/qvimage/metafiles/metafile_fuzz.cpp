// Drawings of old programs (WMF), whose orders are carried out with an application, as for the user.
#include "qvimage/codecs/metafile.h"

#include <QGuiApplication>

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static int count = 1;
    static char name[] = "fuzz";
    static char* arguments[] = {name, nullptr};
    static const bool isHidden = qputenv("QT_QPA_PLATFORM", "offscreen");
    static const QGuiApplication application(count, arguments);
    const auto image = qv::DecodeMetafile({reinterpret_cast<const char*>(data), size});
    if (isHidden && !image.IsError() && image.value.IsNull())
        std::abort();
    return 0;
}
