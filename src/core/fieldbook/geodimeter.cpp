// Geodimeter: a label number and its value on every line.
#include "core/coretext.h"
#include "core/fieldbook/readers.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <bitset>

namespace {

// Take splits a line into label and value. The labels of a station, a point and a reference finish
// the record before and begin another in record_, and the labels behind them fill it. A record
// reaches records_ only through End, which StartPoint calls for the one before. Units and
// instrument height outlast a record, so the order of the lines matters.
class GeodimeterLines : public qv::FieldBookLines
{
private:
    static constexpr int LabelCount = 100;
    // The labels named Other fill the same fields as their plain namesakes, but count as labels of
    // their own: both may stand under one heading, and the later value holds.
    enum Label : int
    {
        Station = 2,
        InstrumentHeight = 3,
        Code = 4,
        Point = 5,
        TargetHeight = 6,
        Direction = 7,
        ZenithAngle = 8,
        SlopeLength = 9,
        HeightDifference = 10,
        HorizontalLength = 11,
        ReferenceDirection = 21,
        Units = 23,
        OtherZenithAngle = 26,
        OtherDirection = 27,
        OtherHorizontalLength = 28,
        OtherHeightDifference = 29,
        X = 37,
        Y = 38,
        H = 39,
        Reference = 62,
        OtherX = 67,
        OtherY = 68,
        OtherH = 69
    };

    bool Take(std::string_view line) override
    {
        line = qv::Trim(line, " \t");
        const std::size_t equals = line.find('=');
        if (equals == line.npos || equals == 0)
            return false;
        const auto label = qv::ParseInteger(line.substr(0, equals));
        // Clamping keeps a huge label from wrapping in the cast to int. Whatever lies above 99
        // becomes 100, which no case knows and TakeValue answers with false.
        return label && *label >= 0 &&
               TakeValue(static_cast<int>(std::clamp<long long>(*label, 0, LabelCount)), line.substr(equals + 1));
    }

    void End() override
    {
        if (!isPending_)
            return;
        // This is the index that the station is about to get, so it must be taken before the push.
        if (record_.kind == RegisterKind::Station)
            station_ = records_.size();
        else if (record_.instrHeight.empty())
            record_.instrHeight = instrHeight_;
        records_.push_back(std::move(record_));
    }

    bool TakeValue(int label, std::string_view value)
    {
        // Headings and units are dealt with before BelongsToHeading, so they are accepted even
        // when a heading was lost. A heading is what ends that state.
        switch (label) {
        case Station:
            return StartPoint(RegisterKind::Station, value);
        case Point:
            return StartPoint(RegisterKind::Measured, value);
        case Reference:
            return StartPoint(RegisterKind::Reference, value);
        case Units:
            return value.empty() || SetUnits(value);
        default:
            if (!BelongsToHeading(label))
                return false;
            // A label that is not used here is accepted without making the record pending, so a
            // point with nothing but such labels is never pushed.
            isPending_ |= SetValue(label, value);
            return label < LabelCount; // those not used here are still labels; 0 is a remark
        }
    }

    // The same label again, or a sighting below a station: the heading of another point was lost in the transfer, and
    // all that follows is that point's.
    bool BelongsToHeading(int label)
    {
        // Only these four cannot stand below a station. Those in the second list may, but each
        // only once under a heading. Labels in neither list, such as the instrument height, may be
        // repeated and pass even when the heading is lost.
        constexpr int sightings[] = {Direction, ZenithAngle, SlopeLength, HorizontalLength};
        constexpr int others[] = {Code,
                                  TargetHeight,
                                  HeightDifference,
                                  ReferenceDirection,
                                  OtherZenithAngle,
                                  OtherDirection,
                                  OtherHorizontalLength,
                                  OtherHeightDifference,
                                  X,
                                  Y,
                                  H,
                                  OtherX,
                                  OtherY,
                                  OtherH};
        const bool isSighting = std::ranges::count(sightings, label) > 0;
        if (!isSighting && std::ranges::count(others, label) == 0)
            return true;
        // After 5=12, 7=100 and 9=25.3, a second 7=120 is refused, and so are the listed labels
        // behind it until the next heading; otherwise they would overwrite the values of point 12.
        // Only listed labels get here, so the index stays within the bitset.
        isHeadingLost_ |=
            told_[static_cast<std::size_t>(label)] || (isSighting && record_.kind == RegisterKind::Station);
        told_.set(static_cast<std::size_t>(label));
        return !isHeadingLost_;
    }

    bool StartPoint(RegisterKind kind, std::string_view number)
    {
        // The program for setting up computes the station's place first, and names the station behind it.
        const bool isAnnounced = kind == RegisterKind::Station && record_.kind == RegisterKind::Measured &&
                                 record_.direction.empty() && record_.dist.empty() && record_.number == number;
        // When the station was announced, End is left out, so that the record with the computed
        // place does not become a measured point beside the station.
        if (!isAnnounced)
            End();
        // The height typed at the station before must not reach the points of this one.
        if (kind == RegisterKind::Station)
            instrHeight_.clear();
        record_ = {.kind = kind, .number = qv::PointNumber(number)};
        told_.reset();
        isHeadingLost_ = false;
        // A station counts without any data, too: the points behind it were observed from there.
        isPending_ = kind == RegisterKind::Station;
        return true;
    }

