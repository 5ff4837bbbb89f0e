#include "gui/shell/splashscreen.h"

#include "gui/shell/updatecheck.h"
#include "qvcommon/files/paths.h"

#include <QApplication>
#include <QIcon>
#include <QPainter>
#include <QSplashScreen>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::seconds duration(5);
constexpr QSize size(420, 240);
const QString name = u"splash"_s;

// Whoever begins to work has seen enough of the picture, and may need what lies beneath.
class SplashScreen : public QSplashScreen
{
public:
    using QSplashScreen::QSplashScreen;
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress)
            close();
        return false;
    }
};

// An installation may greet its users with a picture of its own.
QPixmap Picture(qreal pixelRatio)
{
    if (const QPixmap installed(qv::PathToQt(qv::DataFolder() / "qvorvex.png")); !installed.isNull())
        return installed;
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
        painter.drawText(QRect(180, top, size.width() - 190, 2 * height), Qt::AlignLeft | Qt::AlignTop, text);
    };
    write(u"PLANORIS 7"_s, 30, 72);
    write(u"Orvex"_s, 30, 108);
    write(u"Wydanie: %1"_s.arg(qv::InstalledVersion.Text()), 14, 156);
    return picture;
}

} // namespace

void qv::ShowSplashScreen()
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    if (std::ranges::any_of(windows, [](const QWidget* window) { return window->objectName() == name; }))
        return;
    auto* shown = new SplashScreen(Picture(qApp->devicePixelRatio()));
    qApp->installEventFilter(shown);
    shown->setObjectName(name);
    shown->setAttribute(Qt::WA_DeleteOnClose);
    shown->setAttribute(Qt::WA_ShowWithoutActivating);
    shown->show();
    QTimer::singleShot(duration, shown, &QWidget::close);
}
