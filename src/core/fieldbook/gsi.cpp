// Leica's words of fixed length: index, unit, sign and data.
#include "core/fieldbook/freestations.h"
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Take cuts a line into words and lets each fill the record or contents_. Only when the line is
// complete does AddPoint decide whether it is a station, a known point, a measured one or nothing,
// because the words may come in different orders. The code and the two heights are kept from line
// to line. Stations computed from sightings are inserted before those sightings, so records_ does
// not grow only at its end.
class GsiLines : public qv::FieldBookLines
{
private:
    // What a word tells, by the number that it begins with.
    enum class Told : int
    {
        Number = 11,
        Direction = 21,
        VerticalAngle = 22,
        Orientation = 25,
        SlopeLength = 31,
        HorizontalLength = 32,
        HeightDifference = 33,
        Code = 41,
        X = 81,
        Y = 82,
        H = 83,
        StationX = 84,
        StationY = 85,
        StationH = 86,
        TargetHeight = 87,
        InstrumentHeight = 88
    };

    struct Word
    {
        Told told;
        char unit;
        bool isTyped; // by the surveyor, or loaded into the instrument
        bool isNegative;
        std::string_view data;

        // Nothing if the data is not made of digits. Comparing that with zero gives "unequal",
        // which the tests for zero lengths and coordinates rely on.
        std::optional<std::int64_t> Value() const
        {
            const std::string_view digits = StrTrim(data);
            const auto value = IsDigitsOnly(digits) ? qv::ParseInteger(digits) : std::nullopt;
            return value && isNegative ? -*value : value;
        }
    };

    // What the words of one line speak of, whatever their order.
    struct Contents
    {
        bool isCode = false;
        bool isSighting = false;
        bool isStation = false;
        bool isInstrumentHeight = false;
        bool isOrientation = false; // of a station that was computed from the sightings before
        bool isPlace = false;
        bool isPlaceTyped = false;
        std::string slope;
        std::string horizontal;
        std::string rise; // from the ground below the instrument to that below the reflector
    };

    bool Take(std::string_view line) override
    {
        line = qv::TrimRight(line);
        // The line starts with the code that was read last; a code word in the line itself
        // replaces it.
        REGISTERDATA_STC record{.heightSource = RegisterHeight::H, .code = code_};
        const bool isLong = line.starts_with('*');
        const std::size_t wordLength = isLong ? 23 : 15;
        line.remove_prefix(isLong ? 1 : 0);
        bool isWhole = false; // up to the last word
        bool lacksHeight = false;
        contents_ = {};
        while (!line.empty()) {
            const std::size_t end = std::min(line.find(' '), line.size());
            const std::string_view text = line.substr(0, end);
            const std::optional<Word> word = ToWord(text, wordLength);
            // Set anew for each word, so the last one decides: a line that was cut off gives no
            // point. An unreadable word further ahead is passed over unless it is a maimed value.
            isWhole = word.has_value();
            if (word)
                SetValue(record, *word);
            else if (ForgetHeight(text))
                lacksHeight = true;
            else if (IsMaimedValue(text))
                return false;
            // Behind the last word there is no space to remove, so end + 1 would go past the end
            // of the line.
            line.remove_prefix(std::min(end + 1, line.size()));
        }
        if (isWhole)
            AddPoint(std::move(record));
        // A point whose height was maimed is still added, without that height, but the line is not
        // reported as fully read.
        return isWhole && !lacksHeight;
    }

    // A value of another length was changed with an editor: nobody can say which of its digits is missing.
    static bool IsMaimedValue(std::string_view text)
    {
        // ToWord has already refused the text, so one that begins with two digits has the wrong
        // length. A slope such as "31..00+1234567" has 14 signs instead of 15 and spoils the line,
        // as its value could be wrong by a factor of ten.
        constexpr std::size_t signAt = 6;
        return text.size() > signAt && (text[signAt] == '+' || text[signAt] == '-') &&
               IsDigitsOnly(text.substr(0, 2)) && IsMeasured(static_cast<Told>(qv::LeadingInteger(text.substr(0, 2))));
    }

