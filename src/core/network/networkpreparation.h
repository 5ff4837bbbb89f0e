// Makes the network that is computed out of the rows that the user entered: angles from directions and traverses, one
// value for what was observed repeatedly, grads turned into centesimal seconds, lengths reduced to the ellipsoid.
#pragma once

#include "core/network/networkmodel.h"
#include "qvcommon/survey/network.h"
#include "qvcommon/ucs/qvucs.h"

#include <functional>
#include <string>
#include <vector>

namespace qv {

struct NetworkRow
{
    NetworkTable table = NetworkTable::FixedPoints;
    std::size_t row = 0;

    friend bool operator==(const NetworkRow&, const NetworkRow&) = default;
};

// Why the network cannot be computed, and the rows to look at. Without a message the user knows already.
struct NetworkFault
{
    std::string message;
    std::vector<NetworkRow> rows;
};

enum class NetworkPurpose
{
    Approximation, // mean errors do not count, and lengths may be guesses
    Adjustment
};

struct NetworkReduction
{
    CQvUcs ucs;
    double terrainHeight = 0; // mean, above sea level
};

// A typed value that no observation comes from, because of the place of its row.
struct IdleValue
{
    NetworkRow row;
    const char* reason; // "kąt w ostatnim wierszu ciągu"
};

struct PreparedNetwork
{
    QvNetwork network; // fixed points first, then the computed ones, both in their order
    std::optional<NetworkFault> fault;
    std::vector<IdleValue> idle = {};
    std::vector<std::string> averaged = {}; // repeated observations that differed, for the report
};

// `accept` is asked whether missing mean errors may get their usual values, once for each kind; accepted ones are
// entered into the rows.
PreparedNetwork PrepareObservations(NetworkModel& model, NetworkPurpose purpose, const NetworkReduction& reduction,
                                    const std::function<bool(const std::string& question)>& accept);

// "Kąty/Boki", as the tab is called.
const char* NameOf(NetworkTable table);

} // namespace qv
