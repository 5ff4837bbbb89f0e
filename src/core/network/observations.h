// The rows that a horizontal network is entered in: points, directions, traverses, angles and sides. Angles are grads,
// lengths and coordinates metres, as typed or read; qv::NotSet stands for a missing value.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <string>
#include <string_view>
#include <variant>

struct CONSTPNT_STC
{
    std::string code; // of the object under which the point is stored on the map
    std::string number;
    double x = qv::NotSet;
    double y = qv::NotSet;

    friend bool operator==(const CONSTPNT_STC&, const CONSTPNT_STC&) = default;
};

struct RESULT_STC
{
    std::string code;
    std::string number;
    double xApprox = qv::NotSet;
    double yApprox = qv::NotSet;
    double xAdjusted = qv::NotSet;
    double yAdjusted = qv::NotSet;
    double mx = qv::NotSet;
    double my = qv::NotSet;
    double mp = qv::NotSet;
};

namespace qv {

// Of what was measured without telling how well; grads and metres.
inline constexpr double UsualAngleError = 0.0005;
inline constexpr double UsualLengthError = 0.01;

// What one row of a list of directions or traverses says.
struct NetworkSight
{
    bool isFirst = false; // a station, or the first point of a traverse
    std::string number;
    double angle = NotSet;
    double angleError = NotSet;
    double length = NotSet;
    double lengthError = NotSet;

    friend bool operator==(const NetworkSight&, const NetworkSight&) = default;
};

} // namespace qv

// Directions and lengths from the last station row above. A station row uses only its number.
struct DIRECTIONDATA_STC : qv::NetworkSight
{
};

// The angle from the previous point to the next one, and the length from the previous point.
struct SEQUENCEDATA_STC : qv::NetworkSight
{
};

struct ANGLEDATA_STC
{
    std::string left;
    std::string centre;
    double lengthLC = qv::NotSet;
    double lengthLCError = qv::NotSet;
    std::string right;
    double lengthCP = qv::NotSet;
    double lengthCPError = qv::NotSet;
    double angle = qv::NotSet;
    double angleError = qv::NotSet;

    friend bool operator==(const ANGLEDATA_STC&, const ANGLEDATA_STC&) = default;
};

struct EDGEDATA_STC
{
    std::string from;
    std::string to;
    double azimuth = qv::NotSet;
    double azimuthError = qv::NotSet;
    double length = qv::NotSet;
    double lengthError = qv::NotSet;

    friend bool operator==(const EDGEDATA_STC&, const EDGEDATA_STC&) = default;
};

namespace qv {

// What the report is to say about observations that became one.
struct NetworkRemark
{
    std::string from, to; // it holds while a direction of this station to this target is entered
    std::string text;
    bool isSide = false; // or a length from either end
};

// The lists of the network, in the order of their tabs.
enum class NetworkTable
{
    FixedPoints = 1,
    Directions = 2,
    Traverses = 3,
    Angles = 4,
    Edges = 5,
    ComputedPoints = 6
};

enum class NetworkValue
{
    Code,
    Number,
    Grads,
    Metres
};

// One list of fields for each kind of row: lists, dialogs and data files follow its order.
template <typename Row>
struct NetworkField
{
    std::variant<std::string Row::*, double Row::*> member;
    NetworkValue kind;
    bool isError = false;    // a mean error
    std::string_view title;  // of the column
    std::string_view label;  // in the dialog
    std::string_view inFile; // in the comment of the data file
    std::string_view hint{}; // which of two possible values is meant

    std::string Row::*Text() const { return std::get<0>(member); }
    double Row::*Value() const { return std::get<1>(member); }
    bool IsText() const { return member.index() == 0; }
    bool IsNumber() const { return kind == NetworkValue::Number; }
};

template <typename Row>
std::span<const NetworkField<Row>> FieldsOf();
template <>
std::span<const NetworkField<CONSTPNT_STC>> FieldsOf<CONSTPNT_STC>();
template <>
std::span<const NetworkField<DIRECTIONDATA_STC>> FieldsOf<DIRECTIONDATA_STC>();
template <>
std::span<const NetworkField<SEQUENCEDATA_STC>> FieldsOf<SEQUENCEDATA_STC>();
template <>
std::span<const NetworkField<ANGLEDATA_STC>> FieldsOf<ANGLEDATA_STC>();
template <>
std::span<const NetworkField<EDGEDATA_STC>> FieldsOf<EDGEDATA_STC>();

template <typename Row>
inline constexpr NetworkTable TableOf = NetworkTable::FixedPoints;
template <>
inline constexpr NetworkTable TableOf<DIRECTIONDATA_STC> = NetworkTable::Directions;
template <>
inline constexpr NetworkTable TableOf<SEQUENCEDATA_STC> = NetworkTable::Traverses;
template <>
inline constexpr NetworkTable TableOf<ANGLEDATA_STC> = NetworkTable::Angles;
template <>
inline constexpr NetworkTable TableOf<EDGEDATA_STC> = NetworkTable::Edges;

// Calls visit(number) for every point number of a row.
template <typename Row, typename Visit>
void VisitNumbers(Row& row, Visit visit)
{
    for (const auto& field : FieldsOf<std::remove_const_t<Row>>())
        if (field.IsNumber())
            visit(row.*field.Text());
}

// Longer point numbers and codes are cut to this many characters.
inline constexpr std::size_t NetworkTextLength = 31;

} // namespace qv
