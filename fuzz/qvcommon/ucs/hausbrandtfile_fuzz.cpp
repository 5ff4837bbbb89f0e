// Parameter files of Hausbrandt's correction come from outside: both kinds, with every way their points can take.
#include "qvcommon/ucs/hausbrandtfile.h"

#include <cmath>
#include <cstdlib>

namespace {

qv::Result<CQvPoint2> Shift(const CQvPoint2& point)
{
    if (point.x < 0)
        return CQvError("outside");
    return CQvPoint2{point.x + 100, point.y};
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    const struct
    {
        const char* source;
        const char* target;
        bool local;
    } uses[] = {{"2000_18", "1992", false}, {"1992", "OPM", true}, {"1965_1", "2000_21", false}};
    for (const auto& [source, target, local] : uses) {
        qv::HausbrandtUse use;
        use.source = source;
        use.target = target;
        use.targetIsLocal = local;
        use.transform = Shift;
        use.between = [](std::string_view, std::string_view) -> qv::Result<qv::PointTransformation> {
            return qv::PointTransformation(Shift);
        };
        const auto [hausbrandt, error] = qv::ParseHausbrandtFile(bytes, "file", use);
        if (error.IsError())
            continue;
        // A record takes at least 44 bytes, so a file cannot hold more points than this.
        if (hausbrandt.GetParams().size() > size / 44)
            std::abort();
        for (const auto& common : hausbrandt.GetParams())
            if (!std::isfinite(common.correction.x) || !std::isfinite(common.correction.y))
                std::abort();
    }
    return 0;
}
