#include "core/fieldbook/zenithangles.h"

#include <algorithm>
#include <cmath>

namespace {

double DistanceToMultipleOf200(double grads)
{
    return std::abs(std::remainder(grads, 200));
}

// Nobody measures a length straight up or down: a reading that would mean this is counted from the other side. One
// level sight is enough, however many go up a facade.
int LevelSights(const qv::Observations& records)
{
    constexpr double nearby = 10;
    int balance = 0;
    for (const REGISTERDATA_STC& record : records) {
        const auto angle = qv::NumberIn(record.vert);
        if (record.vertKind != RegisterVertical::Elevation || !angle || record.dist.empty())
            continue;
        const double distance = DistanceToMultipleOf200(*angle);
        balance += static_cast<int>(distance > 100 - nearby) - static_cast<int>(distance < nearby);
    }
    return balance;
}

// Where all sights are steep, or have no length, the more level meaning is the likelier one.
int FlatterSights(const qv::Observations& records)
{
    int balance = 0;
    for (const REGISTERDATA_STC& record : records)
        if (record.vertKind == RegisterVertical::Elevation)
            if (const auto angle = qv::NumberIn(record.vert))
                balance += DistanceToMultipleOf200(*angle) > 50 ? 1 : -1;
    return balance;
}

} // namespace

void qv::RecogniseZenithAngles(Observations& records)
{
    const int level = LevelSights(records);
    if (level < 0 || (level == 0 && FlatterSights(records) <= 0))
        return;
    for (REGISTERDATA_STC& record : records)
        if (record.vertKind == RegisterVertical::Elevation)
            record.vertKind = RegisterVertical::Zenith;
}
