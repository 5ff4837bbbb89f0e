// Finds the point objects that the vertices of a file mean, and makes plain ones where there are none.
#pragma once

#include "core/exchange/importrun.h"
#include "qvcommon/base/result.h"

namespace qv {

class ImportVertices
{
public:
    explicit ImportVertices(ImportRun& run) : run_(run) {}

    CQvError Resolve(ImportedObject& imported);

    // Plain ones that were made for the object that is being stored. Where it does not come, they are of no use.
    std::vector<OBJHANDLE> newPoints;
    void EraseNewPoints();

private:
    struct NamedPoint
    {
        OBJHANDLE handle;
        bool liesElsewhere = false;
    };

    Result<VERTSTC> ResolveOne(const ImportedVertex& vertex, const CODESTC& user, bool allowsVertexPoints);
    NamedPoint FindNamedPoint(const ImportedVertex& vertex, const CODESTC& user) const;
    OBJHANDLE FindPointAt(const ImportedVertex& vertex, const CODESTC& user, bool allowsVertexPoints) const;
    const CODESTC* ChooseVertexCode(const ImportedVertex& vertex, const CODESTC& user);
    Result<VERTSTC> MakePoint(const ImportedVertex& vertex, const CODESTC& code);

    ImportRun& run_;
    std::optional<bool> makesPoints_; // the user's answer
};

} // namespace qv
