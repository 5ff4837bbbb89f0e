/*
 * Pins down the block of lines that opens a report: program, date and time, the caller's own line,
 * coordinate system, file name and title.
 */
#include "../exchange/jobfixture.h"
#include "core/reports/filehead.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

TEST_F(JobTest, ReportsBeginWithProgramJobAndTitle)
{
    const std::string head =
        qv::FormatReportHeader(database, "/Roboty/Wieś.pqf", "Raport z obliczeń"_pl, "Obiekt: 3\n");
    // Date and time are matched as digit patterns, since they differ on each run.
    EXPECT_THAT(head, testing::MatchesRegex("PLANORIS 7 Orvex[^\n]* 64bit wyd\\. 19\\.3\\.0     "
                                            "DATA: [0-9]{4}-[0-9]+-[0-9]+   GODZ: [0-9]+:[0-9]+:[0-9]+\n"
                                            "Obiekt: 3\nUkład współrzędnych: 2000_18\nNazwa pliku: /Roboty/Wieś.pqf\n"
                                            "\nRaport z obliczeń\n\n"_pl));
}
