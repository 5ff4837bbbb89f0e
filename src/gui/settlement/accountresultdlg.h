// The settled parcels with their parts: looked at in lists and on the map, and written as reports.
#pragma once

#include "core/database/objectset.h"
#include "core/settlement/settlement.h"
#include "gui/picks/mapdialog.h"
#include "gui/shell/services/resultinput.h"
#include "qvcommon/report/qvreport.h"
#include "qvcontrols/lists/tablelist.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CAccountResultDlg : public MapDialog
{
    Q_OBJECT

public:
    // `title` says what was settled, `codes` are those of the objects in the parcels.
    CAccountResultDlg(qv::Workplace& place, std::vector<qv::SettledParcel> settled, const qv::SettlementRules& rules,
                      int unit, std::string title, std::vector<const CODESTC*> codes = {});

private:
    enum class Shown
    {
        All,
        BySize,
        Faulty,
        WithParts,
        WithMoreParts,
        WithoutParts
    };

    void MakeLists(qv::Form& form);
    void ConnectLists();
    void MakeFilter(qv::Form& form);
    void MakeButtons(qv::Form& form);
    bool IsShown(const qv::SettledParcel& parcel) const;
    void WatchMap();
    bool IsInSettled(const MapObject& object) const;
    void Filter();
    void ShowParts();
    const std::vector<qv::ParcelPart>& PartsOf(const qv::SettledParcel& parcel) const;
    std::string Area(double area) const;
    std::vector<const qv::SettledParcel*> Chosen() const; // the selected ones, or all
    std::vector<const qv::SettledParcel*> Reported() const;

    qv::MapSteps ShowParcels();
    qv::MapSteps ShowPieces();
    OBJHANDLE SelectedParcel() const;
    OBJHANDLE SelectedPart() const;
    void OpenRecordOf(OBJHANDLE object);

    enum class Layout
    {
        Vertical,  // a row for every part
        Horizontal // a column for every key
    };
    void Report(Layout layout);
    void ReportHead(CQvReport& report) const;
    void ReportVertically(CQvReport& report) const;
    void ReportHorizontally(CQvReport& report) const;

    const std::vector<qv::SettledParcel> settled_;
    const qv::SettlementRules rules_;
    const int unit_;
    const std::string title_;
    const std::vector<const CODESTC*> codes_;
    qv::ObjectSet settledParcels_;
    qv::ResultInput input_;
    QLabel* oldMark_ = nullptr;
    qv::TableList<const qv::SettledParcel*>* parcels_;
    qv::TableList<qv::ParcelPart>* parts_;
    QComboBox* filter_;
    QLineEdit *from_, *to_, *parcelCount_, *partCount_;
    QCheckBox* sums_;
    QRadioButton* toFile_;
    QPushButton *showPieces_, *detailsOfPart_, *recordOfPart_;
    bool isSelectedByUser_ = false; // not only because a list has a selected row
    QAction* horizontal_;
};
