/*
 * Exports chosen objects to a file in one of several formats. The user picks objects and types or
 * picks a path; PathChanged follows every change of the path, and Apply completes the path, has
 * CheckTarget look at the result and only then writes. The file dialog also settles which columns
 * a point list gets and which existing file may be replaced without another question.
 */
#include "gui/editing/lists/saveselecteddlg.h"

#include "core/coretext.h"
#include "core/exchange/fileformats.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/picks/singlewindow.h"
#include "gui/shell/services/filetypes.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>

using namespace Qt::StringLiterals;

namespace {

// Ties an entry of the file dialog to the point columns it stands for, since several entries share
// one extension.
struct ExportType
{
    QvFileType type;
    qv::PointColumns columns;
};

// A point list comes with or without the codes and names of its points.
std::vector<ExportType> ExportTypes()
{
    // The txt type becomes four entries, one for each mix of code and name; every other type stays
    // one entry with default columns.
    std::vector<ExportType> types;
    for (const QvFileType& type : qv::FileTypesFor(qv::FileUse::Export)) {
        if (type.extension != u"txt") {
            types.push_back({type, {}});
            continue;
        }
        types.push_back({{u"Pliki tekstowe Kod,Nazwa,X,Y,H"_s, type.extension}, {true, true}});
        types.push_back({{u"Pliki tekstowe Kod,X,Y,H"_s, type.extension}, {true, false}});
        types.push_back({{u"Pliki tekstowe Nazwa,X,Y,H"_s, type.extension}, {false, true}});
        types.push_back({{u"Pliki tekstowe X,Y,H"_s, type.extension}, {false, false}});
    }
    return types;
}

} // namespace

CSaveSelectedDlg::CSaveSelectedDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::SaveSelected, "saveSelected", u"Eksport"_s),
      count_(new QLabel(u"Wybrano 0 obiektów."_s))
{
    choose_ = Make<QPushButton>("choose", u"&Wybierz..."_s);
    path_ = Make<QLineEdit>("path");
    path_->setMinimumWidth(320);
    auto* file = Make<QPushButton>("file", u"&Plik..."_s);
    vertexPoints_ = Make<QCheckBox>("vertexPoints", u"Wierzchołki obiektów &złożonych"_s);
    auto* related = Make<QCheckBox>("related", u"Obiekty powiązane &relacyjnie"_s);
    // Keeps Enter for the OK button, even while one of these two has the focus.
    for (QPushButton* button : {choose_, file})
        button->setAutoDefault(false);
    Fields().Check(vertexPoints_, withVertexPoints_);
    Fields().Check(related, withRelated_);

    qv::Form form(this);
    form.Row(count_, choose_);
    form.Row(u"&Do pliku:"_s, path_, file);
    form.Row(vertexPoints_);
    form.Row(related);
    form.Buttons({MakeOk(), MakeCancel()});
    connect(choose_, &QPushButton::clicked, this, &CSaveSelectedDlg::ChooseObjects);
    connect(file, &QPushButton::clicked, this, &CSaveSelectedDlg::ChooseFile);
    // Unlike textEdited, textChanged also reports a path set by ChooseFile, so the check box
    // follows the format either way.
    connect(path_, &QLineEdit::textChanged, this, &CSaveSelectedDlg::PathChanged);
}

void CSaveSelectedDlg::SetObjects(std::vector<OBJHANDLE> objects)
{
    objects_ = std::move(objects);
    count_->setText(u"Wybrano %1 obiektów."_s.arg(objects_.size()));
}

void CSaveSelectedDlg::ChooseObjects()
{
    ObjectChoice choice{.limits = {.withRemoved = true}};
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) { SetObjects(objects); };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void CSaveSelectedDlg::ChooseFile()
{
    const std::vector<ExportType> types = ExportTypes();
    QvFileQuestion question{.title = u"Zapisz jako"_s, .parent = this};
    for (const ExportType& type : types)
        question.types.push_back(type.type);
    question.proposed = path_->text().isEmpty() ? Document().GetSettings().jobsFolder : qv::PathFromQt(path_->text());
    const auto answer = QvSaveFile(question);
    if (!answer)
        return;
    // The answer's type is an index into the list just offered, so question.types must keep the
    // order of types.
    columns_ = types[static_cast<std::size_t>(answer->type)].columns;
    path_->setText(qv::PathToQt(answer->file));
    // Must come after setText, whose signal makes PathChanged clear replaced_.
    replaced_ = answer->file;
}

