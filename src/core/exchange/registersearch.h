// Finds the code register that belongs to a data file: beside it, where the file says, or where the user says.
#pragma once

#include "core/exchange/jobfiles.h"

#include <optional>
#include <string>
#include <string_view>

namespace qv {

// `named` is the path that the file itself gives: an empty one stands for the register beside it, none for a file that
// tells nothing. The user is asked when there is no register, when the file names no documentation centre although some
// are installed, when it names a register from outside the program's data and its own folder, and when it names an
// installed one while another lies beside it. Nothing: the user gave up.
std::optional<CodeSetWish> FindRegister(const std::filesystem::path& dataFile, std::optional<std::string_view> named,
                                        std::string_view officeName, const CodeSetChooser& chooseCodeSet);

// How a data file names the register: by its path, and not at all when it lies beside the file.
std::string RegisterAsNamed(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile);

// Whether the data file will be opened with another register than this one, which lies beside it.
bool HasOtherRegisterBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile);

bool LiesBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile);

} // namespace qv
