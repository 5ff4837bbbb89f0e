// "Informacje": what the object is, since when, and what happened to it in this program.
#pragma once

#include "gui/editing/record/recordpage.h"

class QLabel;
class QLineEdit;
class QPlainTextEdit;

class CRecordInfoDlg : public qv::RecordPage
{
    Q_OBJECT

public:
    // `right` is the one that the record was opened for.
    CRecordInfoDlg(qv::RecordFrame& record, CodeRights right, QWidget* parent = nullptr);

protected:
    void Refresh(qv::EditedParts parts) override;

private:
    std::string DescribeState() const;

    const CodeRights right_;
    QLabel *group_, *code_, *description_, *largestLabel_;
    QLineEdit *status_, *identifier_, *created_, *changed_, *largest_;
    QPlainTextEdit* state_;
};
