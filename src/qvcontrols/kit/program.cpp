#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QHash>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>

using namespace Qt::StringLiterals;

namespace {

class ProgramHolder : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;
    qv::ProgramData data;
};

// What the translation that comes with Qt calls oddly, or leaves in English.
class BetterWords : public QTranslator
{
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char*, const char* text, const char*, int) const override
    {
        static const QHash<QByteArrayView, QString> words = {
            {"Portrait", u"Pionowa"_s},
            {"Landscape", u"Pozioma"_s},
            {"Reverse portrait", u"Pionowa odwrócona"_s},
            {"Reverse landscape", u"Pozioma odwrócona"_s},
            {"Orientation", u"Orientacja"_s},
            {"Pages per sheet:", u"Stron na kartce:"_s},
            {"Advanced", u"Zaawansowane"_s},
        };
        return words.value(text); // null leaves the text to Qt
    }
};

} // namespace

qv::ProgramData& qv::Program()
{
    auto* holder = qApp->findChild<ProgramHolder*>(QString(), Qt::FindDirectChildrenOnly);
    if (!holder)
        holder = new ProgramHolder(qApp);
    return holder->data;
}

QWidget* qv::ParentFor(QWidget* given)
{
    if (given)
        return given;
    // While a modal window is open, a dialog of any other window could not be reached.
    if (QWidget* modal = QApplication::activeModalWidget())
        return modal;
    // One that was just closed takes its children with it.
    if (QWidget* active = QApplication::activeWindow(); active && active->isVisible())
        return active;
    return Program().mainWindow;
}

bool qv::InstallPolishTexts()
{
    QLocale polish(QLocale::Polish, QLocale::Poland);
    polish.setNumberOptions(QLocale::OmitGroupSeparator);
    QLocale::setDefault(polish);

    auto* translator = new QTranslator(qApp);
    for (const QString& folder :
         {QLibraryInfo::path(QLibraryInfo::TranslationsPath), QApplication::applicationDirPath() + u"/translations"_s})
        if (translator->load(u"qtbase_pl"_s, folder))
            return QApplication::installTranslator(translator) &&
                   QApplication::installTranslator(new BetterWords(qApp)); // asked first
    delete translator;
    return false;
}

void QvCtrl_SetMainAppData(const QString& name, QWidget* mainWindow)
{
    qv::Program().name = name;
    qv::Program().mainWindow = mainWindow;
}

#include "program.moc"
