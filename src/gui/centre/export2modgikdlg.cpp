/*
 * Shows how many objects would go and where the package would be put, and returns the choice
 * through a reference that the caller owns. While it is open, the folder and the check box change
 * just the dialog's own fields, and ShowChoice brings the count, the path and the buttons in line
 * with them. The caller's choice is written on OK or when the list is asked for, so Cancel leaves
 * it as it was.
 */
#include "gui/centre/export2modgikdlg.h"

#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/filedialog.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

CExport2MODGiKDlg::CExport2MODGiKDlg(const qv::ChangesForCentre& changes, qv::CentreExportChoice& choice, bool isPortal,
                                     QWidget* parent)
    : CGDialog(WindowNumber::Export2MODGiK, "exportForCentre", isPortal ? u"Eksport do PRX"_s : u"Eksport dla ODGiK"_s,
               parent),
      changes_(changes), choice_(choice), isPortal_(isPortal), folder_(choice.folder)
{
    qv::Form form(this);
    count_ = Make<QLineEdit>("count");
    explore_ = Make<QPushButton>("explore", u"&Eksploruj..."_s);
    form.Row(u"Liczba eksportowanych obiektów:"_s, count_, explore_);
    path_ = Make<QLineEdit>("folder");
    auto* choose = Make<QPushButton>("choose", u"&Wybierz..."_s);
    form.Row(u"Ścieżka zapisu pliku eksportu:"_s, path_, choose);
    skips_ = Make<QCheckBox>("skipsRedrawn", u"&Nie wydawaj obiektów tylko zredagowanych"_s);
    skips_->setChecked(choice.skipsRedrawn);
    form.Row(skips_);
    ok_ = MakeOk();
    form.Buttons({ok_, MakeCancel()});
    for (QLineEdit* shown : {count_, path_})
        shown->setReadOnly(true);
    path_->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    connect(explore_, &QPushButton::clicked, this, [this] {
        // done() closes with its own result, so the choice is noted here for the reopening.
        choice_ = {folder_, skips_->isChecked()};
        done(Explore);
    });
    connect(choose, &QPushButton::clicked, this, &CExport2MODGiKDlg::ChooseFolder);
    connect(skips_, &QCheckBox::toggled, this, &CExport2MODGiKDlg::ShowChoice);
    // Last, since it reads and sets the widgets made above.
    ShowChoice();
}

void CExport2MODGiKDlg::ChooseFolder()
{
    const auto folder = QvGetFolder(isPortal_ ? u"Ścieżka zapisu pliku eksportu do PRX"_s
                                              : u"Ścieżka zapisu pliku eksportu dla ODGiK"_s,
                                    folder_, this);
    // Without a chosen folder the former one stays.
    if (folder)
        folder_ = *folder;
    ShowChoice();
}

void CExport2MODGiKDlg::ShowChoice()
{
    // With 10 changed objects and 3 only redrawn, the count is 10 when the box is checked and 13
    // when it is not.
    const std::size_t count = changes_.objects.size() + (skips_->isChecked() ? 0 : changes_.onlyRedrawn.size());
    count_->setText(QString::number(count));
    path_->setText(qv::PathToQt(folder_));
    explore_->setEnabled(count > 0);
    ok_->setEnabled(count > 0 && !folder_.empty());
}

CQvError CExport2MODGiKDlg::Apply()
{
    choice_ = {folder_, skips_->isChecked()};
    return {};
}
