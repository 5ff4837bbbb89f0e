// Nikon total stations: records of comma-separated fields.
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>

namespace {

// Splits a line into fields and hands it to TakeRecord of the derived class, which reads the
// fields through Field, Length and Angle and stores records with Add.
class NikonLines : public qv::FieldBookLines
{
protected:
    // Fields are counted from 0; the first one is not read.
    static constexpr std::size_t Number = 3;

    bool Take(std::string_view line) override
    {
        count_ = 0;
        // The comparison with <= lets a comma at the end yield one more, empty field: "a,b," gives
        // three. Fields beyond the ninth are not read.
        for (std::size_t start = 0; start <= line.size() && count_ < fields_.size();) {
            const std::size_t end = std::min(line.find(',', start), line.size());
            fields_[count_++] = StrTrim(line.substr(start, end - start));
            start = end + 1;
        }
        const char type = count_ > 1 && !fields_[1].empty() ? fields_[1].front() : '\0';
        // TakeRecord can count on the fields up to Number, and with them on the units in field 2.
        const bool isUsed = count_ > Number && TakeRecord(type);
        // Set only now, so that TakeRecord still sees the type of the line before. Lines that were
        // not used count, too.
        previousType_ = type;
        return isUsed;
    }

    virtual bool TakeRecord(char type) = 0;

    bool Has(std::size_t last) const { return count_ > last; }
    std::string_view Field(std::size_t i) const { return i < count_ ? fields_[i] : std::string_view(); }
    // The first character of field 2 tells the unit of lengths, the second one that of angles.
    std::string Length(std::size_t i) const { return RegDistText2Metre(Field(i), UnitAt(0)); }
    std::string Angle(std::size_t i) const { return RegAngleText2Grad(Field(i), UnitAt(1)); }

    // A record that comes without a number gets the one in the line. Stations whose name also
    // holds the instrument height bring their own.
    void Add(REGISTERDATA_STC record)
    {
        if (record.number.empty())
            record.number = qv::PointNumber(Field(Number));
        records_.push_back(std::move(record));
    }

    char UnitAt(std::size_t i) const { return fields_[2].size() > i ? fields_[2][i] : '\0'; }

    char previousType_ = '\0';

private:
    // Views into the line that Take was given, so they are good only until it returns.
    std::array<std::string_view, 9> fields_;
    std::size_t count_ = 0;
};

class Nikon300Lines : public NikonLines
{
    bool TakeRecord(char type) override
    {
        if (type == '1' && Has(6)) {
            // "ST1.1.550": the instrument height stands behind the number.
            const std::string_view name = Field(Number);
            // The first dot parts the two: "ST1.1.550" gives the number "ST1" and the height
            // "1.550". Without a dot the whole name is the number and the height is missing.
            const std::size_t point = name.find('.');
            Add({.kind = RegisterKind::Station,
                 .number = qv::PointNumber(name.substr(0, point)),
                 .x = Length(4),
                 .y = Length(5),
                 .h = Length(6),
                 .instrHeight = std::string(point == name.npos ? std::string_view() : name.substr(point + 1))});
            return true;
        }
        if (type == '2' && Has(5))
            return AddTypedStation();
        if (type != '0' || !Has(7))
            return false;
        Add({.kind = RegisterKind::Measured,
             .distKind = RegisterDistance::Slope,
             .vertKind = RegisterVertical::Elevation,
             .dist = Length(4),
             .direction = Angle(5),
             .vert = Angle(6),
             .targetHeight = Length(7)});
        return true;
    }

