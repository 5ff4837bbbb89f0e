// What the centre reports of a job changes its objects once, and in time.
#include "core/centre/jobstaterules.h"

#include <gmock/gmock.h>

using qv::CentreState;

namespace {

std::string Told(const qv::StateReaction& reaction)
{
    std::string text;
    for (const auto& [holds, word] :
         {std::pair(reaction.isAccepted, "accepted"), std::pair(reaction.asksForCorrection, "asks"),
          std::pair(reaction.endsSubmission, "answered"), std::pair(reaction.isUndelivered, "late"),
          std::pair(reaction.endsCorrection, "corrected")})
        if (holds)
            text += (text.empty() ? "" : " ") + std::string(word);
    return text;
}

} // namespace

TEST(JobStateRules, ReactToEveryStateOnce)
{
    const CQvDateTime none, now("2026-05-06 20:00:00"), fresh("2026-05-06 08:00:01"), old("2026-05-06 08:00:00");
    const struct
    {
        CentreState known, reported;
        CQvDateTime submission;
        const char* reaction;
    } cases[] = {
        {{-1, 0}, {2, 1}, old, "corrected"}, // the first report
        {{1, 3}, {1, 1}, fresh, "accepted answered corrected"},
        {{1, 1}, {1, 1}, none, "corrected"},
        {{1, 1}, {2, 1}, none, "accepted answered corrected"},
        {{1, 1}, {1, 4}, none, "accepted answered corrected"},
        {{1, 3}, {1, 2}, none, "asks answered"},
        {{1, 2}, {1, 2}, fresh, "asks"}, // again, until it is corrected
        {{1, 2}, {-1, 2}, none, "asks answered corrected"},
        {{1, 6}, {1, 4}, old, "accepted answered corrected"}, // the whole control
        {{1, 6}, {1, 5}, old, "asks answered"},
        {{1, 1}, {2, 2}, none, "asks answered"}, // another stage
        {{1, 7}, {1, 6}, old, "answered corrected"},
        {{1, 7}, {1, 7}, fresh, "corrected"},
        {{1, 7}, {1, 7}, old, "late corrected"},
        {{1, 2}, {1, 2}, old, "asks late"},
        // While the program was closed the corrected package was rejected, too.
        {{1, 2, "one reason"}, {1, 2, "another one"}, fresh, "asks answered"},
        {{1, 2, "one reason"}, {1, 2, "one reason"}, fresh, "asks"}, // it is not registered yet
        {{1, 2, "one reason"}, {1, 2}, fresh, "asks"},
        {{1, 1, "one reason"}, {1, 1, "another one"}, fresh, "corrected"},
    };
    for (const auto& one : cases)
        EXPECT_EQ(Told(ReactToState(one.known, one.reported, one.submission, now)), one.reaction)
            << one.known.state << " -> " << one.reported.state;
}
