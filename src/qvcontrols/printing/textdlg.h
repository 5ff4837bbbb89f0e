// Windows that only show something to read: plain text, which can be printed, and pages with links.
#pragma once

#include <QPointer>
#include <QTextBrowser>

#include <functional>
#include <map>
#include <string_view>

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
    // A text of the given type, "text/plain" or "text/html", as a page that SetHTML shows. A page is read in the
    // character set that its head names, else as UTF-8; plain text in code page 1250 unless the type names UTF-8.
    static QString ConvertHtml2Ansi(std::string_view text, std::string_view contentType);

protected:
    QVariant loadResource(int type, const QUrl& name) override;

private:
    void OnLink(const QUrl& address);

    Commands commands_;
};

// A modal window returns when the user closes it; the other kind stays open beside the work. Rich text is RTF.
void QvDisplayTxt(const QString& text, bool isRich, const QString& caption, bool wrap, QWidget* parent = nullptr,
                  bool modeless = false);

// See ConvertHtml2Ansi. One modeless window is open at a time; while it is, further texts replace its contents.
void QvDisplayHTMLDlg(std::string_view text, std::string_view contentType, const QString& caption,
                      QWidget* parent = nullptr, bool modeless = false);
void QvStopHTMLDlg();
