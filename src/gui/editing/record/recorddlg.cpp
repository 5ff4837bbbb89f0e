/*
 * Runs the record window around edit_, one edited copy of a map object that the tab pages show and
 * change. Begin opens an object, makes a new one or asks for one on the map, and ShowObject
 * prepares and displays it. The edit reports changes to ObjectChanged, which keeps rights, outline
 * and typing clock up to date. The default button goes through accept to storing, adding, taking
 * out or just going on; what is to be stored first passes MayStore. At the end done closes the
 * edit, tells the caller and deletes the window.
 */
#include "gui/editing/record/recorddlg.h"

#include "core/attributes/attributes.h"
#include "core/attributes/parcelidentifier.h"
#include "core/attributes/precincts.h"
#include "core/database/faults.h"
#include "core/database/geometry.h"
#include "core/editing/newobject.h"
#include "core/editing/removal.h"
#include "core/editing/vertexlists.h"
#include "gui/editing/record/recordattributesdlg.h"
#include "gui/editing/record/recordinfodlg.h"
#include "gui/editing/record/recordlinksdlg.h"
#include "gui/editing/record/recordrelobjsdlg.h"
#include "gui/editing/record/recordvertsdlg.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// In milliseconds, compared with typingTime_: 59 999 from the first to the last change go without
// a question, 60 000 are asked about.
constexpr qint64 minute = 60'000; // of typing is worth a question before it goes

bool IsPoint(const MapObject& object)
{
    return object.Kind() == ObjectKind::Point;
}

struct Question
{
    QString text;
    QvBoxOptions options;
};

// Lines and higher kinds get three answers, because their vertices may stay: Yes takes them too,
// No takes the object alone. Other objects get OK and Cancel, so for them TakeOut never sees a
// Yes. The default is Cancel, except when a line is removed rather than erased; there it is No.
Question AskHowToTakeOut(const MapObject& object, qv::Removal how)
{
    const bool erases = how == qv::Removal::Erase;
    if (object.Kind() >= ObjectKind::Line)
        return {erases ? u"Wybrany obiekt zostanie bezpowrotnie skasowany łącznie z punktami wierzchołkowymi.\n"
                         "Wybierz opcję:\nTak - skasowanie obiektu łącznie z punktami wierzchołkowymi\n"
                         "Nie - skasowanie obiektu\nAnuluj - przerwij funkcję."_s
                       : u"Wybrany obiekt zostanie usunięty łącznie z punktami wierzchołkowymi.\n"
                         "Wybierz opcję:\nTak - usunięcie obiektu łącznie z punktami wierzchołkowymi\n"
                         "Nie - usunięcie obiektu\nAnuluj - przerwij funkcję."_s,
                {.icon = QvIcon::Question,
                 .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                 .defaultButton = erases ? QvButton::Cancel : QvButton::No}};
    return {erases ? u"Wybrany obiekt zostanie bezpowrotnie skasowany.\nWybierz opcję:\nOK - skasowanie obiektu\n"
                     "Anuluj - przerwij funkcję."_s
                   : u"Wybrany obiekt zostanie usunięty.\nKontynuować?"_s,
            {.icon = QvIcon::Question, .buttons = {QvButton::Ok, QvButton::Cancel}, .defaultButton = QvButton::Cancel}};
}

} // namespace

// The base and mode_ read the request before request_ takes it over by move, which the order of
// declaration ensures. By the same order listening_ is destroyed before edit_, so the callback on
// this ends while the edit still exists.
CRecordDlg::CRecordDlg(qv::Workplace& place, qv::RecordRequest request, RunningToken running)
    : MapDialog(place, WindowNumber::Record, "record", QString(), request.opener), mode_(qv::RowOf(request.mode)),
      request_(std::move(request)), running_(std::move(running)), edit_(place.Database()),
      // Before the pages, which ask whether they may edit.
      listening_(edit_.Listen([this](qv::EditedParts parts) { ObjectChanged(parts); }))
{
    OpenCentred();
    MakePages();
    LayOut();
}

