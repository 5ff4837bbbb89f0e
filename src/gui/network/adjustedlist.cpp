/*
 * Shows one kind of adjusted observation, angles, azimuths or sides, as a table of points, values,
 * errors and corrections. A pointer to a member of NetworkResults selects the kind and decides the
 * object name, the columns and the rows that Fill takes. Columns are built once, in the
 * constructor, while rows appear only through Fill; Sync merely redraws what is there.
 */
#include "gui/network/adjustedlist.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/numbers.h"

using namespace Qt::StringLiterals;

AdjustedList::AdjustedList(NetworkDesk& desk, Results results)
    : TableList(ColumnsOf(desk, results)), desk_(desk), results_(results)
{
    setObjectName(results == &qv::NetworkResults::angles     ? "adjustedAngles"_L1
                  : results == &qv::NetworkResults::azimuths ? "adjustedAzimuths"_L1
                                                             : "adjustedSides"_L1);
}

// Runs while the base class is being initialised, before desk_ and results_ have values, hence
// static with both passed in.
std::vector<AdjustedList::Column> AdjustedList::ColumnsOf(const NetworkDesk& desk, Results results)
{
    const bool isAngle = results == &qv::NetworkResults::angles;
    const bool isAzimuth = results == &qv::NetworkResults::azimuths;
    std::vector<Column> columns;
    const auto addPoint = [&](const QString& title, std::size_t place) {
        columns.push_back({{.title = title, .width = 95, .sortAs = SortAs::Value, .right = true},
                           [place](const qv::AdjustedRow& row) { return ListCell{row.points[place]}; }});
    };
    const auto addValue = [&](const QString& title, double qv::AdjustedRow::*value) {
        const bool isAngular = isAngle || isAzimuth;
        const qv::NetworkDecimals all = desk.model.GetDecimals();
        const bool isLength = value == &qv::AdjustedRow::observed || value == &qv::AdjustedRow::adjusted;
        // Angles and azimuths use one precision for values and errors alike. For sides, observed
        // and adjusted lengths have their own, while errors and corrections take that of
        // LengthErrors. The number is fixed here, when the columns are built.
        const int decimals = isAngular ? all.angles : isLength ? all.lengths : all.LengthErrors();
        columns.push_back({{.title = title, .width = 100, .sortAs = SortAs::Value, .right = true},
                           [value, decimals, isAngular](const qv::AdjustedRow& row) {
                               // An unset value leaves the cell empty.
                               if (!qv::IsSet(row.*value))
                                   return ListCell{};
                               const double shown = isAngular ? GMShownGrads(row.*value, decimals) : row.*value;
                               return ListCell{qv::FormatFixed(shown, decimals)};
                           }});
    };
    // An angle reads three point numbers, places 0 to 2, the other kinds just places 0 and 1.
    if (isAngle) {
        addPoint(u"Nr (L)"_s, 0);
        addPoint(u"Nr (C)"_s, 1);
        addPoint(u"Nr (P)"_s, 2);
    } else {
        addPoint(u"Nr (P)"_s, 0);
        addPoint(u"Nr (K)"_s, 1);
    }
    const QString unit = isAngle || isAzimuth ? u" [g]"_s : u" [m]"_s;
    const QString name = isAngle ? u"Kąt"_s : isAzimuth ? u"Azymut"_s : u"D"_s;
    const QString error = isAngle ? u"mK"_s : isAzimuth ? u"mA"_s : u"mD"_s;
    addValue(name + unit, &qv::AdjustedRow::observed);
    addValue(error + unit, &qv::AdjustedRow::observedError);
    addValue(name + u" wyr."_s + unit, &qv::AdjustedRow::adjusted);
    addValue(error + u" wyr."_s + unit, &qv::AdjustedRow::adjustedError);
    addValue(u"V"_s + unit, &qv::AdjustedRow::correction);
    addValue(u"mV"_s + unit, &qv::AdjustedRow::correctionError);
    return columns;
}
