/*
 * Keeps an INI text whole and remembers its sections as positions in it, so that reading gives
 * views and untouched parts stay as they were. ReplaceBody and Remove change the text and then
 * search for the sections again. Section pointers and views obtained before such a change must not
 * be used after it.
 */
#include "qvcommon/files/initext.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace qv {

namespace {

std::size_t NextLine(std::string_view text, std::size_t position)
{
    const std::size_t end = text.find('\n', position);
    return end == std::string_view::npos ? text.size() : end + 1;
}

// The line feed is not among the blanks, so the search stops at the end of an empty line and does
// not reach a "[" in the next one.
bool IsHeader(std::string_view text, std::size_t lineStart)
{
    // The same blanks that are trimmed elsewhere, so that no line becomes a header by being written again.
    const std::size_t first = text.find_first_not_of(" \t\v\f\r", lineStart);
    return first != std::string_view::npos && text[first] == '[';
}

} // namespace

IniText::IniText(std::string text) : text_(std::move(text))
{
    FindSections();
}

void IniText::FindSections()
{
    sections_.clear();
    std::size_t lines = 0;
    for (std::size_t line = 0; line < text_.size(); ++lines) {
        const std::size_t next = NextLine(text_, line);
        if (IsHeader(text_, line)) {
            if (!sections_.empty())
                sections_.back().end = line;
            sections_.push_back({line, next, text_.size(), lines + 1});
        }
        line = next;
    }
}

std::string_view IniText::Preamble() const
{
    return Part(0, sections_.empty() ? text_.size() : sections_[0].header);
}

// "[a[1]]" gives "a[1]". Without a closing bracket, the whole rest of the line is the name.
std::string_view IniText::Name(const Section& section) const
{
    const std::string_view header = Trim(Header(section)).substr(1);
    // The last bracket ends the name, since names chosen by users may hold brackets themselves.
    return Trim(header.substr(0, header.rfind(']')));
}

const IniText::Section* IniText::Find(std::string_view name) const
{
    const auto found =
        std::ranges::find_if(sections_, [&](const Section& section) { return EqualNoCase(Name(section), Trim(name)); });
    return found == sections_.end() ? nullptr : &*found;
}

void IniText::ReplaceBody(std::string_view name, std::string_view body)
{
    if (const Section* section = Find(name)) {
        const std::string_view old = Body(*section);
        const std::size_t lastText = old.find_last_not_of(WhiteSpace);
        // Only the part up to the last line with text is replaced, so blank lines before the next
        // header stay. From "a=1\n\n" the first four characters go. The new body should end with a
        // line feed, or what follows joins its last line.
        const std::size_t used = lastText == std::string_view::npos ? 0 : NextLine(old, lastText);
        const bool headerEnds = Header(*section).ends_with('\n');
        text_.replace(section->body, used, (headerEnds ? "" : "\n") + std::string(body));
    } else {
        if (!text_.empty() && !text_.ends_with('\n'))
            text_ += '\n';
        text_.append("[").append(name).append("]\n").append(body);
    }
    FindSections();
}

void IniText::Remove(std::string_view name)
{
    // Takes out the first section of that name with its header; an unknown name changes nothing.
    if (const Section* section = Find(name)) {
        text_.erase(section->header, section->end - section->header);
        FindSections();
    }
}

// "k=a=b" gives key "k" and value "a=b". "k=" and "k" both have an empty value, told apart by
// hasValue; std::min keeps substr within the text for "k". Each member is computed from earlier
// ones, so their order in the class matters.
IniLine::IniLine(std::string_view line)
    : text(Trim(line)), key(text.substr(0, text.find('='))), value(text.substr(std::min(key.size() + 1, text.size()))),
      hasValue(key.size() < text.size())
{
}

} // namespace qv
