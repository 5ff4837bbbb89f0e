// A field for a date, with a calendar. One that may stay without a value has a check box in front.
#pragma once

#include "qvcommon/base/qvdatetime.h"

#include <QWidget>

class QCheckBox;

class CQvDateTimeCtrl : public QWidget
{
    Q_OBJECT

public:
    enum FormatType
    {
        Date = 0,
        DateAndTime = 1
    };

    explicit CQvDateTimeCtrl(FormatType format = Date, QWidget* parent = nullptr)
        : CQvDateTimeCtrl(format, false, parent)
    {
    }
    CQvDateTimeCtrl(FormatType format, bool optional, QWidget* parent = nullptr);

    void SetFormat(FormatType format);
    // Such as "dd.MM.yyyy".
    void SetFormat(const QString& format);
    // A value that names no real day is shown as none.
    void SetDateTime(const CQvDateTime& value);
    CQvDateTime GetDateTime() const;

signals:
    void dateTimeChanged();

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    class Field;

    void UpdateState();

    QCheckBox* hasValue_ = nullptr;
    Field* edit_;
    QString format_;
};
