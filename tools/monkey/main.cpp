// monkey SEED STEPS JOB [FILE...]: uses the program at random on copies of a job and of other files. Every step is told
// before it is done, so the last line before a fault says what led to it.
#include "monkey.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/keyrules.h"
#include "qvcontrols/kit/mainloop.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/kit/programstyle.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include <clocale>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// What the program would open outside of itself.
class Nowhere : public QObject
{
    Q_OBJECT

public slots:
    void Open(const QUrl&) {}
};

} // namespace

int main(int count, char** arguments)
{
    QTemporaryDir folder;
    // Before Qt asks where the user keeps his things.
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "QV_SETTINGS_DIR"})
        qputenv(name, folder.path().toLocal8Bit());
    QApplication application(count, arguments);
    const QStringList given = QApplication::arguments();
    if (given.size() < 4) {
        std::fputs("monkey SEED STEPS JOB [FILE...]\n", stderr);
        return 2;
    }
    std::setlocale(LC_NUMERIC, "C");
    qv::InstallPolishTexts();
    qv::InstallStyle();
    qv::InstallKeyRules();
    Nowhere nowhere;
    for (const QString& scheme : {u"file"_s, u"http"_s, u"https"_s})
        QDesktopServices::setUrlHandler(scheme, &nowhere, "Open");

    const QString files = folder.filePath(u"Roboty"_s);
    QDir().mkpath(files);
    for (const QString& file : given.mid(3))
        QFile::copy(file, files + u'/' + QFileInfo(file).fileName());
    std::filesystem::copy(qv::DataFolder() / "System_cfg", qv::PathFromQt(folder.filePath(u"System_cfg"_s)),
                          std::filesystem::copy_options::recursive);
    qputenv("QV_DATA_DIR", folder.path().toLocal8Bit());
    QDir::setCurrent(files);

    // Whoever ends the program begins anew.
    int steps = given[2].toInt();
    for (unsigned seed = given[1].toUInt(); steps > 0; ++seed) {
        CTesseraApp program;
        Monkey monkey(program, files, seed);
        std::printf("seed %u\n", seed);
        monkey.Begin(steps, qv::PathFromQt(files + u'/' + QFileInfo(given[3]).fileName()));
        qv::RunProgram();
        steps = monkey.StepsLeft();
    }
    for (const QString& scheme : {u"file"_s, u"http"_s, u"https"_s})
        QDesktopServices::unsetUrlHandler(scheme);
    return 0;
}

#include "main.moc"
