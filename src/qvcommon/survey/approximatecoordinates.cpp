/*
 * Computes first coordinates for the points of a network by growing the set of known points from
 * the fixed ones. A run first checks whether the points and the network are determined at all,
 * then splits the network into modules and repeats a cycle of stages until the number of known
 * points stops rising. The steps share one state of positions, deviations and undecided points,
 * which is moved into the result at the end, so an Approximation serves a single run. Texts go to
 * the listener as they arise, and a progress callback that returns false ends the run as
 * cancelled.
 */
#include "qvcommon/survey/approximatecoordinates.h"

#include "qvcommon/survey/determinability.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/survey/networkassessment.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

using Kind = QvNetworkDeviation::Kind;

class Approximation
{
public:
    // Positions run parallel to network.points and share its indices. New points start unset even
    // when the network gives them a place, so that a given place does not pass for a computed one
    // while the stages run. Both references are kept, so network and listener must outlive the
    // object.
    Approximation(const QvNetwork& network, const QvNetworkListener& listener) : network_(network), listener_(listener)
    {
        for (const QvNetworkPoint& point : network.points)
            state_.positions.push_back(point.isFixed ? point.position : CQvPoint2());
    }

    qv::Result<QvApproximateCoordinates> Run()
    {
        Report('\n' + qv::NetworkReportHead(listener_.title) + '\n');
        if (CQvError error = Check(); error.IsError()) {
            Report(error.GetMessage() + '\n');
            return error.SetErrFileAndLine();
        }
        state_.modules = qv::ModulesOf(network_);
        qv::JoinStations(state_);
        if (!RunStages())
            return CQvError::Cancelled();
        KeepGivenPlaces();
        // This has to follow KeepGivenPlaces: a point with two possible places may have got its
        // given position there and then needs no decision.
        std::erase_if(state_.undecided, [&](const QvTwoPlaces& two) { return state_.IsKnown(two.point); });
        QvApproximateCoordinates result{std::move(state_.positions), std::move(state_.deviations),
                                        std::move(state_.undecided)};
        // Points without a check are listed but do not count against isClean; the other kinds do,
        // and so does a missing position.
        const bool hasDeviations = std::ranges::any_of(
            result.deviations, [](const QvNetworkDeviation& deviation) { return deviation.kind != Kind::Unchecked; });
        result.isClean = !hasDeviations && result.AreComplete();
        result.assessment = qv::AssessNetwork(network_, result);
        Report("\n ----------------WSTĘPNA OCENA WYNIKÓW  ----------------------- \n"_pl + result.assessment);
        Report(DeviationList(result.deviations));
        return result;
    }

private:
    void Report(std::string_view text) const
    {
        if (listener_.report)
            listener_.report(text);
    }

    bool IsTied() const
    {
        // Two fixed points settle place, turn and scale. A single one settles the place alone, so
        // an azimuth must give the turn and a distance the scale.
        const auto fixed = std::ranges::count(network_.points, true, &QvNetworkPoint::isFixed);
        return fixed > 1 || (fixed == 1 && !network_.azimuths.empty() && !network_.distances.empty());
    }

    CQvError Check()
    {
        // The table is reported even when the check fails. Points with a single determining
        // element are gathered into one error, while a missing tie returns at once without that
        // list.
        const std::vector<std::size_t> counts = qv::CountDeterminingElements(network_);
        std::string table = "\n WYZNACZANIE WSPÓŁRZĘDNYCH PRZYBLIŻONYCH\n"
                            " =======================================\n\n"
                            " WYZNACZALNOŚĆ PUNKTU WZGLĘDEM SĄSIEDZTWA\n"
                            "        NR     Liczba  niezależnych\n"
                            "               elem. wyznaczających\n"_pl;
        std::string undetermined;
        std::size_t errors = 0;
        std::size_t outside = 0;
        for (std::size_t i = 0; i < counts.size(); ++i) {
            const std::string& name = network_.points[i].name;
            table += qv::Format("%10s%18i%s\n", name, counts[i], Note(i, counts[i]));
            outside += counts[i] == 0;
            if (counts[i] == 1) {
                const std::string text = qv::Format("BRAK PEŁNEJ WYZNACZALNOŚCI PUNKTU: %s"_pl, name);
                table += " *** " + text + '\n';
                undetermined += text + '\n';
                ++errors;
            }
        }
        Report(table);
        if (!IsTied())
            return CQvError(" *** BRAK PEŁNEGO NAWIĄZANIA SIECI"_pl,
                            "Potrzebne są dwa punkty stałe albo jeden, azymut i długość."_pl);
        // Each point has two unknowns. A fixed point brings both, an observation brings one, and a
        // point outside the network is credited with two so that it causes no defect. Two fixed
        // points and a new one need 6: two distances give 4 + 2 = 6, one gives 5 and is an error.
        const std::size_t given =
            2 * static_cast<std::size_t>(std::ranges::count(network_.points, true, &QvNetworkPoint::isFixed)) +
            network_.distances.size() + network_.angles.size() + network_.azimuths.size() + 2 * outside;
        if (given < 2 * network_.points.size()) {
            const std::string text = " *** DEFEKT KONFIGURACJI SIECI (BRAK DOSTATECZNEJ ILOŚCI OBS.).\n"_pl;
            Report(text);
            undetermined += text;
            ++errors;
        }
        if (errors > 0)
            return CQvError(qv::Format(" *** LICZBA NIEDOPUSZCZALNYCH BŁĘDÓW = %i"_pl, errors), undetermined);
        return {};
    }

