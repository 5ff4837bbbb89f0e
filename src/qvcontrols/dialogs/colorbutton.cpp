/*
 * Implements two kinds of buttons that hold a colour and can open the colour dialog for another.
 * Both paint through DrawColour, which draws a filled rectangle, or three sheets for
 * qv::InheritedColour. CQvColorButton paints its swatch in paintEvent, opens the dialog when
 * clicked and emits colourChosen; CQvExtColorButton renders the square into its icon and leaves it
 * to its user to ask which part was clicked and to start the dialog.
 */
#include "qvcontrols/dialogs/colorbutton.h"

#include "qvcontrols/dialogs/choosecolor.h"
#include "qvcontrols/kit/colours.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionButton>

using namespace Qt::StringLiterals;

namespace {

// The sign for "the colour of the layer": three sheets, one above the other.
void DrawLayers(QPainter& painter, const QRectF& area)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const double size = std::min(area.width(), area.height());
    painter.translate(area.center());
    // From here on 16 units span the smaller side: an area of 32 pixels gives a scale of 2.
    painter.scale(size / 16, size / 16);
    const QPolygonF sheet{{0, -4}, {7, 0}, {0, 4}, {-7, 0}};
    constexpr QRgb colours[] = {0xFF5B8DEF, 0xFF59B36A, 0xFFF2B33D};
    for (int i = 0; i < 3; ++i) {
        painter.setPen(QPen(QColor(colours[i]).darker(150), 0.7));
        painter.setBrush(QColor(colours[i]));
        // The shifts are 3, 0 and -3, so each later sheet lies higher and covers part of the one
        // before; together they reach from -7 to 7.
        painter.drawPolygon(sheet.translated(0, 3.0 - 3.0 * i));
    }
    painter.restore();
}

void DrawColour(QPainter& painter, const QRect& area, qv::Colour colour)
{
    if (colour == qv::InheritedColour)
        return DrawLayers(painter, area);
    painter.setPen(QColor(128, 128, 128));
    painter.setBrush(ToQt(colour));
    // The outline adds a pixel at the right and at the bottom, hence one less in width and height.
    painter.drawRect(area.adjusted(0, 0, -1, -1));
}

} // namespace

CQvColorButton::CQvColorButton(const Options& options, QWidget* parent) : QPushButton(parent), options_(options)
{
    setAutoDefault(false);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QPushButton::clicked, this, &CQvColorButton::StartDlg4ChngColor);
}

void CQvColorButton::SetButtonColor(qv::Colour colour)
{
    colour_ = colour;
    update();
}

qv::Colour CQvColorButton::StartDlg4ChngColor()
{
    const auto choice = options_.offerLayer ? ColourChoice::OrAsLayer : ColourChoice::AnyColour;
    const qv::Colour chosen = QvChooseColor(colour_, choice, window());
    // A cancelled dialog returns the old colour and so emits nothing.
    if (chosen != colour_) {
        SetButtonColor(chosen);
        emit colourChosen(chosen);
    }
    return colour_;
}

QSize CQvColorButton::sizeHint() const
{
    const QSize usual = QPushButton::sizeHint();
    const int width = fontMetrics().horizontalAdvance(options_.showValues ? u"R:255,G:255,B:255  "_s : u"WWWW"_s);
    return {width, usual.height()};
}

void CQvColorButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    QRect area = rect().adjusted(1, 1, -1, -1);
    if (!options_.flat) {
        style()->drawControl(QStyle::CE_PushButtonBevel, &option, &painter, this);
        const int margin = std::max(4, height() / 5);
        area = rect().adjusted(margin, margin, -margin, -margin);
    }
    // Set after the bevel is drawn, so that only the swatch and its text fade.
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    DrawColour(painter, area, colour_);
    if (options_.showValues && colour_ != qv::InheritedColour) {
        painter.setPen(TextColourOn(colour_));
        painter.drawText(area, Qt::AlignCenter,
                         u"R:%1,G:%2,B:%3"_s.arg(colour_.Red()).arg(colour_.Green()).arg(colour_.Blue()));
    }
}

CQvExtColorButton::CQvExtColorButton(const QString& text, QWidget* parent) : QPushButton(text, parent)
{
    setAutoDefault(false);
    setIconSize(QSize(1, 1) * fontMetrics().height());
    SetButtonColor(colour_);
}

void CQvExtColorButton::SetButtonColor(qv::Colour colour)
{
    colour_ = colour;
    const qreal ratio = devicePixelRatioF();
    // The picture is made in device pixels: an icon of 16 at a ratio of 1.5 takes 24, while the
    // painter still works in units of 16.
    QPixmap square(iconSize() * ratio);
    square.setDevicePixelRatio(ratio);
    square.fill(Qt::transparent);
    QPainter painter(&square);
    DrawColour(painter, QRect(QPoint(), iconSize()), colour);
    painter.end();
    setIcon(square);
}

qv::Colour CQvExtColorButton::StartDlg4ChngColor()
{
    SetButtonColor(QvChooseColor(colour_, ColourChoice::OrAsLayer, window()));
    return colour_;
}

void CQvExtColorButton::mouseReleaseEvent(QMouseEvent* event)
{
    // Icon and text stand together in the middle of the button.
    const int content = iconSize().width() + 4 + fontMetrics().size(Qt::TextShowMnemonic, text()).width();
    const int left = (width() - content) / 2;
    const QRect square(left, (height() - iconSize().height()) / 2, iconSize().width(), iconSize().height());
    // Must be set before the base class emits clicked, whose handlers may ask IsColorRectSelected.
    // In a button 120 wide, an icon of 16 and a text of 60 make a content of 80, so the square
    // covers 20 to 35.
    squareClicked_ = square.contains(event->position().toPoint());
    QPushButton::mouseReleaseEvent(event);
}
