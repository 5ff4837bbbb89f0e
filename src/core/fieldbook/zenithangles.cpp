#include "core/fieldbook/zenithangles.h"

#include "core/fieldbook/sight.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace {

double DistanceToMultipleOf200(double grads)
{
    return std::abs(std::remainder(grads, 200));
}

// Exactly 0 is what instruments write where they measured no angle.
std::optional<double> MeasuredAngle(const REGISTERDATA_STC& record)
{
    const auto angle = qv::NumberIn(record.vert);
    return record.vertKind == RegisterVertical::Elevation && angle != 0 ? angle : std::nullopt;
}

// Both positions of the telescope add up to a whole circle, or to half of one when counted from the horizon.
int SightsInBothPositions(const qv::Observations& records)
{
    constexpr double tolerance = 0.1;
    const auto isNear = [](double grads, double wanted) {
        return std::abs(std::remainder(grads - wanted, qv::CircleInGrads)) < tolerance;
    };
    std::unordered_map<std::string, const REGISTERDATA_STC*> lastSights;
    int balance = 0;
    for (const REGISTERDATA_STC& record : records) {
        if (record.kind == RegisterKind::Station)
            lastSights.clear();
        const auto angle = MeasuredAngle(record);
        const auto direction = qv::NumberIn(record.direction);
        if (!angle || !direction)
            continue;
        const REGISTERDATA_STC*& last = lastSights[qv::PointKey(record.code, record.number)];
        if (last && isNear(*direction - *qv::NumberIn(last->direction), qv::CircleInGrads / 2)) {
            const double sum = *angle + *MeasuredAngle(*last);
            balance += static_cast<int>(isNear(sum, 0)) - static_cast<int>(isNear(sum, qv::CircleInGrads / 2));
        }
        last = &record;
    }
    return balance;
}

// Nobody measures a length straight up or down: a reading that would mean this is counted from the other side. One
// level sight is enough, however many go up a facade.
int LevelSights(const qv::Observations& records)
{
    constexpr double nearby = 10;
    int balance = 0;
    for (const REGISTERDATA_STC& record : records) {
        const auto angle = MeasuredAngle(record);
        if (!angle || record.dist.empty())
            continue;
        const double distance = DistanceToMultipleOf200(*angle);
        balance += static_cast<int>(distance > 100 - nearby) - static_cast<int>(distance < nearby);
    }
    return balance;
}

// Where all sights are steep, or have no length, the more level meaning is the likelier one. Counted from the horizon,
// no sight of the first position is beyond a right angle.
int FlatterSights(const qv::Observations& records)
{
    int balance = 0;
    for (const REGISTERDATA_STC& record : records)
        if (const auto angle = MeasuredAngle(record)) {
            const bool isBelowHorizon = *angle > qv::CircleInGrads / 4 && *angle < qv::CircleInGrads / 2;
            balance += isBelowHorizon || DistanceToMultipleOf200(*angle) > 50 ? 1 : -1;
        }
    return balance;
}

} // namespace

void qv::RecogniseZenithAngles(Observations& records)
{
    int balance = SightsInBothPositions(records);
    if (balance == 0)
        balance = LevelSights(records);
    if (balance == 0)
        balance = FlatterSights(records);
    if (balance < 0)
        return;
    for (REGISTERDATA_STC& record : records)
        if (record.vertKind == RegisterVertical::Elevation)
            record.vertKind = RegisterVertical::Zenith;
}
