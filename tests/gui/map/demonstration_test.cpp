#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "gui/map/mapsource.h"
#include "qvcommon/files/paths.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

TEST(DemonstrationJob, LooksLikeABaseMap)
{
    SilentHost host;
    const OpenedJob job = OpenJobFile(DataFolder() / "Roboty/Demo.pqf", {}, {}, host);
    ASSERT_FALSE(job.error.IsError()) << job.error.GetMessageExt();
    for (const auto& [scaleBit, denominator] : {std::pair(2, 500), std::pair(8, 2000)}) {
        ASSERT_FALSE(job.codeRegister->SetMapScale(scaleBit, 1.8).IsError());
        MapStyle style = PlainStyle();
        style.metresPerMillimetre = denominator / 1000.0;
        style.lineWidths = true;
        const MapContent content(*job.database, style.font);
        const CQvRect whole = content.GetWholeExtent();
        ASSERT_FALSE(whole.IsEmpty());
        // The middle of the map as on paper, at 150 points per inch.
        const double scale = 1000.0 / denominator * 150 / 25.4;
        constexpr QSize size(1400, 1000);
        const CQvPoint2 middle{(whole.minX + whole.maxX) / 2, (whole.minY + whole.maxY) / 2};
        const double north = size.height() / scale / 2, east = size.width() / scale / 2;
        const CQvRect window{middle.x - north, middle.y - east, middle.x + north, middle.y + east};
        const QImage picture =
            Draw({content.Query(window), content.GetDrawing(), {}}, style, {{window.maxX, window.minY}, scale}, size);
        Keep(picture, QStringLiteral("demo-%1.png").arg(denominator));
    }
}
