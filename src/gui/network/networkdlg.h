// The window in which a surveyor gathers the observations of a horizontal network, computes it and stores its points.
// Three commands open it, each with the pages that it needs: the adjustment, traverses and the free intersection.
#pragma once

#include "gui/network/networkpage.h"
#include "gui/picks/mapdialog.h"

#include <array>
#include <functional>
#include <vector>

class AdjustedList;
class QAbstractButton;
class QLabel;
class QLineEdit;
class QPushButton;
class QTabWidget;

class CAdjustmentHorizontalNetworkDlg : public MapDialog
{
    Q_OBJECT

public:
    CAdjustmentHorizontalNetworkDlg(qv::Workplace& place, qv::NetworkKind kind);
    ~CAdjustmentHorizontalNetworkDlg() override;

    qv::NetworkKind GetKind() const { return desk_.model.GetKind(); }

    void accept() override; // Enter closes nothing

protected:
    bool MayDropWork() override;
    // Esc ends what is typed into a cell; pressed once too often it must not end all the typing.
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Page
    {
        NetworkPage* page;
        qv::NetworkTable table; // of entered or computed rows
    };

    void MakePages();
    QWidget* MakeFixedPage(NetworkPage& list);
    QWidget* MakeComputedPage(NetworkPage& list);
    void AddPage(NetworkPage* page, qv::NetworkTable table, const QString& title, QWidget* widget = nullptr);
    void LayOut();
    QWidget* MakeNumberChoice();
    QPushButton* MakeButton(const char* name, const QString& text, void (CAdjustmentHorizontalNetworkDlg::*run)());

    NetworkPage& CurrentPage() const;
    Page* FindPage(qv::NetworkTable table);
    void ShowRows(const std::vector<qv::NetworkRow>& rows);
    void Sync();
    void UpdateButtons();

    void Load();
    void ChooseFixedPoints();
    void TakeFixedPoints(const std::vector<OBJHANDLE>& objects);
    void CompleteCoordinates();
    void New();
    void Change();
    void Delete();

    bool TakeInput();
    void ComputeApproximate();
    void ComputeAdjusted();
    bool RunApproximate(bool isQuiet);
    qv::NetworkTask MakeTask(qv::OperationHost& host) const;
    bool Tell(const qv::NetworkOutcome& outcome);
    void TellIdle(const qv::NetworkOutcome& outcome);
    bool TellMissingPoints();
    void Report();

    bool HasUnsavedResults() const { return areResultsComputed_ && !areResultsSaved_; }
    bool CanSave() const;
    void Save();
    std::vector<qv::PointToStore> PointsToSave(bool isComputed, bool onlySelected);
    bool CheckPoints(const std::vector<qv::PointToStore>& points, bool isComputed);
    bool AskForFixedError(std::vector<qv::PointToStore>& points);
    void StorePoints(const std::vector<qv::PointToStore>& points, bool isComputed);

    NetworkDesk desk_;
    std::vector<Page> pages_;
    std::array<AdjustedList*, 3> adjusted_{};
    QTabWidget* tabs_;
    QLineEdit* jobNumber_;
    QLineEdit* fixedError_ = nullptr;
    QLabel* summary_ = nullptr;
    QWidget* numberChoice_ = nullptr;
    QPushButton *load_, *new_, *change_, *delete_, *save_;
    double terrainHeight_ = 0;
    bool areResultsComputed_ = false;
    bool areResultsSaved_ = false;
    bool isSavingComputed_ = false; // a question on the way led to the fixed points
    bool savesOnlySelected_ = false;
};

namespace qv {

void RegisterNetwork(Workplace& place);

} // namespace qv
