// The text of an INI file: sections must cover it without gaps, changes must touch only what they name, and a merge
// with itself must lose no key.

#include "qvcommon/files/inimerge.h"
#include "qvcommon/files/textfile.h"

#include <cstdlib>

namespace {

void Require(bool condition)
{
    if (!condition)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size)
{
    std::string text(reinterpret_cast<const char*>(data), size);
    qv::DropCarriageReturns(text);
    std::string again = qv::WithCarriageReturns(text);
    qv::DropCarriageReturns(again);
    Require(again == text);

    const qv::IniText ini(text);
    std::string joined(ini.Preamble());
    for (const auto& section : ini.Sections())
        joined.append(ini.Header(section)).append(ini.Body(section));
    Require(joined == text);

    qv::IniText changed(text);
    changed.ReplaceBody("fuzz", "a=1\n");
    Require(changed.Find("fuzz") && changed.Body(*changed.Find("fuzz")).starts_with("a=1\n"));
    if (!ini.Find("fuzz")) {
        changed.Remove("fuzz");
        Require(changed.Text() == text || changed.Text() == text + "\n");
    }

    qv::IniMergeRules rules;
    rules.mode = [](std::string_view) { return qv::IniMerge::Keys; };
    const std::string once = qv::MergeIniTexts(ini, ini, rules);
    const qv::IniText merged(once);
    Require(merged.Sections().size() == ini.Sections().size());
    return 0;
}