    // The former one does not hold any more.
    bool ForgetHeight(std::string_view maimed)
    {
        // Take asks this before IsMaimedValue, which is true of heights as well. The other way
        // round the line would be dropped and the old height would go on to the points behind it.
        if (!IsMaimedValue(maimed))
            return false;
        const auto told = static_cast<Told>(qv::LeadingInteger(maimed.substr(0, 2)));
        if (told == Told::TargetHeight)
            targetHeight_.clear();
        else if (told == Told::InstrumentHeight)
            instrHeight_.clear();
        else
            return false;
        return true;
    }

    static bool IsMeasured(Told told)
    {
        switch (told) {
        case Told::Direction:
        case Told::VerticalAngle:
        case Told::SlopeLength:
        case Told::HorizontalLength:
        case Told::HeightDifference:
        case Told::X:
        case Told::Y:
        case Told::H:
        case Told::StationX:
        case Told::StationY:
        case Told::StationH:
        case Told::TargetHeight:
        case Told::InstrumentHeight:
            return true;
        default:
            return false;
        }
    }

    void AddPoint(REGISTERDATA_STC record)
    {
        // An instrument that was told no coordinates may write the number and its height alone.
        const bool isBareStation = contents_.isInstrumentHeight && !record.number.empty();
        record.code = qv::PointCode(record.code);
        // The vertical value has to be settled first, as SetDistance chooses the length by its
        // kind.
        SetVertical(record);
        SetDistance(record);
        // Both coordinates must be present and zero; a missing one does not count as zero.
        if (contents_.isSighting && qv::NumberIn(record.x) == 0 && qv::NumberIn(record.y) == 0) {
            // Without a length the instrument knows no place, and writes zeros.
            contents_.isPlace = false;
            record.x = record.y = record.h = {};
        }
        if (contents_.isStation || (isBareStation && !contents_.isSighting && !contents_.isPlace)) {
            AddStation(std::move(record));
            return;
        }
        if (contents_.isSighting) {
            // What has no length got its place from elsewhere.
            const bool isKnown = contents_.isPlace && (contents_.isPlaceTyped || record.dist.empty());
            record.kind = isKnown ? RegisterKind::Reference : RegisterKind::Measured;
            record.recorded = contents_.isPlace && !contents_.isPlaceTyped;
        } else if (contents_.isPlace) {
            record.kind = RegisterKind::Reference;
            if (!contents_.isPlaceTyped && TakeOwnPlace(record))
                return;
        } else {
            // A line with only a code or a target height adds no record, but what it told is kept
            // for the lines that follow.
            return;
        }
        if (record.kind == RegisterKind::Measured) {
            record.targetHeight = targetHeight_;
            record.instrHeight = instrHeight_;
        }
        records_.push_back(std::move(record));
    }

    // The angle is more exact, but gives no height without those of instrument and reflector. A slope needs it.
    void SetVertical(REGISTERDATA_STC& record) const
    {
        const bool areHeightsKnown = !targetHeight_.empty() && !instrHeight_.empty();
        // The angle stays if both heights are known, if there is no horizontal length to go with
        // the rise, or if the rise turns out to be that of the axis. In the other cases a rise
        // that is there takes its place.
        const bool isAngleEnough =
            !record.vert.empty() && (areHeightsKnown || contents_.horizontal.empty() || IsRiseOfAxis(record.vert));
        if (contents_.rise.empty() || isAngleEnough)
            return;
        record.vertKind = RegisterVertical::HeightDifference;
        record.vert = contents_.rise;
    }

