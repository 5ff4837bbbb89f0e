/*
 * Shows one link as rich text in a label and opens its address when it is activated. Show builds
 * the text anew from the stored state, so whatever changes the look, be it a setter or the pointer
 * coming and going, ends with a call to it. Open marks the link as visited only if the address
 * could be opened.
 */
#include "qvcontrols/dialogs/hyperlink.h"

#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/kit/readable.h"

using namespace Qt::StringLiterals;

CHyperLink::CHyperLink(const QString& text, const QString& address, QWidget* parent)
    : QLabel(parent), text_(text), address_(address)
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(this, &QLabel::linkActivated, this, &CHyperLink::Open);
    // Over the text the label has just set a cursor of its own.
    connect(this, &QLabel::linkHovered, this, [this] { setCursor(linkCursor_); });
    SetLinkCursor();
    SetAutoSize(true);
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

void CHyperLink::SetColours(const QColor& link, const QColor& visited, const QColor& hover)
{
    linkColour_ = link;
    visitedColour_ = visited;
    hoverColour_ = hover;
    Show();
}

QColor CHyperLink::GetHoverColour() const
{
    return hoverColour_.isValid() ? hoverColour_ : palette().color(QPalette::Highlight);
}

void CHyperLink::SetLinkCursor(const QCursor& cursor)
{
    linkCursor_ = cursor;
    setCursor(cursor);
}

void CHyperLink::SetUnderline(bool underline)
{
    underline_ = underline;
    Show();
}

void CHyperLink::SetAutoSize(bool autoSize)
{
    // GetAutoSize reads the answer back from this policy, so setting another one from outside
    // changes it too.
    const QSizePolicy::Policy policy = autoSize ? QSizePolicy::Maximum : QSizePolicy::Preferred;
    setSizePolicy(policy, policy);
}

void CHyperLink::enterEvent(QEnterEvent* event)
{
    QLabel::enterEvent(event);
    Show();
}

void CHyperLink::leaveEvent(QEvent* event)
{
    QLabel::leaveEvent(event);
    Show();
}

void CHyperLink::Show()
{
    const QString shown = (text_.isEmpty() ? address_ : text_).toHtmlEscaped();
    // The pointer goes before the visit: a visited link has the hover colour while the pointer is
    // over it.
    const QColor colour = underMouse() ? GetHoverColour() : visited_ ? visitedColour_ : linkColour_;
    // The target "#" only makes the text a link, as Open takes the address from address_. All
    // three values go into one arg call, so a "%1" within the text is not replaced in turn.
    setText(u"<a href=\"#\" style=\"color:%1; text-decoration:%2\">%3</a>"_s.arg(
        qv::Readable(colour, palette()).name(), underline_ ? u"underline"_s : u"none"_s, shown));
    setToolTip(u"<span>%1</span>"_s.arg(address_.toHtmlEscaped()));
}

void CHyperLink::Open()
{
    const CQvError error = qv::OpenWebAddress(address_);
    // A failed attempt also clears the mark of an earlier visit.
    SetVisited(!error.IsError());
    if (error.IsError())
        DisplayError(error, {.parent = window()});
}
