/*
 * Runs the two computations of a network, approximate coordinates and adjustment, along the same
 * path: prepare the observations, stop at a fault in them, compute while a listener gathers the
 * report, append that report to the text file, and write coordinates into the model if the outcome
 * is done. Points come back as one list with the fixed ones first, so results are matched to the
 * computed points by an offset. The adjustment also turns its results into sorted rows.
 */
#include "core/network/networkcomputation.h"

#include "qvcommon/files/textfile.h"
#include "qvcommon/survey/approximatecoordinates.h"
#include "qvcommon/survey/networkadjustment.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <tuple>

namespace qv {

namespace {

// A grad has 10000 cc, so 25 cc become 0.0025 grads.
constexpr double gradsPerCc = 1e-4;

// The function keeps a reference to the host, which must outlive it. Any answer but Yes counts as
// no.
std::function<bool(const std::string&)> AskThrough(OperationHost& host)
{
    return
        [&host](const std::string& question) { return host.Ask(question, Choices::YesNo, Answer::Yes) == Answer::Yes; };
}

// Gathers the report of a computation and adds it to the file at the end. Without the file there are results all the
// same.
class ReportFile
{
public:
    // The listener's callback holds `this` and appends to `text_`, so the object must stay where
    // it was built; a copy would go on writing into the text of the first one.
    ReportFile(const NetworkTask& task, std::string_view step)
        : path_(task.report), listener_{
                                  .report = [this](std::string_view text) { text_ += text; },
                                  .title = task.title,
                                  .progress = [host = task.host](double percent) { return host->Progress(percent); }}
    {
        task.host->BeginStep(step);
    }

    const QvNetworkListener& Listener() const { return listener_; }

