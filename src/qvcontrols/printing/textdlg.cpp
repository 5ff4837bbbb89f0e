/*
 * Builds windows for reading. Plain text goes into a read-only editor; RTF is turned into HTML and
 * shown, like other pages, by `CHtmlCtrl`. The bytes of a page become a string in
 * `ConvertHtml2Ansi` before `SetHTML` shows them, and clicks on links come back through `OnLink`.
 * A modal window lives for one call. A modeless HTML window is looked up among the windows of the
 * application each time, so no pointer to it has to be kept or cleared.
 */
#include "qvcontrols/printing/textdlg.h"

#include "qvcommon/text/qttext.h"
#include "qvcommon/text/rtf.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/printing/printjob.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QFontDatabase>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPrinter>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

void FillWith(QWidget& control, QDialog& window)
{
    auto* layout = new QVBoxLayout(&window);
    layout->setContentsMargins({});
    layout->addWidget(&control);
    window.resize(window.fontMetrics().averageCharWidth() * 90, window.fontMetrics().height() * 30);
}

// The text itself can be printed from its menu.
template <typename Control>
class ShownText : public Control
{
public:
    ShownText(const QString& caption, QWidget* parent) : Control(parent), caption_(caption) {}

protected:
    void contextMenuEvent(QContextMenuEvent* event) override
    {
        // The caller owns this menu. `exec` returns after the chosen action has run, printing
        // included, so the menu outlives it.
        const std::unique_ptr<QMenu> menu(Control::createStandardContextMenu());
        menu->addSeparator();
        menu->addAction(u"&Drukuj tekst..."_s, this, [this] {
            qv::Print(this, caption_, [this](QPrinter& printer) {
                // Printing gives no result here; `PrintWhole` looks at the state of the printer
                // afterwards.
                Control::print(&printer);
                return CQvError();
            });
        });
        menu->exec(event->globalPos());
    }

private:
    QString caption_;
};

class TextDlg : public CQvDialog
{
public:
    TextDlg(const QString& text, bool isRich, const QString& caption, bool wrap, QWidget* parent)
        : CQvDialog("displayText", caption, parent)
    {
        if (isRich) {
            auto* page = Make<ShownText<CHtmlCtrl>>("text", caption);
            // No commands are passed, so an "app:" link in the text does nothing. `wrap` matters
            // only for plain text.
            page->SetHTML(qv::RtfToHtml(FromQt(text)));
            FillWith(*page, *this);
            return;
        }
        auto* plain = Make<ShownText<QPlainTextEdit>>("text", caption);
        plain->setPlainText(text);
        plain->setReadOnly(true);
        plain->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        plain->setLineWrapMode(wrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
        FillWith(*plain, *this);
    }
};

class HtmlDlg : public CQvDialog
{
public:
    HtmlDlg(const QString& caption, QWidget* parent)
        : CQvDialog("displayHtml", caption, parent), page(Make<CHtmlCtrl>("page"))
    {
        FillWith(*page, *this);
    }

    CHtmlCtrl* const page;
};

// The character set that the head of a page names.
QString CharacterSet(const QString& page)
{
    const qsizetype head = page.indexOf(u"<head"_s, 0, Qt::CaseInsensitive);
    const qsizetype end = page.indexOf(u"</head>"_s, std::max<qsizetype>(head, 0), Qt::CaseInsensitive);
    // A name ends at a quote, a closing angle bracket, a semicolon or a space, so it is found with
    // quotes and without.
    static const QRegularExpression name(u"charset=[\"']?([^\"'>;\\s]+)"_s, QRegularExpression::CaseInsensitiveOption);
    // Only the head is searched, so a body that mentions a charset changes nothing. Without a
    // complete head the result is empty.
    return head < 0 || end < 0 ? QString() : name.match(page.mid(head, end - head)).captured(1);
}

HtmlDlg* OpenHtmlDlg()
{
    // `HtmlDlg` has no Q_OBJECT, so `dynamic_cast` has to tell it from other windows. A closed
    // window is hidden and a modal one belongs to the call that opened it; neither is taken.
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* dialog = dynamic_cast<HtmlDlg*>(window); dialog && dialog->isVisible() && !dialog->isModal())
            return dialog;
    return nullptr;
}

} // namespace

CHtmlCtrl::CHtmlCtrl(QWidget* parent) : QTextBrowser(parent)
{
    // Otherwise the browser would follow a link itself and replace the page; `anchorClicked` is
    // emitted either way.
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, this, &CHtmlCtrl::OnLink);
}

void CHtmlCtrl::SetHTML(const QString& html, const Commands& commands)
{
    commands_ = commands;
    setHtml(html);
}

QString CHtmlCtrl::ConvertHtml2Ansi(std::string_view text, std::string_view contentType)
{
    const QByteArrayView bytes(text.data(), qsizetype(text.size()));
    const QString type = ToQt(contentType);
    if (type.contains(u"text/plain"_s)) {
        const QString plain = type.contains(u"utf-8"_s, Qt::CaseInsensitive) ? QString::fromUtf8(bytes) : ToQt(text);
        // Escaped, so that angle brackets in the text are shown and not read as tags.
        return u"<pre style='white-space: pre-wrap'>"_s + plain.toHtmlEscaped() + u"</pre>"_s;
    }
    // Latin-1 makes one character of each byte, so the name can be found before the character set
    // is known.
    const QString set = CharacterSet(QString::fromLatin1(bytes));
    QStringDecoder decoder(set.isEmpty() ? "utf-8" : set.toLatin1().constData());
    // A name that Qt does not know leaves the decoder invalid; the text is then converted like
    // plain text.
    return decoder.isValid() ? QString(decoder.decode(bytes)) : ToQt(text);
}

// An answer without contents: without any answer Qt would read local files itself.
QVariant CHtmlCtrl::loadResource(int, const QUrl&)
{
    return QByteArray("");
}

void CHtmlCtrl::OnLink(const QUrl& address)
{
    // The word is looked up in small letters: "app:Help" finds the key "help". A word without a
    // command does nothing and does not reach the browser.
    if (address.scheme() == u"app"_s) {
        if (const auto command = commands_.find(address.path().toLower()); command != commands_.end())
            command->second();
    } else if (address.isRelative() && address.hasFragment())
        scrollToAnchor(address.fragment());
    else if (const CQvError error = qv::OpenWebAddress(address.toString()); error.IsError())
        DisplayError(error, {.parent = this});
}

void QvDisplayTxt(const QString& text, bool isRich, const QString& caption, bool wrap, QWidget* parent, bool modeless)
{
    if (modeless)
        qv::OpenModeless<TextDlg>(nullptr, text, isRich, caption, wrap, parent);
    else
        TextDlg(text, isRich, caption, wrap, parent).exec();
}

void QvDisplayHTMLDlg(std::string_view text, std::string_view contentType, const QString& caption, QWidget* parent,
                      bool modeless)
{
    const QString page = CHtmlCtrl::ConvertHtml2Ansi(text, contentType);
    if (!modeless) {
        HtmlDlg dialog(caption, parent);
        dialog.page->SetHTML(page);
        dialog.exec();
        return;
    }
    // A window that is already open keeps its caption and parent; only its page changes.
    HtmlDlg* dialog = OpenHtmlDlg();
    if (!dialog)
        dialog = qv::OpenModeless<HtmlDlg>(nullptr, caption, parent);
    dialog->page->SetHTML(page);
}

void QvStopHTMLDlg()
{
    if (HtmlDlg* dialog = OpenHtmlDlg())
        dialog->close();
}
