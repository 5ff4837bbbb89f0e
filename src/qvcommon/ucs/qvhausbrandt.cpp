#include "qvcommon/ucs/qvhausbrandt.h"

#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/ucs/elementary.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr std::size_t blockSize = 256;

// Added to squared distances in metres: a common point takes its own correction, and no other point feels it.
constexpr double samePlace = 2e-10;

} // namespace

CQvHausbrandt::CQvHausbrandt(std::span<const CQvPoint2> points, std::span<const CQvPoint2> corrections)
{
    for (std::size_t i = 0; i < std::min(points.size(), corrections.size()); ++i)
        params_.push_back({points[i], corrections[i], {}});
}

std::vector<CQvHausbrandt::CUsrNameFileName> CQvHausbrandt::LoadParamFileArr(const std::filesystem::path& iniFile,
                                                                             std::string_view transformation)
{
    std::vector<CUsrNameFileName> files;
    CQvIniFileSection section("HAUSBRANDT." + std::string(transformation), iniFile);
    if (section.Load().IsError())
        return files;
    for (int i = 0; i < section.GetCount(); ++i)
        files.push_back({section.GetKey(i), section.GetValue(i)});
    return files;
}

CQvPoint2 CQvHausbrandt::HausbrandtProcedure(CQvPoint2 point) const
{
    CorrectBlock({&point, 1});
    return point;
}

void CQvHausbrandt::HausbrandtProcedure(std::span<CQvPoint2> points) const
{
    for (std::size_t i = 0; i < points.size(); i += blockSize)
        CorrectBlock(points.subspan(i, std::min(blockSize, points.size() - i)));
}

QV_MANY_POINTS void CQvHausbrandt::CorrectBlock(std::span<CQvPoint2> points) const
{
    if (params_.empty())
        return;
    // The inner loop runs over the points: each keeps sums of its own, so the compiler can take several at once.
    std::array<double, blockSize> x;
    std::array<double, blockSize> y;
    std::array<double, blockSize> weights{};
    std::array<double, blockSize> sumsX{};
    std::array<double, blockSize> sumsY{};
    const std::size_t count = points.size();
    for (std::size_t i = 0; i < count; ++i) {
        x[i] = points[i].x;
        y[i] = points[i].y;
    }
    for (const CParams& common : params_) {
        const CQvPoint2 place = common.point;
        const CQvPoint2 correction = common.correction;
        for (std::size_t i = 0; i < count; ++i) {
            const double dx = x[i] - place.x;
            const double dy = y[i] - place.y;
            const double weight = 1 / (dx * dx + dy * dy + samePlace);
            weights[i] += weight;
            sumsX[i] += weight * correction.x;
            sumsY[i] += weight * correction.y;
        }
    }
    for (std::size_t i = 0; i < count; ++i)
        if (!points[i].IsNull())
            points[i] = {x[i] + sumsX[i] / weights[i], y[i] + sumsY[i] / weights[i]};
}
