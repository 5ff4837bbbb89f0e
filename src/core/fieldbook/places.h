// Known places of stations and reference points: what the other records of the list say.
#pragma once

#include "core/fieldbook/observation.h"

#include <span>
#include <unordered_map>

namespace qv {

// Two measurements of one point differ by less; metres.
inline constexpr double SecondSighting = 0.1;

struct PointPlace
{
    std::string x;
    std::string y;
    std::string h = {}; // may be missing
};

inline bool IsKnownPoint(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Station || record.kind == RegisterKind::Reference;
}

void ForgetPlace(REGISTERDATA_STC& record);

// The first place, with a height that any of them has. Nothing when they are different points.
std::optional<PointPlace> CommonPlace(std::span<const PointPlace> places);

// Keeps the height where the place has none.
void TakePlace(REGISTERDATA_STC& record, const PointPlace& place);

// Reads the records at every search, so that it finds what was computed meanwhile.
class ListedPlaces
{
public:
    explicit ListedPlaces(const Observations& records);

    enum class Source
    {
        Known,
        Computed // from observations; never for the station that made them
    };
    // All places that other records give to the point of this one.
    std::vector<PointPlace> Find(std::size_t record, Source source) const;
    // Only those that have its code.
    std::vector<PointPlace> FindSame(std::size_t record, Source source) const;
    // What is known counts more than what was computed.
    std::vector<PointPlace> Find(std::size_t record) const;
    // Whether another station has measured the point of this record.
    bool IsObserved(std::size_t record) const;

private:
    template <typename Fits>
    std::vector<PointPlace> Collect(std::size_t record, Source source, Fits fits) const;
    bool IsSource(std::size_t other, std::size_t record, Source source) const;

    const Observations& records_;
    std::vector<std::size_t> setups_; // number of the station that observed a record
    std::unordered_map<std::string, std::vector<std::size_t>> byNumber_;
};

} // namespace qv
