// Pentax R-300, format DC1: keyword lines that gather one point each, and lines of coordinates.
#include "core/coretext.h"
#include "core/fieldbook/readers.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

// Gathers a point from several lines. STS or PPD opens record_, the key lines behind it fill it in
// through SetValue, and End moves it to records_ when the next point, a coordinate line or EOF
// comes. Read calls End once more after the last line, so a file without EOF keeps its last point.
class PentaxLines : public qv::FieldBookLines
{
private:
    bool Take(std::string_view line) override
    {
        line = qv::Trim(line, " \t");
        const std::string key = qv::ToUpper(line.substr(0, 3));
        // The value begins behind the key and one separator: "RTD:12.5" gives "12.5".
        const std::string_view text = line.size() > 4 ? line.substr(4) : std::string_view();
        if (key == "STS" || key == "PPD") {
            // The point before must be stored first, as record_ is overwritten next.
            End();
            record_ = {.kind = key == "STS" ? RegisterKind::Station : RegisterKind::Measured,
                       .number = qv::PointNumber(text)};
            // A station counts without any data, too: the points behind it were observed from there.
            isPending_ = key == "STS";
            isInBlock_ = true;
            return true;
        }
        if (key == "EOF") {
            End();
            return true;
        }
        if (key == "ENQ" && !isInBlock_) {
            // Another format than DC1 sets refusal_, which makes Read stop and return this error
            // instead of the points taken so far.
            if (!qv::EqualNoCase(line, "ENQ:DC1"))
                refusal_ = CQvError(qv::CoreText(6045)).SetErrFileAndLine();
            return true;
        }
        if (key.size() == 3 && IsDigitsOnly(key)) {
            // Puts the open sighting into records_ first, since TakeOwnPlace looks for it at the
            // end of that list.
            End();
            return AddCoordinates(line);
        }
        return isInBlock_ && SetValue(key, text);
    }

    void End() override
    {
        // A PPD without any data line behind it is dropped here.
        if (isPending_)
            records_.push_back(std::move(record_));
        isPending_ = false;
        // After the move record_ must not be filled further; with this flag down, key lines are
        // refused until STS or PPD assigns a new record.
        isInBlock_ = false;
    }

    bool SetValue(std::string_view key, std::string_view text)
    {
        if (key == "PPC") {
            record_.code = qv::PointCode(text);
            return isPending_ = true;
        }
        std::string* const field = key == "PFH"   ? &record_.targetHeight
                                   : key == "RTH" ? &record_.direction
                                   : key == "RTV" ? &record_.vert
                                   : key == "RTD" ? &record_.dist
                                                  : nullptr;
        if (!field)
            return false;
        // A value that cannot be read leaves its field empty and the line refused, but the point
        // itself is kept.
        const auto value = qv::NumberIn(text);
        *field = value ? qv::FormatFixed(*value, 6) : std::string();
        if (key == "RTV")
            record_.vertKind = RegisterVertical::Zenith;
        if (key == "RTD")
            record_.distKind = RegisterDistance::Slope;
        isPending_ = true;
        return value.has_value();
    }

    // "001:P7:5000.00:6000.00:101.00:"
    bool AddCoordinates(std::string_view line)
    {
        // The colon behind the height is required, too: a line that broke off within the last
        // value has only four and is refused, so no shortened height gets in.
        constexpr std::size_t colons = 5;
        if (std::ranges::count(line, ':') < static_cast<std::ptrdiff_t>(colons))
            return false;
        qv::Tokenizer fields(line);
        fields.StrTok(':');
        const auto next = [&] { return std::string(fields.StrTok(':').value_or(std::string_view())); };
        REGISTERDATA_STC record{.kind = RegisterKind::Measured, .number = qv::PointNumber(next())};
        record.x = next();
        record.y = next();
        record.h = next();
        if (!qv::HasCoordinates(record))
            return false;
        // A place that belongs to the sighting just before goes into that record; any other
        // becomes a point of its own.
        if (!TakeOwnPlace(record))
            records_.push_back(std::move(record));
        return true;
    }

    REGISTERDATA_STC record_;
    bool isPending_ = false; // the record holds data
    bool isInBlock_ = false; // behind the first line of a point
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadPentaxFile(std::string_view bytes)
{
    return PentaxLines().ReadWhole(bytes);
}
