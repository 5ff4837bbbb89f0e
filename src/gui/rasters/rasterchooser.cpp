/*
 * Lets the user choose raster files from a folder by a point, by a window, or from the whole
 * folder. The dialog cannot pick on the map itself: it closes with a special result,
 * CQvRasterManager::Start() does the picking, hands over the point or window and opens the same
 * dialog again. Each change of mode, place or folder goes through Fill(), which searches anew and
 * rebuilds the list. The chosen descriptions are read from the dialog after it is accepted.
 */
#include "gui/rasters/rasterchooser.h"

#include "gui/rasters/rasterlist.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/cursors.h"

#include <QButtonGroup>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

class CQvRasterDlg : public CQvDialog
{
public:
    // Results besides Accepted and Rejected: the user wants to show something on the map.
    static constexpr int WantsPoint = 1001;
    // These results must differ from each other and from Accepted and Rejected, which are 1 and 0,
    // because Start() decides by them whether to open the dialog again.
    static constexpr int WantsWindow = 1012;

    CQvRasterDlg(std::filesystem::path folder, QWidget* parent);

    void SetPoint(const CQvPoint2& point)
    {
        point_ = point;
        Fill();
    }
    void SetWindow(const CQvRect& window)
    {
        window_ = window;
        Fill();
    }
    const std::filesystem::path& GetFolder() const { return folder_; }
    std::vector<CDBTImageDescription> GetChosen() const;

protected:
    CQvError Apply() override;

private:
    // The values serve as button ids in mode_, so checkedId() can be compared with them directly.
    enum Mode
    {
        ByPoint = 1,
        ByWindow,
        All
    };
    void ChooseFolder();
    void Fill();
    QString Place() const;

    std::filesystem::path folder_;
    // Stays empty until the user has picked a point, and is kept when the mode changes, so going
    // back to the mode finds it again. The same holds for window_.
    std::optional<CQvPoint2> point_;
    std::optional<CQvRect> window_;
    // Row n of list_ shows description n of found_, and GetChosen() relies on that. The list must
    // therefore not be sorted or filtered on its own.
    ImageContainer found_;
    QButtonGroup* mode_ = new QButtonGroup(this);
    QPushButton* pickPoint_;
    QPushButton* pickWindow_;
    QLabel* place_;
    QLineEdit* folderEdit_;
    QListWidget* list_;
};

CQvRasterDlg::CQvRasterDlg(std::filesystem::path folder, QWidget* parent)
    : CQvDialog("chooseRasters", u"Wczytaj raster"_s, parent), folder_(std::move(folder))
{
    qv::Form form(this);
    const auto addMode = [&](Mode mode, const char* name, const QString& text) {
        auto* button = Make<QRadioButton>(name, text);
        mode_->addButton(button, mode);
        return button;
    };
    const auto addPick = [&](const char* name, const QString& text, int result) {
        auto* button = Make<QPushButton>(name, text);
        button->setAutoDefault(false);
        // done() ends exec() but does not destroy the dialog, so its mode, folder and earlier
        // picks are still there when it opens again.
        connect(button, &QPushButton::clicked, this, [this, result] { done(result); });
        return button;
    };
    auto* byPoint = addMode(ByPoint, "byPoint", u"Wg punktu"_s);
    byPoint->setChecked(true);
    form.Row(byPoint, pickPoint_ = addPick("pickPoint", u"Wskaż punkt..."_s, WantsPoint));
    auto* byWindow = addMode(ByWindow, "byWindow", u"Wg okna"_s);
    form.Row(byWindow, pickWindow_ = addPick("pickWindow", u"Wskaż okno..."_s, WantsWindow));
    form.Row(addMode(All, "all", u"Wszystkie"_s));
    place_ = form.Text({});
    folderEdit_ = Make<QLineEdit>("folder");
    folderEdit_->setReadOnly(true);
    auto* other = Make<QPushButton>("chooseFolder", u"..."_s);
    form.Row(u"Ścieżka do rastrów:"_s, folderEdit_, other);
    list_ = Make<QListWidget>("list");
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    form.Text(u"Rastry:"_s)->setBuddy(list_);
    form.Row(list_);
    form.Buttons({MakeOk(), MakeCancel()});
    connect(other, &QPushButton::clicked, this, &CQvRasterDlg::ChooseFolder);
    connect(mode_, &QButtonGroup::idClicked, this, &CQvRasterDlg::Fill);
    connect(list_, &QListWidget::itemDoubleClicked, this, &CQvRasterDlg::accept);
    Fill();
}