// Left to Qt, the pages would be deleted as child widgets by a base destructor, when the member
// edit_ is already gone. A deleted child leaves its parent, so nothing is deleted twice.
CRecordDlg::~CRecordDlg()
{
    // Pages go before the edit that they listen to.
    for (const auto& [which, page] : pages_)
        delete page;
}

void CRecordDlg::MakePages()
{
    tabs_ = Make<QTabWidget>("pages");
    AddPage(Page::Attributes, new CRecordAttributesDlg(*this), u"Atrybuty"_s);
    AddPage(Page::Vertices, new CRecordVertsDlg(*this), u"Geometria"_s);
    AddPage(Page::Relations, new CRecordRelObjsDlg(*this), u"Relacje"_s);
    AddPage(Page::Links, new CRecordLinksDlg(*this), u"Powiązania"_s);
    AddPage(Page::Information, new CRecordInfoDlg(*this, mode_.right), u"Informacje"_s);
}

// The tab widget shows the page and pages_ finds it. CommitFields and IsTyped walk that map, so
// they meet the pages in the order of the Page enum.
void CRecordDlg::AddPage(Page which, qv::RecordPage* page, const QString& title)
{
    tabs_->addTab(page, title);
    pages_.emplace(which, page);
}

void CRecordDlg::LayOut()
{
    newCode_ = Make<QPushButton>("newCode", u"Nowy kod..."_s);
    // A QPushButton in a dialog is auto-default from the start: with the focus it would become the
    // default button in place of OK.
    newCode_->setAutoDefault(false);
    newCode_->setVisible(mode_.action == qv::RecordAction::Add);
    connect(newCode_, &QPushButton::clicked, this, &CRecordDlg::ChooseNewCode);
    auto_ = Make<QCheckBox>("auto", u"Auto"_s);
    auto_->setToolTip(u"Po zapisaniu punktu od razu wskazuje się następny"_s);
    ok_ = MakeOk(mode_.button.toString());
    ok_->setToolTip(u"Ctrl+Enter"_s);
    QPushButton* cancel = MakeCancel();

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(newCode_);
    buttons->addStretch(1);
    for (QWidget* button : std::initializer_list<QWidget*>{auto_, ok_, cancel})
        buttons->addWidget(button);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(tabs_, 1);
    rows->addLayout(buttons);
    // The larger value counts for each side: a hint of 600 x 400 gives 600 x 492.
    setMinimumSize(QSize(578, 492).expandedTo(minimumSizeHint())); // more with large letters
}

// A page whose tab is hidden is not opened and the current one stays, so callers may ask for
// Vertices even when the object is a point.
void CRecordDlg::ShowPage(Page which)
{
    if (const auto page = pages_.find(which); page != pages_.end() && tabs_->isTabVisible(tabs_->indexOf(page->second)))
        tabs_->setCurrentWidget(page->second);
}

// --- The object

void CRecordDlg::Begin()
{
    // The ways to the first object, tried in turn: picked on the map, new from what was prepared,
    // prepared but not new, or opened by its handle. What was prepared is moved out of the
    // request, so this can run once per window.
    if (mode_.PicksObjects()) {
        PickNext();
    } else if (mode_.IsNew()) {
        edit_.BeginNew(PreparedNew(std::move(request_.prepared)));
        // The replaced object goes along as a companion of the edit. The companion's own step
        // changes nothing and returns a default CQvError.
        if (request_.replaced)
            edit_.AddCompanion({[](CGDatabase&) { return CQvError(); }, request_.replaced});
        ShowObject();
    } else if (request_.prepared.code) {
        edit_.BeginNew(std::move(request_.prepared)); // only to look at
        ShowObject();
    } else if (edit_.Begin(request_.object)) {
        ShowObject();
    } else {
        DisplayError(CQvError("Obiekt skasowany."));
        done(Rejected);
    }
}

// A coroutine: it returns to its caller at the pick and goes on when the user has answered. The
// edit is ended first, so no object is open during the wait and MayDropWork has nothing to ask
// about. A pick that is given up, or an object that cannot be opened, ends the record as rejected.
qv::MapSteps CRecordDlg::PickNext()
{
    hide();
    Place().View().TakeKeyboard();
    ShowOnMap({});
    edit_.End();
    qv::ObjectAsk ask{.prompt = mode_.prompt.toString()};
    ask.filter.rights = mode_.right;
    ask.filter.withRemoved = mode_.TakesRemoved();
    const std::optional<OBJHANDLE> picked = co_await Map().PickObject(ask);
    if (picked && edit_.Begin(*picked))
        ShowObject();
    else
        done(Rejected);
}

