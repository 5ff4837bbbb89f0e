#include "qvcontrols/dialogs/hyperlink.h"

#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/open.h"

using namespace Qt::StringLiterals;

CHyperLink::CHyperLink(const QString& text, const QString& address, QWidget* parent)
    : QLabel(parent), text_(text), address_(address)
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(this, &QLabel::linkActivated, this, &CHyperLink::Open);
    Show();
}

void CHyperLink::SetURL(const QString& address)
{
    address_ = address;
    Show();
}

void CHyperLink::SetVisited(bool visited)
{
    visited_ = visited;
    Show();
}

void CHyperLink::Show()
{
    const QString shown = (text_.isEmpty() ? address_ : text_).toHtmlEscaped();
    const QString style =
        visited_ ? u" style=\"color:%1\""_s.arg(palette().color(QPalette::LinkVisited).name()) : u""_s;
    setText(u"<a href=\"#\"%1>%2</a>"_s.arg(style, shown));
    setToolTip(address_.toHtmlEscaped());
}

void CHyperLink::Open()
{
    const CQvError error = qv::OpenWebAddress(address_);
    SetVisited(!error.IsError());
    if (error.IsError())
        DisplayError(error, {.parent = window()});
}
