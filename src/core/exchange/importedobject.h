// One object as a file describes it. Readers of all formats hand over the same neutral record.
#pragma once

#include "core/database/gdatabase.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// Texts of these records belong to the file and must outlive the session.
struct ImportedVertex
{
    std::string_view point; // the file's name of the point object; empty for a plain vertex
    CQvPoint2 position;
    double height = NotSet;
    VertexFlags flags;
    std::uint32_t fileBits = 0; // for messages
    OBJHANDLE found = {};       // the point itself, when the reader found it by the rules of its format
};

struct ImportedRelation
{
    std::string_view other; // the file's name of the related object, or the nil reason
    std::string_view name;
    std::optional<bool> otherIsFirst;      // not said: the side that the register allows
    NILREASON nilReason = NILREASON::None; // set: there is no related object
    bool isUnknown = false;                // the code set lacks it

    bool IsReason() const { return nilReason != NILREASON::None; }
};

struct ImportedObject
{
    MapObject object;      // without vertices and relations
    std::string_view name; // by which the file refers to it
    std::size_t line = 0;
    std::vector<ImportedVertex> visible, primary;
    std::vector<ImportedRelation> relations;
    std::vector<const FIELDDEFSTC*> missingFields; // see missingfields.h
    std::vector<CQvError> warnings;                // the object is good nevertheless
    CQvError error;
    bool mayBeLeftOut = false;    // its error never ends the import
    bool isUnwanted = false;      // the register leaves such objects out on purpose
    bool isOnOtherPoints = false; // than the file names: these are gone here, and others lie in their places
};

} // namespace qv