    // "1001--1.455", "1002-1.63": typed coordinates; the instrument height stands behind the number.
    bool AddTypedStation()
    {
        const std::string_view name = Field(Number);
        // The last dash is the one before the height: "1001--1.455" splits into "1001-" and
        // "1.455", and trimming leaves "1001". A dash within a number survives, as in "A-5-1.63".
        const std::size_t dash = name.rfind('-');
        const std::string_view height = dash == name.npos ? std::string_view() : name.substr(dash + 1);
        // Without a number behind a dash the line is not taken as a station.
        if (!qv::NumberIn(height))
            return false;
        Add({.kind = RegisterKind::Station,
             .number = qv::PointNumber(qv::TrimRight(name.substr(0, dash), "- ")),
             .x = Length(4),
             .y = Length(5),
             .h = Length(6),
             .instrHeight = RegDistText2Metre(height, UnitAt(0))});
        return true;
    }
};

// A station can take two lines: type 0 opens it and type 1, directly behind, gives its place.
// Known points of type 4 wait in known_ until the end, where Orient looks them up for each station
// that names one.
class Nikon400Lines : public NikonLines
{
    bool TakeRecord(char type) override
    {
        const std::string code = qv::PointCode(Field(4));
        switch (type) {
        case '0':
            if (!Has(5))
                return false;
            // An index, since the list may move in memory as it grows. It is taken before Add,
            // which puts the station in just this position.
            station_ = records_.size();
            Add({.kind = RegisterKind::Station, .code = code, .instrHeight = Length(5)});
            if (!Field(6).empty() && !Field(7).empty())
                Orient(Field(6), Angle(7));
            return true;
        case '1':
            // A place that follows anything but the opening line of a station could not be
            // assigned to it.
            if (!Has(7) || previousType_ != '0' || !station_)
                return false;
            // Reached by its index: Orient may have put a reference point behind the station, so
            // the last record need not be the station.
            SetPlace(records_[*station_]);
            records_[*station_].number = qv::PointNumber(Field(Number));
            records_[*station_].code = std::string(Field(4).substr(0, REGISTERDATA_STC::CodeLength));
            return true;
        case '2':
            if (!Has(8))
                return false;
            Add({.kind = RegisterKind::Measured,
                 .distKind = RegisterDistance::Slope,
                 .vertKind = RegisterVertical::Elevation,
                 .code = code,
                 .dist = Length(5),
                 .direction = Angle(6),
                 .vert = Angle(7),
                 .targetHeight = Length(8)});
            return true;
        case '3':
            if (!Has(7))
                return false;
            // Stored first so that Add fills in the number; JoinOwnPlace then decides whether it
            // remains a record of its own.
            Add({.kind = RegisterKind::Measured, .code = code});
            SetPlace(records_.back());
            return JoinOwnPlace();
        case '4':
            if (!Has(7))
                return false;
            known_.push_back({.kind = RegisterKind::Reference, .code = code, .number = qv::PointNumber(Field(Number))});
            SetPlace(known_.back());
            return true;
        default:
            return false;
        }
    }

    void SetPlace(REGISTERDATA_STC& record) const
    {
        record.x = Length(5);
        record.y = Length(6);
        record.h = Length(7);
    }

    bool JoinOwnPlace()
    {
        // Taken off the list before TakeOwnPlace is asked, and put back if that declines, so that
        // the coordinates are not lost.
        const REGISTERDATA_STC place = std::move(records_.back());
        records_.pop_back();
        if (!TakeOwnPlace(place))
            records_.push_back(place);
        return true;
    }

    // A station is oriented on the points behind it: one that it observed stands there once more, with its direction.
    void Orient(std::string_view reference, const std::string& direction)
    {
        const auto isIt = [&](const REGISTERDATA_STC& record) { return qv::EqualNoCase(record.number, reference); };
        // Searched from the back: of two known points with the same number, the one read last
        // counts.
        const auto found = std::find_if(known_.rbegin(), known_.rend(), isIt);
        // Only points read before the station can be found. Otherwise it gets no reference record
        // here.
        if (found == known_.rend())
            return;
        // A copy, because other stations may be oriented on the same point and End still needs the
        // original.
        records_.push_back(*found);
        records_.back().direction = direction;
    }

    // Before all stations, or one of them would seem to have observed a point without a direction.
    void End() override
    {
        // This shifts all records, and station_ is not adjusted: it must not be used afterwards.
        records_.insert(records_.begin(), std::make_move_iterator(known_.begin()),
                        std::make_move_iterator(known_.end()));
    }

    qv::Observations known_;
    std::optional<std::size_t> station_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadNikon300File(std::string_view bytes)
{
    return Nikon300Lines().ReadWhole(bytes);
}

qv::Result<qv::FieldBook> qv::ReadNikon400File(std::string_view bytes)
{
    return Nikon400Lines().ReadWhole(bytes);
}
