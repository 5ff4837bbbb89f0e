// Takes a batch file apart: which lines belong to which object, and what their columns mean.
#pragma once

#include "core/register/coderegister.h"
#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

using BatchColumns = std::vector<std::string_view>;

// Objects that share a header.
struct BatchPart
{
    const CATEGORYSTC* category = nullptr;
    BatchColumns objectColumns, pointColumns;
    char separator = ';';
    double tolerance = 1e-6; // metres, within which two points are one
};

// A line with its columns.
class BatchLine
{
public:
    BatchLine() = default;
    BatchLine(std::string_view text, const BatchColumns& columns, char separator);

    // Empty for a column that the line does not have.
    std::string_view operator[](std::string_view column) const;
    std::string_view At(std::size_t column) const { return column < values_.size() ? values_[column] : ""; }

private:
    const BatchColumns* columns_ = nullptr;
    std::vector<std::string_view> values_;
};

struct BatchPoint
{
    const CODESTC* code = nullptr;
    std::string_view line;
};

struct BatchObject
{
    const BatchPart* part = nullptr;
    const CODESTC* code = nullptr;
    std::string_view line;
    std::size_t number = 0; // of the line, for messages
    std::vector<BatchPoint> points;
};

// What the headers say of the job; nothing where they say nothing.
struct BatchJob
{
    std::optional<std::string_view> ucs, scale, unit, precinct, sheet, view;
    std::size_t ucsLine = 0;
};

struct BatchContent
{
    std::deque<BatchPart> parts;
    std::vector<BatchObject> objects;
    std::vector<std::pair<CQvError, std::size_t>> warnings; // with their lines
    bool isCut = false;                                     // it tells of more than it has
    bool isLastWhole = true;                                // nothing of the last object can be missing
};

// Needs no codes, so that the scale is known before their presentation is made.
BatchJob ReadBatchJobData(std::string_view text);
// Everything points into the text. An error names its line.
CQvError SplitBatch(std::string_view text, const CGCodeRegister& codes, BatchContent& content);

// A failure with the line where it happened.
CQvError InBatchLine(std::size_t line, const CQvError& error);

} // namespace qv
