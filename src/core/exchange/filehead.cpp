#include "core/exchange/filehead.h"

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

std::string TitleFor(int officeIndex)
{
    return "PLANORIS 7 Orvex" + qv::GetOffice(officeIndex).phrase;
}

} // namespace

std::string qv::ProgramTitle(const CGCodeRegister& codeRegister)
{
    return TitleFor(codeRegister.GetOffice());
}

std::string qv::ReleaseLine(int officeIndex)
{
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    return Format("%s 64bit wyd. 19.3.0     DATA: %02d-%02d-%d   GODZ: %02d:%02d", TitleFor(officeIndex), now.GetDay(),
                  now.GetMonth(), now.GetYear(), now.GetHour(), now.GetMinute());
}

std::string qv::FormatReportHeader(const CGDatabase& database, const std::filesystem::path& jobFile,
                                   std::string_view title, std::string_view extra)
{
    std::string text = Format("%s 64bit wyd. 19.3.0     DATA: %s   GODZ: %s\n", ProgramTitle(database.GetRegister()),
                              CQvDateTime::GetCurrentDate(), CQvDateTime::GetTickCount());
    text += extra;
    text += Format("Układ współrzędnych: %s\nNazwa pliku: %s\n\n"_pl, database.GetJob().ucs.GetName(),
                   TextFromPath(jobFile));
    return title.empty() ? text : text + std::string(title) + "\n\n";
}
