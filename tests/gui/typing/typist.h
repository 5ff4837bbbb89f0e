// Types a whole series out of a notebook without looking at the screen: the next key goes to whatever has the keyboard,
// also to a message that nobody expected. Strokes are counted as fingers feel them.
#pragma once

#include "qvcontrols/test/typing.h"

#include <QDialog>
#include <QEventLoop>
#include <QLabel>
#include <QPointer>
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

    // Names of keys stand in braces.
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
    void Wait()
    {
        QTimer::singleShot(1, [this] { QTimer::singleShot(1, [this] { Next(); }); });
    }

    void Next()
    {
        QWidget* const question = QApplication::activeModalWidget();
        if (desktop_.IsActivating()) // no finger is as fast
            return Wait();
        if (rest_.empty() && !question)
            return untilTyped_.quit();
        Wait(); // before the key: a window that waits for its answer keeps us below
        if (rest_.empty()) {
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
        TypeFirst(key);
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
    int strokes_ = 0;
};

} // namespace qv::test
