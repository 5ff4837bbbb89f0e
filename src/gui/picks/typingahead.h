// Who types from a notebook does not see that the program asks something in between. What he types meanwhile waits, and
// comes where he meant it once he has answered.
#pragma once

#include <QKeyEvent>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <vector>

namespace qv {

class TypingAhead
{
public:
    // False for keys that belong to the question: those without a text, and Enter or Tab unless they end one.
    bool Hold(const QKeyEvent& key);
    bool IsEmpty() const { return keys_.empty(); }
    // As the user knows it, a comma between the values.
    QString Text() const;

    // `receiver` names the window for each key, since one may bring up the next question.
    void TypeInto(const std::function<QWidget*()>& receiver) const;

private:
    struct Key
    {
        int key;
        Qt::KeyboardModifiers modifiers;
        QString text;

        bool EndsValue() const;
    };
    std::vector<Key> keys_;
};

} // namespace qv
