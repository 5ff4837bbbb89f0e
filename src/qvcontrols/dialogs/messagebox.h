// Questions and notices. Buttons stand in the order in which they are listed, with Polish texts.
//
//     QvMessageBox(u"Brak punktów."_s);
//     if (QvAskYesNo(u"Usunąć punkt?"_s))
//     switch (QvMessageBox(text, {.buttons = {{QvButton::Yes, u"&Zapisz"_s}, QvButton::No, QvButton::Cancel}}))
#pragma once

#include <QString>

#include <string_view>
#include <vector>

class QWidget;

enum class QvButton
{
    Ok = 1,
    Cancel,
    Abort,
    Retry,
    Ignore,
    Yes,
    No
};
// Automatic is a question mark beside "Tak", a warning sign for errors, and information otherwise.
enum class QvIcon
{
    Automatic,
    Error,
    Question,
    Warning,
    Information
};

struct QvBoxButton
{
    QvBoxButton(QvButton answer, const QString& text = {});

    QvButton answer;
    QString text;
};

struct QvBoxOptions
{
    QString title = {};
    QvIcon icon = QvIcon::Automatic;
    std::vector<QvBoxButton> buttons = {QvButton::Ok};
    // Answered by Enter, which many press without reading. Where none is named, Enter changes nothing: it cancels, or
    // says no.
    QvButton defaultButton = {};
    // With a state the box has a check box that shows and changes it.
    bool* checked = nullptr;
    QString checkText = {};
    QWidget* parent = nullptr;
};

// Esc answers Cancel or the only button; a box with neither stays until a button is chosen.
QvButton QvMessageBox(const QString& text, const QvBoxOptions& options = {});
// The same for the program's own texts (code page 1250).
QvButton QvMessageBox(std::string_view text, const QvBoxOptions& options = {});

// A question with "Tak" and "Nie". Name "Tak" where it destroys and doubles nothing.
bool QvAskYesNo(const QString& question, QvButton defaultButton = QvButton::No);
bool QvAskYesNo(std::string_view question, QvButton defaultButton = QvButton::No);