// A job file always holds the points of its lines and areas.
void CSaveSelectedDlg::PathChanged()
{
    // Consent to replace a file holds for the picked path only; any edit withdraws it.
    replaced_.clear();
    const bool isJob = qv::FindFileFormat(qv::PathFromQt(path_->text())).holdsWholeJob;
    // Leaving a job format unlocks the box again, but the tick set here stays.
    vertexPoints_->setEnabled(!isJob);
    if (isJob)
        vertexPoints_->setChecked(true);
}

CQvError CSaveSelectedDlg::CheckTarget(const std::filesystem::path& target) const
{
    std::error_code unknown;
    if (!std::filesystem::exists(target, unknown))
        return {};
    // Compares the files themselves and not the paths, so another spelling of the open job's path
    // is caught too. It comes before the question about replacing, so no consent can override it.
    if (std::filesystem::equivalent(target, Document().GetPath(), unknown))
        return CQvError("Wybranych obiektów nie można zapisać w pliku otwartej roboty. Podaj inną nazwę:\n"_pl +
                        qv::TextFromPath(target));
    // A file picked in the save dialog and not edited since is not asked about again.
    if (target != replaced_ &&
        !QvAskYesNo(u"Plik już istnieje:\n%1\nZastąpić go?"_s.arg(qv::PathToQt(target)), QvButton::No))
        return CQvError::Cancelled();
    return {};
}

CQvError CSaveSelectedDlg::Apply()
{
    // When both are missing, the path gets the focus first.
    if (const bool hasNoPath = path_->text().trimmed().isEmpty(); hasNoPath || objects_.empty()) {
        QApplication::beep();
        (hasNoPath ? static_cast<QWidget*>(path_) : choose_)->setFocus();
        return CQvError::Cancelled();
    }
    std::filesystem::path target = qv::PathFromQt(path_->text().trimmed());
    // Only a bare name goes to the jobs folder; a path with any folder in it stays as typed. With
    // the next step, "lista" becomes "lista.pqf" in that folder.
    if (target.parent_path().empty())
        target = Document().GetSettings().jobsFolder / target;
    if (target.extension().empty())
        target += ".pqf";
    // The check needs the completed name. A name that gained an extension above no longer equals
    // replaced_, so an existing file of that name brings the question.
    if (CQvError refusal = CheckTarget(target); refusal.GetCode() != 0)
        return refusal;

    emit Document().aboutToSave(); // the file opens with the same part of the map
    // SaveJobFile gets a pointer to this count, and the message below shows it.
    std::size_t written = 0;
    const DocumentSettings& settings = Document().GetSettings();
    qv::SaveOptions options{.keepBackup = settings.createBackup,
                            .fullPrecision = settings.fullPrecisionInExports,
                            .checksObjects = true,
                            .codeRegister = &Document().Register(),
                            .currentFile = Document().GetPath(),
                            .selection = objects_,
                            .withVertexPoints = withVertexPoints_,
                            .withRelatedObjects = withRelated_,
                            .pointColumns = columns_,
                            .written = &written};
    CQvError saved = qv::SaveJobFile(Database(), target, options, *Place().MakeHost(u"Eksport"_s));
    // Point lists are saved without this message.
    if (!saved.IsError() && qv::FindFileFormat(target).format != qv::JobFormat::Points)
        Place().Frame().statusBar()->showMessage(ToQt(qv::FormatInserts(qv::CoreText(1319), written)));
    return saved;
}

void qv::RegisterObjectExport(Workplace& place)
{
    place.Commands().SetHandler(
        Command::Export,
        {.run = [&place](RunningToken running) { OpenSingle<CSaveSelectedDlg>(place, std::move(running)); },
         .needs = CommandNeed::CoordinateSystem});
}
