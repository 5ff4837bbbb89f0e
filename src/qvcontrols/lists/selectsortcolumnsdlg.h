// Lets the user put together by which columns a list is sorted, in which order and in which directions.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/lists/sortkeys.h"

#include <QListWidget>

class QAbstractButton;

class CSelectSortColumnsDlg : public CQvDialog
{
    Q_OBJECT

public:
    struct Column
    {
        int column;
        QString title;
    };

    // `keys` changes when the user presses OK.
    CSelectSortColumnsDlg(const std::vector<Column>& columns, std::vector<CSortCol>& keys, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    void AddOther(int index);
    void AddKey(int place, const CSortCol& key);
    CSortCol KeyAt(int row) const;
    void AddChosen();
    void RemoveChosen();
    void SetDirection(int direction);
    void UpdateButtons();

    std::vector<Column> columns_;
    std::vector<CSortCol>& keys_;
    QListWidget* others_; // their items hold positions in columns_
    QAbstractButton* add_;
    QAbstractButton* remove_;
    QListWidget* chosen_;
    QAbstractButton* ascending_;
    QAbstractButton* descending_;
};
