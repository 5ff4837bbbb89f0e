// Topcon GTS-700: a keyword and its fields on every line. Observations belong to the point that was named last.
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

class Gts700Lines : public qv::FieldBookLines
{
private:
    struct Fields
    {
        std::array<std::string_view, 3> texts;
        std::size_t count = 0;
    };

    bool Take(std::string_view line) override
    {
        line = StrTrimLeftChar(line, ' ');
        const std::size_t end = line.find(' ');
        const std::string keyword = qv::ToUpper(line.substr(0, end));
        const Fields fields = Split(end == line.npos ? std::string_view() : StrTrimLeftChar(line.substr(end), ' '));
        const std::string previous = std::exchange(previous_, std::string(line.substr(0, end)));
        return SetUnits(keyword, fields) || AddPoint(keyword, fields) || AddObservation(keyword, fields, previous) ||
               keyword == "PTL_OFF" || keyword == "MLM";
    }

    static Fields Split(std::string_view text)
    {
        Fields fields;
        while (fields.count < fields.texts.size() && text.data()) {
            const std::size_t comma = text.find(',');
            fields.texts[fields.count++] = text.substr(0, comma);
            text = comma == text.npos ? std::string_view() : text.substr(comma + 1);
        }
        return fields;
    }

    std::string Length(std::string_view text) const { return RegDistText2Metre(text, lengthUnit_); }
    std::string Angle(std::string_view text) const { return RegAngleText2Grad(text, angleUnit_); }

    bool SetUnits(std::string_view keyword, const Fields& fields)
    {
        if (keyword != "UNITS" || fields.count < 2)
            return false;
        const auto& [length, angle, unused] = fields.texts;
        if (length.starts_with('M') || length.starts_with('F'))
            lengthUnit_ = length.front();
        if (angle.starts_with('G') || angle.starts_with('D'))
            angleUnit_ = angle.front();
        return true;
    }

    bool AddPoint(std::string_view keyword, const Fields& fields)
    {
        const auto& [number, second, third] = fields.texts;
        REGISTERDATA_STC record{.kind = RegisterKind::Reference, .number = qv::PointNumber(number)};
        if (keyword == "BS" && fields.count >= 2) {
            record.targetHeight = Length(second);
        } else if (fields.count < 3) {
            return false;
        } else if (keyword == "STN") {
            record.kind = RegisterKind::Station;
            record.instrHeight = Length(second);
            if (reserved_) {
                records_[*std::exchange(reserved_, std::nullopt)] = std::move(record);
                return true;
            }
        } else if (keyword == "BKB") {
            record.direction = Angle(third);
        } else if (keyword == "FS" || keyword == "SS") {
            record.kind = keyword == "SS" ? RegisterKind::Measured : RegisterKind::Reference;
            record.targetHeight = Length(second);
            record.code = qv::PointCode(third);
        } else if (keyword == "RES_OBS") {
            ReserveStation();
            record.targetHeight = Length(second);
        } else {
            return false;
        }
        records_.push_back(std::move(record));
        return true;
    }

    // A resection names the station behind the points that it was computed from; its place is before them.
    void ReserveStation()
    {
        if (reserved_)
            return;
        reserved_ = records_.size();
        records_.emplace_back();
    }

    bool AddObservation(std::string_view keyword, const Fields& fields, std::string_view previous)
    {
        if (records_.empty() || fields.count < 2)
            return false;
        REGISTERDATA_STC& last = records_.back();
        const auto& [first, second, third] = fields.texts;
        const auto setAngles = [&] {
            last.direction = Angle(first);
            last.vertKind = RegisterVertical::Elevation;
            last.vert = Angle(second);
        };
        if (keyword == "HV") {
            setAngles();
        } else if (fields.count < 3) {
            return false;
        } else if (keyword == "XYZ") {
            last.x = Length(first);
            last.y = Length(second);
            last.h = Length(third);
        } else if (keyword == "SD") {
            setAngles();
            last.distKind = RegisterDistance::Slope;
            last.dist = Length(third);
        } else if (keyword == "HD") {
            last.direction = Angle(first);
            last.distKind = RegisterDistance::Horizontal;
            last.dist = Length(second);
            last.vertKind = RegisterVertical::HeightDifference;
            last.vert = Length(third);
        } else if (keyword == "OFFSET" && (previous == "SD" || previous == "HD")) {
            return MoveSideways(last, Length(second));
        } else {
            return false;
        }
        return true;
    }

    static bool MoveSideways(REGISTERDATA_STC& record, std::string_view offsetText)
    {
        const auto distance = qv::NumberIn(record.dist);
        const auto direction = qv::NumberIn(record.direction);
        const auto offset = qv::NumberIn(offsetText);
        if (!distance || !direction || !offset)
            return false;
        constexpr double grads = 200 / std::numbers::pi;
        record.dist = qv::FormatFixed(std::hypot(*distance, *offset), 3);
        record.direction = qv::FormatFixed(*direction + std::atan2(*offset, *distance) * grads, 5);
        return true;
    }

    char lengthUnit_ = 'M';
    char angleUnit_ = 'G';
    std::string previous_; // keyword, as it was written
    std::optional<std::size_t> reserved_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadGts700File(std::string_view bytes)
{
    return Gts700Lines().Read(bytes);
}
