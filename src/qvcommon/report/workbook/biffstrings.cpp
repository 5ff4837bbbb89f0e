/*
 * Collects the texts of cells, numbering them in order of first use, and writes them out as one
 * shared table split into records of limited size.
 */
#include "qvcommon/report/workbook/biffstrings.h"

#include "qvcommon/report/workbook/biffrecords.h"

#include <algorithm>

namespace qv {

// Adding A, B, A returns 0, 1, 0 and leaves three uses of two texts. The list may point at the
// keys of the map, because they stay in place when it grows.
std::uint32_t BiffStrings::Add(std::string_view text)
{
    ++uses_;
    const auto [found, isNew] = numbers_.try_emplace(std::string(text), std::uint32_t(texts_.size()));
    if (isNew)
        texts_.push_back(&found->first);
    return found->second;
}

std::string BiffStrings::Records() const
{
    std::string stream;
    BiffRecord record(Biff::SharedStrings);
    record.Long(uses_).Long(texts_.size());
    const auto goOn = [&] {
        record.AppendTo(stream);
        record = BiffRecord(Biff::Continue);
    };
    for (const std::string* text : texts_) {
        const BiffText stored(*text);
        // The length, the kind of letters and the first letter stay together.
        if (record.Size() + 3 + stored.LetterSize() > BiffRecordLimit)
            goOn();
        record.Word(stored.Length()).Byte(stored.IsWide());
        for (std::string_view letters = stored.Letters(); !letters.empty();) {
            // Rounded down to whole letters, so that none is split between records. A following
            // record has 8223 bytes left after the kind, of which wide letters take 8222.
            const std::size_t room = (BiffRecordLimit - record.Size()) / stored.LetterSize() * stored.LetterSize();
            record.Bytes(letters.substr(0, room));
            letters.remove_prefix(std::min(room, letters.size()));
            if (!letters.empty()) {
                goOn();
                record.Byte(stored.IsWide()); // a text that goes on tells its kind again
            }
        }
    }
    record.AppendTo(stream);
    return stream;
}

} // namespace qv