    // Nobody told the instrument the two heights, so that it gives the rise of its own axis: the surveyor types them.
    // From where the angle is counted shows in the whole file only.
    bool IsRiseOfAxis(std::string_view angle) const
    {
        constexpr double rounding = 0.003;
        // Both ways of counting the angle are tried. With a horizontal length of 100 m, 10 gon
        // from the horizon gives 100 * tan = 15.838, and 90 gon from the zenith gives 100 / tan =
        // 15.838. Signs are left out of the comparison.
        const double slope = std::tan(GMGrad2Rad(*qv::NumberIn(angle))), flat = *qv::NumberIn(contents_.horizontal);
        return std::ranges::any_of(std::array{flat * slope, flat / slope}, [&](double rise) {
            return std::abs(std::abs(rise) - std::abs(*qv::NumberIn(contents_.rise))) <= rounding;
        });
    }

    // The slope is what was measured. Without the angle beside it, it says less than the horizontal length.
    void SetDistance(REGISTERDATA_STC& record) const
    {
        // Once SetVertical has put the rise in place of the angle, this is false, and the
        // horizontal length is taken if there is one. A slope that stands alone is kept even
        // without an angle.
        const bool hasAngle = record.vertKind == RegisterVertical::Elevation;
        const bool isSlope = !contents_.slope.empty() && (hasAngle || contents_.horizontal.empty());
        record.dist = isSlope ? contents_.slope : contents_.horizontal;
        if (!record.dist.empty())
            record.distKind = isSlope ? RegisterDistance::Slope : RegisterDistance::Horizontal;
    }

    void AddStation(REGISTERDATA_STC record)
    {
        record.kind = RegisterKind::Station;
        // The code that holds on is that of the details before.
        if (!contents_.isCode)
            record.code.clear();
        // Equal to records_.size() if there is no station yet, which is why the index is compared
        // before it is used.
        const std::size_t previous = LastStation();
        // The station was entered before its sightings, still without coordinates, and is now
        // written again with the result. It is replaced where it stands, so the sightings behind
        // it remain its own and no second station appears.
        const bool isResult = contents_.isOrientation && previous < records_.size() && records_[previous].x.empty() &&
                              qv::IsSamePoint(records_[previous], record);
        if (isResult) {
            records_[previous] = std::move(record);
            behindStation_ = records_.size();
            return;
        }
        // A station without orientation simply begins at the end. One with it was computed from
        // sightings already read, and has to stand before the first of them.
        const std::size_t place = contents_.isOrientation ? FirstSightingOf(record, previous) : records_.size();
        records_.insert(records_.begin() + static_cast<std::ptrdiff_t>(place), std::move(record));
        // Taken after the insertion, so that it counts the new station and the sightings moved
        // behind it. What is read from now on begins at this index.
        behindStation_ = records_.size();
    }

    std::size_t LastStation() const
    {
        const auto found = std::find_if(records_.rbegin(), records_.rend(), [](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Station;
        });
        // Turns the reverse iterator into an index: with five records and the last station at
        // index 2, the distance to rend() is 3, less one gives 2.
        return found == records_.rend() ? records_.size() : static_cast<std::size_t>(records_.rend() - found) - 1;
    }

    std::size_t FirstSightingOf(const REGISTERDATA_STC& station, std::size_t previous) const
    {
        // Without an earlier station all the records so far go below the new one.
        if (previous == records_.size())
            return 0;
        const std::size_t start = previous + 1;
        // Both the border passed in and the result count from start. If a free station was
        // inserted at index 4 and three sightings moved behind it, behindStation_ is 8 and start
        // 5. The oldest border is then 3, so those three stay with their station.
        return start + qv::FirstFromFreeStation(std::span(records_).subspan(start), behindStation_ - start, station);
    }

