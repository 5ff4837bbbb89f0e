// Brings the centre's changes to a job: asks for them, waits until they are put together, and unpacks them beside the
// job. A request outlives the program: its task stands in a file beside the job until the centre has answered it.
//
// It works on a copy of what it needs and changes no job; who owns the job hears what came out.
#pragma once

#include "core/centre/centreservice.h"
#include "qvcommon/base/result.h"

#include <QTimer>

#include <chrono>

class CGDatabase;

namespace qv {

struct MapUpdateJob
{
    std::filesystem::path file; // of the job
    JobAtCentre centre;
    ChangesWish wish;
    int officeIndex = 0;
};
MapUpdateJob PrepareMapUpdate(const CGDatabase& database, const std::filesystem::path& file);
// Whether an earlier request still waits for its answer.
bool HasPendingRequest(const std::filesystem::path& jobFile);

struct MapUpdateOutcome
{
    enum class Kind
    {
        StateOnly,
        Current,   // the centre has nothing new
        Delivered, // `changes` is an update file
        Offline,   // nobody could be asked
        Failed
    };
    Kind kind = Kind::Failed;
    std::filesystem::path changes = {};
    std::string date = {}; // of the state that the job has then
    CQvError error = {};
};

// Between two questions whether the changes are ready.
struct MapUpdatePace
{
    std::chrono::milliseconds usual = std::chrono::seconds(20);
    std::chrono::milliseconds resumed = std::chrono::seconds(1); // before the first one for an earlier request
};

class MapUpdate
{
public:
    enum class Way
    {
        Whole,
        WithoutState, // it was asked just before
        StateOnly
    };
    struct Listener
    {
        std::function<void(const StateAnswer& answer)> stateKnown;
        std::function<void(const std::string& step)> stepBegun = {};
        std::function<void(const MapUpdateOutcome& outcome)> ended; // the update may be deleted meanwhile
    };

    MapUpdate(CentreService& service, MapUpdateJob job, Way way, Listener listener, MapUpdatePace pace = {});
    ~MapUpdate(); // nobody hears of it afterwards
    MapUpdate(const MapUpdate&) = delete;
    MapUpdate& operator=(const MapUpdate&) = delete;

    void Start();

private:
    void StateAnswered(const StateAnswer& answer);
    void AskForChanges();
    void Wait(std::chrono::milliseconds time);
    void Fetch();
    void Answered(const CentreAnswer& answer, const std::string& date);
    void End(MapUpdateOutcome outcome);
    void Fail(std::string message, const CentreAnswer& answer);

    CentreService& service_;
    const MapUpdateJob job_;
    const Way way_;
    const Listener listener_;
    const MapUpdatePace pace_;
    QTimer timer_;
    std::string task_;
    std::filesystem::path archive_; // as the centre sends it
};

// The update file of an archive from the centre. In the folder it replaces nothing but an earlier update of the same
// job. Names, sizes and kinds in the archive are not trusted.
Result<std::filesystem::path> UnpackChanges(const std::filesystem::path& archive, const std::filesystem::path& folder,
                                            const JobAtCentre& job);

} // namespace qv
