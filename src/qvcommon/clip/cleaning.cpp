#include "qvcommon/clip/cleaning.h"

#include "qvcommon/clip/grid.h"
#include "qvcommon/clip/placenumbers.h"
#include "qvcommon/geometry/tolerances.h"

#include <algorithm>
#include <span>

namespace qv::clip {

namespace {

bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    constexpr double limit = SamePlace / GridStep;
    return std::abs(a.x - b.x) < limit && std::abs(a.y - b.y) < limit;
}

struct Replacement
{
    CQvPoint2 removed;
    CQvPoint2 kept;
};

// Remembers which vertex took the place of a removed one. Contours that touched there must go on touching: otherwise
// they would cross by less than a millimetre, and creep on with every further operation.
class Replacements
{
public:
    Replacements(std::span<const Replacement> all, std::pmr::memory_resource* memory)
        : places_(2 * all.size(), memory), keptInstead_(memory)
    {
        for (const auto& [removed, kept] : all) {
            const std::int32_t from = Last(NumberOf(removed));
            keptInstead_[from] = Last(NumberOf(kept));
        }
    }

    // Returns whether any vertex moved.
    bool ApplyTo(std::span<CQvPoint2> vertices) const
    {
        bool isAnyMoved = false;
        for (CQvPoint2& vertex : vertices) {
            const std::int32_t number = places_.Find(vertex);
            if (number == PlaceNumbers::None || keptInstead_[number] == number)
                continue;
            vertex = places_[Last(number)];
            isAnyMoved = true;
        }
        return isAnyMoved;
    }

private:
    std::int32_t NumberOf(const CQvPoint2& place)
    {
        const std::int32_t number = places_.NumberOf(place);
        if (number == static_cast<std::int32_t>(keptInstead_.size()))
            keptInstead_.push_back(number);
        return number;
    }

    std::int32_t Last(std::int32_t number) const
    {
        while (keptInstead_[number] != number)
            number = keptInstead_[number];
        return number;
    }

    PlaceNumbers places_;
    Scratch<std::int32_t> keptInstead_;
};

// Keeps the vertices that differ from both that were kept before them: nearer ones are a repetition or the way back
// from a spike.
class ContourCleaner
{
public:
    ContourCleaner(Scratch<CQvPoint2>& points, Scratch<Replacement>& replacements)
        : points_(points), replacements_(replacements)
    {
    }

    // Returns whether anything was removed.
    bool Clean(Contour& contour)
    {
        const std::int32_t size = contour.Size();
        std::int32_t end = contour.first;
        for (std::int32_t i = contour.first; i < contour.last; ++i) {
            if (end > contour.first && Replace(i, end - 1))
                continue;
            if (end > contour.first + 1 && Replace(i, end - 2))
                --end;
            else
                points_[end++] = points_[i];
        }
        contour.last = end;
        while (contour.Size() > 2 && CleanStart(contour))
            continue;
        return contour.Size() != size;
    }

private:
    // The same where the end of the contour meets its start.
    bool CleanStart(Contour& contour)
    {
        if (Replace(contour.last - 1, contour.first)) {
            --contour.last;
        } else if (Replace(contour.last - 1, contour.first + 1)) {
            --contour.last;
            ++contour.first;
        } else if (Replace(contour.last - 2, contour.first)) {
            contour.last -= 2;
        } else {
            return false;
        }
        return true;
    }

    bool Replace(std::int32_t removed, std::int32_t kept)
    {
        if (!IsSamePlace(points_[removed], points_[kept]))
            return false;
        if (points_[removed] != points_[kept])
            replacements_.push_back({points_[removed], points_[kept]});
        return true;
    }

    Scratch<CQvPoint2>& points_;
    Scratch<Replacement>& replacements_;
};

} // namespace

bool Clean(Contours& contours)
{
    std::pmr::memory_resource* memory = contours.points.get_allocator().resource();
    bool isChanged = false;
    for (;;) {
        Scratch<Replacement> replacements(memory);
        ContourCleaner cleaner(contours.points, replacements);
        std::erase_if(contours.all, [&](Contour& contour) {
            const std::size_t before = replacements.size();
            isChanged |= cleaner.Clean(contour);
            const bool isTooThin = contour.Size() < 3;
            if (isTooThin)
                replacements.resize(before); // nobody can touch it any more
            return isTooThin;
        });
        if (replacements.empty() || contours.all.size() < 2)
            return isChanged;
        const Replacements known(replacements, memory);
        bool isAnyMoved = false;
        for (const Contour& contour : contours.all)
            isAnyMoved |=
                known.ApplyTo({contours.points.data() + contour.first, contours.points.data() + contour.last});
        if (!isAnyMoved)
            return isChanged;
    }
}

} // namespace qv::clip
