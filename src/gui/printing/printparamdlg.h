// "Parametry wydruku": which part of the map is printed or saved as a picture, and in which scale. The map stays usable
// meanwhile and shows the part.
#pragma once

#include "gui/picks/mapdialog.h"
#include "gui/printing/mapsheet.h"

#include <QPointer>

#include <array>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CPrintParamDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CPrintParamDlg(qv::Workplace& place);
    ~CPrintParamDlg() override;

protected:
    void changeEvent(QEvent* event) override;

private:
    enum class Output : std::uint8_t
    {
        Preview,
        Printer,
        File,
        Clipboard
    };

    void MakeControls();
    void LayOut();
    void Connect();

    void FillWindow();
    // Numbers that were typed count at once; what is no number waits until something is printed.
    void TakeTyped(std::size_t field);
    void TakeSize();
    void Refresh();
    void ShowOutline();
    void ShowPage();
    QString OtherScaleNote() const;
    qv::MapSteps PickWindow();
    qv::MapSteps MoveWindow();

    CQvRect Area() const;
    double MetresPerMillimetre() const; // 0: as large as the page allows
    qv::MapSheet Sheet() const;
    // The first field without a number, or null.
    QLineEdit* FindMissing() const;
    QLineEdit* FindWrongSize() const; // typed for the paper
    void Start(Output output);
    // True when it is done.
    bool Run(Output output, const qv::MapSheet& sheet);
    bool Print(const qv::MapSheet& sheet, bool isPreview);

    QPointer<CTesseraView> view_;
    CQvRect chosen_;  // the window on the map
    int outline_ = 0; // the mark on the map

    QRadioButton *fit_, *inScale_;
    QComboBox* scale_;
    QRadioButton *window_, *screen_, *everything_;
    QLineEdit *width_, *height_;
    QString shownWidth_, shownHeight_;
    QLabel* page_;                      // and how much of the area it holds
    std::array<QLineEdit*, 4> corners_; // X min, X max, Y min, Y max
    QPushButton *pick_, *move_;
    QCheckBox* blackAndWhite_;
    std::array<QPushButton*, 4> outputs_;
};

namespace qv {

void RegisterPrinting(qv::Workplace& place);

} // namespace qv
