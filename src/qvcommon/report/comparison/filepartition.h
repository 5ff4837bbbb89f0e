// One side of a comparison of texts: lines with a look of their own.
#pragma once

#include "qvcommon/base/flags.h"
#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class CFilePartition
{
public:
    enum class DiffOption : std::uint32_t
    {
        PassOverIndentation = 1,
        PassOverCase = 2
    };
    enum class LineStatus
    {
        Equal = 0,
        Changed = 1,
        Added = 2,  // stands only on the second side
        Deleted = 3 // stands only on the first side
    };
    enum class LineFormat
    {
        Heading = 0,
        LineBelow = 1,
        LineAbove = 2,
        DoubleLineBelow = 3,
        DoubleLineAbove = 4,
        Title = 5,
        Normal = 6
    };
    struct CFileLine
    {
        std::string text;
        LineFormat format = LineFormat::Normal;
        LineStatus status = LineStatus::Equal;
        std::string compared = {}; // what counts of the text
    };
    struct Changes
    {
        int added = 0;
        int changed = 0;
        int deleted = 0;
    };
    enum class Match
    {
        None,
        Changed, // there is one, but lines that follow fit better without it
        Found
    };

    // Shown above the column.
    void SetName(std::string_view name) { name_ = name; }
    const std::string& GetName() const { return name_; }
    // For lines added from now on, as is the number of tabs in front of them.
    void SetOptions(qv::Flags<DiffOption> options) { options_ = options; }
    void SetIndent(std::size_t indent) { indent_ = indent; }
    std::size_t GetIndent() const { return indent_; }

    void AddString(std::string_view text, LineFormat format = LineFormat::Normal);
    void AddString(std::string_view text, LineStatus status, LineFormat format);
    void AddBlankLine(LineFormat format) { AddString({}, LineStatus::Equal, format); }
    void RemoveLastString() { lines_.pop_back(); }
    // No line further up matches one behind this place, which is not shown.
    void StartSynchronizeBlock();
    static bool IsSynchronization(const CFileLine& line);
    CQvError ReadFile(const std::filesystem::path& file, qv::Flags<DiffOption> options);
    void ResetContent() { *this = CFilePartition(); }

    const std::vector<CFileLine>& GetLines() const { return lines_; }
    std::size_t GetNBLines() const { return lines_.size(); }
    Changes HowManyChanges() const;
    // Looks for a line of this side in the other one, from `position` on, which moves to the line that was found.
    Match MatchLine(std::size_t line, const CFilePartition& other, std::size_t& position) const;

private:
    std::string name_;
    qv::Flags<DiffOption> options_;
    std::size_t indent_ = 0;
    std::vector<CFileLine> lines_;
};
