// Field books of the program MGeo: a header and a line for each station, then its observations.
#include "core/fieldbook/readers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

namespace {

// What a station line says holds for the observations below it: the kinds of distance and vertical
// value and the instrument height stay in the fields until a later station line changes them.
class MGeoLines : public qv::FieldBookLines
{
private:
    static constexpr char HeaderSign = 0x11;
    static constexpr char SkippedSign = 0x19;

    using Fields = std::vector<std::string_view>;

    // Needs a line of at least one character, as the first one helps to decide what the line is.
    bool Take(std::string_view line) override
    {
        const bool isMarked = line.front() == HeaderSign;
        if (!isInBody_ && !isMarked)
            return true; // the program's own heading
        // Such a line is no record itself: it announces that the next line that is not skipped is
        // a station.
        if (line.find(".TCH") != line.npos || line.find(".tch") != line.npos) {
            isInBody_ |= isMarked;
            isStationNext_ = true;
            return true;
        }
        if (line.front() == SkippedSign)
            return true;
        Fields fields;
        qv::Tokenizer tokens(line);
        while (const auto field = tokens.StrTok('\t'))
            fields.push_back(StrTrim(*field));
        // Reading the flag also clears it, so that one line becomes the station and those after it
        // observations.
        if (std::exchange(isStationNext_, false))
            AddStation(fields);
        else
            AddObservation(fields);
        return true;
    }

    static std::string_view At(const Fields& fields, std::size_t i)
    {
        return i < fields.size() ? fields[i] : std::string_view();
    }

    // Keeps the text as it was written; one that is no number becomes a missing value.
    static std::string NumberAt(const Fields& fields, std::size_t i)
    {
        const std::string_view text = At(fields, i);
        return std::string(qv::NumberIn(text) ? text : std::string_view());
    }

    void AddStation(const Fields& fields)
    {
        // Any other text, or a line that ends before this field, leaves the previous kind in
        // force.
        if (At(fields, 2) == "0" || At(fields, 2) == "1")
            distKind_ = fields[2] == "0" ? RegisterDistance::Slope : RegisterDistance::Horizontal;
        if (At(fields, 4) == "0" || At(fields, 4) == "1")
            vertKind_ = fields[4] == "0" ? RegisterVertical::Zenith : RegisterVertical::HeightDifference;
        // The last target height of the previous station must not pass to this one's observations.
        targetHeight_.clear();
        instrHeight_ = NumberAt(fields, 5);
        records_.push_back({.kind = RegisterKind::Station,
                            .heightSource = RegisterHeight::H,
                            .code = qv::PointCode(At(fields, 1)),
                            .number = qv::PointNumber(At(fields, 0))});
    }

    void AddObservation(Fields& fields)
    {
        constexpr std::string_view none = "1E20";
        const bool isReference = At(fields, 0).starts_with('$');
        if (isReference)
            fields[0].remove_prefix(1);
        REGISTERDATA_STC record{.kind = isReference ? RegisterKind::Reference : RegisterKind::Measured,
                                .heightSource = RegisterHeight::H,
                                .code = qv::PointCode(At(fields, 1)),
                                .number = qv::PointNumber(At(fields, 0)),
                                .direction = NumberAt(fields, 3),
                                .vert = NumberAt(fields, 4)};
        // The mark for a missing distance is written like a number, so it has to be told apart by
        // its text.
        if (At(fields, 2) != none)
            record.dist = NumberAt(fields, 2);
        // A height holds until another one comes: after "1.500" an empty field still means 1.500,
        // while "1E20" takes it away.
        if (At(fields, 5) == none)
            targetHeight_.clear();
        else if (qv::NumberIn(At(fields, 5)))
            targetHeight_ = fields[5];
        // Shorter lines, such as one with number, code and distance alone, get neither kinds nor
        // heights. A line of just five fields has no target height of its own and takes the
        // remembered one.
        constexpr std::size_t wholeObservation = 5;
        if (fields.size() >= wholeObservation) {
            record.distKind = distKind_;
            record.vertKind = vertKind_;
            record.targetHeight = targetHeight_;
            record.instrHeight = instrHeight_;
        }
        records_.push_back(std::move(record));
    }

    bool isInBody_ = false;
    bool isStationNext_ = false;
    RegisterDistance distKind_ = RegisterDistance::None;
    RegisterVertical vertKind_ = RegisterVertical::None;
    std::string targetHeight_;
    std::string instrHeight_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadMGeoFile(std::string_view bytes)
{
    return MGeoLines().ReadWhole(bytes);
}