// A change of the whole object starts afresh: no typing, no leave to overwrite, rights checked
// again. A change that includes vertices just redraws the outline. Any other starts the clock if
// it is the first and notes the time of the latest: changes at 0 s, 20 s and 70 s give 70 000 ms.
// What comes under isPreparing_ counts as neither.
void CRecordDlg::ObjectChanged(qv::EditedParts parts)
{
    if (parts.Has(qv::EditedPart::Object)) {
        outdated_ = qv::ObjectEdit::Outdated::Refuse;
        typingTime_ = 0;
        sinceFirstChange_.invalidate();
        CheckRights();
    } else if (!isPreparing_ && parts.Has(qv::EditedPart::Vertices)) {
        if (isVisible())
            ShowOutline();
    } else if (!isPreparing_ && !parts.IsEmpty()) {
        // What was picked on the map is picked again, what was typed is asked about before it goes.
        if (!sinceFirstChange_.isValid())
            sinceFirstChange_.start();
        typingTime_ = sinceFirstChange_.elapsed();
    }
}

// One that is done does not come back when a pick ends late.
void CRecordDlg::setVisible(bool visible)
{
    // Worked out before the base call, which changes isVisible; afterwards a return could not be
    // told from a repeated show.
    const bool comesBack = visible && !isDone_ && !isVisible() && edit_.IsOpen();
    MapDialog::setVisible(visible && !isDone_);
    if (comesBack)
        ShowOutline(); // with what was picked meanwhile
}

// As it will be stored: areas closed.
void CRecordDlg::ShowOutline()
{
    const MapObject& object = edit_.Object();
    ShowEdited(object.Kind() >= ObjectKind::Line ? qv::Normalized(Database(), object) : object);
}

// Looking needs no right. Other modes need an active object and the database's consent to the
// right of the mode; editing needs, besides, a mode that edits.
void CRecordDlg::CheckRights()
{
    const MapObject& object = edit_.Object();
    isAllowed_ = mode_.action == qv::RecordAction::Look ||
                 (object.active && !Database().CheckObjectRights(object, mode_.right).IsError());
    isEditable_ = isAllowed_ && mode_.IsEditable();
}

void CRecordDlg::PrepareForEditing()
{
    if (!isEditable_)
        return;
    // The change below carries Vertices and Values but is not the user's work. Without the flag
    // ObjectChanged would redraw the outline of a visible window.
    isPreparing_ = true;
    edit_.Change(qv::EditedPart::Vertices | qv::EditedPart::Values, [this](MapObject& object) {
        if (object.Kind() >= ObjectKind::Line)
            object = qv::Normalized(Database(), std::move(object));
        object = qv::WithOfficeData(Database(), std::move(object));
    });
    isPreparing_ = false;
}

// Does the work of ShowObject without show, raise and activateWindow. If the record is done or the
// object cannot be opened, it returns before anything is redrawn.
void CRecordDlg::LookAt(OBJHANDLE object)
{
    if (isDone_ || !edit_.Begin(object))
        return;
    PrepareForEditing();
    Describe();
    ShowEdited(edit_.Object());
    TellMissingRight();
}

void CRecordDlg::Describe()
{
    const MapObject& object = edit_.Object();
    setWindowTitle(u" %1 - %2"_s.arg(mode_.title, object.code->table ? ToQt(object.code->table->name) : QString()));
    const bool hasVertices = object.Kind() >= ObjectKind::Line;
    const int vertices = tabs_->indexOf(pages_.at(Page::Vertices));
    if (!hasVertices && tabs_->currentIndex() == vertices)
        ShowPage(Page::Attributes); // Qt would go to the neighbour
    tabs_->setTabVisible(vertices, hasVertices);
    tabs_->setTabEnabled(vertices, hasVertices); // Ctrl+Tab leads to hidden tabs, too
    // Decided anew for each object, since a code chosen in ChooseNewCode may turn a point into a
    // line, for which "Auto" is not offered.
    auto_->setVisible(request_.offersAuto && mode_.IsNew() && IsPoint(object));
    ok_->setEnabled(isAllowed_);
    ok_->setDefault(true);
}

