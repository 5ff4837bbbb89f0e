// Shows many objects at once, beside the map: what they are, what was changed, and where they lie. Commands work on
// the selected rows.
#pragma once

#include "gui/editing/lists/multieditobjlist.h"
#include "gui/editing/record/record.h"
#include "gui/map/highlight.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

#include <QPointer>

#include <optional>

class QAction;
class QLabel;
class QMenu;
class QToolBar;

namespace qv {
class Workplace;
}

class CGMultiEditObj : public CGDialog
{
    Q_OBJECT

public:
    enum class Mode : std::uint8_t
    {
        Edit,
        Analysis // of objects with faults, which it can describe
    };

    CGMultiEditObj(CTesseraDoc& document, CTesseraView& view, const std::vector<OBJHANDLE>& objects,
                   Mode mode = Mode::Edit, const QString& title = {}, QWidget* parent = nullptr);
    ~CGMultiEditObj() override;

    // Without a workplace the list opens no records, not even to look at.
    void SetWorkplace(qv::Workplace& place);

private:
    enum class Need : std::uint8_t
    {
        Rows,
        OneSelected,
        Selected,
        SelectedOfOneKind,
        SelectedAndWorkplace
    };
    struct ListCommand
    {
        QAction* action;
        Need need;
    };

    void MakeCommands();
    QAction* FindCommand(const char* name) const;
    void AddCommands(QWidget& bar, std::initializer_list<const char*> names) const;
    void FillToolbar(QToolBar& bar) const;
    void FillMenu();
    QMenu* MakeColumnMenu();
    void ShowMenu(const QPoint& position);
    // Reads which objects are selected and still there, and enables the commands that suit them.
    void TakeSelection();

    void SelectionChanged();
    void ObjectsChanged();
    void ShowCount();
    void SelectAll();
    void ShowDetails();
    void HighlightSelection();
    void RefreshHighlight();
    void DescribeFaults();
    void FollowFaults();

    bool MayGoOn(const QString& what);
    // These leave selected what they could not change.
    void Change();
    void CarryOver(const MapObject& before);
    void ChangeCode();
    void Remove();
    void Restore();
    void Erase();
    void Revert();
    void ShowLeft(const std::vector<OBJHANDLE>& left, const QString& message, const QString& reasons = {});
    void SelectMoreToRevert(const std::vector<OBJHANDLE>& together);
    void MarkOnMap();
    void PrintList();

    const Mode mode_;
    qv::Workplace* place_ = nullptr;
    CTesseraDoc& document_;
    QPointer<CTesseraView> view_; // may go first when the program ends
    QLabel* count_;
    MultiEditObjList* list_;
    std::vector<OBJHANDLE> selected_;
    std::vector<ListCommand> commands_;
    QMenu* menu_;
    QMenu* listMenu_ = nullptr; // what every list offers
    std::optional<qv::Highlight> shown_;
    qv::RecordBeside record_;
};

// Returns at once. The window deletes itself when it is closed, and counts as a running command until then.
CGMultiEditObj* OpenMultiEditObj(qv::Workplace& place, const std::vector<OBJHANDLE>& objects,
                                 CGMultiEditObj::Mode mode = CGMultiEditObj::Mode::Edit, const QString& title = {});

namespace qv {

void RegisterMultiEditObj(qv::Workplace& place);

} // namespace qv
