// Aids for tests of windows: pictures of them, a search for texts that do not fit into their controls, and one for
// letters that lead to two controls at once.
#pragma once

#include "qvcontrols/kit/program.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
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

// Closed lists in which the longest choice cannot be read.
inline std::vector<std::string> CutOffChoices(const QWidget& window)
{
    std::vector<std::string> names;
    for (const QComboBox* choice : window.findChildren<QComboBox*>())
        if (choice->isVisible() && !choice->isEditable() && choice->width() < choice->sizeHint().width())
            names.push_back("choices of " + choice->objectName().toStdString());
    return names;
}

// Steps of the Tab key that lead back up, though not to a further column.
inline std::vector<std::string> StepsBack(const QWidget& window)
{
    std::vector<std::string> steps;
    if (!qobject_cast<const QDialog*>(&window)) // bars are no place for the Tab key
        return steps;
    const QWidget* last = nullptr;
    for (const QWidget* one = window.nextInFocusChain(); one != &window; one = one->nextInFocusChain()) {
        if (!one->isVisible() || one->window() != &window || (one->focusPolicy() & Qt::TabFocus) == 0 ||
            one->focusProxy())
            continue;
        const QRect place(one->mapTo(&window, QPoint()), one->size());
        const QRect before = last ? QRect(last->mapTo(&window, QPoint()), last->size()) : QRect();
        if (last && place.bottom() <= before.top() && place.left() < before.right())
            steps.push_back("Tab from " + last->objectName().toStdString() + " to " + one->objectName().toStdString());
        last = one;
    }
    return steps;
}

// What is wrong with a window in letters of the usual size, on the laptop that most surveyors have.
inline std::vector<std::string> FaultsOfLook(const QWidget& window)
{
    // 1366 by 768 without the bar of the desktop and the frame of the window.
    constexpr QSize room(1356, 690);
    std::vector<std::string> faults = CutOffTexts(window);
    std::ranges::copy(SharedLetters(window), std::back_inserter(faults));
    std::ranges::copy(CutOffChoices(window), std::back_inserter(faults));
    std::ranges::copy(StepsBack(window), std::back_inserter(faults));
    if (const QSize size = window.size(); qobject_cast<const QDialog*>(&window) && size.boundedTo(room) != size)
        faults.push_back(
            QStringLiteral("%1 x %2 pixels are too many").arg(size.width()).arg(size.height()).toStdString());
    return faults;
}

inline QPalette DarkPalette()
{
    QPalette palette(QColor(53, 53, 53));
    palette.setColor(QPalette::Base, QColor(35, 35, 35));
    palette.setColor(QPalette::Link, QColor(100, 180, 255));
    palette.setColor(QPalette::Highlight, QColor(61, 174, 233));
    for (const QPalette::ColorRole text : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, text, QColor(130, 130, 130));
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
            for (const std::string& text : percent == 100 ? FaultsOfLook(*window) : CutOffTexts(*window))
                faults.push_back(std::to_string(percent) + " %: " + text);
            if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
                window->grab().save(QDir(folder).filePath(
                    QStringLiteral("%1-%2%3.png").arg(name).arg(percent).arg(dark ? u"-dark" : u"")));
        }
    QApplication::setFont(usualFont);
    QApplication::setPalette(usualPalette);
    return faults;
}

} // namespace qv::test