    bool SetValue(int label, std::string_view value)
    {
        // A record has room for one length and one vertical value, so the later one replaces the
        // former together with its kind: a slope length followed by a horizontal one leaves the
        // horizontal one.
        const auto setDistance = [&](RegisterDistance kind) {
            record_.distKind = kind;
            record_.dist = Length(value);
        };
        const auto setVertical = [&](RegisterVertical kind, std::string text) {
            record_.vertKind = kind;
            record_.vert = std::move(text);
        };
        switch (label) {
        case InstrumentHeight:
            SetInstrumentHeight(Length(value));
            return true;
        case Code:
            record_.code = qv::PointCode(value);
            return true;
        case TargetHeight:
            record_.targetHeight = Length(value);
            return true;
        case ReferenceDirection:
            // Elsewhere this label does not touch the direction that was measured.
            if (record_.kind != RegisterKind::Reference)
                return false;
            [[fallthrough]];
        case Direction:
        case OtherDirection:
            record_.direction = Angle(value);
            return true;
        case ZenithAngle:
        case OtherZenithAngle:
            setVertical(RegisterVertical::Zenith, Angle(value));
            return true;
        case SlopeLength:
            setDistance(RegisterDistance::Slope);
            return true;
        case HeightDifference:
        case OtherHeightDifference:
            setVertical(RegisterVertical::HeightDifference, Length(value));
            return true;
        case HorizontalLength:
        case OtherHorizontalLength:
            setDistance(RegisterDistance::Horizontal);
            return true;
        case X:
        case OtherX:
            record_.x = value;
            // Before the length stands what was known of the point, behind it what the instrument computed.
            record_.recorded = !record_.dist.empty();
            return true;
        case Y:
        case OtherY:
            record_.y = value;
            return true;
        case H:
        case OtherH:
            record_.h = value;
            return true;
        default:
            return false;
        }
    }

    // Often it is typed only after the backsight. It holds for the station and for all that follows.
    void SetInstrumentHeight(std::string height)
    {
        record_.instrHeight = height;
        // A height typed right under the station's heading stays with the station's record.
        // instrHeight_ was cleared by that heading and remains empty.
        if (record_.kind == RegisterKind::Station)
            return;
        // A station that already has a height keeps it; a height typed later then holds only from
        // the present record on.
        if (station_ && records_[*station_].instrHeight.empty())
            records_[*station_].instrHeight = height;
        instrHeight_ = std::move(height);
    }

    static std::string Multiplied(std::string_view value, double factor, int decimals)
    {
        // Without a conversion the text keeps the digits that the recorder wrote. Otherwise it is
        // written anew, and becomes empty if it is no number: a length of "100" in feet gives
        // "30.4800", an angle of "90" degrees "100.00000000" gon.
        if (factor == 1)
            return std::string(value);
        const auto number = qv::NumberIn(value);
        return number ? qv::FormatFixed(*number * factor, decimals) : std::string();
    }

    std::string Length(std::string_view value) const { return Multiplied(value, lengthFactor_, 4); }
    std::string Angle(std::string_view value) const { return Multiplied(value, angleFactor_, 8); }

    // The last sign is the unit of angles, the one before that of lengths.
    bool SetUnits(std::string_view value)
    {
        // The value must not be empty here, which TakeValue sees to. A single sign leaves the
        // length as '\0', which is refused with an empty text in the message.
        const char angle = value.back();
        const char length = value.size() > 1 ? value[value.size() - 2] : '\0';
        const auto refuse = [&](int text, char sign) {
            refusal_ = CQvError(qv::Format(qv::CoreText(text), std::string_view(&sign, sign == '\0' ? 0 : 1)))
                           .SetErrFileAndLine();
            return false;
        };
        if (angle != '1' && angle != '3')
            return refuse(6043, angle);
        if (length != '1' && length != '2')
            return refuse(6044, length);
        // With "23" angles are multiplied by 400/360 and lengths by 0.3048. The factors work on
        // the lines that follow; what was read before stays as it is.
        angleFactor_ = angle == '1' ? 1 : 400. / 360;
        lengthFactor_ = length == '1' ? 1 : 0.3048;
        return true;
    }

    REGISTERDATA_STC record_;
    bool isPending_ = false;       // the record holds data
    std::bitset<LabelCount> told_; // the labels of the record
    bool isHeadingLost_ = false;
    // An index and not a pointer, as records_ may move its contents when it grows.
    std::optional<std::size_t> station_;
    std::string instrHeight_; // typed behind the station
    double lengthFactor_ = 1;
    double angleFactor_ = 1;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadGeodimeterFile(std::string_view bytes)
{
    return GeodimeterLines().ReadWhole(bytes);
}