void CRecordDlg::ShowObject()
{
    // Comes first, so that title, tabs and map show the object with its vertices and office data
    // already prepared.
    PrepareForEditing();
    Describe();
    const MapObject& object = edit_.Object();
    show();
    ShowEdited(object); // others may lie at the same place
    raise();
    if (!testAttribute(Qt::WA_ShowWithoutActivating))
        activateWindow();
    TellMissingRight();
}

void CRecordDlg::TellMissingRight()
{
    // The message waits for the event loop, so no modal box runs inside the caller and the window
    // can appear first. The refusal is worked out now, for this object, and with this as context
    // the timer does not fire after the window is gone. Nothing is said about an inactive object.
    if (!isAllowed_ && edit_.Object().active)
        QTimer::singleShot(0, this, [this, refusal = Database().CheckObjectRights(edit_.Object(), mode_.right)] {
            DisplayError(refusal, {.icon = QvIcon::Warning, .parent = this});
        });
}

MapObject CRecordDlg::PreparedNew(MapObject object)
{
    return qv::PreparedNew(Database(), std::move(object), CAttributeConfigInterface(Document().Register()),
                           Document().DefaultValues());
}

void CRecordDlg::ChooseNewCode()
{
    // Asked before the catalogue opens, because a new code replaces the whole edited object.
    // Typing of less than a minute goes without a question.
    if (!MayDropTyped(minute))
        return;
    CGSelectCode catalogue(Document().Register(),
                           {.codes = request_.codes, .rights = CodeRight::Insert, .proposed = edit_.Object().code},
                           this);
    if (catalogue.exec() != Accepted || !catalogue.GetSelectedCode())
        return;
    edit_.BeginNew(PreparedNew(MapObject(*catalogue.GetSelectedCode())));
    ShowObject();
}

// --- The default button

void CRecordDlg::accept()
{
    // accept is public and can be called past the button, so the missing right that disables the
    // button is respected here, too.
    if (!ok_->isEnabled() || isDone_)
        return;
    switch (mode_.action) {
    case qv::RecordAction::Look:
        return GoOn();
    case qv::RecordAction::Add:
        // A coroutine that may return here while it still waits for a pick. It prepares the next
        // object itself, so GoOn is not called.
        AddObjects();
        return;
    case qv::RecordAction::HandOver:
    case qv::RecordAction::Store:
        return Store();
    case qv::RecordAction::Remove:
        return TakeOut(qv::Removal::Remove);
    case qv::RecordAction::Erase:
        return TakeOut(qv::Removal::Erase);
    }
}

void CRecordDlg::GoOn()
{
    // In a picking mode success does not close the record: it hides and asks for another object,
    // until a pick yields none.
    if (mode_.PicksObjects())
        PickNext();
    else
        done(Accepted);
}

// Fields that the register keeps for this code go into DefaultValues, from which PreparedNew fills
// later objects. In AddObjects this therefore has to come before the next object is prepared.
void CRecordDlg::KeepDefaults()
{
    const CAttributeConfigInterface config(Document().Register());
    Document().DefaultValues().StoreFrom(Database(), edit_.Object(), config.GetKeptFields(*edit_.Object().code));
}

CQvError CRecordDlg::Commit(qv::ObjectEdit::Outdated outdated)
{
    // A copy, because `changed` is told the state from before the commit when the commit is
    // already over. Neither callback runs if it fails.
    const MapObject before = edit_.AtStart();
    const qv::Result<OBJHANDLE> result = edit_.Commit(outdated);
    if (result.IsError())
        return result.error;
    if (request_.stored)
        request_.stored(result.value);
    if (request_.changed)
        request_.changed(before);
    return {};
}

