#include "gui/shell/services/report.h"

#include "qvcommon/files/folders.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/open.h"

qv::Result<std::filesystem::path> qv::NewReportFile()
{
    return QvGetTmpFileName(QvGetExtDBFilesDirectory(), "raport", "html");
}

void qv::ShowReport(const std::filesystem::path& file)
{
    DisplayError(OpenLocalFile(file));
}
