/*
 * Builds the opening lines of text files from the program title, the installed release and the
 * current date and time. ReleaseLine gives one line without a line end; FormatReportHeader goes on
 * to the coordinate system, the job file and an optional title.
 */
#include "core/reports/filehead.h"

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"
#include "core/register/programtitle.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

std::string qv::ReleaseLine(int officeIndex)
{
    // Read once, so that date and time belong to the same moment.
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    return Format("%s 64bit wyd. %s     DATA: %02d-%02d-%d   GODZ: %02d:%02d", ProgramTitle(officeIndex),
                  InstalledVersion.Text(), now.GetDay(), now.GetMonth(), now.GetYear(), now.GetHour(), now.GetMinute());
}

std::string qv::FormatReportHeader(const CGDatabase& database, const std::filesystem::path& jobFile,
                                   std::string_view title, std::string_view extra)
{
    std::string text =
        Format("%s 64bit wyd. %s     DATA: %s   GODZ: %s\n", ProgramTitle(database.GetRegister().GetOffice()),
               InstalledVersion.Text(), CQvDateTime::GetCurrentDate(), CQvDateTime::GetTickCount());
    text += extra;
    text += Format("Układ współrzędnych: %s\nNazwa pliku: %s\n\n"_pl, database.GetJob().ucs.GetName(),
                   TextFromPath(jobFile));
    // The text already ends in an empty line; a title brings one of its own.
    return title.empty() ? text : text + std::string(title) + "\n\n";
}