void CRecordDlg::Store()
{
    // Stays empty, since nothing is hidden here; MayStore takes it for the sake of AddObjects,
    // which may have put the record away.
    Hidden shown;
    if (!MayStore(shown))
        return;
    if (mode_.IsNew())
        KeepDefaults();
    CQvError error;
    // When handing over, the caller's function gets the object instead of Commit, and is told
    // whether "Auto" is ticked. A box that is not shown counts as not ticked, whatever its state.
    // Without such a function Commit stores the object.
    if (request_.store && mode_.action == qv::RecordAction::HandOver) {
        error = request_.store(edit_.Object(), auto_->isVisible() && auto_->isChecked());
    } else {
        error = Commit(outdated_);
    }
    if (!error.IsError())
        return GoOn();
    DisplayError(error, {.parent = this});
    if (error.IsCancelled()) // he wants another number
        ShowFault({.of = qv::EditFinding::Of::Duplicates, .error = error});
}

bool CRecordDlg::HasPlace() const
{
    // One coordinate is not enough: with x set and y missing, AddObjects still asks for the place.
    const CQvPoint2& place = edit_.Object().position;
    return qv::IsSet(place.x) && qv::IsSet(place.y);
}

void CRecordDlg::TakePlace(const qv::PickedPoint& point)
{
    edit_.Change(qv::EditedPart::Values, [&](MapObject& object) { object.position = point.Place(Database()); });
}

// New objects of one code, until the user closes the record. With "Auto" each stored point is followed by a pick of the
// next one, and the record comes back only when the user ends that or when something is wrong.
qv::MapSteps CRecordDlg::AddObjects()
{
    // Read once, before the record is hidden: a box in a hidden window is not visible, and the
    // test would then say no.
    const bool isAuto = auto_->isVisible() && auto_->isChecked() && IsPoint(edit_.Object());
    const qv::PointAsk ask{.prompt = u"Wskaż xy lub punkt:"_s};
    Hidden hidden;
    // Without "Auto" the body runs once and leaves the next object prepared in the record. With it
    // the loop goes on until a pick is given up or a check or commit fails.
    for (bool isFirst = true; isFirst || isAuto; isFirst = false) {
        if (isAuto && !HasPlace()) {
            // The record is put away before the first pick and stays away from point to point.
            // Leaving the coroutine destroys `hidden`, which brings it back.
            if (!hidden)
                hidden.emplace(*this);
            const std::optional<qv::PickedPoint> picked = co_await Map().PickPoint(ask);
            if (!picked)
                co_return;
            TakePlace(*picked);
        }
        // From the second object on, warnings of the definition are passed over in silence; errors
        // and findings of other kinds are still shown.
        if (!MayStore(hidden, !isFirst))
            co_return;
        KeepDefaults();
        if (const CQvError error = Commit(); error.IsError()) {
            // The window returns first, as it is the parent of the message.
            hidden.reset();
            DisplayError(error, {.parent = this});
            co_return;
        }
        // Read while the edit still holds the point just stored; BeginNew below puts the next
        // object in its place.
        if (IsPoint(edit_.Object())) {
            Document().SetLastX(FormatAttrValue(Database(), edit_.Object(), SystemField::X));
            Document().SetLastY(FormatAttrValue(Database(), edit_.Object(), SystemField::Y));
        }
        edit_.BeginNew(PreparedNew(qv::NextAfter(edit_.Object(), CAttributeConfigInterface(Document().Register()))));
        PrepareForEditing();
    }
}

void CRecordDlg::TakeOut(qv::Removal how)
{
    // Tested before the question, so that nobody confirms a removal that is refused anyway.
    if (const CQvError refusal = qv::CheckRemoval(Database(), edit_.Object(), how); refusal.IsError()) {
        DisplayError(refusal, {.title = u"Błąd:"_s, .parent = this});
        if (refusal.GetCode() != qv::faults::RightMissing)
            ShowPage(Page::Links); // who stands on the point
        return;
    }
    auto [text, options] = AskHowToTakeOut(edit_.Object(), how);
    options.parent = this;
    const QvButton answer = QvMessageBox(text, options);
    if (answer == QvButton::Cancel)
        return;
    const CQvError error = qv::TakeOut(Database(), edit_.Object().handle, how, answer == QvButton::Yes);
    if (error.IsError())
        DisplayError(error, {.parent = this});
    else
        GoOn();
}

