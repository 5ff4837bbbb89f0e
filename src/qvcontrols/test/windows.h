// Aids for tests of windows: pictures of them, a search for texts that do not fit into their controls, and one for
// letters that lead to two controls at once.
#pragma once

#include "qvcontrols/kit/program.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QPalette>
#include <QStyleFactory>
#include <QTabBar>

#include <algorithm>
#include <iterator>
#include <map>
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

// Pairs of texts with the same underlined letter.
inline std::vector<std::string> SharedLetters(const std::vector<QString>& texts)
{
    std::vector<std::string> shared;
    std::map<QKeySequence, QString> owners;
    for (const QString& text : texts)
        if (const QKeySequence letter = QKeySequence::mnemonic(text); !letter.isEmpty())
            if (const auto [owner, isFirst] = owners.emplace(letter, text); !isFirst)
                shared.push_back(owner->second.toStdString() + " = " + text.toStdString());
    return shared;
}

// Those that the user sees at once.
inline std::vector<std::string> SharedLetters(const QWidget& window)
{
    std::vector<QString> texts;
    for (const QWidget* control : window.findChildren<QWidget*>()) {
        if (!control->isVisible())
            continue;
        if (const auto* label = qobject_cast<const QLabel*>(control); label && label->buddy())
            texts.push_back(label->text());
        if (const auto* button = qobject_cast<const QAbstractButton*>(control))
            texts.push_back(button->text());
        if (const auto* tabs = qobject_cast<const QTabBar*>(control))
            for (int i = 0; i < tabs->count(); ++i)
                texts.push_back(tabs->tabText(i));
    }
    return SharedLetters(texts);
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
// off and those that share an underlined letter, and leaves a picture of each in the folder named by QV_SHOTS.
template <typename Open>
std::vector<std::string> CheckLook(const QString& name, Open open)
{
    const QFont usualFont = QApplication::font();
    const QPalette usualPalette = QApplication::palette();
    std::vector<std::string> faults;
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
                faults.push_back(std::to_string(percent) + " %: " + text);
            if (percent == 100 && !dark)
                std::ranges::copy(SharedLetters(*window), std::back_inserter(faults));
            if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
                window->grab().save(QDir(folder).filePath(
                    QStringLiteral("%1-%2%3.png").arg(name).arg(percent).arg(dark ? u"-dark" : u"")));
        }
    QApplication::setFont(usualFont);
    QApplication::setPalette(usualPalette);
    return faults;
}

} // namespace qv::test
