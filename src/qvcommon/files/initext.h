// The text of an INI file with its sections found. Nothing is reordered or dropped: comments, blank lines and
// repeated keys stay where they are. The first section of a name counts; names are compared without case.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class IniText
{
public:
    // Offsets in the text. The body runs from the line below the header to the next header.
    struct Section
    {
        std::size_t header;
        std::size_t body;
        std::size_t end;
        std::size_t linesBefore; // the body
    };

    // Lines end with LF alone.
    explicit IniText(std::string text = {});

    const std::string& Text() const { return text_; }
    std::span<const Section> Sections() const { return sections_; }
    // What stands before the first header.
    std::string_view Preamble() const;
    std::string_view Header(const Section& section) const { return Part(section.header, section.body); }
    std::string_view Body(const Section& section) const { return Part(section.body, section.end); }
    std::string_view Name(const Section& section) const;
    const Section* Find(std::string_view name) const;

    // `body` holds whole lines. A missing section is added at the end; blank lines in front of the next header stay.
    void ReplaceBody(std::string_view name, std::string_view body);
    void Remove(std::string_view name);

private:
    std::string_view Part(std::size_t from, std::size_t to) const
    {
        return std::string_view(text_).substr(from, to - from);
    }
    void FindSections();

    std::string text_;
    std::vector<Section> sections_;
};

// A line of a section without the blanks around it. A line without "=" is all key.
struct IniLine
{
    explicit IniLine(std::string_view line);

    bool IsComment() const { return text.starts_with(';'); }
    bool HasEmptyValue() const { return hasValue && value.empty(); }

    std::string_view text;
    std::string_view key;
    std::string_view value;
    bool hasValue;
};

} // namespace qv
