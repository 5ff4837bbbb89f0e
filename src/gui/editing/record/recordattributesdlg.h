// "Atrybuty": the values of the object, and commands for its place, its look on the map and its earlier version.
#pragma once

#include "core/editing/attributeform.h"
#include "gui/editing/record/recordpage.h"
#include "gui/shell/services/kindicons.h"

class CQvMenuButton;
class QLabel;
class QLineEdit;
class QPushButton;

namespace qv {
class AttributeFields;
}

// form_ works on the record's edit and fields_ shows form_, so the two are renewed together in
// BuildForm.
class CRecordAttributesDlg : public qv::RecordPage
{
    Q_OBJECT

public:
    explicit CRecordAttributesDlg(qv::RecordFrame& record, QWidget* parent = nullptr);

    bool CommitFields() override;
    void FocusFault() override;
    void ShowFault(const qv::EditFinding& finding) override;

protected:
    void Refresh(qv::EditedParts parts) override;

private:
    void MakeControls();
    void LayOut();
    void BuildForm();
    // Changes the object's measures but leaves its drawn vertices as they are.
    void ShowMeasures();
    void UpdateButtons();
    std::string Beginning(const FIELDDEFSTC& field) const;

    qv::MapSteps Look(MapObject object, qv::Colour colour, bool zooms);
    qv::MapSteps PickPlace();
    qv::MapSteps CopyFromObject();
    // Ends by building the form anew, so text that was typed and not yet taken is gone.
    void TakeParts(const MapObject& source);
    bool OfferToDrop(const MapObject& source); // false: it stays
    void Configure();

    // --- "Zmiany"
    enum class Change
    {
        // These numbers serve as the menu's command numbers, 1 to 4, and Run gets them back by a
        // cast.
        Show = 1,
        Mark,
        Differences,
        RevertGeometry
    };
    // Null when there is none; callers must test it before use.
    const MapObject* Original() const;
    void Run(Change command);
    void RevertGeometry(const MapObject& original);

    qv::AttributeForm form_;
    // Gives the small picture beside the code, asked for whenever the object changes as a whole.
    const qv::KindIcons icons_;

    QLabel* icon_;
    QLineEdit* code_;
    qv::AttributeFields* fields_;
    QPushButton *show_, *zoom_, *pick_, *copy_, *configure_;
    CQvMenuButton* changes_;
};
