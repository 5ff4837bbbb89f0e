/*
 * Converts the job texts between their records in the file and JobTexts. A record is a tag byte, a
 * length byte and that many bytes of text. Reading sends each record that is not empty through a
 * switch over the tags; writing appends the records in a fixed order and counts them. Streets and
 * second texts do not name their city but belong to the last city record before them, so these
 * must stay in order.
 */
#include "core/exchange/pqf/jobtexts.h"

#include <algorithm>
#include <utility>

namespace {

enum class Tag : std::uint8_t
{
    Rights = 1,
    City = 2,
    CitySecondText = 3,
    Street = 4,
    Option = 5,
    RegisterFile = 7,
    Office = 8,
    Configuration = 9,
    Correction = 10, // of a rejected stage; any text
    Decision = 11,
    CentreSystem = 12,
    SurveyorsDecision = 14, // 13 may stand in earlier files and says nothing any more
    ChangedSince = 15,      // an identifier and, in the next line, a part of the object, or nothing
    DrawingHandedIn = 16,
};

constexpr std::size_t longestText = 255;

// A street or a second text that comes before any city gets an entry without a name and is not
// lost.
CCityStreetsDictionary& CurrentCity(qv::JobTexts& texts)
{
    return texts.addresses.empty() ? texts.addresses.emplace_back() : texts.addresses.back();
}

void Take(qv::JobTexts& texts, Tag tag, std::string text)
{
    switch (tag) {
    case Tag::Rights:
        texts.rightsLines.push_back(std::move(text));
        break;
    case Tag::City:
        texts.addresses.push_back({std::move(text), {}, {}});
        break;
    case Tag::CitySecondText:
        CurrentCity(texts).secondText = std::move(text);
        break;
    case Tag::Street:
        CurrentCity(texts).streets.push_back(std::move(text));
        break;
    case Tag::Option:
        texts.optionLines.push_back(std::move(text));
        break;
    case Tag::RegisterFile:
        texts.registerFile = std::move(text);
        break;
    case Tag::Office:
        texts.office = std::move(text);
        break;
    case Tag::Configuration:
        texts.configuration = std::move(text);
        break;
    case Tag::Correction:
        // The presence of the record is the whole message, as the writer leaves it out when the
        // flag is false.
        texts.correctsStage = true;
        break;
    case Tag::Decision:
        texts.lastDecision = std::move(text);
        break;
    case Tag::CentreSystem:
        texts.centreSystem = std::move(text);
        break;
    case Tag::SurveyorsDecision:
        texts.decisions.insert(std::move(text));
        break;
    case Tag::ChangedSince:
        // A12, a line break and "roof" add the part "roof" to the object A12. With nothing behind
        // the line break the object gets an entry without parts, and a text without a line break
        // is dropped.
        if (const std::size_t end = text.find('\n'); end != text.npos) {
            std::set<std::string>& parts = texts.changedSince[text.substr(0, end)];
            if (end + 1 < text.size())
                parts.insert(text.substr(end + 1));
        }
        break;
    case Tag::DrawingHandedIn:
        texts.drawingsHandedIn.insert(std::move(text));
        break;
    }
}

} // namespace

qv::JobTexts qv::ReadJobTexts(ByteReader& bytes, std::size_t count)
{
    JobTexts texts;
    for (std::size_t i = 0; i < count && bytes.IsValid(); ++i) {
        const auto tag = static_cast<Tag>(bytes.Read<std::uint8_t>());
        const auto length = bytes.Read<std::uint8_t>();
        const std::string_view text = bytes.ReadText(length);
        // An empty record is skipped, and a text ends at its first zero byte even where the length
        // says more.
        if (length > 0)
            Take(texts, tag, std::string(text.substr(0, text.find('\0'))));
    }
    return texts;
}

qv::PackedTexts qv::PackJobTexts(const JobTexts& texts)
{
    PackedTexts packed;
    const auto add = [&packed](Tag tag, const std::string& text) {
        if (text.empty())
            return;
        // A text that is too long is still appended, and its length byte wraps: 300 bytes get the
        // length 44. The bytes can therefore be used only while tooLong is empty.
        if (text.size() > longestText && packed.tooLong.empty())
            packed.tooLong = text;
        packed.bytes += static_cast<char>(tag);
        packed.bytes += static_cast<char>(text.size());
        packed.bytes += text;
        ++packed.count;
    };
    for (const std::string& line : texts.rightsLines)
        add(Tag::Rights, line);
    for (const CCityStreetsDictionary& city : texts.addresses) {
        add(Tag::City, city.city);
        add(Tag::CitySecondText, city.secondText);
        for (const std::string& street : city.streets)
            add(Tag::Street, street);
    }
    for (const std::string& line : texts.optionLines)
        add(Tag::Option, line);
    // Tested before the call, because add would put the path into tooLong.
    if (texts.registerFile.size() <= longestText)
        add(Tag::RegisterFile, texts.registerFile);
    add(Tag::Office, texts.office);
    add(Tag::Configuration, texts.configuration);
    add(Tag::Correction, texts.correctsStage ? "1" : "");
    add(Tag::Decision, texts.lastDecision);
    add(Tag::CentreSystem, texts.centreSystem);
    // Lines of these sets that are too long for a record are dropped and do not show up in
    // tooLong.
    const auto addAll = [&](Tag tag, const std::set<std::string>& lines) {
        for (const std::string& line : lines)
            if (line.size() <= longestText)
                add(tag, line);
    };
    addAll(Tag::SurveyorsDecision, texts.decisions);
    addAll(Tag::DrawingHandedIn, texts.drawingsHandedIn);
    for (const auto& [identifier, parts] : texts.changedSince) {
        // Of an object without notes everything may be changed, of one with some of them the rest would not be.
        const auto fits = [&](const std::string& part) { return identifier.size() + 1 + part.size() <= longestText; };
        // Identifier, line break and part share one record: an identifier of 36 bytes leaves 218
        // for the part. When a single part does not fit, none of the object's parts is written.
        if (parts.empty() && fits({}))
            add(Tag::ChangedSince, identifier + "\n");
        else if (std::ranges::all_of(parts, fits))
            for (const std::string& part : parts)
                add(Tag::ChangedSince, identifier + "\n" + part);
    }
    return packed;
}
