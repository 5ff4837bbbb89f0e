/*
 * Checks how a ViewCommandStack lets picks and navigation share one view. At most one pick and one
 * navigation command lie on it in these tests: a new one replaces the former of its sort, and
 * navigation leaves the pick below it alone. Asker supplies picks whose callbacks count clicks and
 * ends, so the tests can tell that an owner is told once, and not at all after it is gone.
 */
#include "gui/map/viewcommands.h"

#include <gmock/gmock.h>

using namespace qv;
using testing::ElementsAre;

namespace {

// Lists the modes from the bottom of the stack to its top.
std::vector<ViewMode> Modes(const ViewCommandStack& stack)
{
    std::vector<ViewMode> modes;
    for (const VIEW_COMMAND& command : stack.Commands())
        modes.push_back(command.mode);
    return modes;
}

// The callbacks hold this, so an Asker must stay in place while its pick is on a stack. Destroying
// object plays an owner that goes away.
struct Asker
{
    std::unique_ptr<QObject> object = std::make_unique<QObject>();
    int clicks = 0;
    int ends = 0;

    VIEW_COMMAND Pick(ViewMode mode)
    {
        return {.mode = mode,
                .prompt = QStringLiteral("pick"),
                .owner = {object.get(), [this](const ViewClick&) { ++clicks; }, [this] { ++ends; }}};
    }
};

} // namespace

TEST(ViewCommandStack, NavigationLiesOnTopOfAPick)
{
    ViewCommandStack stack;
    Asker asker;
    stack.Push(asker.Pick(ViewMode::PickObject));
    stack.Push({.mode = ViewMode::Pan});
    stack.Push({.mode = ViewMode::ZoomWindow});
    EXPECT_THAT(Modes(stack), ElementsAre(ViewMode::PickObject, ViewMode::ZoomWindow));
    EXPECT_EQ(stack.End(ViewModes::Navigation), 1);
    EXPECT_EQ(stack.Top()->prompt, QStringLiteral("pick"));
    EXPECT_EQ(asker.ends, 0);

    stack.Push({.mode = ViewMode::Pan});
    EXPECT_EQ(stack.End(ViewModes::Picks), 1);
    EXPECT_THAT(Modes(stack), ElementsAre(ViewMode::Pan));
    EXPECT_EQ(asker.ends, 1);
}

TEST(ViewCommandStack, EveryPickEndsOnce)
{
    Asker first, second, third;
    {
        ViewCommandStack stack;
        stack.Push(first.Pick(ViewMode::PickObject));
        stack.ChangeTop(ViewMode::PickObjectsInWindow);
        stack.Push(second.Pick(ViewMode::FreePoint));
        EXPECT_EQ(first.ends, 1);
        stack.Click({});
        EXPECT_EQ(second.clicks, 1);
        stack.Pop();
        EXPECT_EQ(second.ends, 1);
        // The stack is already empty here, because the first pick ended when the second came. Pop
        // must bear that. The third pick is ended by the destructor of the stack.
        stack.Pop();
        stack.Push(third.Pick(ViewMode::FreePoint));
    }
    EXPECT_EQ(std::tuple(first.ends, second.ends, third.ends), std::tuple(1, 1, 1));
}

TEST(ViewCommandStack, AnOwnerMayGoOrAskAgainAtAnyTime)
{
    ViewCommandStack stack;
    Asker gone;
    stack.Push(gone.Pick(ViewMode::FreePoint));
    gone.object.reset();
    EXPECT_EQ(stack.Top(), nullptr);
    EXPECT_EQ(gone.ends, 0);

    Asker stubborn, next;
    VIEW_COMMAND pick = stubborn.Pick(ViewMode::FreePoint);
    pick.owner.ended = [&] {
        // The pick pushed from inside this callback outlives the one that displaced it. Its own
        // callback merely counts, so nothing loops.
        if (++stubborn.ends < 3)
            stack.Push(stubborn.Pick(ViewMode::SnapToPoint));
    };
    stack.Push(pick);
    stack.Push(next.Pick(ViewMode::FreePoint));
    EXPECT_THAT(Modes(stack), ElementsAre(ViewMode::SnapToPoint));
    EXPECT_EQ(next.ends, 1);

    // The owner ends its pick while it is told of the click.
    VIEW_COMMAND once = next.Pick(ViewMode::FreePoint);
    // Pop removes the very command whose function is running. Its end is the second for next,
    // which was displaced once before.
    once.owner.clicked = [&](const ViewClick&) { stack.Pop(); };
    stack.Push(once);
    stack.Click({});
    EXPECT_EQ(stack.Top(), nullptr);
    EXPECT_EQ(next.ends, 2);
}
