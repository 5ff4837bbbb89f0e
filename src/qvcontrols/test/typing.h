// Types like a surveyor who looks at his notebook: every key goes to whatever has the keyboard at that moment, by the
// way of real keys, so that shortcuts, letters of buttons and the order of fields act as they do for the user.
//
//     qv::test::Type("501{Tab}5701102{Tab}6498105{Ctrl+Enter}");
#pragma once

#include <QApplication>
#include <QDialog>
#include <QKeySequence>
#include <QTest>
#include <QWidget>
#include <QWindow>

#include <string_view>

namespace qv::test {

// The test platform gives it to nobody when a window closes. Elsewhere whoever opened that one gets it back.
inline QWidget* GiveBackKeyboard()
{
    QWidget* opener = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && (!opener || opener->isAncestorOf(window) || qobject_cast<QDialog*>(window)))
            opener = window;
    if (opener)
        QApplication::setActiveWindow(opener);
    return opener;
}

inline QWindow* WindowWithKeyboard()
{
    QWidget* window = QApplication::activePopupWidget();
    if (!window)
        window = QApplication::activeModalWidget();
    if (window && !QApplication::activeWindow())
        QApplication::setActiveWindow(window);
    if (!window)
        window = QApplication::activeWindow();
    if (!window)
        window = GiveBackKeyboard();
    if (!window)
        qFatal("No window has the keyboard.");
    return window->windowHandle();
}

// Names of keys stand in braces, as in "{Tab}" or "{Ctrl+Enter}". Presses the first one and gives the others.
inline std::string_view TypeFirst(std::string_view keys)
{
    const std::size_t end = keys.front() == '{' ? keys.find('}') : 0;
    if (end > 0) {
        const QString name = QString::fromUtf8(keys.data() + 1, qsizetype(end) - 1);
        const QKeyCombination key = QKeySequence(name, QKeySequence::PortableText)[0];
        QTest::keyClick(WindowWithKeyboard(), key.key(), key.keyboardModifiers());
    } else {
        QTest::keyClick(WindowWithKeyboard(), keys.front());
    }
    return keys.substr(end + 1);
}

inline void Type(std::string_view keys)
{
    while (!keys.empty()) {
        keys = TypeFirst(keys);
        QApplication::processEvents();
    }
}

} // namespace qv::test
