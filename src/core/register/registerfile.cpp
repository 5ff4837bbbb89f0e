/*
 * Turns the text of a register file into key and value views, and a single value line into
 * numbered values. RegisterFile::Read loads the file and lets the constructor split it; LineValues
 * then cuts one line at its commas and converts a value when it is asked for. Both keep views:
 * those of a RegisterFile point into its own text, while a LineValues needs the caller's line to
 * outlive it.
 */
#include "core/register/registerfile.h"

#include "core/coretext.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <limits>

// The text sits on the heap so that moving a RegisterFile leaves the views in lines_ valid; a
// short string held directly would move its characters along.
qv::RegisterFile::RegisterFile(std::string text) : text_(std::make_unique<const std::string>(std::move(text)))
{
    LineReader reader(*text_);
    bool inSection = false;
    for (std::string_view line; reader.Next(line);) {
        line = TrimRight(TrimLeft(line, " \t"));
        if (line.starts_with('[')) {
            // Reading stops at the next header, so only the first section of that name counts.
            if (inSection)
                return;
            line = Trim(line, "[]");
            inSection = hasSection_ = line == "TABLICE";
        } else if (inSection && !line.starts_with(';')) {
            // Only the first '=' divides: "A=1,b=2" gives key "A" and value "1,b=2".
            const std::size_t equals = line.find('=');
            if (equals != std::string_view::npos && equals > 0)
                lines_.push_back({line.substr(0, equals), line.substr(equals + 1)});
        }
    }
}

qv::Result<qv::RegisterFile> qv::RegisterFile::Read(const std::filesystem::path& path)
{
    constexpr std::uint64_t sizeLimit = 256 << 20;
    std::string text;
    const CQvError error = ReadWholeFile(path, text, sizeLimit);
    if (error.IsError()) {
        CQvError failure(CoreText(1052), error.GetMessageExt());
        return failure.SetErrFileAndLine();
    }
    RegisterFile file(std::move(text));
    if (!file.HasSection())
        return CQvError(CoreText(1052)).SetErrFileAndLine();
    return file;
}

qv::LineValues::LineValues(std::string_view line) : line_(line)
{
    // A last value that opens a quote without closing it is no value, but Rest may still ask for its text.
    Tokenizer tokenizer(line);
    // An upper bound, since commas inside quotes are counted too.
    const auto most = static_cast<std::size_t>(std::ranges::count(line, ',')) + 1;
    starts_.reserve(most);
    values_.reserve(most);
    while (tokenizer.GetPosition() < line.size()) {
        starts_.push_back(tokenizer.GetPosition());
        std::optional<std::string> value = tokenizer.StrTokQuot(',');
        if (!value)
            return;
        values_.push_back(std::move(*value));
    }
}

const std::string& qv::LineValues::Text(std::size_t number) const
{
    // A missing value gives the same empty text as an empty one, which is why Has need not tell
    // them apart.
    static const std::string none;
    return number <= values_.size() ? values_[number - 1] : none;
}

int qv::LineValues::Integer(std::size_t number, int missing) const
{
    using Limits = std::numeric_limits<int>;
    // Clamped, not wrapped: 3000000000 becomes 2147483647.
    return Has(number)
               ? static_cast<int>(std::clamp<long long>(LeadingInteger(Text(number)), Limits::min(), Limits::max()))
               : missing;
}

std::uint32_t qv::LineValues::Bits(std::size_t number, std::uint32_t missing) const
{
    // Here the cast wraps, so all 32 bits survive and -1 gives 0xFFFFFFFF.
    return Has(number) ? static_cast<std::uint32_t>(LeadingInteger(Text(number))) : missing;
}

double qv::LineValues::Real(std::size_t number, double missing) const
{
    return Has(number) ? LeadingReal(Text(number)) : missing;
}

std::string qv::LineValues::Rest(std::size_t number) const
{
    return number <= starts_.size() ? std::string(Trim(line_.substr(starts_[number - 1]))) : std::string();
}
