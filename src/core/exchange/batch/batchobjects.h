// Makes objects of the lines of a batch file.
#pragma once

#include "core/database/poolcache.h"
#include "core/exchange/batch/batchlines.h"
#include "core/exchange/importsession.h"

#include <map>
#include <string_view>
#include <utility>
#include <vector>

namespace qv {

struct BatchVertex
{
    const BatchPoint* point = nullptr;
    ImportedVertex vertex;
    bool isPrimary = false;
};

// Several readers may work at once.
class BatchObjectReader
{
public:
    explicit BatchObjectReader(const CGDatabase& database) : database_(database), texts_(database.Texts()) {}

    // Without vertices.
    ImportedObject Read(const BatchObject& object);
    // The point of a line, as an object of its own.
    ImportedObject ReadPoint(const BatchObject& user, const BatchPoint& point);
    // The code set of whoever wrote the file may lack fields of this one. It has no column for them then, and nobody
    // meant to empty them.
    void KeepWithoutColumn(MapObject& next, const MapObject& stored, const BatchColumns& columns);

private:
    struct Meaning
    {
        const FIELDDEFSTC* field = nullptr;
        std::size_t value = 0;
        std::size_t description = 0; // 0: none, since the code stands there
    };

    ImportedObject Make(const BatchLine& line, const BatchColumns& columns, const CODESTC& code);
    const std::vector<Meaning>& MeaningsOf(const BatchColumns& columns, const CODESTC& code);
    void Set(ImportedObject& imported, const Meaning& meaning, const BatchLine& line);

    const CGDatabase& database_;
    PoolCache texts_;
    std::map<std::pair<const BatchColumns*, const CODESTC*>, std::vector<Meaning>> meanings_;
};

// The point of the job that a point line means; no handle when there is none yet.
OBJHANDLE FindBatchPointAt(const ImportTarget& job, const CODESTC& user, const CODESTC& code,
                           const ImportedVertex& vertex, double tolerance);
CQvPoint2 PositionOf(const BatchLine& line);
std::vector<BatchVertex> ReadBatchVertices(const BatchObject& object);

} // namespace qv
