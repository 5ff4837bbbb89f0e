// Compares two texts line by line and shows them side by side on a page, with what was changed, added and deleted in
// colours of its own.
#pragma once

#include "qvcommon/report/comparison/filepartition.h"

class CDiffEngine
{
public:
    struct ColorStyles
    {
        std::string changed = "#BBFFBB";
        std::string added = "#BBBBFF";
        std::string deleted = "#FFBBBB";
        // Of letters on paper, which has no background.
        std::string changedPrint = "#30D030";
        std::string addedPrint = "#3030EE";
        std::string deletedPrint = "#EE3030";
    };

    // `keepSpaces`: texts are lined up with blanks.
    explicit CDiffEngine(bool keepSpaces = false) : keepSpaces_(keepSpaces) {}

    void SetTitles(std::string_view title, std::string_view heading, std::string_view footer);
    void SetColorStyles(const ColorStyles& colours) { colours_ = colours; }

    void Diff(const CFilePartition& first, const CFilePartition& second);
    // Both have the same number of lines.
    const CFilePartition& FirstResult() const { return first_; }
    const CFilePartition& SecondResult() const { return second_; }
    int CountDifferences() const;

    // Without its head the page goes on one that was written before.
    std::string SerializeAsHtml(bool withHead = true, bool withFoot = true) const;
    CQvError SerializeAsHtml(const std::filesystem::path& file, bool withHead = true, bool withFoot = true) const;

private:
    std::string Head() const;
    std::string Escape(std::string_view line) const;

    ColorStyles colours_;
    std::string title_ = " File Diff ";
    std::string heading_;
    std::string footer_ = "PLANORIS";
    CFilePartition first_, second_;
    bool keepSpaces_;
};
