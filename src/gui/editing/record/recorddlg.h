// The window of the record: its pages, its buttons, and what happens to the edited copy; see record.h.
#pragma once

#include "core/editing/removal.h"
#include "gui/editing/record/record.h"
#include "gui/editing/record/recordpage.h"
#include "gui/picks/mapdialog.h"

#include <QElapsedTimer>

#include <map>
#include <optional>

class QCheckBox;
class QPushButton;
class QTabWidget;

class CRecordDlg : public MapDialog, public qv::RecordFrame
{
    Q_OBJECT

public:
    CRecordDlg(qv::Workplace& place, qv::RecordRequest request, RunningToken running);
    ~CRecordDlg() override;

    // Shows the object, or asks for the first one.
    void Begin();
    // Another one in its place, without taking the keyboard.
    void LookAt(OBJHANDLE object);
    // Something was changed that is not stored yet, be it in a field that the user has not left.
    bool IsTyped();
    bool MayDropWork() override;

    qv::Workplace& Place() override { return MapDialog::Place(); }
    qv::ObjectEdit& Edit() override { return edit_; }
    bool IsEditable() const override { return isEditable_; }
    bool HasGivenPlace() const override { return mode_.action == qv::RecordAction::HandOver; }
    qv::MapAsker Map() override { return MapDialog::Map(); }

    void setVisible(bool visible) override;
    void accept() override;
    void reject() override;
    void done(int result) override;

private:
    enum class Page
    {
        Attributes,
        Vertices,
        Relations,
        Links,
        Information
    };

    void keyPressEvent(QKeyEvent* event) override;

    void MakePages();
    void LayOut();
    void AddPage(Page which, qv::RecordPage* page, const QString& title);
    void ShowPage(Page which);

    // --- The object
    qv::MapSteps PickNext();
    void ObjectChanged(qv::EditedParts parts);
    void CheckRights();
    void PrepareForEditing();
    void ShowObject();
    void Describe();
    void TellMissingRight();
    void ShowOutline();
    void ChooseNewCode();
    MapObject PreparedNew(MapObject object);
    bool HasPlace() const;
    void TakePlace(const qv::PickedPoint& point);

    // --- The default button
    using Hidden = std::optional<qv::Suspended>;
    qv::MapSteps AddObjects();
    void Store();
    CQvError Commit(qv::ObjectEdit::Outdated outdated = qv::ObjectEdit::Outdated::Refuse);
    void KeepDefaults();
    void TakeOut(qv::Removal how);
    void GoOn(); // to the next object, or to the end
    // What stands in the fields is right, and the user agrees where something is doubtful. Else the record shows the
    // place; `hidden` is let go for that. `isQuiet` keeps warnings of the definition to itself.
    bool MayStore(Hidden& hidden, bool isQuiet = false);
    bool CommitFields(Hidden& hidden);
    // By its unit and precinct, or by the identifier of a parcel: then the map does not say it better.
    bool IsPlaceTyped() const;
    bool AgreesToOverwrite();
    bool Accepts(const qv::EditFinding& finding, Hidden& hidden);
    void ShowFault(const qv::EditFinding& finding);
    bool MayDropTyped(qint64 leastTyping);

    const qv::RecordModeRow& mode_;
    qv::RecordRequest request_;
    RunningToken running_;
    qv::ObjectEdit edit_;
    qv::ObjectEdit::Subscription listening_;
    bool isEditable_ = false;
    bool isAllowed_ = true;
    bool isPreparing_ = false;
    bool isDone_ = false;
    qv::ObjectEdit::Outdated outdated_ = qv::ObjectEdit::Outdated::Refuse;
    QElapsedTimer sinceFirstChange_;
    qint64 typingTime_ = 0; // milliseconds from the first to the last change

    QTabWidget* tabs_;
    std::map<Page, qv::RecordPage*> pages_;
    QPushButton* newCode_;
    QCheckBox* auto_;
    QPushButton* ok_;
};
