// The small language of the templates from which labels, names, colours and symbol names are made.
//
//     _number                      the value of a field; values side by side need an operator
//     _number ' m'                 items joined without the blank between them; quotes hold plain text
//     RZD-RZG#.2#                  arithmetic from left to right, written with two decimals ($.2$: with a comma)
//     (A+B)*2  ^A                  groups; upper case
//     A='x'&B>#5?'yes':'no'?       conditions; # after the operator compares numbers
//
// A format is compiled once. Evaluating it changes nothing in it, so any number of threads may share it.
#pragma once

#include "qvcommon/base/result.h"

#include <memory>
#include <string>
#include <string_view>

// The value of a name in a format. Without `isOccurrence` it is no occurrence of a field: an unknown name, a field
// without a value, or a keyword that has the same value for all occurrences.
struct DescriptionValue
{
    std::string text;
    bool isOccurrence = false;
};

// What a format asks of the object that it describes.
class DescriptionSource
{
public:
    virtual ~DescriptionSource() = default;

    virtual DescriptionValue GetFieldValue(std::string_view name, int occurrence) const = 0;
    // Tells whether the name has a meaning at all, without any object.
    virtual CQvError CheckFieldName(std::string_view name) const = 0;
};

class CQvDescriptionFormat
{
public:
    // The code of the error that means: no field of the format has this occurrence.
    static constexpr int CodeNoOccurrence = 10;

    CQvDescriptionFormat() = default; // gives an empty text
    explicit CQvDescriptionFormat(std::string_view format);

    bool IsEmpty() const { return !program_; }
    const std::string& GetText() const;
    // `occurrence` counts the values of repeated fields from 0. A failure keeps the text made so far.
    qv::Result<std::string> Evaluate(const DescriptionSource& source, int occurrence = 0) const;
    CQvError CheckIsFormatOk(const DescriptionSource& source) const;

    // Joins the parts of a land-use and soil-class code.
    static std::string CreateKLUcode(std::string_view first, std::string_view second, std::string_view third);

private:
    struct Program;
    class Parser;
    class Evaluator;
    std::shared_ptr<const Program> program_;
};
