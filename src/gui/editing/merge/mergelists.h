// What two versions of an object differ in, with boxes to tick for what the merged object takes.
#pragma once

#include "core/editing/versionmerge.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class CMergeAttributeList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    explicit CMergeAttributeList(qv::VersionMerge& merge, QWidget* parent = nullptr);

    ListCell GetDisplayInfo(int dataRow, int column) override;

signals:
    void choiceMade();

protected:
    void OnChangeCheckState(int row, int column) override;

private:
    qv::VersionMerge& merge_;
};

class CMergeRelationList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    explicit CMergeRelationList(qv::VersionMerge& merge, QWidget* parent = nullptr);

    ListCell GetDisplayInfo(int dataRow, int column) override;

signals:
    void choiceMade();

protected:
    void OnChangeCheckState(int row, int column) override;

private:
    qv::VersionMerge& merge_;
};
