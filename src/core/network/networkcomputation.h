// Computes the network that the model holds, and writes the results back into it.
#pragma once

#include "core/network/networkpreparation.h"
#include "core/operationhost.h"

#include <array>
#include <filesystem>
#include <string>
#include <vector>

namespace qv {

// An observation after the adjustment; grads or metres.
struct AdjustedRow
{
    std::array<std::string, 3> points; // the third one only of angles
    double observed = 0;
    double observedError = 0;
    double adjusted = 0;
    double adjustedError = 0;
    double correction = 0;
    double correctionError = 0;
};

struct NetworkResults
{
    std::vector<AdjustedRow> angles;
    std::vector<AdjustedRow> azimuths;
    std::vector<AdjustedRow> lengths;
    double unitError = NotSet;              // of an observation of weight 1; not set when nothing controls the network
    double terrainHeight = 0;               // that lengths were reduced with
    std::vector<std::string> averaged = {}; // what was entered repeatedly, and by how much it differed
};

struct NetworkTask
{
    NetworkReduction reduction;
    std::string title;            // of the program, in the report
    std::filesystem::path report; // both computations add to this text file
    OperationHost* host = nullptr;
};

struct NetworkOutcome
{
    std::optional<NetworkFault> fault; // of the entered data
    CQvError error;                    // of the computation, or a warning beside its results
    std::string assessment;            // of the approximate coordinates, for the user
    bool isClean = false;              // the assessment finds nothing wrong
    std::vector<IdleValue> idle = {};  // what was typed for nothing

    bool IsDone() const { return !fault && !error.IsError(); }
};

NetworkOutcome ComputeApproximateCoordinates(NetworkModel& model, const NetworkTask& task);
// `results` stays as it was when the computation fails.
NetworkOutcome ComputeAdjustedCoordinates(NetworkModel& model, const NetworkTask& task, NetworkResults& results);

// Numbers are ordered by the digits that they begin with.
long long NumberValue(std::string_view number);

} // namespace qv
