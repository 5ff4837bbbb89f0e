#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QHash>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>
#include <QWindow>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

class ProgramHolder : public QObject
{
    Q_OBJECT

public:
    ProgramHolder() { connect(qApp, &QGuiApplication::focusWindowChanged, this, &ProgramHolder::NoteActive); }

    // When a message was answered, the desktop takes a moment until it gives the keyboard back.
    QWidget* LastActive() const
    {
        const auto there = std::ranges::find_if(
            lastActive_, [](const QPointer<QWidget>& window) { return window && window->isVisible(); });
        return there == lastActive_.end() ? nullptr : there->data();
    }

    qv::ProgramData data;

private:
    void NoteActive()
    {
        QWidget* window = QApplication::activeWindow();
        if (window)
            lastActive_.clear();
        for (; window; window = window->parentWidget() ? window->parentWidget()->window() : nullptr)
            lastActive_.emplace_back(window);
    }

    std::vector<QPointer<QWidget>> lastActive_; // each was opened from the next one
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

ProgramHolder& Holder()
{
    auto* holder = qApp->findChild<ProgramHolder*>(QString(), Qt::FindDirectChildrenOnly);
    if (!holder) {
        holder = new ProgramHolder;
        // Only a finished one is found by the event filters that hear of this.
        holder->setParent(qApp);
    }
    return *holder;
}

} // namespace

qv::ProgramData& qv::Program()
{
    return Holder().data;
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
    QWidget* last = Holder().LastActive();
    return last ? last : Program().mainWindow.data();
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
