// The object selection dialog's settings under a name, one section of its file each.
#include "core/register/coderegister.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcontrols/controls/datetimectrl.h"

#include <QCheckBox>

#include <algorithm>

namespace {

constexpr std::size_t mostQueries = 256;

std::string Flag(const QCheckBox& box)
{
    return box.isChecked() ? "1" : "0";
}

std::vector<double> ReadNumbers(std::string_view text)
{
    std::vector<double> numbers;
    for (const std::string& field : ParseStringParams(text))
        numbers.push_back(qv::LeadingReal(field));
    return numbers;
}

QvPoints3 ReadPoints(std::string_view text)
{
    const std::vector<double> numbers = ReadNumbers(text);
    QvPoints3 points;
    for (std::size_t i = 1; i < numbers.size(); i += 2)
        points.emplace_back(CQvPoint2(numbers[i - 1], numbers[i]));
    return points;
}

} // namespace

// What another job's code set, or another command, offers may lack a group that the settings name.
bool CSelectObjsDlg::IsOffered(const QUERYSTC& query) const
{
    return std::ranges::any_of(groups_, [&](const QUERYSTC& group) {
        return group.category == query.category && (query.category || group.table == query.table);
    });
}

CQvError CSelectObjsDlg::SaveCfg(const std::string& name, const std::filesystem::path& file)
{
    std::string region, codes;
    for (const CQvPoint3& point : region_)
        region += (region.empty() ? "" : ",") + qv::FormatFixed(point.x, 3) + "," + qv::FormatFixed(point.y, 3);
    for (const int code : pickCodes_)
        codes += std::to_string(code) + ",";

    CQvIniFileSection section(name, file);
    section.AddLine("VisibleOnly", Flag(*visibleOnly_));
    section.AddLine("DateFilter", Flag(*since_));
    section.AddLine("FromDate", since_->isChecked() ? sinceDate_->GetDateTime().ToText() : "");
    section.AddLine("ModifiedOnly", Flag(*changedOnly_));
    section.AddLine("RegionFilter", Flag(*inRegion_));
    section.AddLine("RegionVerts", region);
    section.AddLine("PickCodes", codes);
    for (std::size_t i = 0; i < entries_.size() && i < mostQueries; ++i)
        if (!entries_[i].isPicked)
            section.AddLine("Query" + std::to_string(i + 1), QueryGetSelectText(entries_[i].query));
    return section.Insert();
}

CQvError CSelectObjsDlg::LoadCfg(const std::string& name, const std::filesystem::path& file)
{
    CQvIniFileSection section(name, file);
    if (CQvError error = section.Load(); error.IsError())
        return error;
    const auto value = [&](std::string_view key) {
        const int line = section.FindLine(key);
        return line < 0 ? std::string() : section.GetValue(line);
    };
    const auto isOn = [&](std::string_view key) { return qv::LeadingInteger(value(key)) != 0; };
    visibleOnly_->setChecked(isOn("VisibleOnly"));
    since_->setChecked(isOn("DateFilter"));
    sinceDate_->SetDateTime(CQvDateTime(value("FromDate")));
    changedOnly_->setChecked(isOn("ModifiedOnly"));
    region_ = ReadPoints(value("RegionVerts"));
    inRegion_->setChecked(isOn("RegionFilter") && !region_.empty());
    pickCodes_.clear();
    for (const double code : ReadNumbers(value("PickCodes")))
        if (std::ranges::find(offer_.codes, static_cast<int>(code)) != offer_.codes.end())
            pickCodes_.push_back(static_cast<int>(code));

    entries_.clear();
    for (std::size_t i = 1; i <= mostQueries; ++i)
        if (const std::string text = value("Query" + std::to_string(i)); !text.empty()) {
            if (qv::Result<QUERYSTC> query = ExecuteSelect(document_.Register(), text);
                !query.IsError() && IsOffered(query.value))
                entries_.push_back({std::move(query.value)});
        }
    ShowPicked();
    EntriesChanged({});
    ShowCriteria();
    return {};
}
