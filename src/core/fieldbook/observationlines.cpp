/*
 * Turns records into lines of fields, each ended by a tab, and back again. Writing and reading
 * both go through ForEachField, so they cannot disagree about the order. Texts are written as they
 * are, without escaping, so none may contain a tab or a line break.
 */
#include "core/fieldbook/observationlines.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/numbers.h"

#include <type_traits>
#include <utility>

namespace {

constexpr char separator = '\t';             // entry fields take none
constexpr std::string_view onlyHeight = "H"; // behind the last field

// The second argument of visit is the greatest value allowed; for texts it only has the matching
// type. A new enumerator at the end of a kind needs its limit raised here, and another order would
// make lines that were kept unreadable.
template <typename Record, typename Visit>
void ForEachField(Record& record, Visit visit)
{
    visit(record.kind, RegisterKind::Reference);
    visit(record.distKind, RegisterDistance::Slope);
    visit(record.vertKind, RegisterVertical::Elevation);
    visit(record.heightSource, RegisterHeight::HAndUpper);
    for (auto* flag : {&record.computed, &record.recorded, &record.stored})
        visit(*flag, true);
    for (auto* text :
         {&record.code, &record.number, &record.dist, &record.direction, &record.vert, &record.x, &record.y, &record.h,
          &record.targetHeight, &record.instrHeight, &record.mpv, &record.mp, &record.object})
        visit(*text, std::string());
}

} // namespace

std::string qv::WriteObservationLines(const Observations& records)
{
    std::string text;
    for (const REGISTERDATA_STC& record : records) {
        ForEachField(record, [&text]<typename Field>(const Field& field, const Field&) {
            if constexpr (std::is_same_v<Field, std::string>)
                text += field;
            else
                text += std::to_string(static_cast<int>(field));
            text += separator;
        });
        text += record.onlyHeight ? onlyHeight : std::string_view();
        text += '\n';
    }
    return text;
}

qv::Observations qv::ReadObservationLines(std::string_view text)
{
    Observations records;
    LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        REGISTERDATA_STC record;
        bool isWhole = true;
        ForEachField(record, [&]<typename Field>(Field& field, const Field& last) {
            const std::size_t end = line.find(separator);
            const std::string_view part = line.substr(0, end);
            // Once a separator is missing the line stays not whole, and the record is dropped
            // below.
            isWhole = isWhole && end != std::string_view::npos;
            line.remove_prefix(isWhole ? end + 1 : 0);
            if constexpr (std::is_same_v<Field, std::string>) {
                field = part;
            } else {
                const auto number = ParseInteger(part);
                // Checked before the cast, so that no value outside the enumeration gets in: a
                // distance kind of 3 is beyond Slope, which is 2, and spoils the whole line.
                isWhole = isWhole && number && *number >= 0 && *number <= static_cast<long long>(last);
                field = isWhole ? static_cast<Field>(*number) : Field();
            }
        });
        record.onlyHeight = line == onlyHeight;
        record.stored &= !record.object.empty(); // nobody could tell whether this job has it
        if (isWhole)
            records.push_back(std::move(record));
    }
    return records;
}
