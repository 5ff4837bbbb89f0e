// What the pages of the network window have in common, and what they need of it.
#pragma once

#include "core/network/networkcomputation.h"
#include "core/network/networkentry.h"
#include "core/network/networkstoring.h"
#include "gui/shell/workplace.h"

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class QWidget;

// The network that is being entered, and the job that it belongs to.
struct NetworkDesk
{
    qv::Workplace& place;
    qv::NetworkModel model;
    qv::NetworkResults results = {};
    qv::PointNumber pointNumber = qv::PointNumber::OtherOrOwn;
    std::function<void()> changed = {}; // after every change of the model

    CTesseraDoc& Document() const { return place.Document(); }
    CGDatabase& Database() const { return place.Database(); }
    // Where the files of the job lie; a new job has no folder of its own yet.
    std::filesystem::path WorkFolder() const
    {
        const std::filesystem::path& job = Document().GetPath();
        return job.empty() ? Document().GetSettings().jobsFolder : job.parent_path();
    }
};

class NetworkPage
{
public:
    virtual ~NetworkPage() = default;

    virtual QWidget& Widget() = 0;
    // Follows the model.
    virtual void Sync() = 0;
    virtual void SelectRows(const std::vector<std::size_t>& rows) = 0;
    // Records, without the empty row at the end of a list.
    virtual std::vector<std::size_t> SelectedRows() const = 0;

    virtual bool CanAdd() const { return false; }
    virtual bool CanChange() const { return false; }
    virtual void New() {}
    virtual void Change() {}
    virtual void Delete() {}
};

namespace qv {

// "Tak" takes the new data, "Nie" keeps the old ones, "Anuluj" ends the adding.
ConflictAnswer AskAboutConflict(const std::string& question);
// Shows why a change was refused; false then.
bool TellRefusal(const NetworkChange& change);

// False, once the user knows, for a code that no point can be stored under.
bool CheckPointCode(const NetworkDesk& desk, const std::string& code, const std::string& number);
// The same for a place where no point of the job can lie. The next coordinates begin like those of a good one.
bool CheckPlace(const NetworkDesk& desk, const CQvPoint2& place);

// Numbers and codes cannot hold the signs that separate them in files.
NetworkChange CheckTypedText(std::string_view text);

} // namespace qv
