// "Relacje": the objects that this one is related to, and why some relations have none.
#pragma once

#include "core/editing/relationedit.h"
#include "gui/editing/record/recordpage.h"
#include "gui/shell/services/kindicons.h"
#include "qvcontrols/lists/tablelist.h"

class CQvMenuButton;
class QComboBox;
class QLabel;
class QPushButton;

class CRecordRelObjsDlg : public qv::RecordPage
{
    Q_OBJECT

public:
    explicit CRecordRelObjsDlg(qv::RecordFrame& record, QWidget* parent = nullptr);

    void ShowFault(const qv::EditFinding& finding) override;

protected:
    void Refresh(qv::EditedParts parts) override;

private:
    struct Row
    {
        enum class Kind
        {
            Partner,
            Reason,
            Add // where the user says what the next partners are
        };
        Kind kind;
        std::size_t index = 0; // among the relations or nil reasons of the object
    };
    struct Chosen
    {
        std::vector<std::size_t> partners, reasons;
        bool adds = false;
        bool mayChange = true;  // all of them
        bool mayRemove = false; // any of them
    };

    void MakeControls();
    void LayOut();
    ListCell CodeCell(const Row& row) const;
    ListCell NameCell(const Row& row) const;
    ListCell RelationCell(const Row& row) const;
    const RELATIONSTC* RelationOf(const Row& row) const;
    const MapObject* PartnerOf(const Row& row) const;
    bool MayChange(const Row& row) const;

    Chosen GetChosen() const;
    void SelectionChanged();
    void FillRelations();
    void ChangeRelation(int item);
    void ChoosePartners();
    void AddPartners(const std::vector<OBJHANDLE>& objects);
    void Remove();
    void SetReason(NILREASON reason);
    void ShowMore();
    qv::MapSteps ShowOnMap(bool zooms);

    qv::RelationEdit relations_;
    std::vector<const RELATIONSTC*> offered_; // in the box now
    const RELATIONSTC* next_ = nullptr;       // for partners to be added
    const qv::KindIcons icons_;

    qv::TableList<Row>* list_;
    QLabel *relationLabel_, *count_;
    QComboBox* relation_;
    QPushButton *show_, *zoom_, *add_, *remove_, *more_;
    CQvMenuButton* reasons_;
};
