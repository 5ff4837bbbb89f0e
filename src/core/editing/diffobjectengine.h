// Shows two versions of an object side by side, as text with what differs in colours.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"
#include "qvcommon/report/comparison/diffengine.h"

#include <filesystem>

class CDiffObjectEngine : public CDiffEngine
{
public:
    explicit CDiffObjectEngine(const CGDatabase& database);

    void CompareObjects(const MapObject& first, const MapObject& second);
    // Everything that the user knows of an object: values, vertices and relations.
    CFilePartition RenderObject(const MapObject& object) const;

private:
    void RenderVertices(const MapObject& object, CFilePartition& text) const;

    const CGDatabase& database_;
};

// The page in a file for the report window, which removes it.
qv::Result<std::filesystem::path> WriteComparison(const CGDatabase& database, const MapObject& first,
                                                  const MapObject& second);
