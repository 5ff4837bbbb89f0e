// The window behind message boxes and the error dialog.
#pragma once

#include "qvcontrols/dialogs/messagebox.h"

#include <QDialog>
#include <QElapsedTimer>

#include <functional>

class QCheckBox;
class QGroupBox;
class QLayout;
class QPushButton;

namespace qv {

// The explanation stays folded until asked for; `report` is what the button "Raportuj" does, none hides it.
QvButton ShowBox(const QString& text, const QvBoxOptions& options, const QString& explanation = {},
                 const std::function<void()>& report = {});

class BoxDlg : public QDialog
{
    Q_OBJECT

public:
    BoxDlg(const QString& text, const QvBoxOptions& options, const QString& explanation = {},
           const std::function<void()>& report = {});

    void reject() override;

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QWidget* MakeText(const QString& text);
    QWidget* MakeBrokenText(const QString& text, QSize largest);
    QLayout* MakeButtons(bool explained, const std::function<void()>& report);
    void Unfold();

    QvBoxOptions options_;
    QElapsedTimer typedOn_; // since a sign of a value that was meant for the window behind
    QPushButton* more_ = nullptr;
    QGroupBox* explanation_ = nullptr;
};

} // namespace qv
