#include "qvcontrols/printing/textdlg.h"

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

class PlainText : public QPlainTextEdit
{
public:
    PlainText(const QString& text, const QString& caption, bool wrap, QWidget* parent)
        : QPlainTextEdit(text, parent), caption_(caption)
    {
        setReadOnly(true);
        setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        setLineWrapMode(wrap ? WidgetWidth : NoWrap);
    }

protected:
    void contextMenuEvent(QContextMenuEvent* event) override
    {
        const std::unique_ptr<QMenu> menu(createStandardContextMenu());
        menu->addSeparator();
        menu->addAction(u"&Drukuj tekst..."_s, this, [this] {
            qv::Print(this, caption_, [this](QPrinter& printer) {
                print(&printer);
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
    TextDlg(const QString& text, const QString& caption, bool wrap, QWidget* parent)
        : CQvDialog("displayText", caption, parent)
    {
        FillWith(*Make<PlainText>("text", text, caption, wrap), *this);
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

HtmlDlg* OpenHtmlDlg()
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* dialog = dynamic_cast<HtmlDlg*>(window); dialog && dialog->isVisible())
            return dialog;
    return nullptr;
}

} // namespace

CHtmlCtrl::CHtmlCtrl(QWidget* parent) : QTextBrowser(parent)
{
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, this, &CHtmlCtrl::OnLink);
}

void CHtmlCtrl::SetHTML(const QString& html, const Commands& commands)
{
    commands_ = commands;
    setHtml(html);
}

void CHtmlCtrl::SetPlainText(const QString& text)
{
    SetHTML(u"<pre style='white-space: pre-wrap'>"_s + text.toHtmlEscaped() + u"</pre>"_s);
}

// An answer without contents: without any answer Qt would read local files itself.
QVariant CHtmlCtrl::loadResource(int, const QUrl&)
{
    return QByteArray("");
}

void CHtmlCtrl::OnLink(const QUrl& address)
{
    if (address.scheme() == u"app"_s) {
        if (const auto command = commands_.find(address.path().toLower()); command != commands_.end())
            command->second();
    } else if (address.isRelative() && address.hasFragment())
        scrollToAnchor(address.fragment());
    else if (const CQvError error = qv::OpenWebAddress(address.toString()); error.IsError())
        DisplayError(error, {.parent = this});
}

void QvDisplayTxt(const QString& text, const QString& caption, bool wrap, QWidget* parent, bool modeless)
{
    if (modeless)
        qv::OpenModeless<TextDlg>(nullptr, text, caption, wrap, parent);
    else
        TextDlg(text, caption, wrap, parent).exec();
}

void QvDisplayHTMLDlg(const QString& html, const QString& caption, const CHtmlCtrl::Commands& commands, QWidget* parent)
{
    HtmlDlg* dialog = OpenHtmlDlg();
    if (!dialog)
        dialog = qv::OpenModeless<HtmlDlg>(nullptr, caption, parent);
    dialog->page->SetHTML(html, commands);
}

void QvStopHTMLDlg()
{
    if (HtmlDlg* dialog = OpenHtmlDlg())
        dialog->close();
}
