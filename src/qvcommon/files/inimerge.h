// Brings a user's INI file up to date with a newer model: section by section and key by key, keeping what only the
// user's file holds.
#pragma once

#include "qvcommon/files/initext.h"

#include <functional>
#include <string>
#include <string_view>

namespace qv {

// What happens to a section that both files have.
enum class IniMerge
{
    Sections,    // the model's section replaces the user's
    Keys,        // the model's lines win, the user's other keys stay
    KeysNoEmpty, // the same; a key that the model leaves empty disappears
    KeepSections // the user's section stays as it is
};

struct IniMergeRules
{
    std::function<IniMerge(std::string_view section)> mode;
    // Keys that go although the model does not know them.
    std::function<bool(std::string_view section, std::string_view key)> isDropped = [](auto, auto) { return false; };
    bool blankLineBeforeNewSections = false;
};

// What the model holds above its first section replaces what the user's file has there. The user's sections come
// first, in their order, then the model's new ones.
std::string MergeIniTexts(const IniText& own, const IniText& model, const IniMergeRules& rules);

} // namespace qv
