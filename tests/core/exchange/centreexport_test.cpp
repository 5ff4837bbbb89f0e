#include "core/exchange/centreexport.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/utf8.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(CentreExport, TwelveHoursLieBetweenSubmissions)
{
    const CQvDateTime now("2026-05-06 12:00:00");
    struct Case
    {
        const char* last;
        std::string told; // empty: allowed
    };
    for (const Case& test :
         {Case{"", ""}, Case{"2026-05-06 00:00:00", ""}, Case{"2026-05-06 00:00:01", "11 godz. i 59 min."},
          Case{"2026-05-06 08:55:00", "3 godz. i 5 min."}, Case{"2026-05-06 14:24:00", "z przyszłości"_pl}}) {
        JobData job;
        job.lastSubmission = CQvDateTime(test.last);
        const CQvError refusal = qv::CheckTimeOfExport(job, 2, now);
        EXPECT_EQ(refusal.IsError(), !test.told.empty()) << test.last;
        EXPECT_THAT(refusal.GetMessage(), HasSubstr(test.told));
    }
}

TEST(CentreExport, TheCentreMustWaitForTheJob)
{
    JobData job;
    job.jobIdentifier = "GK.1.2026";
    for (const auto& [state, told] : {std::pair(0, "W PRX nie znaleziono"),
                                      {3, "na Portalu eksport z danymi do wer"},
                                      {6, "zakończona kontrola złożonego pliku w PRX"},
                                      {8, "'GK.1.2026' została"}}) {
        job.state = state;
        EXPECT_THAT(EncodeToUTF8(qv::CheckStateForExport(job, 1).GetMessage()), HasSubstr(told));
        EXPECT_THAT(qv::CheckStateForExport(job, 2).GetMessage(), HasSubstr("ODGiK"));
    }
    for (const int state : {1, 2, 4, 5, 7}) {
        job.state = state;
        EXPECT_FALSE(qv::CheckStateForExport(job, 1).IsError()) << state;
    }
}
