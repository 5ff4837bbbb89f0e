#include "qvcommon/clip/cleaning.h"

#include "qvcommon/clip/grid.h"
#include "qvcommon/clip/placenumbers.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace qv::clip {

namespace {

bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    constexpr double limit = SamePlace / GridStep;
    return std::abs(a.x - b.x) < limit && std::abs(a.y - b.y) < limit;
}

// A speck, or a sliver: its sides lie less than a millimetre apart, though its vertices may not. Those of a triangle
// have their ends in common, and so never touch.
bool IsTooThin(std::span<const CQvPoint2> contour)
{
    constexpr double smallest = 2 * SmallestArea / (GridStep * GridStep);
    constexpr double thinnest = SamePlace / GridStep;
    const auto sum = [&](auto valueOf) {
        double result = 0;
        CQvPoint2 before = Difference(contour.front(), contour.back());
        for (const CQvPoint2& vertex : contour) {
            const CQvPoint2 here = Difference(contour.front(), vertex);
            result += valueOf(before, here);
            before = here;
        }
        return result;
    };
    double longest = 0;
    const double twiceArea = std::abs(sum([&](const CQvPoint2& from, const CQvPoint2& to) {
        longest += Span(Difference(from, to));
        return Cross(to, from);
    }));
    if (twiceArea < smallest)
        return true;
    if (contour.size() == 3 || twiceArea >= thinnest * longest) // no need for the roots
        return false;
    return twiceArea < thinnest * sum([](const CQvPoint2& from, const CQvPoint2& to) { return GMVectLen(from, to); });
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
        std::int32_t moved = -1;
        for (std::int32_t i = contour.first; i < contour.last; ++i) {
            if (end > contour.first && IsSamePlace(points_[i], points_[end - 1])) {
                if (end - 1 == moved || !IsBetterThanLast(i, end, contour)) {
                    Replace(i, end - 1);
                    continue;
                }
                moved = end - 1; // were it to move on, arcs would shrink
                Replace(moved, i);
                points_[moved] = points_[i];
            } else if (end > contour.first + 1 && Replace(i, end - 2)) {
                --end;
            } else {
                points_[end++] = points_[i];
            }
        }
        contour.last = end;
        if (contour.Size() > 3 && IsSamePlace(points_[end - 1], points_[contour.first]) &&
            MattersLess(contour.first + 1, contour.first, end - 1, end - 2))
            Replace(contour.first++, end - 1);
        while (contour.Size() > 2 && CleanStart(contour))
            continue;
        return contour.Size() != size;
    }

private:
    // Whether vertex `i` should take the place of the one that was kept last, and lies close by.
    bool IsBetterThanLast(std::int32_t i, std::int32_t end, const Contour& contour) const
    {
        const std::int32_t before = end - 1 == contour.first ? contour.last - 1 : end - 2;
        const std::int32_t after = i + 1 == contour.last ? contour.first : i + 1;
        return !IsSamePlace(points_[i], points_[before]) && MattersLess(before, end - 1, i, after);
    }

    // Whether the area changes less without `a` than without `b`, the next one: a vertex at the end of a long edge must
    // not move. By a millimetre, it would take half a square decimetre off a parcel of a hundred metres.
    bool MattersLess(std::int32_t beforeA, std::int32_t a, std::int32_t b, std::int32_t afterB) const
    {
        const CQvPoint2 step = Difference(points_[a], points_[b]);
        return std::abs(Cross(step, Difference(points_[a], points_[beforeA]))) <
               std::abs(Cross(step, Difference(points_[a], points_[afterB])));
    }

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
            const bool isGone = contour.Size() < 3 || IsTooThin({contours.points.data() + contour.first,
                                                                 contours.points.data() + contour.last});
            if (isGone)
                replacements.resize(before); // nobody can touch it any more
            isChanged |= isGone;             // a vertex in which it touched an edge is not needed now
            return isGone;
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

bool JoinTwins(Contours& contours, std::span<CQvPoint2> places)
{
    if (places.empty())
        return false;
    constexpr double limit = SamePoint / GridStep;
    std::ranges::sort(places, {}, &CQvPoint2::y);
    bool isAnyMoved = false;
    for (CQvPoint2& vertex : contours.points) {
        auto place = std::ranges::lower_bound(places, vertex.y - limit, {}, &CQvPoint2::y);
        while (place != places.end() && place->y <= vertex.y + limit && std::abs(place->x - vertex.x) > limit)
            ++place;
        if (place == places.end() || place->y > vertex.y + limit || *place == vertex)
            continue;
        vertex = *place;
        isAnyMoved = true;
    }
    return isAnyMoved;
}

} // namespace qv::clip
