// Finds the code register that belongs to a data file: beside it, where the file says, or where the user says.
#pragma once

#include "core/exchange/jobfiles.h"

#include <optional>
#include <string_view>

namespace qv {

// `named` is the path that the file itself gives. The user is asked when there is no register, when the file names
// no documentation centre, and when it names a register from outside the program's data and its own folder. Nothing:
// the user gave up.
std::optional<CodeSetWish> FindRegister(const std::filesystem::path& dataFile, std::string_view named, int officeIndex,
                                        const CodeSetChooser& chooseCodeSet);

// Whether the register must be named in a data file: one that lies beside it is found there.
bool LiesBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile);

} // namespace qv
