// What two versions of an object differ in, with boxes to tick for what the merged object takes.
#pragma once

#include "core/editing/versionmerge.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class MergeList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    MergeList(qv::VersionMerge& merge, QWidget* parent) : CQvListCtrlEx(parent), merge_(merge)
    {
        SetActivePictures(true);
    }

signals:
    void choiceMade();

protected:
    // A click on a box counts for the selected rows, too, when its own row is one of them.
    std::vector<int> ClickedRows(int row);
    // What the space bar ticks in this row.
    virtual int ColumnToTick(int row) const = 0;
    void keyPressEvent(QKeyEvent* event) override;

    qv::VersionMerge& merge_;
};

class CMergeAttributeList : public MergeList
{
    Q_OBJECT

public:
    explicit CMergeAttributeList(qv::VersionMerge& merge, QWidget* parent = nullptr);
    ListCell GetDisplayInfo(int dataRow, int column) override;

protected:
    void OnChangeCheckState(int row, int column) override;
    int ColumnToTick(int row) const override; // the other version
};

class CMergeRelationList : public MergeList
{
    Q_OBJECT

public:
    explicit CMergeRelationList(qv::VersionMerge& merge, QWidget* parent = nullptr);
    ListCell GetDisplayInfo(int dataRow, int column) override;

protected:
    void OnChangeCheckState(int row, int column) override;
    int ColumnToTick(int /*row*/) const override { return 0; }
};
