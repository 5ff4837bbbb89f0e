/*
 * Shows what is known of the open job in read-only rows and gives access to its work area on the
 * map. The constructor builds the rows in three groups, then asks for the state held by the
 * documentation centre. Changes to the document's objects run RefreshCentre, which rewrites the
 * centre's rows from the job data, while a centre's answer reaches ShowRemark as text.
 * FindWorkArea serves both work area buttons and decides whether they are enabled.
 */
#include "gui/sheets/mapinfodlg.h"

#include "core/centre/jobstaterules.h"
#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/selectcodesetdlg.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

CMapInfoDlg::CMapInfoDlg(qv::Workplace& place) : MapDialog(place, WindowNumber::MapInfo, "mapInfo", u"Info o mapie"_s)
{
    qv::Form form(this);
    ShowJob(form);
    ShowDisplay(form);
    ShowCentre(form);
    form.Buttons({MakeOk()});
    // The state arrives while the window is open.
    connect(&Document(), &CTesseraDoc::objectsChanged, this, &CMapInfoDlg::RefreshCentre);
    // Both connections stand before the emit, so an answer that comes at once is not missed.
    connect(&place, &qv::Workplace::centreAnswered, this, &CMapInfoDlg::ShowRemark);
    emit place.centreStateWanted(this);
}

// Adds a read-only row and returns its field, which ShowCentre keeps so that RefreshCentre can
// rewrite it later.
QLineEdit* CMapInfoDlg::Field(qv::Form& form, const char* name, const QString& label, const QString& text)
{
    auto* field = Make<QLineEdit>(name, text);
    field->setReadOnly(true);
    // Setting the text leaves the cursor at its end; at 0 a long path shows its beginning.
    field->setCursorPosition(0);
    // Long paths scroll, all else shows whole.
    const int character = fontMetrics().averageCharWidth();
    // The text plus two characters of room, kept between 75 and 130 average characters. With 7
    // pixels a character that is 525 to 910: a text of 600 gets 614, a path of 2000 gets 910 and
    // scrolls.
    field->setMinimumWidth(
        std::clamp(fontMetrics().horizontalAdvance(text) + 2 * character, 75 * character, 130 * character));
    form.Row(label, field);
    return field;
}

void CMapInfoDlg::ShowJob(qv::Form& form)
{
    const CGDatabase& database = Database();
    const JobData& job = database.GetJob();
    const auto count = [&database](OBJSEL kind) { return database.CountObjects(kind); };
    Field(form, "file", u"Nazwa pliku:"_s, qv::PathToQt(Document().GetPath()));
    Field(form, "codeSet", u"Zestaw kodów:"_s,
          ToQt(qv::GetCodeSetName(Document().Register().GetRegisterFile(), Document().GetPath())));
    // Both texts go into a single arg call, so a marker such as %2 inside the system's name is not
    // replaced by the description.
    Field(form, "system", u"Układ współrzędnych:"_s,
          u"%1 - %2"_s.arg(ToQt(std::string(job.ucs.GetName())), ToQt(std::string(job.ucs.GetDescription()))));
    Field(form, "scale", u"Skala mapy:"_s,
          u"1:%1"_s.arg(CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(job.mapScale))));
    // An empty job shows a plain 0 instead of a breakdown full of zeros. In the chain each arg
    // fills the lowest marker left, so the order of the calls must match the numbers in the text.
    Field(form, "objects", u"Liczba obiektów na mapie:"_s,
          count(OBJSEL::All) == 0
              ? u"0"_s
              : u"%1 (w tym zmodyfikowanych: %2) - punktowych: %3, liniowych: %4, powierzchniowych: %5, info: %6"_s
                    .arg(count(OBJSEL::All))
                    .arg(database.CountChangedObjects())
                    .arg(count(OBJSEL::Points))
                    .arg(count(OBJSEL::Lines))
                    .arg(count(OBJSEL::Areas))
                    .arg(count(OBJSEL::Info)));
    Field(form, "exported", u"Data eksportu danych:"_s, ToQt(job.lastExport.ToText()));
}

void CMapInfoDlg::ShowDisplay(qv::Form& form)
{
    const DocumentSettings& settings = Document().GetSettings();
    const QString centre = Document().Register().GetOffice() == qv::PortalOffice ? u"PRX"_s : u"ODGiK"_s;
    // The first row is written as a tuple to fix the element type; the other rows are bare braces
    // converted to it, so a new row needs the same three parts.
    for (const auto& [name, text, isOn] :
         {std::tuple("lineWidths", u"Wyświetlanie grubości linii"_s, settings.showLineWidths),
          {"points", u"Wyświetlanie Punktów XY"_s, settings.showPointCoordinates},
          {"invisibleEdges", u"Wyświetlanie krawędzi niewidocznych powierzchni"_s, settings.showInvisibleEdges},
          {"pointNames", u"Wyświetlanie nazw dla obiektów punktowych w miejsce opisów"_s, settings.showPointNames},
          {"imageQuality", u"Wyświetlanie rastrów w wysokiej jakości"_s, settings.highImageQuality},
          {"updates", u"Automatyczna aktualizacja mapy danymi z %1"_s.arg(centre),
           IsBoundToJob(Database().GetJob())}}) {
        auto* box = Make<QCheckBox>(name, text);
        box->setChecked(isOn);
        // Disabled because the boxes report settings and are not a way to change them.
        box->setEnabled(false);
        form.Row(box);
    }
}

