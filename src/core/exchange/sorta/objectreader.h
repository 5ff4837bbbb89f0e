// Reads the records of one object of a SORTA file: head, vertices, values, placements, own primitives, relations.
#pragma once

#include "core/exchange/importsession.h"
#include "core/exchange/sorta/objectvalues.h"
#include "core/exchange/sorta/records.h"

#include <string_view>
#include <variant>
#include <vector>

namespace qv {

// The lines from one head to the next.
struct ObjectLines
{
    std::string_view text;
    std::size_t line = 0;     // of the head, counted from 1
    bool isPointLike = false; // it needs no other object
    bool isInJob = false;
    bool isOriginal = false;
};
// `text` begins behind the line that opens the section of the objects.
std::vector<ObjectLines> SplitObjects(std::string_view text, std::size_t firstLine);

struct ScaleNames
{
    std::string_view ofJob;
    std::string_view ofFile; // for which it was made
};

// Reads objects one after another; several readers may work at once.
class SortaObjectReader
{
public:
    SortaObjectReader(const CGDatabase& database, const FieldNamesOfCodes& names, SortaKind kind,
                      const ScaleNames& scales);

    // The result has an error when the object must be left out.
    ImportedObject Read(const ObjectLines& lines);

private:
    using Primitive = std::variant<std::monostate, CPrimObjPoint, CPrimObjBlock, CPrimObjPolyline, CPrimObjArc,
                                   CPrimObjText, CPrimObjHatch, CPrimObjSpline>;

    void ReadLine(std::string_view line);
    void ReadRecord(char letter, std::string_view fields);
    void ReadVertex(std::string_view fields);
    void ReadAttribute(std::string_view fields);
    void ReadDescription(FieldReader& fields);
    void ReadDirection(FieldReader& fields);
    void ReadSymbol(FieldReader& fields);
    void ReadRelation(FieldReader& fields);
    void CountDocument(FieldReader& fields);
    void ReadScaleName(FieldReader& fields);
    void ReadPrimitive(FieldReader& fields);
    void ReadPrimitiveDetail(char letter, FieldReader& fields);
    void KeepPrimitive();
    void AddPrimitive(PooledText scaleName);

    const CODESTC* FindCode();
    void Finish();
    void PlacePoint();
    bool IsUnwanted() const;
    bool CheckGeometry() const;
    void AddDrawing();
    void TurnPointSymbol();
    void Refuse(int number, std::string_view message);

    const CGDatabase& database_;
    SortaKind kind_;
    PoolCache texts_;
    PooledText scaleName_; // of the job, for placements that name no scale
    PooledText fileScaleName_;
    ObjectValues values_;

    // Of the object that is being read
    ImportedObject imported_;
    SortaHead head_;
    char lastLetter_ = 0; // the record that a scale name belongs to
    std::uint32_t bitsForNextVertex_ = 0;
    bool hasAuxiliaryPosition_ = false;
    bool isDirected_ = false; // the last description
    std::vector<SortaAttribute> attributes_;
    std::vector<DESCPLACESTC> descriptions_;
    std::vector<SYMBPLACESTC> symbols_;
    Primitive primitive_;
    std::vector<PooledText> primitiveScales_;
    std::size_t primitiveSize_ = 0;
    std::size_t primitiveCount_ = 0;
    std::size_t documentCount_ = 0;
    CPrimObjContainer primitives_;
};

} // namespace qv
