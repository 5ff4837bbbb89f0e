// Makes the demonstration job, or a county of that kind: county [--check] FILE [OBJECTS]
// --check only tells whether the file is what would be made.
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "county.h"
#include "labelarrangement.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <filesystem>
#include <iostream>
#include <numeric>
#include <optional>
#include <vector>

namespace {

CQvError Run(const std::filesystem::path& file, bool check, std::optional<std::size_t> objectCount)
{
    // The job names its code set from where it lies, so that both can be installed anywhere.
    std::filesystem::current_path(std::filesystem::absolute(file).parent_path());
    const auto codes = LoadDemoRegister("../System_cfg/Demo/QvOrvex.ini");
    CGDatabase database(*codes);
    if (CQvError error = objectCount ? MakeCounty(database, *objectCount) : MakeDemoJob(database); error.IsError())
        return error;
    if (!objectCount)
        ArrangeLabels(database, *codes);
    qv::SilentHost host;
    if (!check)
        return qv::SaveJobFile(database, file.filename(), {.keepBackup = false}, host);
    const qv::Result<qv::FilePieces> made = qv::PrepareJobFile(database, file.filename())();
    std::string stored;
    if (made.IsError() || qv::ReadWholeFile(file.filename(), stored).IsError() ||
        stored != std::accumulate(made.value.begin(), made.value.end(), std::string()))
        return CQvError("The job file is not what this program makes; make it anew");
    return {};
}

} // namespace

int main(int argumentCount, char** arguments)
{
    std::vector<std::string_view> rest(arguments + 1, arguments + argumentCount);
    const bool check = !rest.empty() && rest.front() == "--check";
    if (check)
        rest.erase(rest.begin());
    std::optional<std::size_t> objectCount;
    if (rest.size() == 2)
        if (const auto count = qv::ParseInteger(rest[1]); count && *count > 0)
            objectCount = static_cast<std::size_t>(*count);
    if (rest.size() != 1 && !objectCount) {
        std::cerr << "county [--check] FILE [OBJECTS]\n";
        return 2;
    }
    const CQvError error = Run(rest.front(), check, objectCount);
    if (error.IsError())
        std::cerr << ToQt(error.GetMessage()).toStdString() << "\n";
    return error.IsError() ? 1 : 0;
}
