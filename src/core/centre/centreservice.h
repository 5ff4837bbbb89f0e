// What the documentation centre answers about a survey job: its state, and what changed in the map since a time.
// The program speaks with it over the network, tests give the answers themselves. Answers arrive on the thread that
// asked, never before the question has returned.
#pragma once

#include "core/centre/jobstaterules.h"

#include <filesystem>
#include <functional>
#include <string>
#include <utility>

namespace qv {

// Of the answers; any other number is trouble on the way, after which the same task can be asked for again.
struct CentreCode
{
    enum : int
    {
        Failed = -1,
        Done = 0,
        NoChanges = 2,  // the job's map is current
        NotReady = 3,   // ask again later
        TimeLimit = 4,  // the centre gave the task up
        Unwanted = 998, // the user does not want this address to be contacted
        Offline = 999,  // the network cannot be reached from here
    };
};

struct JobAtCentre
{
    std::string address;
    std::string number;
    int materialCode = 0;
};

struct CentreAnswer
{
    int code = CentreCode::Failed;
    std::string message; // of the centre, for the user
};

// What the program says, and below it what the centre gives as the reason.
inline std::string WithReason(std::string message, const CentreAnswer& answer)
{
    return answer.message.empty() ? message : std::move(message) + "\n\n" + answer.message;
}

struct StateAnswer : CentreAnswer
{
    CentreState state;
};

// Both with the time of the state that the centre has, as text.
struct TaskAnswer : CentreAnswer
{
    std::string task;
    std::string date;
};
struct FileAnswer : CentreAnswer
{
    std::string date;
};

// Every object that the job has from the centre, so that the centre finds what differs.
struct ChangesWish
{
    std::string since;   // the job's last update
    std::string objects; // a line for each: identifier, version and counter, parted by commas
};

class CentreService
{
public:
    virtual ~CentreService() = default;

    virtual void AskState(const JobAtCentre& job, std::function<void(const StateAnswer&)> answered) = 0;
    // The centre puts the changes together; the task names them.
    virtual void RequestChanges(const JobAtCentre& job, const ChangesWish& wish,
                                std::function<void(const TaskAnswer&)> answered) = 0;
    // Writes the archive with the changes into `file`.
    virtual void FetchChanges(const JobAtCentre& job, const std::string& task, const std::filesystem::path& file,
                              std::function<void(const FileAnswer&)> answered) = 0;
    // Whatever was asked is not answered any more.
    virtual void Cancel() = 0;
};

} // namespace qv
