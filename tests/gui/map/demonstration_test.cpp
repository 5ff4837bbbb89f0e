/*
 * Opens the demonstration job and checks its map at three scales. ShowIn puts the scale into both
 * the code register and the stored job before a MapContent is built from the database. One test
 * lets CoveredLabels compare label masks pair by pair and limits the overlaps; the other draws the
 * middle of the map and hands the picture to Keep without comparing pixels.
 */
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "gui/map/mapsource.h"
#include "qvcommon/files/paths.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

void ShowIn(OpenedJob& job, int scaleBit)
{
    ASSERT_FALSE(job.codeRegister->SetMapScale(scaleBit, 1.8).IsError());
    JobData data = job.database->GetJob();
    data.mapScale = scaleBit;
    job.database->SetJob(std::move(data));
}

// The pairs of labels that cover each other on the map, by their codes.
std::vector<std::string> CoveredLabels(const OpenedJob& job, const std::shared_ptr<const MapFont>& font)
{
    const MapContent content(*job.database, font);
    struct Label
    {
        CQvRect extent;
        QPolygonF box;
        std::string code;
    };
    std::vector<Label> labels;
    for (const DrawnObject& object : content.Query(content.GetWholeExtent()))
        if (object.key.kind != DrawKind::Blanking)
            for (const FillItem& mask : object.list->labelMasks) {
                auto& [around, box, code] = labels.emplace_back();
                code = job.database->GetObjectByHandle(object.key.object)->code->name;
                for (const CQvPoint3& corner : mask.points) {
                    around.Include(corner);
                    // The map has north in x and east in y, so the two change places for a polygon
                    // whose x runs to the right.
                    box.append({corner.y, corner.x});
                }
            }
    constexpr double touching = 0.01; // square metres
    // Measuring from the first corner keeps large map coordinates from eating up the digits. The
    // modulo closes the outline, and abs makes its direction irrelevant. A box of 2 by 3 m sums to
    // 12 and gives 6; an empty one gives 0.
    const auto areaOf = [](const QPolygonF& box) {
        double doubled = 0;
        for (qsizetype i = 0; i < box.size(); ++i) {
            const QPointF &a = box[i] - box.first(), &b = box[(i + 1) % box.size()] - box.first();
            doubled += a.x() * b.y() - b.x() * a.y();
        }
        return std::abs(doubled) / 2;
    };
    std::vector<std::string> pairs;
    // With j below i a pair is met once and no label meets itself. The cheap test of extents goes
    // first; the polygons decide, because extents of slanted labels can overlap where the labels
    // do not.
    for (std::size_t i = 0; i < labels.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
            if (labels[i].extent.Overlaps(labels[j].extent) &&
                areaOf(labels[i].box.intersected(labels[j].box)) > touching)
                pairs.push_back(labels[i].code + " " + labels[j].code);
    return pairs;
}

} // namespace

TEST(DemonstrationJob, LabelsDoNotCoverEachOther)
{
    SilentHost host;
    OpenedJob job = OpenJobFile(DataFolder() / "Roboty/Demo.pqf", {}, {}, host);
    ASSERT_FALSE(job.error.IsError()) << job.error.GetMessageExt();
    // The first pair is spelled out because it gives the list its type. Scale bit 4, for example,
    // may have up to 25 covered pairs.
    for (const auto& [scaleBit, most] : {std::pair(2, 0), {4, 25}, {8, 8}}) {
        ShowIn(job, scaleBit);
        const std::vector<std::string> covered = CoveredLabels(job, PlainStyle().font);
        EXPECT_LE(covered.size(), std::size_t(most)) << testing::PrintToString(covered) << scaleBit;
    }
}

TEST(DemonstrationJob, LooksLikeABaseMap)
{
    SilentHost host;
    OpenedJob job = OpenJobFile(DataFolder() / "Roboty/Demo.pqf", {}, {}, host);
    ASSERT_FALSE(job.error.IsError()) << job.error.GetMessageExt();
    for (const auto& [scaleBit, denominator] : {std::pair(2, 500), {4, 1000}, {8, 2000}}) {
        ShowIn(job, scaleBit);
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
        // At 1:500 the scale is 11.81 pixels per metre, so 1000 rows reach 42.3 m to either side
        // of the middle and 1400 columns 59.3 m.
        const double north = size.height() / scale / 2, east = size.width() / scale / 2;
        const CQvRect window{middle.x - north, middle.y - east, middle.x + north, middle.y + east};
        const QImage picture = Draw({content.Query(window), content.GetDrawing().Query(window), {}}, style,
                                    {{window.maxX, window.minY}, scale}, size);
        Keep(picture, QStringLiteral("demo-%1.png").arg(denominator));
    }
}
