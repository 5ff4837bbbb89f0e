// A list whose items carry check boxes. Space and a click on a box change all selected items at once.
#pragma once

#include <QListWidget>

class CQvCheckListBox : public QListWidget
{
    Q_OBJECT

public:
    explicit CQvCheckListBox(QWidget* parent = nullptr);

    void AddItem(const QString& text, bool checked = false);
    bool GetCheck(int index) const;
    void SetCheck(int index, bool checked);
};
