// Topcon GTS-700: a keyword and its fields on every line. Observations belong to the point that was named last.
#include "core/fieldbook/freestations.h"
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "core/fieldbook/sight.h"
#include "core/fieldbook/zenithangles.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double grads = 200 / std::numbers::pi;

class Gts700Lines : public qv::FieldBookLines
{
private:
    struct Fields
    {
        std::array<std::string_view, 3> texts;
        std::size_t count = 0;
    };

    // To the right of the reflector, as it is seen from the station.
    struct Offset
    {
        std::size_t record;
        double right;
    };

    bool Take(std::string_view line) override
    {
        line = StrTrimLeftChar(line, ' ');
        const std::size_t end = line.find(' ');
        const std::string keyword = qv::ToUpper(line.substr(0, end));
        const Fields fields = Split(end == line.npos ? std::string_view() : StrTrimLeftChar(line.substr(end), ' '));
        return SetUnits(keyword, fields) || AddPoint(keyword, fields) || AddObservation(keyword, fields) ||
               IsRemark(keyword, fields);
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

    // What tells of the job and the instrument, under many names. Observations hold several numbers.
    static bool IsRemark(std::string_view keyword, const Fields& fields)
    {
        constexpr std::string_view settings[] = {"PTL_OFF", "MLM",  "JOB", "NAME",  "INST", "DATE",
                                                 "TIME",    "NOTE", "REM", "SCALE", "ATMOS"};
        constexpr std::string_view observations[] = {"XYZ", "BKB", "BS", "FS",     "SS",     "STN",
                                                     "HV",  "SD",  "HD", "OFFSET", "RES_OBS"};
        const auto isNumber = [](std::string_view text) { return qv::NumberIn(text).has_value(); };
        return std::ranges::count(settings, keyword) > 0 ||
               (std::ranges::count(observations, keyword) == 0 && std::ranges::count_if(fields.texts, isNumber) < 2);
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
            AddStation(std::move(record));
            return true;
        } else if (keyword == "BKB") {
            record.direction = Angle(third);
        } else if (keyword == "FS" || keyword == "SS") {
            record.kind = keyword == "SS" ? RegisterKind::Measured : RegisterKind::Reference;
            record.targetHeight = Length(second);
            record.code = qv::PointCode(third);
        } else if (keyword == "RES_OBS") {
            resection_ = resection_.value_or(records_.size());
            record.targetHeight = Length(second);
        } else {
            return false;
        }
        EndHeading();
        named_ = records_.size();
        records_.push_back(std::move(record));
        return true;
    }

    // Some instruments repeat the heading of a sighting above the place that they computed from it.
    void EndHeading()
    {
        heading_ = {};
        if (records_.empty() || named_ + 1 != records_.size() || records_.back().kind == RegisterKind::Station)
            return;
        REGISTERDATA_STC place = std::move(records_.back());
        records_.pop_back(); // TakeOwnPlace compares with the last one
        if (!TakeOwnPlace(place))
            records_.push_back(std::move(place));
    }

    // A resection names the station behind the points that it was computed from; its place is before them.
    void AddStation(REGISTERDATA_STC station)
    {
        EndHeading();
        named_ = records_.size();
        if (const auto oldest = std::exchange(resection_, std::nullopt)) {
            const auto observations = std::span(records_).subspan(behindStation_);
            named_ = behindStation_ + qv::FirstOfResection(observations, *oldest - behindStation_, station);
        }
        behindStation_ = named_ + 1;
        records_.insert(records_.begin() + static_cast<std::ptrdiff_t>(named_), std::move(station));
    }

