// The print dialog for texts. Beside the printer it asks for the font, the margins and page numbers, and keeps them for
// the next time.
#pragma once

#include <QPrintDialog>

#include <string>

class QCheckBox;
class QLabel;
class QSpinBox;

struct PrinterParam
{
    std::string face = "Courier New";
    int tenthsOfPoint = 100;
    int topMargin = 10; // millimetres
    int leftMargin = 10;
    bool hasPageNumbers = true;

    QFont Font() const;
};

class CPrinterDlg : public QPrintDialog
{
public:
    explicit CPrinterDlg(QPrinter* printer, QWidget* parent = nullptr);

    // Once the user has accepted it.
    const PrinterParam& GetParam() const { return param_; }

    void done(int result) override;

private:
    QWidget* MakePage();
    void ShowFont();
    void ChooseFont();

    PrinterParam param_;
    QLabel* font_;
    QSpinBox* leftMargin_;
    QSpinBox* topMargin_;
    QCheckBox* pageNumbers_;
};