// Enter in a field must not press the default button: it would store an object that is half corrected.
void CRecordDlg::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        MapDialog::keyPressEvent(event);
}

// --- Checks

bool CRecordDlg::CommitFields(Hidden& hidden)
{
    // Stops at the first page that refuses. `hidden` is let go before that page is opened, because
    // a field in a hidden window cannot take the focus.
    for (const auto& [which, page] : pages_)
        if (!page->CommitFields()) {
            hidden.reset();
            ShowPage(which);
            page->FocusFault();
            return false;
        }
    return true;
}

// The order is fixed: fields go into the edit, a conflict with another window is settled, the
// object gets the form to be stored, and that form is checked. A check any earlier would judge an
// object that still changes.
bool CRecordDlg::MayStore(Hidden& hidden, bool isQuiet)
{
    if (!CommitFields(hidden) || !AgreesToOverwrite())
        return false;
    isPreparing_ = true;
    edit_.RestorePoints();
    edit_.Change(qv::EditedPart::Vertices | qv::EditedPart::Values, [this](MapObject& object) {
        if (object.Kind() >= ObjectKind::Line)
            object = qv::Normalized(Database(), std::move(object));
        // The map decides the precinct just for a new object whose place neither the caller nor
        // the user has given.
        if (edit_.IsNew() && !HasGivenPlace() && !IsPlaceTyped())
            object = qv::InPrecinctOfPlace(Database(), std::move(object));
        // After the normalizing, so that the measures belong to the outline that is stored.
        RefreshMeasures(Database(), object);
    });
    isPreparing_ = false;
    // Findings are put to the user one by one until one is not accepted. Accepts lets a warning
    // pass on OK; an error ends the storing whatever the answer.
    for (const qv::EditFinding& finding : edit_.Check()) {
        const bool isKnown = isQuiet && finding.of == qv::EditFinding::Of::Definition && finding.IsWarning();
        if (!isKnown && !Accepts(finding, hidden))
            return false;
    }
    return true;
}

bool CRecordDlg::IsPlaceTyped() const
{
    const FIELDDEFSTC* identifier = FindParcelIdentifierField(edit_.Object());
    // Unit and precinct count when they were typed, the parcel identifier as soon as it has a
    // value, wherever that came from.
    return edit_.IsTyped("_s.Jednostka_ewidencyjna.n") || edit_.IsTyped("_s.Obręb.n"_pl) ||
           (identifier && !edit_.Object().ValueOf(identifier->name).empty());
}

bool CRecordDlg::AgreesToOverwrite()
{
    // The leave to overwrite is asked for once: it stays in outdated_, which Store hands to
    // Commit, until ObjectChanged withdraws it for a newly loaded object.
    if (!edit_.IsOutdated() || outdated_ == qv::ObjectEdit::Outdated::Overwrite)
        return true;
    const QvButton answer = QvMessageBox(
        u"Ten obiekt zmieniono w innym oknie, odkąd został tu otwarty.\n"
        "Zapisanie zastąpi tamte zmiany tym, co widać w tym oknie."_s,
        {.title = u"Ostrzeżenie:"_s,
         .icon = QvIcon::Warning,
         .buttons = {{QvButton::Yes, u"&Wczytaj ponownie"_s}, {QvButton::No, u"&Zastąp"_s}, QvButton::Cancel},
         .defaultButton = QvButton::Cancel,
         .parent = this});
    // The buttons carry texts of their own: No means replace and lets the storing go on. Yes means
    // load again, which gives up this copy, so there is nothing to store and the result is false,
    // as for Cancel.
    if (answer == QvButton::No) {
        outdated_ = qv::ObjectEdit::Outdated::Overwrite;
        return true;
    }
    if (answer == QvButton::Yes && edit_.Begin(edit_.Object().handle))
        ShowObject();
    return false;
}

