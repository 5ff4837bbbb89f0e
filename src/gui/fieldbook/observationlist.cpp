/*
 * Shows observations as rows of a virtual list that keeps no copies: GetDisplayInfo makes a cell
 * from the record at the moment it is asked for. The records belong to the owner, who must call
 * ShowRecords after changing them, so that the number of rows fits again. PictureOf sorts a record
 * into one of the picture kinds, and both the icon and its tooltip follow from that, so they
 * agree. The error limit has a say only in that choice, which is why a new limit needs no more
 * than a refresh.
 */
#include "gui/fieldbook/observationlist.h"

#include "core/fieldbook/fieldbookreport.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/trim.h"

using namespace Qt::StringLiterals;

namespace {

// The values serve as column numbers, so their order must be that of the add calls in the
// constructor, from Object as 0 to MeanError as 15. A column put into one place only would shift
// the contents of those behind it.
enum Column
{
    Object,
    Code,
    Number,
    DistanceKind,
    Dist,
    Direction,
    VerticalKind,
    Vertical,
    X,
    Y,
    H,
    HeightSource,
    TargetHeight,
    InstrumentHeight,
    Deviation,
    MeanError
};

// Kinds other than these two give an empty cell, as for a record without a distance.
std::string DistanceName(RegisterDistance kind)
{
    return kind == RegisterDistance::Horizontal ? "Zredukowana"
           : kind == RegisterDistance::Slope    ? "Niezredukowana"
                                                : "";
}

std::string VerticalName(RegisterVertical kind)
{
    switch (kind) {
    case RegisterVertical::HeightDifference:
        return "Przewyższenie"_pl;
    case RegisterVertical::Zenith:
        return "Kąt zenitalny"_pl;
    case RegisterVertical::Elevation:
        return "Kąt pionowy"_pl;
    default:
        return {};
    }
}

std::string HeightName(RegisterHeight source)
{
    // The value of the enumeration is the index, without a check of the range. A new height source
    // needs its entry here, in the same position.
    constexpr const char* names[] = {"", "H", "RZG", "RZD", "H+RZG"};
    return names[static_cast<std::size_t>(source)];
}

} // namespace

// The pictures stand in the order of the enumeration Picture, which indexes them; a new kind needs
// its icon at the matching position.
ObservationList::ObservationList(const qv::Observations& records, QWidget* parent)
    : CQvListCtrlEx(parent),
      records_(records), pictures_{
                             QIcon(u":/icons/kind-point.svg"_s),         QIcon(u":/icons/survey-station.svg"_s),
                             QIcon(u":/icons/survey-reference.svg"_s),   QIcon(u":/icons/survey-station-bad.svg"_s),
                             QIcon(u":/icons/survey-point-typed.svg"_s), QIcon(u":/icons/survey-point-stored.svg"_s)}
{
    // The order of the observations means something: it cannot be changed by sorting.
    const auto add = [this](const QString& title, int width, bool right = false, const QString& tip = {}) {
        InsertColumn({.title = title, .width = width, .sortAs = SortAs::Nothing, .right = right, .tooltip = tip});
    };
    add(u"Obiekt"_s, 46);
    add(u"Kod"_s, 70);
    add(u"Numer"_s, 70);
    add(u"Rodzaj odl."_s, 108);
    add(u"Odległość"_s, 74, true);
    add(u"Kierunek"_s, 74, true);
    add(u"Typ danych"_s, 92);
    add(u"Wartość"_s, 74, true);
    add(u"X"_s, 88, true);
    add(u"Y"_s, 88, true);
    add(u"Wysokość"_s, 70, true);
    add(u"Wys.do"_s, 54);
    add(u"W. lustra"_s, 62, true);
    add(u"W. instrumentu"_s, 100, true);
    add(u"Mp/v"_s, 58, true, u"Błąd średni nawiązania stanowiska, odchyłka punktu nawiązania [g]"_s);
    add(u"mp"_s, 58, true, u"Błąd średni kierunku nawiązania [g]"_s);
}

