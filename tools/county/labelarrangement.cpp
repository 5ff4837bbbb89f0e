/*
 * Lays out the labels for four map scales in turn. For each, the job and the register are set to
 * the scale, then a new Arrangement collects the walls of buildings, lists the shown labels and
 * settles them one by one, lowest rank first. The boxes of settled labels gather in one list, and
 * each further label is tested against it, so the order decides which of two gives way. A label
 * without room is tried at places nearby, and if none will do it is taken out.
 */
#include "labelarrangement.h"

#include "core/database/geometry.h"
#include "core/presentation/labellayout.h"
#include "core/presentation/placementedits.h"
#include "core/register/presentation.h"
#include "qvcommon/geometry/inpoly.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// FindLabels passes over point labels with this attribute, so they are neither moved nor avoided
// by others.
constexpr std::string_view nameLabel = "0.0";

// A little wider than the letters of the usual fonts.
class WideLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        double width = 0;
        for (const char letter : text)
            width += std::string_view(" .,:;'|il/").find(letter) != std::string_view::npos ? 0.5
                     : std::string_view("mwMW").find(letter) != std::string_view::npos     ? 1.3
                                                                                           : 0.9;
        // Widths are shares of the letter height: "12/3" gives 0.9 + 0.9 + 0.5 + 0.9 = 3.2, with
        // the margin 3.5, which is 7 at a height of 2.
        return (width + 0.3) * height;
    }
};

using Box = std::array<CQvPoint2, 4>;

// A line of a house as thin as it is drawn.
Box Wall(const CQvPoint2& from, const CQvPoint2& to)
{
    constexpr double halfWidth = 0.1;
    // The ends must differ, or this length of zero would divide below. From (0, 0) to (10, 0) the
    // corners are (0, -0.1), (10, -0.1), (10, 0.1) and (0, 0.1), in order round the box as
    // HasSideBetween needs them.
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    const double dx = (to.y - from.y) / length * halfWidth, dy = (from.x - to.x) / length * halfWidth;
    return {CQvPoint2{from.x + dx, from.y + dy},
            {to.x + dx, to.y + dy},
            {to.x - dx, to.y - dy},
            {from.x - dx, from.y - dy}};
}

// Two turned rectangles lie apart when a side of one has the whole other beyond it.
bool HasSideBetween(const Box& a, const Box& b)
{
    // Two sides are enough, as the others run parallel to them. The axis keeps its length, since
    // both boxes are stretched by it alike and only compared.
    for (std::size_t i = 0; i < 2; ++i) {
        const CQvPoint2 axis{a[i + 1].x - a[i].x, a[i + 1].y - a[i].y};
        const auto range = [&axis](const Box& box) {
            std::array<double, 4> places{};
            std::ranges::transform(box, places.begin(),
                                   [&](const CQvPoint2& corner) { return corner.x * axis.x + corner.y * axis.y; });
            return std::ranges::minmax(places);
        };
        const auto ofA = range(a), ofB = range(b);
        // Boxes that merely touch count as apart: 0 to 4 and 4 to 6 do not overlap.
        if (ofA.max <= ofB.min || ofB.max <= ofA.min)
            return true;
    }
    return false;
}

// The sides of both are tried, because turned rectangles may be parted only along a side of the
// second.
bool Overlap(const Box& a, const Box& b)
{
    return !HasSideBetween(a, b) && !HasSideBetween(b, a);
}

struct Label
{
    OBJHANDLE object;
    const CODEDESCSTC* definition = nullptr;
    CQvPoint2 position;
    int rank = 0; // the lowest keep their places
};

constexpr int addressRank = 1;

int RankOf(const MapObject& object, const OBJDESCSTC& label)
{
    const std::string_view code = object.code->name;
    const std::string_view attribute = label.definition->attribute;
    // Asked before the code, so that this label of a GESDZI ranks 6 and not 0.
    if (attribute == "_area")
        return 6;
    if (code == "GESDZI" || object.code->type == CodeType::Text)
        return 0;
    if (code == "GEPADR")
        return addressRank;
    if (object.Kind() == ObjectKind::Area)
        return 2;
    return object.Kind() == ObjectKind::Line ? 4 : 5;
}

