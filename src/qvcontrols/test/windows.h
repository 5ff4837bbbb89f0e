// Aids for tests of windows: pictures of them, and a search for texts that do not fit into their controls.
#pragma once

#include "qvcontrols/kit/program.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QPalette>
#include <QStyleFactory>

#include <string>
#include <utility>
#include <vector>

namespace qv::test {

// The names of visible labels and buttons that are smaller than their text.
inline std::vector<std::string> CutOffTexts(const QWidget& window)
{
    std::vector<std::string> names;
    for (const QWidget* control : window.findChildren<QWidget*>()) {
        const auto* label = qobject_cast<const QLabel*>(control);
        const bool wraps = label && label->wordWrap();
        if ((!label && !qobject_cast<const QAbstractButton*>(control)) || !control->isVisible())
            continue;
        const bool tooLow = control->height() <
                            (wraps ? control->heightForWidth(control->width()) : control->minimumSizeHint().height());
        if (tooLow || (!wraps && control->width() < control->minimumSizeHint().width()))
            names.push_back(control->objectName().toStdString() + ": " + control->accessibleName().toStdString());
    }
    return names;
}

inline QPalette DarkPalette()
{
    QPalette palette(QColor(53, 53, 53));
    palette.setColor(QPalette::Base, QColor(35, 35, 35));
    palette.setColor(QPalette::Link, QColor(100, 180, 255));
    palette.setColor(QPalette::Highlight, QColor(61, 174, 233));
    return palette;
}

// Shows the window that `open` makes in normal and double text size, light and dark. Tells the texts that are cut
// off, and leaves a picture of each in the folder named by QV_SHOTS.
template <typename Open>
std::vector<std::string> CheckLook(const QString& name, Open open)
{
    const QFont usualFont = QApplication::font();
    const QPalette usualPalette = QApplication::palette();
    std::vector<std::string> cutOff;
    for (const int percent : {100, 200})
        for (const bool dark : {false, true}) {
            QFont font = usualFont;
            font.setPointSizeF(usualFont.pointSizeF() * percent / 100);
            QApplication::setFont(font);
            QApplication::setPalette(dark ? DarkPalette() : usualPalette);
            const auto window = open();
            window->show();
            QApplication::processEvents();
            for (const std::string& text : CutOffTexts(*window))
                cutOff.push_back(std::to_string(percent) + " %: " + text);
            if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
                window->grab().save(QDir(folder).filePath(
                    QStringLiteral("%1-%2%3.png").arg(name).arg(percent).arg(dark ? u"-dark" : u"")));
        }
    QApplication::setFont(usualFont);
    QApplication::setPalette(usualPalette);
    return cutOff;
}

} // namespace qv::test
