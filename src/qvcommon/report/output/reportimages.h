// The pictures of an HTML report and the folder beside it in which they travel.
#pragma once

#include "qvcommon/report/output/reportoutput.h"

#include <vector>

namespace qv {

// Kinds that browsers show, and TIFF, which they get as PNG.
bool IsReportImage(std::string_view name);

// "wykaz.html" has its pictures in "wykaz_pliki".
std::filesystem::path CompanionFolder(const std::filesystem::path& report);
// A file of that folder as it stands in a page; an empty one gives the folder with its separator.
std::string AddressInPage(const std::filesystem::path& report, const std::filesystem::path& place);

class CompanionImages
{
public:
    // Gives the number under which the address is asked for.
    std::size_t Add(ReportImage image);
    bool IsEmpty() const { return images_.empty(); }

    // What could not be copied is told in a warning. A folder that cannot be made is a failure.
    CQvError CopyBeside(const std::filesystem::path& report, const CQvReport::Saving& saving);
    // As it stands in a page; right after the copying.
    std::string Address(std::size_t number, const std::filesystem::path& report) const;

private:
    struct Item
    {
        ReportImage image;
        std::filesystem::path place; // below the folder
    };
    static CQvError Copy(Item& item, const std::filesystem::path& folder, const CQvReport::Saving& saving);

    std::vector<Item> images_;
};

} // namespace qv
