// A page of the object record. Pages show the edited copy and change it; they know neither the record nor each other,
// but hear from the copy what the others changed.
#pragma once

#include "core/editing/objectedit.h"
#include "gui/picks/mapasker.h"

#include <QWidget>

class QPushButton;

namespace qv {

// What the record offers its pages.
class RecordFrame
{
public:
    virtual Workplace& Place() = 0;
    virtual ObjectEdit& Edit() = 0;
    // False: the pages only show.
    virtual bool IsEditable() const = 0;
    // The object came with its place, measured or cut off from another one.
    virtual bool HasGivenPlace() const = 0;
    // The questions end with the record. Hide it meanwhile: `const qv::Suspended hidden(*window());`
    virtual MapAsker Map() = 0;

protected:
    ~RecordFrame() = default;
};

class RecordPage : public QWidget
{
    Q_OBJECT

public:
    explicit RecordPage(RecordFrame& record, QWidget* parent = nullptr);

    // Takes over what stands in fields but not yet in the copy.
    // False: nothing is stored; the record shows the page and has it lead the user to the place.
    virtual bool CommitFields() { return true; }
    virtual void FocusFault() {}
    // Leads to what a check found, by the position that it gave.
    virtual void ShowFault(const EditFinding& /*finding*/) {}

protected:
    // The copy says something else in these parts, or there is another object (EditedPart::Object, to begin with):
    // forget the last one. Comes at once while the page can be seen, else when it is shown the next time.
    virtual void Refresh(EditedParts parts) = 0;

    Workplace& Place() const { return record_.Place(); }
    CGDatabase& Database() const { return record_.Edit().Database(); }
    ObjectEdit& Edit() const { return record_.Edit(); }
    const MapObject& Object() const { return record_.Edit().Object(); }
    bool IsEditable() const { return record_.IsEditable(); }
    bool HasGivenPlace() const { return record_.HasGivenPlace(); }
    MapAsker Map() const { return record_.Map(); }
    // The default button of the record stays the one that Enter presses.
    QPushButton* MakeButton(const char* name, const QString& text);
    // The page itself is not refreshed by it.
    template <typename Change>
    void ChangeObject(EditedParts parts, Change change)
    {
        isChanging_ = true;
        Edit().Change(parts, change);
        isChanging_ = false;
    }

    // For a page with parts that listen, too: they know the new object before it is shown.
    void ListenLast();
    // Before something is asked of a page that may not have been seen since the last change.
    void CatchUp();

    void showEvent(QShowEvent* event) override;

private:
    void Hear(EditedParts parts);

    RecordFrame& record_;
    ObjectEdit::Subscription listening_;
    EditedParts stale_ = EditedPart::Object;
    bool isChanging_ = false;
};

} // namespace qv
