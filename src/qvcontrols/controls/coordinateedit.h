// A line for a coordinate. Neighbouring points differ in their last digits only, so an empty one may offer the first
// digits of the point before: the user goes on behind them. A value that is there already is selected as a whole, and
// typing replaces it, unless the line is one to go on in.
#pragma once

#include <QLineEdit>

namespace qv {

class CoordinateEdit : public QLineEdit
{
    Q_OBJECT

public:
    explicit CoordinateEdit(QWidget* parent = nullptr);

    // Offered whenever the line is emptied by the program. They are no value until somebody goes on with them.
    void SetBeginning(const QString& digits);
    // The text, without a mere beginning.
    QString Value() const;
    // Whoever comes here stands behind the last digit, also that of a value: mostly the last ones are corrected.
    void SetAppending(bool isAppending) { isAppending_ = isAppending; }
    void GetReadyForTyping();

protected:
    void focusInEvent(QFocusEvent* event) override;

private:
    bool IsOnlyBegun() const;

    QString beginning_;
    bool isAppending_ = false;
};

} // namespace qv
