// Windows that only show something to read: plain text, which can be printed, and pages with links.
#pragma once

#include <QPointer>
#include <QTextBrowser>

#include <functional>
#include <map>

class QDialog;

// Shows pages that the program wrote itself. A link "app:word" runs the command of that word; other links are opened
// in the browser. Nothing is loaded from anywhere, neither pictures nor styles.
class CHtmlCtrl : public QTextBrowser
{
    Q_OBJECT

public:
    // The word of a link, in small letters, with what it does.
    using Commands = std::map<QString, std::function<void()>>;

    explicit CHtmlCtrl(QWidget* parent = nullptr);

    // Text from outside gets no commands.
    void SetHTML(const QString& html, const Commands& commands = {});
    void SetPlainText(const QString& text);

protected:
    QVariant loadResource(int type, const QUrl& name) override;

private:
    void OnLink(const QUrl& address);

    Commands commands_;
};

// A modal window returns when the user closes it; the other kind stays open beside the work.
void QvDisplayTxt(const QString& text, const QString& caption, bool wrap, QWidget* parent = nullptr,
                  bool modeless = false);

// One such window is open at a time; while it is, further pages replace its contents.
void QvDisplayHTMLDlg(const QString& html, const QString& caption, const CHtmlCtrl::Commands& commands = {},
                      QWidget* parent = nullptr);
void QvStopHTMLDlg();
