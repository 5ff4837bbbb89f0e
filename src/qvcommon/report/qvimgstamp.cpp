/*
 * Reads a stamp from one section of an INI file and fills its text with data of the job. The
 * overload with a path loads the file and hands the buffer to the other, which walks the keys and
 * stores them in the fields. The text goes through InitializeText, which swaps places such as
 * $SKALA$ for values. Trouble with the administrative units comes back as a warning, with the text
 * filled all the same.
 */
#include "qvcommon/report/qvimgstamp.h"

#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/qvinifilebuff.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <array>

namespace {

constexpr std::size_t longestText = 2047, longestFontName = 31, longestCode = 2;

std::string Joined(const std::vector<std::string>& texts)
{
    std::string joined;
    for (const std::string& text : texts)
        joined += (joined.empty() ? "" : ", ") + text;
    return joined;
}

bool Holds(const std::string& text, std::string_view place)
{
    return text.find(place) != std::string::npos;
}

// An empty value becomes three blanks. The search goes on behind the inserted value, so a value
// that holds its own place is not filled again and the loop ends.
void Fill(std::string& text, std::string_view place, std::string value)
{
    if (value.empty())
        value = "   ";
    for (std::size_t at = 0; (at = text.find(place, at)) != std::string::npos; at += value.size())
        text.replace(at, place.size(), value);
}

} // namespace

// Fields whose keys are absent keep what they held, and unknown keys are passed over. A missing
// section leaves the stamp untouched.
CQvError CQvImgStamp::Initialize(CQvIniFileBuff& file, std::string_view section, std::string_view jobNumber,
                                 const KeyValue4Stamp* values)
{
    constexpr int sectionMissing = 3;
    if (!file.FindSection(section, true, CQvIniFileBuff::MatchNoCase))
        return CQvError(qv::Format("Nie znaleziono sekcji: %s", section), {}, sectionMissing);
    // Stays a success unless a TEXT key reports something; of two such keys the later decides both
    // text and outcome.
    CQvError outcome;
    while (file.StepIniBuffKeyVal()) {
        const std::string& value = file.GetValue();
        const auto isKey = [&](std::string_view key) { return qv::EqualNoCase(file.GetKey(), key); };
        const auto number = [&] { return int(qv::LeadingInteger(value)); };
        if (isKey("FONTNAME"))
            fontName = value.substr(0, longestFontName);
        else if (isKey("FONTHEIGHT"))
            fontHeight = number();
        else if (isKey("TEXTOFFSET_X"))
            textOffsetX = number();
        else if (isKey("TEXTOFFSET_Y"))
            textOffsetY = number();
        else if (isKey("FLAGS"))
            flags = number();
        else if (isKey("TEXTJUST"))
            textJustification = value.substr(0, longestCode);
        else if (isKey("JUST"))
            justification = value.substr(0, longestCode);
        else if (isKey("TEXT"))
            outcome = InitializeText(value, jobNumber, values);
    }
    return outcome;
}

CQvError CQvImgStamp::Initialize(const std::filesystem::path& file, std::string_view section,
                                 std::string_view jobNumber, const KeyValue4Stamp* values)
{
    CQvIniFileBuff buffer(file);
    if (!buffer.LoadIniFile())
        return qv::FileError(3211, file);
    return Initialize(buffer, section, jobNumber, values).SetErrFileAndLine();
}

CQvError CQvImgStamp::InitializeText(std::string filled, std::string_view jobNumber, const KeyValue4Stamp* values)
{
    // Asks `values` only when the place occurs in the text. Without `values` the place turns
    // blank.
    const auto fill = [&](std::string_view place, auto value) {
        if (Holds(filled, place))
            Fill(filled, place, values ? value() : std::string());
    };
    Fill(filled, "$DATA$", CQvDateTime::GetCurrentDate());
    if (!jobNumber.empty())
        Fill(filled, "$KERG$", std::string(jobNumber));
    // A given `jobNumber` has replaced these places by now, so the order of the two steps gives it
    // precedence.
    fill("$KERG$", [&] { return values->GetKergNumber(); });
    fill("$ZAMÓWIENIE$"_pl, [&] { return values->GetOrderNumber(); });

    CQvError outcome;
    constexpr std::array places = {"$WOJEWÓDZTWO$"_pl, "$POWIAT$"_pl, "$GMINA$"_pl, "$OBRĘB$"_pl};
    if (std::ranges::any_of(places, [&](const char* place) { return Holds(filled, place); })) {
        KeyValue4Stamp::AdminUnits units;
        // One query serves all four places. After an error the units are cleared, so that
        // half-filled data does not reach the text.
        if (const CQvError error = values ? values->GetAdminUnits(units) : CQvError(); error.IsError()) {
            units = {};
            outcome = CQvError::Warning(error.GetMessage(), error.GetExplanation(), error.GetCode());
        }
        // Same order as `places`, since the loop pairs them by index.
        const std::array known = {units.voivodeship, units.county, Joined(units.communes), Joined(units.precincts)};
        for (std::size_t i = 0; i < places.size(); ++i)
            Fill(filled, places[i], known[i]);
    }
    fill("$SKALA$", [&] { return CQvScale::GetScaleStr(values->GetScale()); });
    fill("$ASORTYMENT$", [&] { return values->GetAssortment(); });
    fill("$SEKCJE$", [&] { return Joined(values->GetSheets()); });
    // Cut after filling, so long values can push the end of the text out.
    text = filled.substr(0, longestText);
    return outcome;
}