void ObservationList::SetErrorLimit(std::optional<double> limit)
{
    limit_ = limit;
    Refresh();
}

void ObservationList::ShowRecords(const std::vector<int>& selected)
{
    // One row more than there are records: with 5 of them there are 6 rows, and row 5 is the empty
    // one. The size comes first, because the selection may name a row that is new.
    UpdateVirtualSize(static_cast<int>(records_.size()) + 1);
    SetSelected(selected);
    // The focus takes a position in the view, while the selection is given in data rows, hence the
    // conversion.
    if (!selected.empty())
        SetFocusedRow(GetViewPos(selected.back()));
}

ObservationList::Picture ObservationList::PictureOf(const REGISTERDATA_STC& record) const
{
    if (record.kind == RegisterKind::Station)
        return limit_ && qv::NumberIn(record.mpv).value_or(0) > *limit_ ? BadStation : Station;
    if (record.kind == RegisterKind::Reference)
        return Reference;
    // This test precedes the one for coordinates, as a stored point has them too and would
    // otherwise look like one from the file.
    if (record.object)
        return Stored;
    // Coordinates that were not computed must have come with the record, from the file or by
    // typing.
    return !record.computed && qv::HasCoordinates(record) ? OwnCoordinates : Measured;
}

QString ObservationList::GetItemTooltipText(int dataRow, int column)
{
    // Only the pictures need explaining. The empty row has no record and must be turned away
    // before the index is used.
    if (column != Object || dataRow < 0 || dataRow >= static_cast<int>(records_.size()))
        return CQvListCtrlEx::GetItemTooltipText(dataRow, column);
    switch (PictureOf(records_[static_cast<std::size_t>(dataRow)])) {
    case Station:
        return u"Stanowisko"_s;
    case BadStation:
        return u"Stanowisko, którego błąd nawiązania przekracza podaną wartość"_s;
    case Reference:
        return u"Punkt nawiązania"_s;
    case Stored:
        return u"Punkt zapisany na mapie"_s;
    case OwnCoordinates:
        return u"Punkt ze współrzędnymi z pliku"_s;
    default:
        return u"Punkt pomierzony"_s;
    }
}

ListCell ObservationList::GetDisplayInfo(int dataRow, int column)
{
    // The empty row has the index records_.size() and no record behind it.
    if (dataRow >= static_cast<int>(records_.size()))
        return {};
    const REGISTERDATA_STC& record = records_[static_cast<std::size_t>(dataRow)];
    switch (column) {
    case Object:
        return {.icon = pictures_[PictureOf(record)]};
    case Code:
        return {record.code};
    case Number:
        return {record.number};
    case DistanceKind:
        return {DistanceName(record.distKind)};
    case Dist:
        return {std::string(qv::ReadingText(record.dist))};
    case Direction:
        return {std::string(qv::ReadingText(record.direction))};
    case VerticalKind:
        return {VerticalName(record.vertKind)};
    case Vertical:
        return {std::string(qv::ReadingText(record.vert))};
    case X:
        return {qv::CoordinateText(record.x, decimals_)};
    case Y:
        return {qv::CoordinateText(record.y, decimals_)};
    case H:
        return {qv::CoordinateText(record.h, decimals_)};
    case HeightSource:
        return {HeightName(record.heightSource)};
    case TargetHeight:
        return {std::string(qv::ReadingText(record.targetHeight))};
    case InstrumentHeight:
        return {std::string(qv::ReadingText(record.instrHeight))};
    case Deviation:
        // One column serves two meanings: the mean error for a station, the deviation for a
        // reference point, as the tooltip of its heading says.
        return {std::string(qv::TrimRight(record.mpv))};
    case MeanError:
        // Records of other kinds may carry a value in mp too, but it is shown for references only.
        return {std::string(record.kind == RegisterKind::Reference ? qv::TrimRight(record.mp) : std::string_view())};
    default:
        return {};
    }
}
