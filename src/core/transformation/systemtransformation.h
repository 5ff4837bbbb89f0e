// The transformations between coordinate systems that the program knows, ready for use in a documentation centre.
#pragma once

#include "qvcommon/ucs/qvglobaltransformation.h"

#include <string_view>

namespace qv {

// With a parameter file, residuals are spread by Hausbrandt's method. The result may carry a warning.
Result<CQvGlobalTransformation> MakeSystemTransformation(std::string_view name, int officeIndex,
                                                         std::string_view hausbrandtFile = {});

// The parameter files that the user may choose from for a transformation.
std::vector<CQvHausbrandt::CUsrNameFileName> ListHausbrandtFiles(std::string_view transformation);

} // namespace qv
