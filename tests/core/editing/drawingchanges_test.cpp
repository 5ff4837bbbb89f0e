/*
 * Tests merging label places that the centre and the user have both changed. WithOwnDrawing joins
 * the changes of the two sides against an original, and the user's place wins where both moved the
 * same label. WithFirstPlaces supplies such an original where no labels were recorded,
 * WithMissingPlaces fills in labels only for an object without them, and HasSameDrawing compares
 * without regard to order.
 */
#include "core/editing/drawingchanges.h"

#include <algorithm>
#include <gmock/gmock.h>

namespace {

// One label and its copies, each by where it stands.
MapObject WithLabels(const std::vector<double>& places)
{
    MapObject object;
    for (const double place : places) {
        DESCPLACESTC label;
        label.position = {place, 10};
        object.EditParts().descriptionPlacements.push_back(label);
    }
    return object;
}

// Sorted, so that the order in which labels are stored does not count. Expected lists must
// therefore be written in ascending order.
std::vector<double> LabelsOf(const MapObject& object)
{
    std::vector<double> places;
    for (const DESCPLACESTC& label : object.Parts().descriptionPlacements)
        places.push_back(label.position.x);
    std::ranges::sort(places);
    return places;
}

} // namespace

TEST(DrawingChanges, EachCopyOfALabelStandsForItself)
{
    using Labels = std::vector<double>;
    // Labels are paired by place, not by index: received {200, 100} is no change against {100,
    // 200}. Where each side moved another label, 100 to 110 and 200 to 210, both moves come
    // through. With an empty original his labels stay as they are, and the received ones come in
    // only when he has none.
    const struct
    {
        const char* what;
        Labels original, received, current, expected;
    } cases[] = {
        {"he copied it", {100}, {100}, {100, 200}, {100, 200}},
        {"he moved the first one", {100, 200}, {100, 200}, {110, 200}, {110, 200}},
        {"he moved the second one", {100, 200}, {200, 100}, {100, 210}, {100, 210}},
        {"he took one out", {100, 200}, {100, 200}, {200}, {200}},
        {"each moved another one", {100, 200}, {110, 200}, {100, 210}, {110, 210}},
        {"both moved the same one", {100, 200}, {110, 200}, {120, 200}, {120, 200}},
        {"he took out what the centre moved", {100, 200}, {110, 200}, {200}, {200}},
        {"each took another one out", {100, 200}, {100}, {200}, {200}},
        {"the centre copied it", {100}, {100, 200}, {100}, {100, 200}},
        {"what he copied came back, and he has moved it", {100}, {100, 200}, {100, 210}, {100, 210}},
        {"both copied it to the same place", {100}, {100, 200}, {110, 200}, {110, 200}},
        {"a new object came back, and he has moved one", {}, {100, 200}, {110, 200}, {110, 200}},
        {"a new object came back, and he has taken one out", {}, {100, 200}, {200}, {200}},
        {"the centre set labels of its own", {}, {100, 200}, {}, {100, 200}},
    };
    for (const auto& [what, original, received, current, expected] : cases) {
        const MapObject theirs = WithLabels(received), own = WithLabels(current);
        const MapObject merged = qv::WithOwnDrawing(theirs, theirs, WithLabels(original), own);
        EXPECT_EQ(LabelsOf(merged), expected) << what;
        EXPECT_EQ(qv::HasSameDrawing(merged, own), expected == current) << what;
        EXPECT_EQ(LabelsOf(qv::WithMissingPlaces(own, theirs)), current.empty() ? received : current) << what;
    }
    EXPECT_TRUE(qv::HasSameDrawing(WithLabels({100, 200}), WithLabels({200, 100})));
    EXPECT_FALSE(qv::HasSameDrawing(WithLabels({100, 200}), WithLabels({100})));
    // Count and set of places are equal, but another label is doubled, so copies have to be
    // matched one to one.
    EXPECT_FALSE(qv::HasSameDrawing(WithLabels({100, 100, 200}), WithLabels({100, 200, 200})));
}

TEST(DrawingChanges, BothMoveALabelFromWhereItsCodeSetsIt)
{
    using Labels = std::vector<double>;
    const struct
    {
        const char* what;
        Labels received, current, expected;
    } cases[] = {
        {"the centre only", {100, 200}, {}, {100, 200}},
        {"he only", {}, {110}, {110}},
        {"both to the same place", {100}, {100}, {100}},
        {"the centre has copied it, too", {100, 200}, {110}, {110, 200}},
        {"he has", {200}, {110, 210}, {110, 210}},
        {"both have", {100, 200}, {110, 220}, {110, 220}},
    };
    for (const auto& [what, received, current, expected] : cases) {
        const MapObject theirs = WithLabels(received), own = WithLabels(current);
        // The first argument has no labels, so the original is worked out from both sides. In the
        // fourth case 110 counts as the move of 100, and 200 is added as the centre's copy.
        const MapObject original = qv::WithFirstPlaces(MapObject(), theirs, own);
        EXPECT_EQ(LabelsOf(qv::WithOwnDrawing(theirs, theirs, original, own)), expected) << what;
    }
}