    // Reads what is there and writes it back with the new text behind it. After a failed read
    // nothing is written, since that would wipe the earlier reports. A failure becomes a warning
    // beside the results; when the computation itself has failed, its own error stands alone.
    void Finish(NetworkOutcome& outcome)
    {
        std::string present;
        std::error_code none;
        CQvError error;
        if (std::filesystem::exists(path_, none))
            error = ReadTextFile(path_, present);
        if (!error.IsError())
            error = WriteTextFile(path_, present + text_);
        if (error.IsError() && !outcome.error.IsError())
            outcome.error.Merge(CQvError::Warning("Nie zapisano raportu z obliczeń."_pl, error.GetMessage()));
    }

private:
    std::filesystem::path path_;
    std::string text_;
    QvNetworkListener listener_;
};

// Result i belongs to observation i. `unit` scales values and mean errors alike. The mean error
// before the adjustment comes from the observation, the one after it from the result.
template <typename Observation, typename PointsOf>
std::vector<AdjustedRow> RowsOf(const std::vector<Observation>& observations,
                                const std::vector<QvAdjustedObservation>& results, double unit, PointsOf pointsOf)
{
    std::vector<AdjustedRow> rows;
    rows.reserve(results.size());
    for (std::size_t i = 0; i < results.size(); ++i) {
        const QvAdjustedObservation& result = results[i];
        rows.push_back({pointsOf(observations[i]), result.measured * unit, observations[i].meanError * unit,
                        result.adjusted * unit, result.adjustedError * unit, result.residual * unit,
                        result.residualError * unit});
    }
    return rows;
}

// `order` lists the points by rank: {1, 0, 2} sorts angles by centre, then left, then right. Keys
// are integers, so 9 comes before 10; rows with equal keys keep their order.
void SortRows(std::vector<AdjustedRow>& rows, const std::array<std::size_t, 3>& order)
{
    std::ranges::stable_sort(rows, {}, [&](const AdjustedRow& row) {
        return std::tuple(NumberValue(row.points[order[0]]), NumberValue(row.points[order[1]]),
                          NumberValue(row.points[order[2]]));
    });
}

NetworkResults ResultsOf(const QvNetwork& network, const QvNetworkAdjustment& adjustment)
{
    const auto name = [&](std::size_t point) -> const std::string& { return network.points[point].name; };
    // The empty third name is the same in all rows of azimuths and lengths, so it does not affect
    // their sorting.
    const auto ends = [&](const auto& one) { return std::array{name(one.from), name(one.to), std::string()}; };
    NetworkResults results;
    results.angles = RowsOf(network.angles, adjustment.angles, gradsPerCc, [&](const QvAngleObservation& angle) {
        return std::array{name(angle.left), name(angle.centre), name(angle.right)};
    });
    results.azimuths = RowsOf(network.azimuths, adjustment.azimuths, gradsPerCc, ends);
    results.lengths = RowsOf(network.distances, adjustment.distances, 1, ends);
    results.unitError = adjustment.unitError;
    SortRows(results.angles, {1, 0, 2});
    SortRows(results.azimuths, {0, 1, 2});
    SortRows(results.lengths, {0, 1, 2});
    return results;
}

// Without an observation to spare all corrections are 0, however wrong the observations are.
void ForgetAccuracy(NetworkResults& results)
{
    results.unitError = NotSet;
    for (std::vector<AdjustedRow>* rows : {&results.angles, &results.azimuths, &results.lengths})
        for (AdjustedRow& row : *rows)
            row.adjustedError = row.correctionError = NotSet;
}

} // namespace

long long NumberValue(std::string_view number)
{
    return LeadingInteger(number);
}

NetworkOutcome ComputeApproximateCoordinates(NetworkModel& model, const NetworkTask& task)
{
    PreparedNetwork prepared =
        PrepareObservations(model, NetworkPurpose::Approximation, task.reduction, AskThrough(*task.host));
    if (prepared.fault)
        return {.fault = std::move(prepared.fault), .idle = std::move(prepared.idle)};
    ReportFile report(task, "Współrzędne przybliżone"_pl);
    auto [found, error] = ApproximateCoordinates(prepared.network, report.Listener());
    NetworkOutcome outcome{{}, std::move(error), std::move(found.assessment), found.isClean, std::move(prepared.idle)};
    report.Finish(outcome);
    if (outcome.IsDone()) {
        // With 3 fixed and 5 computed points, positions 3 to 7 go to computed points 0 to 4.
        model.SetApproximate(std::span(found.positions).subspan(model.FixedPoints().size()));
        model.InputComputed();
    }
    return outcome;
}

NetworkOutcome ComputeAdjustedCoordinates(NetworkModel& model, const NetworkTask& task, NetworkResults& results)
{
    PreparedNetwork prepared =
        PrepareObservations(model, NetworkPurpose::Adjustment, task.reduction, AskThrough(*task.host));
    if (prepared.fault)
        return {.fault = std::move(prepared.fault), .idle = std::move(prepared.idle)};
    ReportFile report(task, "Wyrównanie sieci"_pl);
    auto [adjustment, error] = AdjustmentHorizontalNetwork(prepared.network, task.reduction.ucs,
                                                           model.GetDecimals().lengths, report.Listener());
    NetworkOutcome outcome{.error = std::move(error), .idle = std::move(prepared.idle)};
    report.Finish(outcome);
    if (!outcome.IsDone())
        return outcome;
    // With redundancy 0 the coordinates are still written, but their mean errors are left unset.
    const bool isControlled = adjustment.redundancy > 0;
    for (std::size_t i = 0; i < model.ComputedPoints().size(); ++i) {
        const QvAdjustedPoint& point = adjustment.points[model.FixedPoints().size() + i];
        // The copy keeps code, number and approximate coordinates, as SetAdjusted replaces the
        // whole row.
        RESULT_STC result = model.ComputedPoints()[i];
        result.xAdjusted = point.position.x;
        result.yAdjusted = point.position.y;
        result.mx = isControlled ? point.xError : NotSet;
        result.my = isControlled ? point.yError : NotSet;
        result.mp = isControlled ? point.positionError : NotSet;
        model.SetAdjusted(i, result);
    }
    results = ResultsOf(prepared.network, adjustment);
    results.terrainHeight = task.reduction.terrainHeight;
    results.averaged = std::move(prepared.averaged);
    if (!isControlled)
        ForgetAccuracy(results);
    model.InputComputed();
    return outcome;
}

} // namespace qv
