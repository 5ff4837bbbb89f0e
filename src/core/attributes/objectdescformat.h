// Evaluates the register's templates on objects: names, colours, labels, symbols and the display of values.
//
// Codes and fields hold their templates compiled. Evaluating one reads the database and the register only, so many
// threads may do it at once while nothing changes them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/result.h"
#include "qvcommon/report/qvdescriptionformat.h"

// What a template may ask of an object besides the values of its fields ("FIELD", "FIELD.n", "FIELD.d"):
//
//     _name  _KLUcode  _seglen  _fltrstdt  _ismapewid
//     _sum.FIELD  _first.FIELD  _firstnotnull.FIELD      over all occurrences
//     _dictcode.FIELD  _attrcode.FIELD                   short form; description of the code that the value names
//     _rel.[Relation_name].FIELD                         of the first related object
//     _relA.'Relation name'.CODE.FIELD  _relKA.'...      the same; _relKA asks for objects of the code
//     _objcount.'Relation name'.CODE  _PWsmallprec.'Relation name'
class CObjectDescFormat : public DescriptionSource
{
public:
    // `segmentLength` is for labels of single segments.
    CObjectDescFormat(const CGDatabase& database, const MapObject& object, double segmentLength = 0)
        : database_(database), object_(object), segmentLength_(segmentLength)
    {
    }

    DescriptionValue GetFieldValue(std::string_view name, int occurrence) const override;
    CQvError CheckFieldName(std::string_view name) const override;

private:
    const CGDatabase& database_;
    const MapObject& object_;
    double segmentLength_;
};

qv::Result<std::string> FormatObject(const CGDatabase& database, const MapObject& object,
                                     const CQvDescriptionFormat& format, int occurrence = 0, double segmentLength = 0);
// By the template of the object's code; at most 63 characters. A template that fails gives no name.
std::string FormatObjectName(const CGDatabase& database, const MapObject& object);

// Whether a template names only fields of the code or table, without any object.
CQvError CheckDescFormatForCode(const CGCodeRegister& codeRegister, const CODESTC& code,
                                const CQvDescriptionFormat& format);
CQvError CheckDescFormatForTable(const CGCodeRegister& codeRegister, const TABLESTC& table,
                                 const CQvDescriptionFormat& format);
