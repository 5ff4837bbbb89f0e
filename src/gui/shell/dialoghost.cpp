/*
 * Carries the questions, messages and progress of a running operation to the user through message
 * boxes, a progress window and, where given, the status panes. Answers and choices are translated
 * to and from the buttons of the message boxes. Progress in the panes begins with the constructor
 * and ends with the destructor at the latest, so the host should live exactly as long as the
 * operation.
 */
#include "gui/shell/dialoghost.h"

#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/printing/textdlg.h"

#include <algorithm>
#include <fstream>

using namespace Qt::StringLiterals;

namespace {

// Bytes. Nobody reads more in a window, and it would take seconds to open.
constexpr std::size_t mostLogShown = 1'000'000;

QvButton ButtonOf(qv::Answer answer)
{
    switch (answer) {
    case qv::Answer::Yes:
        return QvButton::Yes;
    case qv::Answer::No:
        return QvButton::No;
    case qv::Answer::Cancel:
        break;
    }
    return QvButton::Cancel;
}

// Whatever is neither Yes nor No counts as Cancel.
qv::Answer AnswerOf(QvButton button)
{
    return button == QvButton::Yes ? qv::Answer::Yes : button == QvButton::No ? qv::Answer::No : qv::Answer::Cancel;
}

std::vector<QvBoxButton> ButtonsOf(qv::Choices choices)
{
    switch (choices) {
    case qv::Choices::YesNo:
        return {QvButton::Yes, QvButton::No};
    case qv::Choices::YesNoCancel:
        return {QvButton::Yes, QvButton::No, QvButton::Cancel};
    case qv::Choices::OkCancel:
        break;
    }
    // The OK button is Yes with another text, so agreeing reaches the caller as Answer::Yes.
    return {{QvButton::Yes, u"OK"_s}, QvButton::Cancel};
}

// Remarks that are no errors say by themselves what happened. The first line of a log names the program, the last one
// the outcome.
QString WhatIsNoted(const QString& log)
{
    constexpr qsizetype mostRemarks = 5;
    const QStringList lines = log.split(u'\n', Qt::SkipEmptyParts);
    const QStringList remarks = lines.mid(1, lines.size() - 2);
    const bool hasErrors = std::ranges::any_of(remarks, [](const QString& line) { return line.startsWith(u"Błąd"_s); });
    if (remarks.isEmpty() || hasErrors)
        return u"Podczas wczytywania pliku wystąpiły błędy."_s;
    const QString shown = remarks.first(std::min(mostRemarks, remarks.size())).join(u'\n');
    return remarks.size() > mostRemarks ? shown + u"\n... (razem %1)"_s.arg(remarks.size()) : shown;
}

} // namespace

qv::DialogHost::DialogHost(const QString& title, StatusPanes* status, VersionChooser chooseVersions)
    : window_(title), status_(status), chooseVersions_(std::move(chooseVersions))
{
    if (status_)
        status_->BeginProgress(title);
}

qv::DialogHost::~DialogHost()
{
    if (status_)
        status_->EndProgress();
}

void qv::DialogHost::BeginStep(std::string_view title)
{
    if (status_)
        status_->BeginProgress(ToQt(title));
    window_.BeginStep(ToQt(title));
}

bool qv::DialogHost::Progress(double percent)
{
    if (status_)
        status_->StepProgress(percent);
    return window_.Progress(percent);
}

qv::Answer qv::DialogHost::Ask(std::string_view question, Choices choices, Answer defaultAnswer)
{
    // Going on in spite of something is no mere question.
    const QvIcon icon = choices == Choices::OkCancel ? QvIcon::Warning : QvIcon::Question;
    return AnswerOf(QvMessageBox(
        question, {.icon = icon, .buttons = ButtonsOf(choices), .defaultButton = ButtonOf(defaultAnswer)}));
}

qv::Answer qv::DialogHost::AskAbout(const CQvError& error, Choices choices, Answer defaultAnswer, bool& isQuiet)
{
    return AnswerOf(DisplayError(error, {.icon = QvIcon::Warning,
                                         .buttons = ButtonsOf(choices),
                                         .defaultButton = ButtonOf(defaultAnswer),
                                         .checked = &isQuiet,
                                         .checkText = u"Nie wyświetlaj błędów w przyszłości"_s}));
}

void qv::DialogHost::ShowMessage(const CQvError& message)
{
    if (status_)
        status_->EndProgress(); // most messages tell the outcome; a step that goes on shows itself again
    DisplayError(message);
}

void qv::DialogHost::Log(std::string_view line)
{
    // A log that cannot be written must not stop the operation that it tells of.
    [[maybe_unused]] const CQvError ignored = WriteToErrorLogFile(CQvError::Warning(line));
}

void qv::DialogHost::OfferLog(const std::filesystem::path& log)
{
    std::ifstream file(log, std::ios::binary);
    // One byte more than is shown, so that a longer file can be told from one of exactly the
    // limit. A file that cannot be opened gives an empty text, which is reported only if the user
    // wants to see the log.
    std::string text(mostLogShown + 1, '\0');
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    text.resize(static_cast<std::size_t>(file.gcount()));
    QString shown = QString::fromStdString(text);
    if (!QvAskYesNo(u"%1\nSzczegóły w pliku '%2'.\nCzy pokazać plik logu?"_s.arg(WhatIsNoted(shown), PathToQt(log)),
                    QvButton::Yes))
        return;
    if (text.empty()) {
        DisplayError(CQvError("Nie można odczytać pliku:\n"_pl + TextFromPath(log)));
        return;
    }
    // Cuts back to the last line break, so that no half line, nor a character split by the limit,
    // is shown before the note.
    if (text.size() > mostLogShown)
        shown = shown.left(shown.lastIndexOf(u'\n') + 1) + u"...\nDalszy ciąg w pliku '%1'."_s.arg(PathToQt(log));
    QvDisplayTxt(shown, false, PathToQt(log.filename()), true);
}

bool qv::DialogHost::ChooseVersions(VersionMerge& merge)
{
    // The chooser also learns how many merges were decided before: 0 at first, and one more after
    // each call that returned true. Without a chooser the base class decides.
    const bool isDecided = chooseVersions_ ? chooseVersions_(merge, decisions_) : OperationHost::ChooseVersions(merge);
    decisions_ += isDecided;
    return isDecided;
}
