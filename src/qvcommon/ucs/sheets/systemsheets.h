// The sheets of one coordinate system: its scheme applied to its origin, sizes and projection.
#pragma once

#include "qvcommon/ucs/qvucs.h"
#include "qvcommon/ucs/sheets/schemes.h"

namespace qv::sheets {

class SystemSheets
{
public:
    using Schemes = std::span<const Scheme>;

    explicit SystemSheets(const CQvUcs& ucs);
    // With other names than those of the system's kind.
    SystemSheets(const CQvUcs& ucs, Schemes schemes) : ucs_(ucs), schemes_(schemes) {}

    bool IsEmpty() const { return schemes_.empty(); }
    // Such sheets are rectangles of latitude and longitude, others of x and y. Cells are given in either.
    bool FollowParallels() const;

    Result<std::string> Name(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    std::optional<NamedSheet> Read(std::string_view name) const;
    Result<CQvUcs::SheetCorners> Corners(std::string_view name) const;

    // A rectangle of sheets, row by row from its first one.
    struct Range
    {
        Cell first;
        BlockSize size;

        Cell At(const Index& index) const;
    };
    // All sheets that the rectangle around these points touches, and perhaps their neighbours.
    Range SheetsAround(std::span<const CQvPoint3> points, CQvBaseScale::QvScales scale) const;
    // Some places in a range have no sheet.
    std::optional<std::string> NameOf(const Cell& sheet, CQvBaseScale::QvScales scale) const;
    CQvUcs::SheetCorners CornersOf(const Cell& sheet) const;
    // What a point without a sheet gives.
    CQvError OutsideError() const;

private:
    struct FormOfScheme
    {
        const Scheme& scheme;
        const Form& form;
    };
    std::optional<FormOfScheme> FindForm(CQvBaseScale::QvScales scale) const;
    // Whether the system gives what its sheets are made from.
    CQvError CheckSystem() const;
    Grid GridOf(const Scheme& scheme) const;
    CQvPoint2 ToCells(const CQvPoint2& point) const;

    const CQvUcs& ucs_;
    Schemes schemes_;
};

} // namespace qv::sheets