QString CQvRasterDlg::Place() const
{
    const auto number = [](double value) { return QString::number(value, 'f', 2); };
    if (mode_->checkedId() == ByPoint && point_)
        return u"X: %1   Y: %2"_s.arg(number(point_->x), number(point_->y));
    if (mode_->checkedId() == ByWindow && window_)
        return u"X1: %1   Y1: %2   X2: %3   Y2: %4"_s.arg(number(window_->minX), number(window_->minY),
                                                          number(window_->maxX), number(window_->maxY));
    return {};
}

// Brings the buttons, the texts and the list in line with the mode, the place and the folder. It
// clears the list and with it the selection, so it should run just when one of these has changed.
void CQvRasterDlg::Fill()
{
    const CQvWaitCursor wait;
    const int mode = mode_->checkedId();
    pickPoint_->setEnabled(mode == ByPoint);
    pickWindow_->setEnabled(mode == ByWindow);
    place_->setText(Place());
    folderEdit_->setText(qv::PathToQt(folder_));
    // Emptied first, because in a mode whose point or window is not picked yet no search runs, and
    // the former results would stay.
    found_ = {};
    if (mode == All)
        found_.LoadDescriptions(folder_);
    else if (mode == ByPoint && point_)
        found_.LoadByPoint(folder_, *point_);
    else if (mode == ByWindow && window_)
        found_.LoadByArea(folder_, qv::OutlineOf(*window_));
    list_->clear();
    for (int i = 0; i < found_.GetCount(); ++i)
        list_->addItem(qv::PathToQt(found_.GetDescription(i).getPathAndName().second));
}

void CQvRasterDlg::ChooseFolder()
{
    const auto folder = QvGetFolder(u"Wskaż folder z plikami rastrowymi"_s, folder_, this);
    // Cancelling or choosing the same folder keeps the list and what is selected in it.
    if (!folder || *folder == folder_)
        return;
    folder_ = *folder;
    Fill();
}

std::vector<CDBTImageDescription> CQvRasterDlg::GetChosen() const
{
    std::vector<CDBTImageDescription> chosen;
    for (int row = 0; row < list_->count(); ++row)
        if (list_->item(row)->isSelected())
            chosen.push_back(found_.GetDescription(row));
    return chosen;
}

CQvError CQvRasterDlg::Apply()
{
    // Without a point or a window the list is empty as well, so these two tests come first to name
    // the actual reason.
    if (mode_->checkedId() == ByPoint && !point_)
        return CQvError("Nie wskazano punktu!"_pl);
    if (mode_->checkedId() == ByWindow && !window_)
        return CQvError("Nie wskazano okna!"_pl);
    return list_->selectedItems().isEmpty() ? CQvError("Nie wybrano plików do wczytania!"_pl) : CQvError();
}

} // namespace

bool CQvRasterManager::Start(const std::filesystem::path& folder, QWidget* parent)
{
    CQvRasterDlg dialog(folder, parent);
    int answer = dialog.exec();
    // A pick that gives nothing changes nothing in the dialog, which simply opens again. The loop
    // ends with the first answer that asks for no pick.
    for (; answer == CQvRasterDlg::WantsPoint || answer == CQvRasterDlg::WantsWindow; answer = dialog.exec())
        if (answer == CQvRasterDlg::WantsPoint) {
            if (const auto point = PickPoint())
                dialog.SetPoint(*point);
        } else if (const auto window = PickWindow())
            dialog.SetWindow(*window);
    // The folder is remembered even if the user then cancels; chosen_ changes only when the dialog
    // is accepted.
    if (dialog.GetFolder() != folder)
        SetRasterFolder(dialog.GetFolder());
    if (answer != QDialog::Accepted)
        return false;
    chosen_ = dialog.GetChosen();
    return true;
}
