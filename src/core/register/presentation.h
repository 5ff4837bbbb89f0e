// The presentation of the codes in one map scale. The lines that describe it stand between those of the catalogue;
// they are gathered once, so that a change of scale reads only its own ones.
#pragma once

#include "core/register/catalogue.h"
#include "core/register/registerfile.h"
#include "core/register/symbolfile.h"

#include <filesystem>
#include <string>
#include <unordered_map>
#include <vector>

namespace qv {

// Metres of ground for a millimetre of paper; 0 for a scale that no register knows.
double GroundPerMillimetre(int scaleBit);
int ScaleDenominator(int scaleBit);

using LinePatterns = std::unordered_map<std::string, LINEPATTERNDEFSTC, HashNoCase, SameNoCase>;
LinePatterns ParseLinePatterns(std::string_view text, double groundPerMillimetre);

struct ScalePresentation
{
    std::vector<CodePresentation> codes; // in the order of the catalogue
    bool hasNameDescriptions = false;
};

class PresentationLines
{
public:
    // `version` is that of the file itself. A later file replaces what an earlier one says of a code.
    void Gather(const RegisterFile& file, int version, const Catalogue& catalogue);

    ScalePresentation Read(int scaleBit, double nameHeight, const Catalogue& catalogue,
                           const LinePatterns& patterns) const;

private:
    enum class Kind : std::uint8_t
    {
        NewCode,
        Configuration,
        Symbol,
        Line,
        Description
    };
    struct Entry
    {
        Kind kind;
        std::uint8_t version;
        int scaleBit;
        std::size_t code;
        std::string_view value;
    };

    std::vector<Entry> entries_;
};

} // namespace qv
