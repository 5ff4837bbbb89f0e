// How the codes of a register are shown, while the user changes it. Nothing reaches the register before it is applied.
#pragma once

#include "gui/shell/tesseradoc.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace qv {

// Neighbours in the list of choices.
struct CodeRange
{
    std::size_t first = 0;
    std::size_t last = 0; // behind them
};

class CodeChoices
{
public:
    struct Table
    {
        const TABLESTC* table;
        CodeRange codes;
    };
    struct Category
    {
        const CATEGORYSTC* category;
        std::vector<Table> tables; // those that have codes
    };

    explicit CodeChoices(const CGCodeRegister& codes);

    const std::vector<Category>& Categories() const { return categories_; }
    const std::vector<CTesseraDoc::CodeLook>& All() const { return choices_; }
    CTesseraDoc::CodeLook& At(std::size_t place) { return choices_[place]; }

    // What all codes of the ranges have in common; nothing when they differ, or when there are none.
    template <typename Get>
    auto Common(std::span<const CodeRange> ranges, Get get) const
    {
        std::optional<std::decay_t<std::invoke_result_t<Get, const CodeSettings&>>> common;
        for (const CodeRange& range : ranges)
            for (std::size_t i = range.first; i < range.last; ++i) {
                const auto& value = get(choices_[i].settings);
                if (common && !(*common == value))
                    return decltype(common)();
                common = value;
            }
        return common;
    }
    void Change(std::span<const CodeRange> ranges, const std::function<void(CodeSettings&)>& change);

    // Those that the register shows in another way.
    std::vector<CTesseraDoc::CodeLook> Changed() const;

private:
    std::vector<CTesseraDoc::CodeLook> choices_;
    std::vector<Category> categories_;
};

// Whether two settings look alike on the map.
bool LookAlike(const CodeSettings& a, const CodeSettings& b);

} // namespace qv
