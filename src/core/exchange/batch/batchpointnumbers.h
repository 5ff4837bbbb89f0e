// Which point a line of a batch file means that has a number and no coordinates: the one that the file itself brings,
// else the only one of the job.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/batch/batchlines.h"
#include "core/selection/numberedpoints.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace qv {

// The points of the job. Those that lie in different places are ambiguous.
MeantPoint FindBatchPointByNumber(const CGDatabase& database, const BatchPart& part, const BatchPoint& point);

// Where a file tells the number and the coordinates of a point.
struct BatchPointSource
{
    const BatchObject* object = nullptr;
    const BatchPoint* line = nullptr; // of its vertex; none: the object is the point itself
    CQvPoint2 position = {};
    std::string_view identifier = {};
};

class BatchPointNumbers
{
public:
    BatchPointNumbers(const std::vector<BatchObject>& objects, double tolerance);

    struct Found
    {
        const BatchPointSource* source = nullptr;
        bool isAmbiguous = false;
    };
    Found Find(const BatchPart& part, const BatchPoint& point) const;

private:
    void Add(const BatchLine& line, const CODESTC& code, BatchPointSource source);

    struct Entry
    {
        BatchPointSource source;
        std::vector<std::string_view> place; // the values of batchkey::PlaceFields
    };
    double tolerance_; // between two lines of one point, metres
    std::unordered_multimap<std::string, Entry> entries_;
};

} // namespace qv
