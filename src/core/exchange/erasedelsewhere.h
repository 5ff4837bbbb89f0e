// What becomes of objects that were erased for good on one side, in the job or in the copy of it that a file comes
// from, while the other side still has them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/readinglog.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class OperationHost;

class ErasedElsewhere
{
public:
    ErasedElsewhere(const CGDatabase& database, OperationHost& host, ReadingLog& log);

    bool WasErasedHere(const MapObject& received) const;
    // Asked once for all of them, and told of each. Objects may stand on a point: that one must come first.
    bool ComesBack(const MapObject& received);
    // Of the objects that the other side erased, those that the job still has are named, and stay.
    void TellOfErasedThere(const std::vector<std::string_view>& identifiers);
    const std::vector<std::string>& StillHere() const { return stillHere_; }

private:
    std::string NameOf(const MapObject& object) const;

    const CGDatabase& database_;
    OperationHost& host_;
    ReadingLog& log_;
    std::vector<std::string> erasedHere_;
    std::optional<bool> comeBack_; // his answer
    std::vector<std::string> stillHere_;
};

} // namespace qv
