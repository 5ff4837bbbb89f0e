// The binary symbol files: a format tag of 8 bytes, 40 bytes without meaning, then symbols to the end of the file.
// Everything is little-endian and packed; measures are in hundredths of a symbol unit.
#pragma once

#include "core/register/symbol.h"
#include "qvcommon/base/result.h"
#include "qvcommon/text/polish.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

using SymbolSet = std::unordered_map<std::string, def_symbol, HashNoCase, SameNoCase>;

// `name` stands in the messages.
Result<std::vector<def_symbol>> ReadSymbols(std::string_view content, const std::filesystem::path& name);
// Adds the symbols of a file whose names are new.
CQvError LoadSymbolFile(const std::filesystem::path& path, SymbolSet& symbols);

// Fails when the format cannot hold a symbol. CQvRect and size are taken from the content of each symbol.
Result<std::string> WriteSymbols(std::span<const def_symbol> symbols, std::string_view description);

} // namespace qv
