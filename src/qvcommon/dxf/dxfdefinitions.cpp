/*
 * Turns the texts of a line pattern into elements and back, and tells a TrueType font by its file
 * name. ParseDxfLinePattern reads a plain text as the length of a dash and hands a bracketed one
 * to ReadShape, which splits it at commas and leaves the settings to ReadSetting.
 * FormatDxfLinePattern writes the same notation but omits settings at their default, which a fresh
 * Element supplies again on parsing.
 */
#include "qvcommon/dxf/dxfdefinitions.h"

#include "qvcommon/dxf/dxfshapes.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <optional>

namespace {

using Element = CQvDxfLineType::Element;

// "s=2", "x = 0.5" ...
void ReadSetting(Element& element, std::string_view text)
{
    // In lower case and without blanks, "X = 0.5" becomes "x=0.5", so one spelling per key is
    // enough.
    std::string setting = qv::ToLower(text);
    std::erase(setting, ' ');
    for (const auto& [key, value] : {std::pair{"s=", &element.scale},
                                     {"x=", &element.offsetX},
                                     {"y=", &element.offsetY},
                                     {"r=", &element.rotation}})
        if (const std::size_t place = setting.find(key); place != std::string::npos) {
            *value = qv::LeadingReal(std::string_view(setting).substr(place + 2));
            return;
        }
}

std::optional<Element> ReadShape(std::string_view text)
{
    text = qv::TrimRight(qv::TrimLeft(qv::Trim(text), "["), "]");
    Element element;
    // At the last part `find` meets no comma, `end` is clipped to the size and `start` then passes
    // it, which ends the loop.
    for (std::size_t part = 0, start = 0; start <= text.size(); ++part) {
        const std::size_t end = std::min(text.find(',', start), text.size());
        const std::string_view value = qv::Trim(qv::Trim(text.substr(start, end - start)), "\"");
        if (part == 0)
            element.shape = qv::DxfName(value);
        else if (part == 1)
            element.shapeFile = qv::DxfName(value);
        else
            ReadSetting(element, value);
        start = end + 1;
    }
    // "[,qv.shx]" has no name; kept, it would count as a dash of length 0, which is a dot.
    if (!element.IsShape())
        return std::nullopt;
    if (element.shapeFile.empty())
        element.shapeFile = qv::QvShapeFont;
    return element;
}

std::string Decimals(double value)
{
    return qv::FormatFixed(value, 15);
}

} // namespace

std::vector<Element> ParseDxfLinePattern(std::span<const std::string> texts)
{
    std::vector<Element> pattern;
    for (const std::string& text : texts)
        if (!text.starts_with('['))
            pattern.emplace_back().dash = qv::LeadingReal(text);
        else if (std::optional<Element> shape = ReadShape(text))
            pattern.push_back(*std::move(shape));
    return pattern;
}

std::vector<std::string> FormatDxfLinePattern(std::span<const Element> pattern)
{
    std::vector<std::string> texts;
    for (const Element& element : pattern) {
        std::string& text = texts.emplace_back();
        if (!element.IsShape()) {
            text = Decimals(element.dash);
            continue;
        }
        text = "[" + element.shape + "," + element.shapeFile;
        if (element.scale != 1)
            text += ",s=" + Decimals(element.scale);
        if (element.rotation != 0)
            text += ",r=" + Decimals(element.rotation);
        if (element.offsetX != 0)
            text += ",x=" + Decimals(element.offsetX);
        if (element.offsetY != 0)
            text += ",y=" + Decimals(element.offsetY);
        text += "]";
    }
    return texts;
}

bool CQvDxfFontStyle::IsTrueType() const
{
    const std::size_t place = qv::FindNoCase(fontFile, ".TTF");
    // The ending needs a name before it: "arial.ttf" counts, ".ttf" alone does not.
    return place != std::string::npos && place > 0;
}