// Creates the centre's rows empty and lets RefreshCentre fill them, so the first display and later
// updates follow the same rules.
void CMapInfoDlg::ShowCentre(qv::Form& form)
{
    const JobData& job = Database().GetJob();
    const bool isPortal = Document().Register().GetOffice() == qv::PortalOffice;
    Field(form, "jobIdentifier", u"Id zgłoszenia:"_s,
          ToQt(job.jobIdentifier) + (job.state == JobState::Closed ? u" (zakończony)"_s : QString()));
    updated_ = Field(form, "updated", u"Data aktualizacji:"_s, {});
    submitted_ = Field(form, "submitted", isPortal ? u"Data eksportu do PRX:"_s : u"Data eksportu dla ODGiK:"_s, {});
    state_ = Field(form, "state", isPortal ? u"Status w PRX:"_s : u"Status w ODGiK:"_s, {});
    stage_ = Field(form, "stage", isPortal ? u"Etap pracy geodezyjnej w PRX:"_s : u"Etap pracy geod. w ODGiK:"_s, {});
    // Writes to all four fields made above, so it cannot move before any of them.
    RefreshCentre();
    remark_ = Make<QLabel>("remark");
    // Keeps markup in a remark from being interpreted; it shows as typed characters.
    remark_->setTextFormat(Qt::PlainText);
    remark_->setWordWrap(true);
    // Stays out of sight until ShowRemark brings a text.
    remark_->hide();
    form.Row(remark_);
    auto* show = Make<QPushButton>("showWorkArea", u"&Pokaż >"_s);
    auto* mark = Make<QPushButton>("markWorkArea", u"&Zaznacz"_s);
    const bool hasWorkArea = !FindWorkArea().empty();
    for (QPushButton* button : {show, mark})
        button->setEnabled(hasWorkArea);
    form.Row(u"Obszar pracy geodezyjnej:"_s, show, mark);
    connect(show, &QPushButton::clicked, this, [this] { ShowWorkArea(); });
    connect(mark, &QPushButton::clicked, this, &CMapInfoDlg::MarkWorkArea);
}

// Rewrites the four rows from the job data and can run any number of times. A job that is not
// bound gets empty rows; a bound one with an unknown state still shows its dates.
void CMapInfoDlg::RefreshCentre()
{
    const JobData& job = Database().GetJob();
    const bool isBound = IsBoundToJob(job), isKnown = isBound && job.state != JobState::Unknown;
    // An update time equal to that of the last export does not count as an update, and the row
    // then says that none was made.
    const bool wasUpdated = !job.lastUpdate.IsNull() && job.lastUpdate != job.lastExport;
    updated_->setText(!isBound ? QString() : wasUpdated ? ToQt(job.lastUpdate.ToText()) : u"Nie aktualizowano"_s);
    // The time goes when the centre has the export; then its state tells more.
    const bool isUnsent = job.state == JobState::Unknown || job.state == JobState::NothingHandedIn;
    // The first match wins: a known time is shown, a missing one reads as not exported while the
    // state is Unknown or NothingHandedIn, and with any other state the row stays empty.
    submitted_->setText(!isBound                       ? QString()
                        : !job.lastSubmission.IsNull() ? ToQt(job.lastSubmission.ToText())
                        : isUnsent                     ? u"Nie eksportowano"_s
                                                       : QString());
    state_->setText(isKnown ? ToQt(qv::GetKergStateName(job.state)) : QString());
    // A stage of -1 stands for work not divided into stages and gets a word; 2 shows as "2".
    stage_->setText(!isKnown ? QString() : job.stage == -1 ? u"nieetapowany"_s : QString::number(job.stage));
}

void CMapInfoDlg::ShowRemark(const QString& remark)
{
    remark_->setText(remark);
    remark_->setVisible(!remark.isEmpty());
}

// Collects the GOSRBG objects whose KRG.n equals the job's identifier. The result is empty if the
// register lacks that code or the job has no identifier; without the latter check, objects with an
// empty KRG.n would match.
std::vector<OBJHANDLE> CMapInfoDlg::FindWorkArea() const
{
    std::vector<OBJHANDLE> found;
    const CODESTC* code = Document().Register().GetCodeByName("GOSRBG");
    const std::string& job = Database().GetJob().jobIdentifier;
    if (code && !job.empty())
        for (const OBJHANDLE object : Database().GetObjectsOfCode(*code))
            if (Database().GetObjectByHandle(object)->ValueOf("KRG.n") == job)
                found.push_back(object);
    return found;
}

qv::MapSteps CMapInfoDlg::ShowWorkArea()
{
    // Lives until the coroutine ends, so it spans the whole look at the map.
    const qv::Suspended hidden(*this);
    co_await Map().Look(FindWorkArea());
}

void CMapInfoDlg::MarkWorkArea()
{
    const std::vector<OBJHANDLE> objects = FindWorkArea();
    const qv::Colour colour = Document().GetSettings().markColour;
    std::vector<JobDrawing::Element> marks;
    for (const OBJHANDLE object : objects)
        if (auto mark = qv::MarkOf(Database(), *Database().GetLiveObject(object), colour))
            marks.push_back(std::move(*mark));
    // The marks go into the drawing, while the highlight below works from the object handles, so
    // an object for which MarkOf gave nothing is still highlighted.
    qv::AddToDrawing(Document(), qv::MarkLayer, std::move(marks));
    qv::Highlight(Place().View(), Database(), objects, colour).BringIntoView();
}
