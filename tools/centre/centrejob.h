// The folder in which the stand-in centre keeps one survey job, and what its officials do with it.
#pragma once

#include "centremap.h"
#include "qvcommon/base/result.h"

#include <QString>

#include <filesystem>
#include <functional>

class CentreJob
{
public:
    explicit CentreJob(std::filesystem::path folder) : folder_(std::move(folder)) {}
    static QString FolderName(QString jobNumber);

    // Any job saved as .pqv becomes the centre's map, bound to this number and address.
    CQvError Issue(const std::filesystem::path& source, const std::string& address, const std::string& number);

    // One package is filed at a time, until it is answered.
    CQvError Receive(const std::filesystem::path& package);
    enum class InMap
    {
        Now,
        Later // with Enter
    };
    CQvError Accept(InMap when = InMap::Now);
    CQvError Enter(); // all that was accepted for later
    CQvError Reject(const std::string& reason);

    // For the centre's own edits.
    CQvError Edit(const std::function<bool(CentreMap& map)>& edit);

    struct Changes
    {
        std::vector<std::string> lines; // what is sent, for whoever watches; empty: nothing
        std::string date;
    };
    // Packs them into sent.zip.
    Changes Collect(std::string_view known, const std::string& since) const;

private:
    CQvError Load(CentreMap& map) const;
    CQvError Store(const CentreMap& map) const;
    CQvError TakeIntoMap(const std::filesystem::path& package) const;
    std::filesystem::path PlaceForLater() const;
    struct State
    {
        int stage = 1, state = 0;
    };
    State GetState() const;
    CQvError SetState(const State& next, const std::string& message = {}) const;

    std::filesystem::path folder_;
};
