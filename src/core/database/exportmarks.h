// What the centre was given already, and what follows from it. The two tables here say all of it: the first one what
// becomes of an object's marks between two packages, the second one how its newer version from the centre meets it.
#pragma once

#include "core/database/objecttypes.h"

#include <algorithm>
#include <array>

namespace qv {

// Each kind of change has a mark of its own for what was handed in.
struct ExportMark
{
    ObjectFlag change;
    ObjectFlag exported;
};

inline constexpr std::array ExportMarks = {ExportMark{ObjectFlag::Changed, ObjectFlag::ChangedExported},
                                           ExportMark{ObjectFlag::RelationChanged, ObjectFlag::RelationChangedExported},
                                           ExportMark{ObjectFlag::Graphic, ObjectFlag::GraphicExported}};

inline constexpr ObjectFlags AnyExportedChange =
    ObjectFlag::ChangedExported | ObjectFlag::RelationChangedExported | ObjectFlag::GraphicExported;

// The centre has it, or will have it with the package that it accepted.
constexpr bool IsKnownToCentre(ObjectFlags marks)
{
    return !marks.Has(ObjectFlag::Entered) || marks.Has(ObjectFlag::Accepted);
}

// An object that came with somebody's file was marked from the beginning, and so is the version that it can go back to:
// the centre has never had that.
constexpr bool CameWithFile(ObjectFlags marksAtFirst)
{
    return marksAtFirst.HasAny(ObjectFlag::Changed | ObjectFlag::ChangedExported);
}

// Of an object that the centre sends: it may still accept what was handed in. One that was new here it can only have
// from there. Of an accepted one that was changed since, the marks tell what was accepted, until that is handed in,
// too.
constexpr bool IsUnanswered(ObjectFlags marks)
{
    return marks.HasAny(AnyExportedChange) &&
           !marks.HasAny(marks.Has(ObjectFlag::Accepted) ? AnyChange : ObjectFlags(ObjectFlag::Entered));
}

// The next package takes what is changed or handed in, since nobody has accepted that. While a rejected stage is being
// corrected it takes only what is handed in: that is the stage.
constexpr ObjectFlags MarksOfPackage(bool isCorrection)
{
    return isCorrection ? AnyExportedChange : AnyExportedChange | AnyChange;
}

// --- Between two packages

enum class StageEvent
{
    HandedIn,
    NotDelivered, // the centre has not registered the package in time
    Accepted,
    PutIn, // by the surveyor, who corrects the stage
    TakenOut
};

enum class StageMark
{
    Changed,
    HandedIn,
    Accepted
};

struct StageRule
{
    StageEvent event;
    StageMark of;
    StageMark becomes;
    bool stays = false; // what it was, too
};

inline constexpr std::array StageRules = {
    StageRule{StageEvent::HandedIn, StageMark::Changed, StageMark::HandedIn},
    // It goes out again. The package may be on its way, too, and what is rejected then is corrected as a whole.
    StageRule{StageEvent::NotDelivered, StageMark::HandedIn, StageMark::Changed, true},
    StageRule{StageEvent::Accepted, StageMark::HandedIn, StageMark::Accepted},
    StageRule{StageEvent::PutIn, StageMark::Changed, StageMark::HandedIn, true},
    StageRule{StageEvent::TakenOut, StageMark::HandedIn, StageMark::Changed}, // it waits for the next stage
};

constexpr ObjectFlags MarksAfter(StageEvent event, ObjectFlags marks)
{
    const StageRule& rule = *std::ranges::find(StageRules, event, &StageRule::event);
    // Of what was changed since, the marks tell what the centre took until that comes back.
    if (rule.becomes == StageMark::Accepted)
        return marks.Without(marks.HasAny(AnyChange) ? ObjectFlag::RelationChangedExported : AnyExportedChange) |
               ObjectFlag::Accepted;
    for (const auto& [change, exported] : ExportMarks) {
        const auto flagOf = [&](StageMark mark) { return mark == StageMark::Changed ? change : exported; };
        if (marks.Has(flagOf(rule.of)))
            marks = (rule.stays ? marks : marks.Without(flagOf(rule.of))) | flagOf(rule.becomes);
    }
    return marks;
}

// An object belongs to the stage that was handed in as long as anything of it is changed, whichever change that was.
constexpr ObjectFlags StayInStage(ObjectFlags before, ObjectFlags now)
{
    return before.HasAny(AnyExportedChange) && !now.HasAny(AnyExportedChange) ? MarksAfter(StageEvent::PutIn, now)
                                                                              : now;
}

// --- When a newer version comes

// What the surveyor's version is to the centre. Handed in or not makes no difference before it is accepted.
enum class Standing
{
    Untold, // changed, but no file says from what
    New,
    Changed,
    ChangedSince, // the centre accepted what he handed in, and he has changed it again
    TakenBack,    // he has gone back to what was there before; the centre may have accepted it all the same
};

struct MeetingRule
{
    enum class From
    {
        Nothing, // all of it is his
        Original,
        Received
    };
    enum class Asked
    {
        ForAnyDifference,
        ForWhatBothChanged,
        ForAnyNews // of the centre: it has made something else of what he gave it
    };

    Standing standing;
    From countsFrom; // what differs from that version is his own
    bool isYounger;  // than the centre's: where both changed the same, his is proposed
    Asked isAsked;
};

inline constexpr std::array MeetingRules = {
    MeetingRule{Standing::Untold, MeetingRule::From::Nothing, false, MeetingRule::Asked::ForAnyDifference},
    MeetingRule{Standing::New, MeetingRule::From::Nothing, true, MeetingRule::Asked::ForAnyDifference},
    MeetingRule{Standing::Changed, MeetingRule::From::Original, false, MeetingRule::Asked::ForWhatBothChanged},
    MeetingRule{Standing::ChangedSince, MeetingRule::From::Original, true, MeetingRule::Asked::ForAnyNews},
    MeetingRule{Standing::TakenBack, MeetingRule::From::Received, true, MeetingRule::Asked::ForAnyNews},
};

constexpr const MeetingRule& RuleFor(Standing standing)
{
    return *std::ranges::find(MeetingRules, standing, &MeetingRule::standing);
}

} // namespace qv