    std::string Note(std::size_t point, std::size_t count)
    {
        // Two elements just suffice for two coordinates and leave nothing over as a check. Besides
        // returning the text, this case records a deviation, so a second call for the same point
        // would list it twice.
        constexpr std::size_t withoutCheck = 2;
        if (count == 0)
            return "   PUNKT POZA SIECIĄ POZIOMĄ"_pl;
        if (count == withoutCheck) {
            state_.deviations.push_back({point, 0, Kind::Unchecked});
            return "  ** BEZ ELEMENTÓW NADLICZBOWYCH"_pl;
        }
        return network_.points[point].isFixed ? "   PUNKT NAWIĄZANIA"_pl : "";
    }

    // What the observations leave open may have been typed by the user.
    void KeepGivenPlaces()
    {
        for (std::size_t i = 0; i < state_.positions.size(); ++i)
            if (!state_.IsKnown(i))
                state_.positions[i] = network_.points[i].position;
    }

    std::size_t CountKnown() const
    {
        return state_.positions.size() -
               static_cast<std::size_t>(std::ranges::count_if(state_.positions, &CQvPoint2::IsNull));
    }

    // False when the user stopped it.
    bool RunStages()
    {
        using Stage = void (*)(qv::ModuleNetwork&);
        constexpr Stage stages[] = {qv::PlaceModules, qv::MergeModules, qv::PlaceModules,    qv::CompleteModuleSides,
                                    qv::PlaceModules, qv::MergeModules, qv::PlaceByDistances};
        // When a round adds nothing, the adjustment gets its turn, and the loop goes on only if
        // that placed further points: 4 known before and after the stages and 6 after the
        // adjustment start another round, while 4 again ends it.
        for (std::size_t known = 0; known < CountKnown();) {
            known = CountKnown();
            for (const Stage stage : stages) {
                // Asked before each stage, so a stop takes effect between stages and not within
                // one. Fixed points count too: 4 known of 10 give 40.
                if (!listener_.progress(100.0 * static_cast<double>(CountKnown()) /
                                        static_cast<double>(state_.positions.size())))
                    return false;
                stage(state_);
            }
            if (known == CountKnown())
                qv::AdjustModularNetwork(state_, network_, [this](std::string_view text) { Report(text); });
        }
        return true;
    }

    std::string DeviationList(const std::vector<QvNetworkDeviation>& deviations) const
    {
        if (deviations.empty())
            return {};
        std::string text = "\n        NR          RR   IND\n";
        for (const QvNetworkDeviation& deviation : deviations) {
            const char* note = deviation.kind == Kind::Unchecked     ? "  * PUNKT BEZ KONTROLI"
                               : deviation.kind == Kind::Unjustified ? "  ** ODCH. NIEUSPRAWIEDLIWIONA"
                                                                     : "  ? ODCH. USPRAWIEDLIWIONA";
            // The IND column is the numeric value of the kind, so renumbering the enum would
            // change the printed list.
            text += qv::Format("%10s%12.6lf%5i%s\n", network_.points[deviation.point].name, deviation.value,
                               static_cast<int>(deviation.kind), note);
        }
        return text + '\n';
    }

    const QvNetwork& network_;
    const QvNetworkListener& listener_;
    qv::ModuleNetwork state_;
};

} // namespace

bool QvApproximateCoordinates::AreComplete() const
{
    return std::ranges::none_of(positions, &CQvPoint2::IsNull);
}

qv::Result<QvApproximateCoordinates> ApproximateCoordinates(const QvNetwork& network, const QvNetworkListener& listener)
{
    if (CQvError error = qv::CheckPointsOfObservations(network); error.IsError())
        return error;
    return Approximation(network, listener).Run();
}