    static std::optional<Word> ToWord(std::string_view text, std::size_t length)
    {
        // Two digits tell the kind, sign 4 whether the value was typed, sign 5 the unit and sign 6
        // the plus or minus. Behind these seven stand 8 signs of data in a word of 15, or 16 in
        // one of 23.
        constexpr std::size_t dataAt = 7;
        if (text.size() != length || !IsDigitsOnly(text.substr(0, 2)))
            return {};
        constexpr char typed = '1';
        return Word{static_cast<Told>(qv::LeadingInteger(text.substr(0, 2))), text[5], text[4] == typed, text[6] == '-',
                    text.substr(dataAt)};
    }

    // Data that is no number leaves the text as it was; the same goes for TakeAngle.
    static void TakeLength(std::string& text, const Word& word)
    {
        if (const auto value = word.Value())
            text = RegDist2Metre(*value, UsualDecimals, word.unit);
    }

    static void TakeAngle(std::string& text, const Word& word)
    {
        if (const auto value = word.Value())
            text = RegAngle2Grad(*value, UsualDecimals, word.unit);
    }

    void SetValue(REGISTERDATA_STC& record, const Word& word)
    {
        switch (word.told) {
        case Told::Number:
            // Numbers are filled up with zeros in front: "00000012" is point 12.
            record.number = qv::PointNumber(StrTrimLeftChar(word.data, '0'));
            return;
        case Told::Code:
            contents_.isCode = true;
            record.code = code_ = StrTrimLeftChar(word.data, '0');
            return;
        case Told::Orientation:
            contents_.isOrientation = true;
            return;
        case Told::TargetHeight:
            return TakeLength(targetHeight_, word);
        case Told::InstrumentHeight:
            contents_.isInstrumentHeight = true;
            return TakeLength(instrHeight_, word);
        default:
            // Each of the two ignores the kinds of the other, so both can be called for any
            // remaining word.
            SetSighting(record, word);
            SetPlace(record, word);
        }
    }

    void SetSighting(REGISTERDATA_STC& record, const Word& word)
    {
        switch (word.told) {
        case Told::Direction:
            TakeAngle(record.direction, word);
            break;
        case Told::VerticalAngle:
            TakeAngle(record.vert, word);
            // Only for the time being: SetVertical may still put the rise in its place.
            record.vertKind = RegisterVertical::Elevation;
            break;
        case Told::SlopeLength:
        case Told::HorizontalLength:
            // A length of zero means that none was measured. Left empty, it cannot be chosen by
            // SetDistance.
            if (word.Value() != 0)
                TakeLength(word.told == Told::SlopeLength ? contents_.slope : contents_.horizontal, word);
            break;
        case Told::HeightDifference:
            TakeLength(contents_.rise, word);
            break;
        default:
            return;
        }
        contents_.isSighting = true;
    }

    void SetPlace(REGISTERDATA_STC& record, const Word& word)
    {
        switch (word.told) {
        case Told::X:
        case Told::Y:
        case Told::H:
            contents_.isPlace = true;
            // One typed coordinate is enough for the whole place to count as typed.
            contents_.isPlaceTyped |= word.isTyped;
            return TakeLength(word.told == Told::X ? record.x : word.told == Told::Y ? record.y : record.h, word);
        case Told::StationX:
        case Told::StationY:
        case Told::StationH:
            // Set for zeros, too: the line still gives a station, only with empty coordinates, and
            // AddStation can later replace it with the computed one.
            contents_.isStation = true;
            // An instrument that was told no coordinates writes zeros.
            if (word.Value() != 0)
                TakeLength(word.told == Told::StationX   ? record.x
                           : word.told == Told::StationY ? record.y
                                                         : record.h,
                           word);
            return;
        default:
            return;
        }
    }

    Contents contents_;
    std::size_t behindStation_ = 0; // the first record that was read after the last station
    std::string code_;
    // Both heights hold for the measured points that follow, until another is read or a maimed one
    // clears them.
    std::string targetHeight_;
    std::string instrHeight_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadGsiFile(std::string_view bytes)
{
    return GsiLines().ReadWhole(bytes);
}
