// The compiled form of a description format. Whether a value counts as text or number follows from the format
// alone, so the parser settles it; only texts and numbers themselves are left to the evaluation.
#pragma once

#include "qvcommon/report/qvdescriptionformat.h"

#include <optional>
#include <string>
#include <vector>

namespace qv {

struct NumberForm
{
    int width = 0;
    int decimals = 0;
    bool zeros = false; // fills the width with zeros, not blanks
};

struct DescriptionItem;
using DescriptionItems = std::vector<DescriptionItem>;

struct DescriptionComparison;

struct DescriptionOperand
{
    enum class Kind
    {
        Missing,
        Text,
        Field,
        Date,
        Time,
        Group,
        Condition
    };

    Kind kind = Kind::Missing;
    std::string text;                    // the text, or the name of the field
    std::vector<DescriptionItems> parts; // the group; or what a condition gives when true and when false
    std::vector<DescriptionComparison> comparisons;
};

struct DescriptionStep
{
    char operation = 0; // 0 for the first value
    bool joinsTexts = false;
    DescriptionOperand operand;
    std::optional<NumberForm> leftForm;
    std::optional<NumberForm> form;
};

struct DescriptionComparison
{
    std::vector<DescriptionStep> left;
    DescriptionItems right;
    char comparison = 0;
    char logic = 0; // '&' or '|': joins the comparison to those before
    bool isNumeric = false;
};

struct DescriptionItem
{
    std::vector<DescriptionStep> steps;
    std::optional<NumberForm> form;
    bool isNumber = false;
    bool holdsLiteral = false;
    bool isUpper = false;
    bool beginsCommas = false; // the next number that is written gets a decimal comma
};

} // namespace qv

struct CQvDescriptionFormat::Program
{
    std::string text;
    qv::DescriptionItems items;
    std::vector<std::string> names;
    CQvError error; // the format is wrong behind the last item
};
