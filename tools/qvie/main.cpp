// The viewer of reports: qvie [-u] FILE
// With "-u" as the first argument the report is removed when its window closes.
#include "qvcommon/files/paths.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/keyrules.h"
#include "qvcontrols/kit/mainloop.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/kit/programstyle.h"
#include "reportpage.h"
#include "reportwindow.h"

#include <QApplication>

#include <clocale>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace {

struct Arguments
{
    bool removeAtEnd = false;
    fs::path file;
};

Arguments Read(const QStringList& given)
{
    Arguments arguments;
    arguments.removeAtEnd = given.size() > 1 && given[1].compare(u"-u"_s, Qt::CaseInsensitive) == 0;
    for (const QString& argument : given.mid(1))
        if (arguments.file.empty() && !argument.startsWith(u'-'))
            arguments.file = qv::PathFromQt(argument);
    return arguments;
}

// This window needs seconds for what a browser shows at once, but for one long list.
bool IsForBrowser(const fs::path& file)
{
    constexpr std::uintmax_t largest = 5'000'000;
    std::error_code missing;
    const std::uintmax_t size = fs::file_size(file, missing);
    return !missing && size > largest && !ReportPage::IsQuick(file) &&
           QvAskYesNo(u"Raport jest duży (%1 MB). Otworzyć go w przeglądarce internetowej?\n\n"
                      "W tym oknie pokaże się po dłuższej chwili."_s.arg(size / 1'000'000));
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName(u"PLANORIS"_s);
    std::setlocale(LC_NUMERIC, "C");
    qv::InstallPolishTexts();
    qv::InstallStyle();
    qv::InstallKeyRules();
    QApplication::setWindowIcon(QIcon(u":/icons/program.svg"_s));

    const Arguments arguments = Read(QApplication::arguments());
    if (arguments.file.empty())
        return 1;
    // The browser may read the file at any time, so it stays until it is forgotten.
    if (IsForBrowser(arguments.file) && !qv::OpenLocalFile(arguments.file).IsError())
        return 0;
    int result = 1;
    {
        ReportWindow window;
        // Long reports take a while: the user sees that something comes.
        window.show();
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        const CQvError error = window.Open(arguments.file);
        if (error.IsError())
            DisplayError(error);
        else
            result = qv::RunProgram();
    }
    if (arguments.removeAtEnd)
        (void)qv::RemoveReport(arguments.file); // the next report clears away what is left
    return result;
}
