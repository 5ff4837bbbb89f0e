// The base of all dialogs. Deriving from it gives a window its parent, its remembered placement, help on F1 and
// fields that are read and checked when the user presses OK. StationDlg among the tests shows how a dialog is written.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcontrols/dialogs/binder.h"
#include "qvcontrols/dialogs/form.h"

#include <QDialog>

#include <utility>

class QPushButton;

class CQvDialog : public QDialog
{
    Q_OBJECT

public:
    // `name` tells this dialog from all others: tests find it by that name, and its placement is remembered under it.
    CQvDialog(const char* name, const QString& title, QWidget* parent = nullptr);
    ~CQvDialog() override;

    // The number of the page that F1 opens.
    void SetHelpPage(int page) { helpPage_ = page; }
    int GetHelpPage() const { return helpPage_; }

    // It was closed for good, and is deleted as soon as nobody has to answer.
    bool IsLeaving() const { return isLeaving_; }

    // Shows a number in the control of that name, with two decimals at least, and returns the text.
    QString QvSetDlgItemDouble(const char* name, double value, int decimals);

    // What Ctrl+Enter presses, wherever the keyboard is. None without MakeOk.
    QPushButton* GetOk() const { return ok_; }

    int exec() override;
    void setVisible(bool visible) override;
    void done(int result) override;

public slots:
    // Reads the bound fields, then calls Apply; the dialog stays open when either finds a fault.
    void accept() override;
    // Closes what was opened from here, too, unless that asks and the user wants to keep it.
    void reject() override;

protected:
    // What OK does once all fields are read. Errors and warnings are shown; an error keeps the
    // dialog open.
    virtual CQvError Apply() { return {}; }

    // Creates a control of this dialog. The Tab key follows the layout.
    template <typename Control, typename... Arguments>
    Control* Make(const char* name, Arguments&&... arguments)
    {
        auto* control = new Control(std::forward<Arguments>(arguments)..., this);
        control->setObjectName(QLatin1StringView(name));
        return control;
    }
    // The usual buttons, named "ok" and "cancel".
    QPushButton* MakeOk(const QString& text = QStringLiteral("OK"));
    QPushButton* MakeCancel(const QString& text = QStringLiteral("Anuluj"));

    // Of its placement only the size is remembered. Hidden for a while, it comes back where it was.
    void OpenCentred() { opensCentred_ = true; }

    qv::Binder& Fields() { return fields_; }

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void DeleteWhenAnswered();
    void OpenHelp() const;
    bool IsClosedByEnter() const;
    void KeepPlacement() const;
    void SelectOnEachPage();
    void FitIntoScreen();
    void KeepButtonsBelow();

    QPushButton* ok_ = nullptr;
    qv::Binder fields_;
    int helpPage_ = 0;
    bool isLeaving_ = false;
    bool opensCentred_ = false;
};
