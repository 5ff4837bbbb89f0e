// Types a whole series out of a notebook without looking at the screen: the next key goes to whatever has the keyboard,
// also to a message that nobody expected. Strokes are counted as fingers feel them.
#pragma once

#include "qvcontrols/test/typing.h"

#include <QAbstractItemView>
#include <QDialog>
#include <QEventLoop>
#include <QLabel>
#include <QPointer>
#include <QTabBar>
#include <QTimer>

#include <algorithm>
#include <string>
#include <string_view>

namespace qv::test {

// Desktops give a new window the keyboard some time after it was shown; the platform of the tests does so at once.
class Desktop : public QObject
{
public:
    Desktop() { qApp->installEventFilter(this); }
    bool IsActivating() const { return activating_ > 0; }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        auto* window = qobject_cast<QDialog*>(receiver);
        if (window && event->type() == QEvent::Polish)
            window->setAttribute(Qt::WA_DontShowOnScreen);
        if (window && event->type() == QEvent::Show && !window->testAttribute(Qt::WA_ShowWithoutActivating)) {
            constexpr int delay = 15; // milliseconds
            ++activating_;
            QTimer::singleShot(delay, this, [this, shown = QPointer(window)] {
                --activating_;
                if (shown && shown->isVisible())
                    QApplication::setActiveWindow(shown);
            });
        }
        return false;
    }

private:
    int activating_ = 0;
};

class Typist
{
public:
    explicit Typist(const Desktop& desktop) : desktop_(desktop) {}

    // Names of keys stand in braces. "{click remove}" is a tap on the control of that name, "{click pages 2}" one on
    // the third of its tabs, "{close}" one on the cross of the window with the keyboard.
    void Type(std::string_view keys)
    {
        rest_ = keys;
        Wait();
        untilTyped_.exec();
    }
    // One for each key; a key that is held meanwhile is one, too.
    int Strokes() const { return strokes_; }
    // What was still asked after the last key.
    const std::string& Unanswered() const { return unanswered_; }
    // Which control got which keys.
    const std::string& Trail() const { return trail_; }

private:
    // Until the last key has done what it does at once or right after.
    void Wait(int pause = 1)
    {
        QTimer::singleShot(pause, [this] { QTimer::singleShot(1, [this] { Next(); }); });
    }

    void Next()
    {
        QWidget* const question = QApplication::activeModalWidget();
        if (desktop_.IsActivating()) // no finger is as fast
            return Wait();
        if (rest_.empty() && !question) {
            if (QApplication::activeWindow())
                return untilTyped_.quit();
            GiveBackKeyboard(); // which may bring the next question
            return Wait();
        }
        // Before the key: a window that waits for its answer keeps us below. After a click the hand goes back to the
        // keys.
        constexpr int usual = 1, handGoesBack = 150; // milliseconds
        Wait(rest_.starts_with("{cl") ? handGoesBack : usual);
        if (rest_.empty()) {
            if (++questions_ > 20)
                qFatal("The same question comes again and again: %s", unanswered_.c_str());
            for (const QLabel* text : question->findChildren<QLabel*>())
                unanswered_ += text->text().toStdString() + '\n';
            if (auto* window = qobject_cast<QDialog*>(question))
                window->QDialog::done(QDialog::Rejected); // it may ask before it closes itself
            else
                question->close();
            return;
        }
        const std::string_view key = rest_.substr(0, rest_.front() == '{' ? rest_.find('}') + 1 : 1);
        rest_.remove_prefix(key.size());
        strokes_ += 1 + static_cast<int>(std::ranges::count(key.substr(1), '+'));
        const QWidget* receiver = WindowWithKeyboard() ? QApplication::focusWidget() : nullptr;
        if (receiver != std::exchange(last_, receiver))
            trail_ += '\n' + NameOf(receiver) + ": ";
        trail_ += key;
        if (key.starts_with("{click "))
            Click(std::string(key.substr(7, key.size() - 8)));
        else if (key == "{close}")
            QApplication::activeWindow()->close();
        else
            TypeFirst(key);
    }

    static void Click(const std::string& name)
    {
        const std::size_t space = name.find(' ');
        for (QWidget* control : QApplication::allWidgets()) {
            if (!control->isVisible() || control->objectName().toStdString() != name.substr(0, space))
                continue;
            QPoint place = control->rect().center();
            if (const auto* list = qobject_cast<QAbstractItemView*>(control))
                place = list->viewport()->mapTo(list, list->visualRect(list->model()->index(0, 0)).center());
            if (const auto* tabs = control->findChild<QTabBar*>(); tabs && space != name.npos)
                place = tabs->mapTo(control, tabs->tabRect(std::stoi(name.substr(space))).center());
            QWidget* const window = control->window();
            if (const QWidget* question = QApplication::activeModalWidget(); !question || question == window)
                QApplication::setActiveWindow(window); // as desktops do
            return QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, control->mapTo(window, place));
        }
        qFatal("Nothing to click on: %s", name.c_str());
    }

    // Parts of a control may have none themselves.
    static std::string NameOf(const QWidget* control)
    {
        std::string name;
        for (; control && !control->isWindow(); control = control->parentWidget())
            if (!control->objectName().isEmpty() && !control->objectName().startsWith(u"qt_"))
                name = control->objectName().toStdString() + (name.empty() ? "" : "/") + name;
        return control ? control->objectName().toStdString() + '/' + name : "nobody";
    }

    const Desktop& desktop_;
    std::string_view rest_;
    const QWidget* last_ = nullptr;
    std::string unanswered_, trail_;
    QEventLoop untilTyped_;
    int strokes_ = 0, questions_ = 0;
};

} // namespace qv::test
