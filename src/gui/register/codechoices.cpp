/*
 * Keeps a working copy of the look of each code in one flat list, and a tree of categories and
 * tables that refer to it by ranges of indexes. Change edits the copies, and Changed finds those
 * that no longer match the register.
 */
#include "gui/register/codechoices.h"

namespace qv {

CodeChoices::CodeChoices(const CGCodeRegister& codes)
{
    for (const auto& category : codes.GetCategories()) {
        Category shown{category.get(), {}};
        for (const TABLESTC* table : category->tables) {
            const std::size_t first = choices_.size();
            for (const CODESTC* code : table->codes)
                choices_.push_back({code, code->settings});
            // With 5 choices before a table of 3 codes, its range is {5, 8}. A table without codes
            // is left out.
            if (choices_.size() > first)
                shown.tables.push_back({table, {first, choices_.size()}});
        }
        if (!shown.tables.empty())
            categories_.push_back(std::move(shown));
    }
}

void CodeChoices::Change(std::span<const CodeRange> ranges, const std::function<void(CodeSettings&)>& change)
{
    // A code that lies in two of the ranges is changed twice.
    for (const CodeRange& range : ranges)
        for (std::size_t i = range.first; i < range.last; ++i)
            change(choices_[i].settings);
}

std::vector<CTesseraDoc::CodeLook> CodeChoices::Changed() const
{
    std::vector<CTesseraDoc::CodeLook> changed;
    for (const CTesseraDoc::CodeLook& choice : choices_)
        if (!LookAlike(choice.settings, choice.code->settings))
            changed.push_back(choice);
    return changed;
}

bool LookAlike(const CodeSettings& a, const CodeSettings& b)
{
    return a.visible == b.visible && a.descriptionsVisible == b.descriptionsVisible && a.colour == b.colour &&
           a.nameFormat.GetText() == b.nameFormat.GetText();
}

} // namespace qv
