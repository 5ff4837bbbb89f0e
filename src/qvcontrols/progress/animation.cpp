/*
 * Paints either a drawn motion or a film clip, whichever Play chose last; each Play clears what
 * the other one set. A timer asks for a repaint every 40 ms while the widget is shown. The picture
 * of a motion follows from the time since Play, so late repaints make it less smooth but not
 * slower, while a clip advances by itself and paintEvent takes its current frame.
 */
#include "qvcontrols/progress/animation.h"

#include <QPainter>
#include <QStyle>

#include <cmath>
#include <numbers>

namespace {

// All pictures are drawn on a field 96 wide and 32 high and scaled with the text.
constexpr QRectF leftScreen(2, 4, 26, 18);
constexpr QRectF rightScreen(68, 4, 26, 18);

void DrawComputer(QPainter& painter, const QRectF& screen)
{
    painter.drawRoundedRect(screen, 2, 2);
    painter.drawLine(QPointF(screen.center().x(), screen.bottom()), QPointF(screen.center().x(), 27));
    painter.drawLine(QPointF(screen.left() + 6, 27), QPointF(screen.right() - 6, 27));
}

// The sand is in the lower half at the end of a turn.
void DrawHourglass(QPainter& painter, double phase, const QColor& sand)
{
    const QPolygonF upper{{40, 5}, {56, 5}, {48, 16}};
    const QPolygonF lower{{40, 27}, {56, 27}, {48, 16}};
    painter.save();
    painter.setPen(Qt::NoPen);
    painter.setBrush(sand);
    // At phase 0.25 the upper sand reaches from 7.75 down to 16 and the lower from 24.25 to 27:
    // 2.75 of 11 have run through.
    painter.setClipRect(QRectF(40, 5 + 11 * phase, 16, 11 * (1 - phase)));
    painter.drawPolygon(upper);
    painter.setClipRect(QRectF(40, 27 - 11 * phase, 16, 11 * phase));
    painter.drawPolygon(lower);
    // Drops the clip and brings back the outline pen, so both halves are drawn whole over the
    // sand.
    painter.restore();
    painter.drawPolygon(upper);
    painter.drawPolygon(lower);
}

// `from` may lie to the right of `to`; the pieces then move left.
void DrawStream(QPainter& painter, double phase, double from, double to, const QColor& colour)
{
    constexpr int pieces = 5;
    painter.save();
    painter.setPen(Qt::NoPen);
    for (int i = 0; i < pieces; ++i) {
        const double way = std::fmod(phase + double(i) / pieces, 1.0);
        QColor piece = colour;
        // Pieces appear and fade at the ends instead of jumping.
        piece.setAlphaF(float(std::sin(way * std::numbers::pi)));
        painter.setBrush(piece);
        // The 6 taken off is the width of a piece: in Exchange its left edge goes from 30 to 60,
        // so its right one ends at 66.
        painter.drawRoundedRect(QRectF(from + (to - from - 6) * way, 10, 6, 6), 1, 1);
    }
    painter.restore();
}

// Leaves pen and brush changed, which does no harm as paintEvent draws nothing after it.
void DrawSearch(QPainter& painter, double phase, const QColor& glass)
{
    painter.drawRect(QRectF(36, 2, 24, 28));
    for (int y = 8; y <= 24; y += 5)
        painter.drawLine(QPointF(40, y), QPointF(56, y));
    const double turn = 2 * std::numbers::pi * phase;
    const QPointF centre(48 + 9 * std::cos(turn), 15 + 6 * std::sin(turn));
    painter.setPen(QPen(glass, 2.5, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(centre + QPointF(5, 5), centre + QPointF(10, 10));
    painter.setBrush(QColor(glass.red(), glass.green(), glass.blue(), 60));
    painter.drawEllipse(centre, 6, 6);
}

} // namespace

qv::Animation::Animation(QWidget* parent) : QWidget(parent)
{
    timer_.setInterval(40);
    connect(&timer_, &QTimer::timeout, this, qOverload<>(&QWidget::update));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void qv::Animation::Play(Motion motion)
{
    clip_.reset();
    motion_ = motion;
    // paintEvent reads the clock only for a motion other than None. Such a motion is set only
    // here, so the clock is running by then.
    clock_.start();
    update();
}

void qv::Animation::Play(const QString& clip)
{
    motion_ = Motion::None;
    clip_ = clip.isEmpty() ? nullptr : std::make_unique<QMovie>(clip);
    if (clip_)
        clip_->start();
    update();
}

QSize qv::Animation::sizeHint() const
{
    const int height = fontMetrics().height() * 2;
    return {height * 3, height};
}

void qv::Animation::showEvent(QShowEvent*)
{
    timer_.start();
}
void qv::Animation::hideEvent(QHideEvent*)
{
    timer_.stop();
}

void qv::Animation::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    if (clip_) {
        const QPixmap picture = clip_->currentPixmap();
        // boundedTo keeps a small clip from being enlarged: in a widget of 96 x 32, a clip of 200
        // x 100 becomes 64 x 32, but one of 48 x 16 stays as it is.
        const QSize fitting = picture.size().scaled(size(), Qt::KeepAspectRatio).boundedTo(picture.size());
        painter.drawPixmap(QStyle::alignedRect(layoutDirection(), Qt::AlignCenter, fitting, rect()), picture);
    }
    if (motion_ == Motion::None)
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    // The height alone sets the scale: at 400 x 64 it is 2, and the field, now 192 wide, begins
    // 104 from the left.
    const double scale = height() / 32.0;
    painter.translate((width() - 96 * scale) / 2, 0);
    painter.scale(scale, scale);
    painter.setPen(QPen(palette().color(QPalette::WindowText), 1.5));

    const double phase = double(clock_.elapsed() % 2000) / 2000;
    const QColor accent = palette().color(QPalette::Highlight);
    if (motion_ == Motion::Search)
        return DrawSearch(painter, phase, accent);
    DrawComputer(painter, leftScreen);
    switch (motion_) {
    case Motion::WaitForServer:
        DrawHourglass(painter, phase, accent);
        break;
    case Motion::Exchange:
        DrawComputer(painter, rightScreen);
        DrawStream(painter, phase, leftScreen.right() + 2, rightScreen.left() - 2, accent);
        break;
    // Download comes here; None and Search have returned above.
    default:
        DrawStream(painter, phase, 96, leftScreen.right() + 2, accent);
        break;
    }
}
