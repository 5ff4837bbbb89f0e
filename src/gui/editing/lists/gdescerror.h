// "Opis błędu": everything that the analysis found wrong with one object, beside the list whose current object it
// follows. The program has at most one such window.
#pragma once

#include "gui/shell/gdialog.h"

#include <QPointer>

#include <vector>

class QPlainTextEdit;

class CGDescError : public CGDialog
{
    Q_OBJECT

public:
    using Findings = std::vector<CQvError>;

    // Opens the window when there is none. It closes with its opener.
    static void Show(const Findings& findings, QWidget* opener);
    // For an open window only; without findings it is emptied.
    static void Follow(const Findings& findings);
    static void CloseOpen();

private:
    explicit CGDescError(QWidget* opener);

    static QPointer<CGDescError> open_;
    QPlainTextEdit* text_;
};
