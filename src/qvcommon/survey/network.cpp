/*
 * Basic arithmetic for angles in cc, a check of point numbers and the first line of a report, for
 * the computations on a network. The functions share no state. CheckPointsOfObservations has to
 * pass before code indexes the points by an observation.
 */
#include "qvcommon/survey/network.h"

#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace qv {

double NormalizedCc(double cc)
{
    // fmod keeps the sign of cc, so a negative rest needs one circle more: -1,000,000 becomes
    // 3,000,000.
    const double rest = std::fmod(cc, CcCircle);
    const double result = rest < 0 ? rest + CcCircle : rest;
    // A tiny negative rest such as -1e-12 rounds to a full circle when the circle is added; it
    // must become 0 to stay below the upper bound.
    return result == CcCircle ? 0 : result;
}

double AzimuthInCc(const CQvPoint2& vector)
{
    // x points north and y east, hence y as the first argument.
    return NormalizedCc(std::atan2(vector.y, vector.x) * CcPerRadian);
}

double AngularMisclosure(double cc)
{
    constexpr double threeQuarters = 0.75 * CcCircle;
    // One circle at most is taken off, enough for the difference of two normalized values: 10 -
    // 3,999,990 = -3,999,980 becomes 20.
    return cc > threeQuarters ? cc - CcCircle : cc < -threeQuarters ? cc + CcCircle : cc;
}

CQvError CheckPointsOfObservations(const QvNetwork& network)
{
    CQvError error;
    const auto check = [&](const char* kind, std::size_t row, std::initializer_list<std::size_t> points) {
        const std::size_t highest = std::max(points);
        // The first fault found is kept; later ones do not replace it.
        if (highest >= network.points.size() && !error.IsError())
            error =
                CQvError(Format("%s nr %i: brak punktu nr %i w wykazie punktów sieci!"_pl, kind, row + 1, highest + 1))
                    .SetErrFileAndLine();
    };
    for (std::size_t i = 0; i < network.distances.size(); ++i)
        check("Długość"_pl, i, {network.distances[i].from, network.distances[i].to});
    for (std::size_t i = 0; i < network.angles.size(); ++i)
        check("Kąt"_pl, i, {network.angles[i].left, network.angles[i].centre, network.angles[i].right});
    for (std::size_t i = 0; i < network.azimuths.size(); ++i)
        check("Azymut", i, {network.azimuths[i].from, network.azimuths[i].to});
    return error;
}

std::string NetworkReportHead(std::string_view title)
{
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    return Format("%s  DATA: %d-%02d-%02d  GODZ: %02d:%02d", title, now.GetYear(), now.GetMonth(), now.GetDay(),
                  now.GetHour(), now.GetMinute());
}

} // namespace qv
