// Jobs that tools installed beside the program do: joining PDF files and making images smaller.
#pragma once

#include "qvcommon/base/result.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// Needs "pdftk" in the folder of the tool.
CQvError MergePdfFiles(const std::filesystem::path& toolFolder, const std::filesystem::path& first,
                       const std::filesystem::path& second, const std::filesystem::path& output);

struct QvImageReduction
{
    int resolution = 0; // below 1 the images themselves are left out
    std::string suffix; // behind the names of the results
    bool thumbnails = false;
};

// Needs "convert" in the folder ImageMagick of the program folder. Keeps the sub-folders and tells the files made, by
// their place below the source folder.
qv::Result<std::vector<std::filesystem::path>>
ReduceResolutionOfFilesInFolder(const std::filesystem::path& programFolder, const std::filesystem::path& source,
                                const std::filesystem::path& target, const QvImageReduction& reduction);
