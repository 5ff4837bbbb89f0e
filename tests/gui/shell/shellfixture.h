// A job document whose questions a test answers, and the demonstration data of the program.
#pragma once

#include "gui/shell/selectcodesetdlg.h"
#include "gui/shell/tesseradoc.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <string>
#include <vector>

namespace qv::test {

// What one test leaves in the settings, the next must not find.
struct OwnSettings
{
    // The old value is read before the variable is overwritten. The destructor body puts it back
    // before the members go, so the variable never names a folder already deleted.
    OwnSettings() : usual(qgetenv("QV_SETTINGS_DIR")) { qputenv("QV_SETTINGS_DIR", folder.path().toLocal8Bit()); }
    ~OwnSettings() { qputenv("QV_SETTINGS_DIR", usual); }
    OwnSettings(const OwnSettings&) = delete;
    OwnSettings& operator=(const OwnSettings&) = delete;

    QByteArray usual;
    QTemporaryDir folder;
};

// Answers every message box and keeps its text.
struct BoxAnswers
{
    BoxAnswers()
    {
        // There is one handler for the whole program: a second BoxAnswers would replace the first,
        // and the destructor of either clears it. They must not overlap.
        Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            texts.push_back(text.toStdString());
            return whenAsked ? whenAsked(texts.back()) : answer;
        };
    }
    ~BoxAnswers() { Program().answerBoxes = {}; }
    // The handler holds the address of this object, so a copy would not receive any answers to
    // give.
    BoxAnswers(const BoxAnswers&) = delete;
    BoxAnswers& operator=(const BoxAnswers&) = delete;

    QvButton answer = QvButton::Ok;
    std::function<QvButton(const std::string& text)> whenAsked; // in place of `answer`
    std::vector<std::string> texts;
};

// Answers as the test says and keeps what it was told.
struct Script
{
    struct Host : SilentHost
    {
        explicit Host(Script& script) : script(script) {}
        // False asks the running work to stop.
        bool Progress(double) override { return !script.stop; }
        // Choices and default are ignored. The question is recorded first, then whenAsked runs,
        // and the answer is read last, so the callback can still change it.
        Answer Ask(std::string_view question, Choices, Answer) override
        {
            script.told.emplace_back(question);
            if (script.whenAsked)
                script.whenAsked();
            return script.answer;
        }
        void ShowMessage(const CQvError& message) override { script.told.push_back(message.GetMessage()); }
        void OfferLog(const std::filesystem::path& log) override { script.told.push_back(TextFromPath(log)); }
        Script& script;
    };

    // The functions keep a pointer to the script, which therefore has to outlive the document.
    // They read its fields when called, so a test can change an answer at any time.
    CTesseraDoc::Questions Questions()
    {
        return {.host = [this](const QString&) { return std::make_unique<Host>(*this); },
                .savePath = [this](const std::filesystem::path&) { return savePath; },
                .saveChanges = [this](const std::string&) { return saveChanges; },
                .replaceChanged =
                    [this](const std::string&) {
                        ++questionsAboutOthers;
                        return replaceChanged;
                    },
                .codeSet =
                    [](CodeSetWish wish) {
                        // Fills in the demonstration set when none is named. The result always
                        // holds a value, so the choice is never cancelled.
                        if (wish.registerFile.empty())
                            wish.registerFile = GetCodeSetIniPath("Demo");
                        return std::optional(wish);
                    }};
    }

    std::filesystem::path savePath;
    Answer saveChanges = Answer::Cancel;
    Answer replaceChanged = Answer::Cancel;
    int questionsAboutOthers = 0;
    Answer answer = Answer::Yes;
    std::function<void()> whenAsked;
    bool stop = false;
    // Questions, messages and paths of offered logs share this list in the order they came.
    std::vector<std::string> told;
};

} // namespace qv::test