// Serves one scale and one Run; the boxes taken in one scale must not count in another.
class Arrangement
{
public:
    explicit Arrangement(CGDatabase& database) : database_(database) {}

    void Run()
    {
        FindWalls();
        std::vector<Label> labels = FindLabels();
        // Stable, so that labels of one rank keep the order in which the database gave them.
        std::ranges::stable_sort(labels, {}, &Label::rank);
        for (const Label& label : labels)
            Place(label);
    }

private:
    void FindWalls()
    {
        database_.ForEachObject(OBJSEL::Areas, [&](const MapObject& object) {
            if (object.code->name != "GESBUD")
                return;
            const QvPoints3 outline = VerticesToPolyline(database_, object.DrawnVertices(), object.Kind(), 0.1);
            // Equal neighbours are left out, as Wall divides by the distance between its ends.
            for (std::size_t i = 1; i < outline.size(); ++i)
                if (CQvPoint2(outline[i - 1]) != CQvPoint2(outline[i]))
                    walls_.push_back(Wall(outline[i - 1], outline[i]));
        });
    }

    // The list is complete before Place makes its first change, so the database is not altered
    // while it is being walked through.
    std::vector<Label> FindLabels() const
    {
        std::vector<Label> found;
        database_.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            if (object.IsVertexPoint() || !object.code->settings.visible || !object.code->settings.descriptionsVisible)
                return;
            const std::vector<OBJDESCSTC> labels = qv::BuildPresentation(database_, object).labels;
            for (const OBJDESCSTC& label : labels)
                if (label.shown && !label.text.empty() &&
                    (object.Kind() != ObjectKind::Point || label.definition->attribute != nameLabel))
                    found.push_back({object.handle, label.definition, label.position, RankOf(object, label)});
        });
        return found;
    }

    // The label of the object that stands there now; others of its kind may have gone meanwhile.
    std::optional<OBJDESCSTC> Find(const Label& label, const CQvPoint2& position) const
    {
        // Loose enough for places rounded to the centimetre: a label 0.015 away is still found,
        // one 0.03 away is not.
        constexpr double samePlace = 0.02;
        for (OBJDESCSTC& one : qv::BuildPresentation(database_, *database_.GetObjectByHandle(label.object)).labels)
            if (one.definition == label.definition && one.shown && std::abs(one.position.x - position.x) < samePlace &&
                std::abs(one.position.y - position.y) < samePlace)
                return std::move(one);
        return std::nullopt;
    }

    std::optional<Box> BoxOf(const OBJDESCSTC& label) const
    {
        const QvPoints3 corners = qv::LayOutLabel(label, letters_).box;
        if (corners.size() < 4)
            return std::nullopt;
        return Box{corners[0], corners[1], corners[2], corners[3]};
    }

    bool IsFree(const Box& box) const
    {
        return std::ranges::none_of(taken_, [&](const Box& other) { return Overlap(box, other); });
    }

    // A number that hides a wall of its house looks like a gap in it.
    bool IsGood(const Label& label, const Box& box) const
    {
        // Walls count only for address labels, but then those of every GESBUD and not just of the
        // label's own house.
        return IsFree(box) && (label.rank != addressRank ||
                               std::ranges::none_of(walls_, [&](const Box& wall) { return Overlap(box, wall); }));
    }

    // Nearest first: along a line, around a point, within an area.
    std::vector<CQvPoint2> OtherPlaces(const MapObject& object, const OBJDESCSTC& label) const
    {
        std::vector<CQvPoint2> places;
        const CQvPoint2& from = label.position;
        const bool isLine = object.Kind() == ObjectKind::Line;
        // With the directions below this makes 24 places on a line, 40 in an area and 16 around a
        // point, before unfit ones are dropped.
        const int rings = isLine ? 12 : object.Kind() == ObjectKind::Area ? 5 : 2;
        for (int ring = 1; ring <= rings; ++ring)
            for (int direction = 0; direction < (isLine ? 2 : 8); ++direction) {
                const double azimuth = label.angle + direction * (isLine ? qv::Pi : qv::Pi / 4);
                // For a height of 2 the steps are 5 on a line, as far as 60, and 2.6 elsewhere.
                const double distance = ring * label.height * (isLine ? 2.5 : 1.3);
                const auto round = [](double value) { return std::round(value * 100) / 100; };
                places.push_back(
                    {round(from.x + std::cos(azimuth) * distance), round(from.y + std::sin(azimuth) * distance)});
            }
        if (object.Kind() == ObjectKind::Point)
            return places;
        const QvPoints3 shape = VerticesToPolyline(database_, object.DrawnVertices(), object.Kind(), 0.1);
        if (!isLine) {
            // A place on the boundary itself is dropped too.
            std::erase_if(places, [&](const CQvPoint2& place) { return GMInPoly(shape, place) != GMPosition::Inside; });
            return places;
        }
        // Where the line bends away the label would stand alone.
        const double usual = DistanceTo(shape, from) + label.height / 2;
        // A label of height 2 that stood 1 from the line may go to places no more than 2 from it.
        std::erase_if(places, [&](const CQvPoint2& place) { return DistanceTo(shape, place) > usual; });
        return places;
    }

    static double DistanceTo(const QvPoints3& line, const CQvPoint2& place)
    {
        double nearest = qv::NotSet;
        for (std::size_t i = 1; i < line.size(); ++i) {
            const CQvPoint2 way{line[i].x - line[i - 1].x, line[i].y - line[i - 1].y};
            const CQvPoint2 to{place.x - line[i - 1].x, place.y - line[i - 1].y};
            const double squared = way.x * way.x + way.y * way.y;
            // The clamp keeps the nearest point on the piece: from (0, 0) to (10, 0), the place
            // (13, 4) has a share of 1.3, cut to 1, and so a distance of 5. A piece without length
            // counts as its point.
            const double share = squared > 0 ? std::clamp((to.x * way.x + to.y * way.y) / squared, 0.0, 1.0) : 0;
            nearest = std::min(nearest, std::hypot(to.x - share * way.x, to.y - share * way.y));
        }
        return nearest;
    }

    void Place(const Label& label)
    {
        std::optional<OBJDESCSTC> now = Find(label, label.position);
        std::optional<Box> box = now ? BoxOf(*now) : std::nullopt;
        // A label that is gone or has no box takes no room from the others.
        if (!box)
            return;
        // A label that stands well gets an empty list and goes straight to the last step.
        // Otherwise the places are reckoned once from its first position, even if it moves during
        // the loop.
        for (const CQvPoint2& place : IsGood(label, *box)
                                          ? std::vector<CQvPoint2>()
                                          : OtherPlaces(*database_.GetObjectByHandle(label.object), *now)) {
            // The place is tried on a copy first, so the database is written only when the box
            // would fit with the angle as it is now.
            OBJDESCSTC moved = *now;
            moved.position = place;
            if (const std::optional<Box> there = BoxOf(moved);
                !there || !IsGood(label, *there) || SetDescPosition(database_, label.object, *now, place).IsError())
                continue;
            // On a line it turns with the piece that it stands on now.
            now = Find(label, place);
            // If the box as redrawn now covers another, the loop goes on, and the next move starts
            // from the label as it stands here.
            box = now ? BoxOf(*now) : std::nullopt;
            if (!box)
                return;
            if (IsFree(*box))
                break;
        }
        // An address that is free of other labels but found no place off the walls stays. A label
        // that could not be deleted still stands, so its box is taken as well.
        if (IsFree(*box) || DeleteObjectDesc(database_, label.object, *now).IsError())
            taken_.push_back(*box);
    }

    CGDatabase& database_;
    WideLetters letters_;
    std::vector<Box> taken_;
    std::vector<Box> walls_;
};

} // namespace

void ArrangeLabels(CGDatabase& database, CGCodeRegister& codes)
{
    constexpr double nameHeight = 1.8;
    const JobData job = database.GetJob();
    const auto show = [&](int scaleBit) {
        // Taken from the job as it was at the start, so that only the scale differs.
        JobData scaled = job;
        scaled.mapScale = scaleBit;
        database.SetJob(scaled);
        return !codes.SetMapScale(scaleBit, nameHeight).IsError();
    };
    const CGDatabase::Untracked fromCentre(database);
    // A scale that the register refuses is passed over.
    for (const int scaleBit : {1, 2, 4, 8})
        if (show(scaleBit))
            Arrangement(database).Run();
    // The loop leaves both the job and the register in the last scale tried, so they are set back
    // together.
    show(job.mapScale);
}
