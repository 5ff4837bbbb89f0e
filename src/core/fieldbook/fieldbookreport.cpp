/*
 * Writes the records of a field book as a table with Polish headings. BeginFieldBookReport puts
 * the title and the format, opens the table and fills its grey head; AddReportRow then adds one
 * row for a record, so it has to come after. The small functions in between turn kinds into words
 * and shorten numbers, and a kind they have no word for leaves its cell empty.
 */
#include "core/fieldbook/fieldbookreport.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

namespace {

// The fifteen columns stand in the order in which AddReportRow puts its cells. Nothing ties the
// two together, so a column added or moved here must be changed there as well.
constexpr std::string_view headings[] = {
    "Obiekt", "Kod", "Numer", "Rodzaj odl.", "Odległość"_pl,     "Kierunek", "Typ danych", "Wartość"_pl,
    "X",      "Y",   "H",     "Wys. lustra", "Wys. instrumentu", "Mp/v",     "mp"};

std::string_view KindText(RegisterKind kind)
{
    return kind == RegisterKind::Station     ? "stanowisko tachimet."
           : kind == RegisterKind::Reference ? "punkt nawiązania"_pl
                                             : std::string_view();
}

std::string_view DistanceText(RegisterDistance kind)
{
    return kind == RegisterDistance::Horizontal ? "zredukowana"
           : kind == RegisterDistance::Slope    ? "niezredukowana"
                                                : std::string_view();
}

std::string_view VerticalText(RegisterVertical kind)
{
    return kind == RegisterVertical::HeightDifference ? "przewyższenie"_pl
           : kind == RegisterVertical::Zenith         ? std::string_view("kąt zenitalny"_pl)
           : kind == RegisterVertical::Elevation      ? std::string_view("kąt pionowy"_pl)
                                                      : std::string_view();
}

} // namespace

void qv::BeginFieldBookReport(CQvReport& report, std::string_view formatName)
{
    report.PutText("Raport z wczytywania danych z pomiaru tachimetrycznego", {.style = CQvReport::Bold});
    report.PutText(Format("Format pliku danych: '%s'", formatName));
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const std::string_view heading : headings)
        report.Cell(heading, {.isHeader = true});
}

std::string qv::CoordinateText(std::string_view text, int decimals)
{
    const auto value = NumberIn(text);
    return value ? FormatFixed(*value, decimals) : std::string(text);
}

// The result is a view into the text that was passed in, so that text has to outlive it.
// "12.34560000" becomes "12.3456" and "1.50000000" becomes "1.5000", while "12.345678" stays, as
// it does not end with a zero.
std::string_view qv::ReadingText(std::string_view text)
{
    constexpr std::size_t decimals = 4;
    const std::size_t point = text.find('.');
    // A text without a point must be ruled out first: npos + 1 + 4 wraps round to 4, and "120000"
    // would lose its zeros.
    while (point != std::string_view::npos && text.size() > point + 1 + decimals && text.ends_with('0'))
        text.remove_suffix(1);
    return text;
}

void qv::AddReportRow(CQvReport& report, const REGISTERDATA_STC& record, int decimals)
{
    report.Row();
    for (const std::string_view text :
         {KindText(record.kind), std::string_view(record.code), std::string_view(record.number),
          DistanceText(record.distKind), ReadingText(record.dist), ReadingText(record.direction),
          VerticalText(record.vertKind), ReadingText(record.vert)})
        report.Cell(text);
    for (const std::string& coordinate : {record.x, record.y, record.h})
        report.Cell(CoordinateText(coordinate, decimals), {.across = CQvReport::Right});
    report.Cell(ReadingText(record.targetHeight));
    report.Cell(ReadingText(record.instrHeight));
    // The last two columns stay empty for measured points; the other kinds show what the record
    // holds.
    const bool isMeasured = record.kind == RegisterKind::Measured;
    report.Cell(isMeasured ? std::string_view() : TrimRight(record.mpv));
    report.Cell(isMeasured ? std::string_view() : TrimRight(record.mp));
}
