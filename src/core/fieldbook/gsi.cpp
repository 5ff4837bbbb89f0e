// Leica's words of fixed length: index, unit, sign and data.
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

namespace {

class GsiLines : public qv::FieldBookLines
{
private:
    struct Word
    {
        int index;
        char unit;
        bool isMeasured; // neither typed nor loaded into the instrument
        bool isNegative;
        std::string_view data;

        std::optional<std::int64_t> Value() const
        {
            const std::string_view digits = StrTrim(data);
            const auto value = IsDigitsOnly(digits) ? qv::ParseInteger(digits) : std::nullopt;
            return value && isNegative ? -*value : value;
        }
    };

    bool Take(std::string_view line) override
    {
        line = qv::TrimRight(line);
        REGISTERDATA_STC record{.heightSource = RegisterHeight::H, .code = code_};
        const bool isLong = line.starts_with('*');
        const std::size_t wordLength = isLong ? 23 : 15;
        line.remove_prefix(isLong ? 1 : 0);
        bool isWhole = false; // up to the last word
        bool isUsed = false;
        isPlaceMeasured_ = false;
        while (!line.empty()) {
            const std::size_t end = std::min(line.find(' '), line.size());
            const std::optional<Word> word = ToWord(line.substr(0, end), wordLength);
            isWhole = word.has_value();
            if (word) {
                SetValue(record, *word);
                isUsed = true;
            }
            line.remove_prefix(std::min(end + 1, line.size()));
        }
        if (!isWhole || record.kind == RegisterKind::Empty)
            return isUsed && isWhole;
        // What was sighted with a distance, and got its coordinates from that, is no known point.
        if (record.kind == RegisterKind::Reference && !record.dist.empty() && isPlaceMeasured_) {
            record.kind = RegisterKind::Measured;
            record.recorded = true;
        }
        if (record.kind == RegisterKind::Measured) {
            record.targetHeight = targetHeight_;
            record.instrHeight = instrHeight_;
        }
        record.code = qv::PointCode(record.code);
        records_.push_back(std::move(record));
        return true;
    }

    static std::optional<Word> ToWord(std::string_view text, std::size_t length)
    {
        constexpr std::size_t dataAt = 7;
        if (text.size() != length || !IsDigitsOnly(text.substr(0, 2)))
            return {};
        constexpr char typed = '1';
        const char source = text[4];
        return Word{static_cast<int>(qv::LeadingInteger(text.substr(0, 2))), text[5],
                    IsDigitsOnly(text.substr(4, 1)) && source != typed, text[6] == '-', text.substr(dataAt)};
    }

    void SetValue(REGISTERDATA_STC& record, const Word& word)
    {
        const auto length = [&](std::string& text) {
            if (const auto value = word.Value())
                text = RegDist2Metre(*value, UsualDecimals, word.unit);
        };
        const auto angle = [&](std::string& text) {
            if (const auto value = word.Value())
                text = RegAngle2Grad(*value, UsualDecimals, word.unit);
        };
        switch (word.index) {
        case 11:
            record.number = qv::PointNumber(StrTrimLeftChar(word.data, '0'));
            return;
        case 21:
            angle(record.direction);
            break;
        case 22:
            angle(record.vert);
            record.vertKind = RegisterVertical::Elevation;
            break;
        case 31:
            length(record.dist);
            record.distKind = RegisterDistance::Slope;
            break;
        case 32:
            length(record.dist);
            record.distKind = RegisterDistance::Horizontal;
            break;
        case 33:
            length(record.vert);
            record.vertKind = RegisterVertical::HeightDifference;
            break;
        case 41:
            record.code = code_ = StrTrimLeftChar(word.data, '0');
            return;
        case 81:
        case 84:
            length(record.x);
            break;
        case 82:
        case 85:
            length(record.y);
            break;
        case 83:
        case 86:
            length(record.h);
            break;
        case 87:
            length(targetHeight_);
            return;
        case 88:
            length(instrHeight_);
            return;
        default:
            return;
        }
        isPlaceMeasured_ |= word.index >= 81 && word.isMeasured;
        record.kind = word.index >= 84   ? RegisterKind::Station
                      : word.index >= 81 ? RegisterKind::Reference
                                         : RegisterKind::Measured;
    }

    bool isPlaceMeasured_ = false; // on this line
    std::string code_;
    std::string targetHeight_;
    std::string instrHeight_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadGsiFile(std::string_view bytes)
{
    return GsiLines().Read(bytes);
}