bool CRecordDlg::Accepts(const qv::EditFinding& finding, Hidden& hidden)
{
    // While AddObjects keeps the record hidden, the box gets no parent rather than an invisible
    // one.
    QvBoxOptions options{.icon = QvIcon::Warning, .parent = isVisible() ? this : nullptr};
    options.title = finding.IsWarning() ? u"Ostrzeżenie:"_s : u"Błąd:"_s;
    if (finding.IsWarning()) {
        options.buttons = {QvButton::Ok, QvButton::Cancel};
        options.defaultButton = QvButton::Ok;
    }
    CQvError told = finding.error;
    // The hint goes into a copy of the error; ShowFault below still gets the finding as it was.
    if (!IsPoint(edit_.Object()) && edit_.Object().TopologyVertices().empty() && finding.error.IsError())
        told.AddError2Explanation(CQvError("Wskaż wierzchołki na zakładce 'Geometria'."_pl));
    const QvButton answer = DisplayError(told, options);
    if (finding.IsWarning() && answer == QvButton::Ok)
        return true;
    hidden.reset();
    ShowFault(finding);
    return false;
}

// Findings of the definition go by their code: PartnerIsGone opens Relations, WrongValue opens
// Attributes, a code that the table lacks opens Vertices. Others, such as duplicates, open
// Attributes. If the wanted tab is hidden, as Vertices is for a point, the current page stays and
// no page is given the finding.
void CRecordDlg::ShowFault(const qv::EditFinding& finding)
{
    using namespace qv::faults;
    static const std::map<int, Page> pagesOfFaults = {
        {ObjectIsGone, Page::Attributes},
        {WrongPosition, Page::Attributes},
        {WrongValue, Page::Attributes},
        {MissingValue, Page::Attributes},
        {PartnerIsGone, Page::Relations},
        {RelationNotAllowed, Page::Relations},
        {WrongNumberOfRelations, Page::Relations},
    };
    Page which = Page::Vertices;
    if (finding.of != qv::EditFinding::Of::Definition)
        which = Page::Attributes;
    else if (const auto known = pagesOfFaults.find(finding.error.GetCode()); known != pagesOfFaults.end())
        which = known->second;
    ShowPage(which);
    if (const auto page = pages_.find(which); page != pages_.end() && page->second->isVisible())
        page->second->ShowFault(finding);
}

// --- The end

bool CRecordDlg::MayDropTyped(qint64 leastTyping)
{
    // No question if nothing can be edited, nothing was typed, or the typing took less than
    // leastTyping. With 0 the last test never holds, so MayDropWork asks about the smallest
    // change, while reject passes over less than a minute.
    return !isEditable_ || !sinceFirstChange_.isValid() || typingTime_ < leastTyping ||
           QvMessageBox(u"Porzucić wprowadzone zmiany?"_s, {.icon = QvIcon::Question,
                                                            .buttons = {QvButton::Yes, QvButton::No},
                                                            .defaultButton = QvButton::No,
                                                            .parent = this}) == QvButton::Yes;
}

void CRecordDlg::reject()
{
    if (MayDropTyped(minute))
        done(Rejected);
}

bool CRecordDlg::IsTyped()
{
    // A value still being typed starts the clock only when its page commits it. Refusals are
    // ignored, so each page gets its turn.
    for (const auto& [which, page] : pages_)
        page->CommitFields();
    return sinceFirstChange_.isValid();
}

// At the end of the program whatever was typed counts.
bool CRecordDlg::MayDropWork()
{
    // IsTyped has to come before MayDropTyped, which reads the clock that the committed fields may
    // just have started.
    return !edit_.IsOpen() || !IsTyped() || MayDropTyped(0);
}

void CRecordDlg::done(int result)
{
    // The end can be reached twice, for instance by Cancel and then by a pick that ends late; the
    // second call does nothing.
    if (std::exchange(isDone_, true))
        return;
    MapDialog::done(result); // the pages show the copy until then
    // The series reads the edit, so it gets its turn before End.
    if (request_.series && edit_.IsOpen())
        request_.series->GoOnFrom(edit_);
    edit_.End();
    // Deletion waits for the event loop, so the members are still there for the lines below and
    // for the method that called done. `closed` comes last, when the edit is ended and the token
    // given back, and hears true for Accepted alone.
    deleteLater();
    running_.reset();
    if (request_.closed)
        request_.closed(result == Accepted);
}
