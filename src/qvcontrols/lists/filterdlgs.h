// Ask for the filter of a column: limits of its values, a pattern, or a choice out of the values that occur.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/lists/columnfilter.h"

#include <memory>

class QAbstractButton;
class QLineEdit;

// Asks in the way that suits the type. False when the user cancelled; otherwise the filter is active.
bool AskForColumnFilter(ColumnType type, const QString& columnName, const std::vector<std::string>& dictionary,
                        ColumnFilter& filter, QWidget* parent);

// Each changes the filter when the user presses OK.
class CQvListCtrlExNumericFilter : public CQvDialog
{
    Q_OBJECT

public:
    // For the types YesNo, Number and Date.
    CQvListCtrlExNumericFilter(ColumnType type, const QString& columnName, ColumnFilter& filter,
                               QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    QLineEdit* Limit(const char* name, double& value, double unset);

    ColumnType type_;
    ColumnFilter& filter_;
    ColumnFilter edited_;
};

class CQvListCtrlExStringFilter : public CQvDialog
{
    Q_OBJECT

public:
    CQvListCtrlExStringFilter(const QString& columnName, ColumnFilter& filter, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    ColumnFilter& filter_;
    ColumnFilter edited_;
};

class CQvListCtrlExListFilter : public CQvDialog
{
    Q_OBJECT

public:
    CQvListCtrlExListFilter(const QString& columnName, const std::vector<std::string>& dictionary, ColumnFilter& filter,
                            QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    class ValueList;

    ColumnFilter& filter_;
    ValueList* values_;
};
