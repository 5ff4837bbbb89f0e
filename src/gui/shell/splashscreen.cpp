/*
 * Shows a greeting picture as a child label in the middle of a window. ShowSplashScreen makes the
 * label unless one is there; the label then looks after itself, watching the application's events
 * to stay centred and to close at the first input, or closing by its timer.
 */
#include "gui/shell/splashscreen.h"

#include "core/register/programtitle.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"

#include <QApplication>
#include <QIcon>
#include <QLabel>
#include <QPainter>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::seconds duration(5);
constexpr QSize size(420, 240);
// Both given to the label and searched for by ShowSplashScreen, which is how a second picture is
// prevented.
const QString name = u"splash"_s;

// A part of the window and no window of its own, so that it never covers a question or takes a click.
class SplashScreen : public QLabel
{
public:
    SplashScreen(const QPixmap& picture, QWidget& window) : QLabel(&window)
    {
        setObjectName(name);
        setPixmap(picture);
        // Clicks go to the widgets below. The label still learns of them through the filter on the
        // application.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAttribute(Qt::WA_DeleteOnClose);
        Centre();
        qApp->installEventFilter(this);
        // With the label as context, the timer is dropped if the label was deleted earlier.
        QTimer::singleShot(duration, this, &QWidget::close);
    }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const QEvent::Type type = event->type();
        if (receiver == parent() && type == QEvent::Resize)
            Centre();
        else if (type == QEvent::MouseButtonPress || type == QEvent::Wheel || type == QEvent::KeyPress)
            close();
        // The event is passed on, so the key or click that closes the picture also does its usual
        // work.
        return false;
    }

private:
    void Centre()
    {
        adjustSize();
        // Both centres are relative to the window, as the label is its child. In a window of 1000
        // by 700 a label of 420 by 240 goes to 499 - 209 = 290 and 349 - 119 = 230.
        move(parentWidget()->rect().center() - rect().center());
    }
};

// An installation may greet its users with a picture of its own.
QPixmap Picture(qreal pixelRatio)
{
    // A null pixmap means that the file is missing or cannot be read; the picture is then drawn
    // here.
    if (const QPixmap installed(qv::PathToQt(qv::DataFolder() / "qvorvex.png")); !installed.isNull())
        return installed;
    // At a ratio of 1.5 the pixmap has 630 by 360 pixels. Setting the ratio before the painter
    // starts lets the drawing below keep to coordinates of 420 by 240.
    QPixmap picture(size * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(QColor(0x1F, 0x3A, 0x4D));
    QPainter painter(&picture);
    QIcon(u":/icons/program.svg"_s).paint(&painter, QRect(28, 56, 128, 128));
    painter.setPen(Qt::white);
    const auto write = [&](const QString& text, int height, int top) {
        QFont font = painter.font();
        font.setPixelSize(height);
        painter.setFont(font);
        // The box runs from 180 to 410, which leaves a margin of 10 at the right.
        painter.drawText(QRect(180, top, size.width() - 190, 2 * height), Qt::AlignLeft | Qt::AlignTop, text);
    };
    write(u"PLANORIS 7"_s, 30, 72);
    write(u"Orvex"_s, 30, 108);
    write(u"Wersja: %1"_s.arg(ToQt(qv::InstalledVersion.Text())), 14, 156);
    return picture;
}

} // namespace

void qv::ShowSplashScreen(QWidget& window)
{
    // The window owns the label, and WA_DeleteOnClose frees it sooner.
    if (!window.findChild<QWidget*>(name))
        (new SplashScreen(Picture(window.devicePixelRatio()), window))->show();
}
