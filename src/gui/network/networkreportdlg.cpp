/*
 * Saves the entered data of a network as text, or builds a report of its results. The two fields
 * of the window are bound to content_ and toFile_, and Apply takes one of two ways by the first of
 * them. Both ways ask for a target before anything is written and return Cancelled when the user
 * gives none. Only the saving of data reports back to the model, through InputSaved.
 */
#include "gui/network/networkreportdlg.h"

#include "core/network/networkreport.h"
#include "core/register/programtitle.h"
#include "core/reports/filehead.h"
#include "gui/shell/services/report.h"
#include "gui/shell/services/resultinput.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcontrols/dialogs/filedialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// `report` is not owned, so it has to point to text that outlives the struct, which is often a
// temporary.
struct Titles
{
    QString window;
    QString input;
    const char* report;
};

// Every kind without a case of its own gets the titles of the adjustment, so a new kind needs a
// case to be named otherwise.
Titles TitlesOf(qv::NetworkKind kind)
{
    switch (kind) {
    case qv::NetworkKind::Traverses:
        return {u"Raport z obliczeń ciągów poligonowych"_s, u"Dane do obliczeń ciągów poligonowych"_s,
                "Raport z obliczeń ciągów poligonowych"_pl};
    case qv::NetworkKind::Intersection:
        return {u"Raport z obliczenia wcięcia"_s, u"Dane do obliczenia wcięcia"_s, "Raport z obliczenia wcięcia"_pl};
    default:
        return {u"Raport z wyrównania sieci"_s, u"Dane do wyrównania poziomej sieci geodezyjnej"_s,
                "Raport z obliczeń ścisłego wyrównania sieci geodezyjnej"_pl};
    }
}

std::string PageTitle()
{
    // The clock is read once, so date and time belong together even at midnight. Padding to two
    // digits makes 5 March, 7:04 into "03-05" and "07:04".
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    return qv::Format("PLANORIS 7 ORVEX  DATA: %d-%02d-%02d   GODZ: %02d:%02d", now.GetYear(), now.GetMonth(),
                      now.GetDay(), now.GetHour(), now.GetMinute());
}

} // namespace

CHNetworkReportDlg::CHNetworkReportDlg(NetworkDesk& desk, QWidget* parent)
    : CGDialog(WindowNumber::NetworkReport, "networkReport", TitlesOf(desk.model.GetKind()).window, parent), desk_(desk)
{
    auto* content = Make<QComboBox>("content");
    auto* toFile = Make<QCheckBox>("toFile", u"Do pli&ku"_s);
    Fields().Check(toFile, toFile_);
    // Entered data go to a file in any case.
    connect(content, &QComboBox::currentIndexChanged, this, [=](int index) {
        // Index 0 is the entered data, the first entry given to Choice() below; another order of
        // the entries would lock the box for the wrong one. Going to the results unlocks the box
        // but leaves it checked.
        toFile->setEnabled(index != 0);
        if (index == 0)
            toFile->setChecked(true);
    });
    // Fits the starting values: content_ is Input and toFile_ is true.
    toFile->setEnabled(false);

    qv::Form form(this);
    form.Row(u"&Rodzaj:"_s, Fields().Choice(content, content_,
                                            {{TitlesOf(desk.model.GetKind()).input, Content::Input},
                                             {u"Wyniki"_s, Content::Results}}));
    form.Row(toFile);
    form.Buttons({MakeOk(), MakeCancel()});
}

CQvError CHNetworkReportDlg::Apply()
{
    return content_ == Content::Input ? WriteData() : WriteResults();
}

CQvError CHNetworkReportDlg::WriteData()
{
    // Tested before a file is asked for, so nobody picks a name for data that cannot be written.
    // The number that was found goes into the message.
    if (const auto number = qv::FindUnwritableNumber(desk_.model))
        return CQvError("Nie zapisano danych: numer punktu w pliku nie może zawierać przecinka ani zaczynać się "
                        "od znaku ; lub [."_pl,
                        "Punkt numer: " + *number);
    const auto target = QvSaveFile({.title = u"Zapisz dane"_s,
                                    .types = {{u"Pliki tekstowe"_s, u"txt"_s}, {u"Wszystkie pliki"_s, {}}},
                                    .proposed = desk_.WorkFolder() / "Wykaz.txt",
                                    .parent = this});
    if (!target)
        return CQvError::Cancelled();
    const std::string head = qv::NetworkReportHead(qv::ProgramTitle(desk_.Document().Register().GetOffice()));
    const CQvError error = qv::WriteTextFile(target->file, qv::WriteNetworkData(desk_.model, head));
    // After a failed write the model is not told of any saving.
    if (!error.IsError())
        desk_.model.InputSaved();
    return error;
}

CQvError CHNetworkReportDlg::WriteResults()
{
    // The question comes only if the input has changed. A "no" ends here, before a target is
    // chosen.
    if (desk_.model.IsInputChanged() && !qv::MayUseOldResult(u"Czy zapisać wyniki?"_s))
        return CQvError::Cancelled();
    const std::filesystem::path& job = desk_.Document().GetPath();
    // toFile_ counts only here; WriteData goes to a file whatever it says.
    const auto target = qv::ChooseReportTarget(toFile_ ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer,
                                               desk_.WorkFolder() / "Wykaz", this);
    if (!target)
        return CQvError::Cancelled();
    CQvReport report(PageTitle(), target->style);
    report.PutText(qv::FormatReportHeader(desk_.Database(), job, TitlesOf(desk_.model.GetKind()).report));
    qv::ReportNetwork(report, desk_.model, desk_.results);
    // A report that was not finished counts as cancelled, so no error text is returned from here.
    return qv::FinishReport(report, *target, {.checksum = true}) ? CQvError() : CQvError::Cancelled();
}
