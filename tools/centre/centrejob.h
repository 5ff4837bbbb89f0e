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

    // The stages of a package: an official takes it, then answers.
    CQvError Receive();
    CQvError Pass(); // the first of two checks: the map gets the package only when it is accepted
    CQvError Accept(const std::filesystem::path& package);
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
    CQvError SetState(int state, const std::string& message = {}) const;

    std::filesystem::path folder_;
};
