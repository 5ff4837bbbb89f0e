// "Decyzja": what shall a long operation do about a fault that it met? The answer may hold for all further faults.
#pragma once

#include "gui/shell/gdialog.h"

class QCheckBox;

class CGQuestion : public CGDialog
{
    Q_OBJECT

public:
    enum class Answer
    {
        Abort, // the whole operation; Esc too
        Reject,
        Ignore
    };

    // An error cannot be ignored. `forAll` shows and takes the state of the check box, whatever the answer is.
    static Answer Ask(const CQvError& fault, bool& forAll, QWidget* parent = nullptr);

    CGQuestion(const CQvError& fault, bool forAll, QWidget* parent = nullptr);
    Answer GetAnswer() const { return static_cast<Answer>(result()); }
    bool IsForAll() const;

private:
    QCheckBox* forAll_;
};