    bool AddObservation(std::string_view keyword, const Fields& fields)
    {
        if (records_.empty() || fields.count < 2 || !BelongsToHeading(keyword, fields))
            return false;
        REGISTERDATA_STC& named = records_[named_];
        const auto& [first, second, third] = fields.texts;
        const auto setAngles = [&] {
            named.direction = Angle(first);
            named.vertKind = RegisterVertical::Elevation;
            named.vert = Angle(second);
        };
        if (keyword == "HV") {
            if (named.dist.empty())
                setAngles();
        } else if (fields.count < 3) {
            return false;
        } else if (keyword == "XYZ") {
            // Before the sighting stands what was known of the point, behind it what the instrument computed.
            const bool isComputed = !named.dist.empty();
            if (isComputed && !named.x.empty())
                return true;
            named.x = Length(first);
            named.y = Length(second);
            named.h = Length(third);
            named.recorded = isComputed;
        } else if (keyword == "SD") {
            setAngles();
            named.distKind = RegisterDistance::Slope;
            named.dist = Length(third);
        } else if (keyword == "HD") {
            named.direction = Angle(first);
            named.distKind = RegisterDistance::Horizontal;
            named.dist = Length(second);
            SetRise(named, Length(third));
        } else if (keyword == "OFFSET") {
            const auto right = qv::NumberIn(Length(second));
            if (named.dist.empty() || named.direction.empty() || !right)
                return false;
            offsets_.push_back({named_, *right});
        } else {
            return false;
        }
        return true;
    }

    // The same line again, a sighting below a station or another direction: the heading of another point was lost in
    // the transfer, and all that follows is that point's.
    bool BelongsToHeading(std::string_view keyword, const Fields& fields)
    {
        constexpr double twoPointings = 0.1; // at one target, grads
        const REGISTERDATA_STC& named = records_[named_];
        const bool isSighting = keyword == "HV" || keyword == "SD" || keyword == "HD";
        std::string line(keyword);
        if (keyword == "XYZ" && !named.dist.empty())
            line += " computed";
        heading_.isLost |= std::ranges::count(heading_.lines, line) > 0;
        if (isSighting) {
            const auto direction = qv::NumberIn(Angle(fields.texts[0]));
            const double turned = direction.value_or(0) - heading_.direction.value_or(direction.value_or(0));
            heading_.isLost |= named.kind == RegisterKind::Station ||
                               std::abs(std::remainder(turned, qv::CircleInGrads)) > twoPointings;
            heading_.direction = direction;
        }
        heading_.lines.push_back(std::move(line));
        return !heading_.isLost;
    }

    // From the axis of the telescope to the reflector: not yet the height difference of the points, whose heights of
    // instrument and reflector may still be put right. So it stays what it was measured as, an angle.
    static void SetRise(REGISTERDATA_STC& record, const std::string& rise)
    {
        const auto up = qv::NumberIn(rise);
        const auto length = qv::NumberIn(record.dist);
        if (!up || !length || *length <= 0)
            return;
        record.vertKind = RegisterVertical::Zenith;
        record.vert = qv::FormatFixed(std::atan2(*length, *up) * grads, 6);
    }

    void End() override
    {
        EndHeading();
        qv::RecogniseZenithAngles(records_);
        for (const Offset& offset : offsets_)
            MoveSideways(records_[offset.record], offset.right);
    }

    // Level: the height difference stays.
    static void MoveSideways(REGISTERDATA_STC& record, double right)
    {
        const qv::Sight sight = qv::SightOf(record);
        if (!sight.direction || !sight.length || *sight.length <= 0)
            return;
        const double length = std::hypot(*sight.length, right);
        record.direction = qv::FormatFixed(*sight.direction + std::atan2(right, *sight.length) * grads, 5);
        record.distKind = RegisterDistance::Horizontal;
        record.dist = qv::FormatFixed(length, 3);
        if (sight.zenith) {
            const double rise = *sight.length / std::tan(*sight.zenith / grads);
            record.vertKind = RegisterVertical::Zenith;
            record.vert = qv::FormatFixed(std::atan2(length, rise) * grads, 6);
        }
    }

    char lengthUnit_ = 'M';
    char angleUnit_ = 'G';
    std::size_t named_ = 0; // the record that the following lines speak of
    struct
    {
        std::vector<std::string> lines;
        std::optional<double> direction;
        bool isLost = false; // the lines speak of another point
    } heading_;
    std::size_t behindStation_ = 0;        // the first observation of the last one
    std::optional<std::size_t> resection_; // its first sighting
    std::vector<Offset> offsets_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadGts700File(std::string_view bytes)
{
    return Gts700Lines().ReadWhole(bytes);
}
