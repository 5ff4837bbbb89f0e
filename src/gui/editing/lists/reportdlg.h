// "Wykaz": turns objects into a list of chosen attributes, for the printer or a file. The choice can be kept under a
// name.
#pragma once

#include "core/reports/listreport.h"
#include "gui/shell/gcfgdialog.h"
#include "gui/shell/tesseradoc.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QListWidget;
class QRadioButton;

class CReportDlg : public CGCfgDialog
{
    Q_OBJECT

public:
    CReportDlg(CTesseraDoc& document, std::vector<OBJHANDLE> objects, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;
    CQvError LoadCfg(const std::string& name, const std::filesystem::path& file) override;
    CQvError SaveCfg(const std::string& name, const std::filesystem::path& file) override;

private:
    void LayOutColumns(qv::Form& form);
    void LayOutTable(qv::Form& form);
    void LayOutOutput(qv::Form& form);
    void Connect();

    void AddColumn(bool goesOn);
    void RemoveColumn();
    void FillChosen(int row);
    // The chosen column that the user works on; none on the empty row at the end.
    CReportFld* Current();
    void ShowCurrent();
    void ChangeCurrent(const std::function<void(CReportFld&)>& change);
    void UpdateControls();
    qv::ListReportOptions Options() const;

    CTesseraDoc& document_;
    const std::vector<OBJHANDLE> objects_;
    std::vector<CReportFld> offered_; // with the label, sum and legend that the user gave them
    std::vector<std::size_t> chosen_; // of these

    QLineEdit* name_;
    QListWidget* offeredList_;
    QPushButton *add_, *remove_;
    QListWidget* chosenList_;
    QLineEdit* label_;
    QCheckBox *sum_, *legend_;
    QRadioButton *singleTable_, *separateTables_;
    QComboBox* separator_;
    QCheckBox* columnLegend_;
    QRadioButton *toPrinter_, *toFile_;
    QCheckBox* showFile_;
};
