// The window that manages the rasters under the map: their order and visibility, and everything that can be done with
// them.
#pragma once

#include "core/rasters/resampling.h"
#include "gui/picks/mapdialog.h"

#include <functional>
#include <optional>
#include <vector>

class CQvCheckListBox;
class QPushButton;
class QRadioButton;

class CRasterManagerDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CRasterManagerDlg(qv::Workplace& place);
    ~CRasterManagerDlg() override;

protected:
    CQvError Apply() override;

private:
    // How many lines must be selected.
    enum class Selection
    {
        Any,
        Some,
        One
    };
    using Edit = std::function<qv::Result<RASTERSTC>(const RASTERSTC& raster, const qv::ProgressFunction& progress)>;

    QWidget* MakeList();
    QPushButton* AddButton(qv::Form& form, const char* name, const QString& text, Selection selection,
                           void (CRasterManagerDlg::*action)());
    void LayOut();

    // Lines show the uppermost raster first and know its place in the job.
    void AddLine(int line, std::size_t raster);
    std::size_t RasterOf(int line) const;
    std::vector<int> SelectedLines() const;
    // With one line selected.
    std::size_t Selected() const { return RasterOf(SelectedLines().front()); }
    const RASTERSTC& SelectedRaster() const;
    void RefreshLines();
    void UpdateButtons();
    void OrderChanged();

    void Add();
    void Change();
    void Remove();
    void Fit();
    void Rotate();
    void Cut();
    void Erase();
    void Merge();
    void Save();
    void Zoom();
    void Undo();
    void MoveUp() { Move(-1); }
    void MoveDown() { Move(1); }
    void Move(int lines);

    // Hides this window until the other one closes.
    template <typename Window, typename... Arguments>
    void Open(Arguments&&... arguments);
    void Returned();

    qv::MapSteps PickRotation(std::size_t raster);
    // Shows progress. False when it failed or was stopped, and then nothing has changed.
    bool Edited(std::size_t raster, const QString& title, const Edit& edit);

    bool isDone_ = false; // the job may be gone
    CQvCheckListBox* list_ = nullptr;
    QRadioButton* draft_ = nullptr;
    QRadioButton* fine_ = nullptr;
    QPushButton* apply_ = nullptr;
    QPushButton* up_ = nullptr;
    QPushButton* down_ = nullptr;
    QPushButton* merge_ = nullptr;
    QPushButton* undo_ = nullptr;
    std::vector<std::pair<QPushButton*, Selection>> buttons_;
};
