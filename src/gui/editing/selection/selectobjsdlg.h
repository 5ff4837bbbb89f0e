// Lets the user put together a set of objects for a command: picked on the map, or found by filters over groups of
// codes, narrowed by a region, a date and what changed. The map stays usable meanwhile.
#pragma once

#include "core/editing/reasoncounts.h"
#include "core/selection/areaselection.h"
#include "core/selection/selectionoffer.h"
#include "gui/map/tesseraview.h"
#include "gui/picks/mapmarks.h"
#include "gui/shell/commandtable.h"
#include "gui/shell/gcfgdialog.h"
#include "gui/shell/tesseradoc.h"

#include <QPointer>

#include <functional>

class QCheckBox;
class QComboBox;
class QListWidget;
class QPushButton;
class CQvDateTimeCtrl;

namespace qv {
class Workplace;
}

struct ObjectChoice
{
    SelectionLimits limits = {};
    QString title = {};
    // Called once, when the dialog is out of sight, with each object in its first place; not when the user gives up.
    std::function<void(const std::vector<OBJHANDLE>&)> chosen;
    std::function<void()> ended = {}; // in any case, last
};

class CSelectObjsDlg : public CGCfgDialog
{
    Q_OBJECT

public:
    CSelectObjsDlg(CTesseraDoc& document, CTesseraView& view, ObjectChoice choice, QWidget* parent = nullptr);
    ~CSelectObjsDlg() override;

    void accept() override;

protected:
    CQvError Apply() override;
    CQvError LoadCfg(const std::string& name, const std::filesystem::path& file) override;
    CQvError SaveCfg(const std::string& name, const std::filesystem::path& file) override;

private:
    // Of a filter, or picked objects of one group.
    struct Entry
    {
        QUERYSTC query; // of picked objects only its group counts
        bool isPicked = false;
        std::vector<OBJHANDLE> picked = {};
    };

    void MakeControls();
    void LayOut();
    void FillGroups();
    void ShowCriteria();
    void EntriesChanged(const std::vector<std::size_t>& selected);
    void UpdateButtons();
    std::vector<std::size_t> SelectedRows() const;

    void AddFilter();
    void ChangeFilters();
    void CopyFilter();
    void RemoveEntries();
    void ChooseCodes();
    bool IsOffered(const QUERYSTC& query) const;

    void PickObjects(bool adds);
    void TakeClick(const qv::ViewClick& click, bool adds, const QString& prompt);
    std::vector<OBJHANDLE> Pick(const CQvRect& window, bool single) const;
    void AddPicked(const std::vector<OBJHANDLE>& objects);
    std::size_t RemovePicked(const std::vector<OBJHANDLE>& objects); // gives how many were there
    void ShowPicked();
    void PickRegion();
    void ShowRegion();

    SelectionCriteria Criteria() const;
    std::vector<OBJHANDLE> Find() const;
    qv::Reasons DropLocked(); // what was found, but lacks the rights that the command needs
    bool MayTakeAll();        // asks when nothing was chosen

    CTesseraDoc& document_;
    QPointer<CTesseraView> view_; // may go first when the program ends
    ObjectChoice choice_;
    SelectionOffer offer_;
    std::vector<QUERYSTC> groups_; // as offered for a new filter
    std::vector<Entry> entries_;
    std::vector<OBJHANDLE> found_;
    std::vector<int> pickCodes_; // empty: all that are offered
    QvPoints3 region_;
    qv::MapMarks regionMarks_;
    QPointer<QDialog> chooser_; // while one of several objects under a click must be named

    QListWidget* list_;
    QPushButton *change_, *copy_, *remove_;
    QPushButton *pick_, *unpick_, *codes_;
    QComboBox* group_;
    QPushButton* filter_;
    QCheckBox *visibleOnly_, *inRegion_, *changedOnly_, *since_;
    QPushButton* drawRegion_;
    CQvDateTimeCtrl* sinceDate_;
};

// Opens the dialog beside the map and returns at once.
void SelectObjectsModeless(CTesseraDoc& document, CTesseraView& view, ObjectChoice choice);
// For a window that needs the objects and is hidden meanwhile. Either one may be the first to go: nothing is handed to
// a window that is gone.
void SelectObjectsFor(QWidget& window, qv::Workplace& place, ObjectChoice choice);
// The command counts as running until the choice has ended.
void SelectObjectsFor(qv::Workplace& place, RunningToken running, ObjectChoice choice);
