// What the commands of the list do to the selected objects.
#include "core/checks/objectanalysis.h"
#include "core/database/objectset.h"
#include "core/editing/carriedchanges.h"
#include "core/editing/objectchanges.h"
#include "gui/editing/lists/changeobjectcode.h"
#include "gui/editing/lists/gdescerror.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/editing/lists/refusals.h"
#include "gui/editing/lists/reportdlg.h"
#include "gui/editing/record/record.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/busy.h"

#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

using Objects = std::vector<OBJHANDLE>;

// Takes its first list by value and filters that copy, so the order of what stays is kept: {A, B,
// C} without {B} gives {A, C}.
Objects Without(Objects objects, const Objects& others)
{
    const qv::ObjectSet known(others);
    std::erase_if(objects, [&](OBJHANDLE object) { return known.Contains(object); });
    return objects;
}

// Adds at most one fault for each of the four parts, in the order listed; error code 0 means the
// part has none. An object that is gone gives an empty list, the same as one without faults.
CGDescError::Findings Analyse(const CGDatabase& database, OBJHANDLE object)
{
    CGDescError::Findings findings;
    const MapObject* analysed = database.GetLiveObject(object);
    if (!analysed)
        return findings;
    for (const AnalysisPart part :
         {AnalysisPart::Geometry, AnalysisPart::Attributes, AnalysisPart::Relations, AnalysisPart::FreePoints})
        if (CQvError fault = CheckObjectDefinition(database, *analysed, part).error; fault.GetCode() != 0)
            findings.push_back(std::move(fault));
    return findings;
}

} // namespace

// The records would show what is gone.
bool CGMultiEditObj::MayGoOn(const QString& what)
{
    // The order matters: records are closed only after a Yes, and a record that does not close
    // stops the command before anything is changed.
    return QvAskYesNo(what + u"\nKontynuować?"_s, QvButton::No) && record_.Close();
}

// Rows of gone objects are dropped before sorting and selecting, so neither step works on them.
// The message needs a %1 for the count; the reasons are appended after the substitution, so
// percent signs in them stay as they are. With nothing left the selection is emptied and no
// message appears.
void CGMultiEditObj::ShowLeft(const Objects& left, const QString& message, const QString& reasons)
{
    list_->DropGoneObjects();
    ShowCount();
    list_->SortAgain();
    list_->SelectObjects(left);
    if (!left.empty())
        QvMessageBox(message.arg(left.size()) + reasons, {.icon = QvIcon::Warning, .parent = this});
    else if (mode_ == Mode::Analysis)
        CGDescError::CloseOpen();
}

// The first selected object; then, when the user wants it, the same changes in the others.
void CGMultiEditObj::Change()
{
    if (!place_ || selected_.empty())
        return;
    // The timer lambda holds its own copy of the object as it was, because the reference need not
    // outlive the callback. With this as the context, the call is dropped if the window is
    // destroyed first.
    record_.Edit(*place_, selected_, this, [this](const MapObject& before) {
        // The record is still open, and its questions come first.
        QTimer::singleShot(0, this, [this, before] { CarryOver(before); });
    });
}

// What is selected by now, unless the changed object is not.
void CGMultiEditObj::CarryOver(const MapObject& before)
{
    CGDatabase& database = document_.Database();
    const MapObject* after = database.GetLiveObject(before.handle);
    // Equal sizes mean that nothing was taken out, so the changed object is no longer selected.
    // With A changed, a selection of {A, B, C} leaves 2 of 3 and goes on, while {B, C} leaves 2 of
    // 2 and stops.
    const Objects others = Without(selected_, {before.handle});
    if (!after || others.empty() || others.size() == selected_.size())
        return;
    const qv::CarriedChanges changes = qv::FindChanges(database, before, *after);
    if (changes.IsEmpty() ||
        QvMessageBox(u"Czy dokonać zmian we wszystkich zaznaczonych obiektach?\n"_s + ToQt(changes.Describe()),
                     {.title = u"Edycja"_s,
                      .icon = QvIcon::Warning,
                      .buttons = {QvButton::Yes, QvButton::No},
                      .defaultButton = QvButton::No,
                      .parent = this}) != QvButton::Yes)
        return;
    qv::NumberQuestion question(database, this);
    // The question about numbers is put only when a number is among the changes; otherwise an
    // empty error accepts the object.
    const auto accepts = [&, hasNumber = changes.HasNumber()](const MapObject& changed) {
        return hasNumber ? question.Ask(changed) : CQvError();
    };
    qv::ReasonCounts refusals;
    // Each refusal is counted by its message, and the run goes on to the next object unless the
    // question was stopped.
    const Objects changed = qv::ChangeWithProgress(
        u"Zmiana obiektów"_s, database, others,
        [&](const MapObject& object) { return qv::CarryOver(database, changes, object.handle, accepts); },
        [&](const CQvError& refusal) {
            refusals.Add(refusal.GetMessage());
            return !question.IsStopped();
        },
        this);
    // This comes before Change below, which opens the record for whatever is selected by then.
    ShowLeft(Without(others, changed), u"Niezmienione obiekty: %1."_s, ToQt(qv::ReasonLines(refusals.List())));
    if (question.IsStopped())
        Change();
}

void CGMultiEditObj::ChangeCode()
{
    // A copy, because what was not changed is worked out against the selection as it was at the
    // start.
    const Objects selected = selected_;
    const auto [changed, error] = ChangeObjectsCode(document_, selected, this);
    if (error.IsError())
        DisplayError(error, {.parent = this});
    // New codes can move rows when the list is sorted by code. The selection is narrowed only if
    // something was left unchanged; after a full success it stays as it is.
    list_->SortAgain();
    if (const Objects left = Without(selected, changed); !left.empty())
        list_->SelectObjects(left);
}

void CGMultiEditObj::Remove()
{
    if (!MayGoOn(u"Wybrane obiekty zostaną usunięte."_s))
        return;
    CGDatabase& database = document_.Database();
    const Objects selected = selected_;
    // The check runs first, and its refusal becomes the result for that object, so RemoveObject is
    // not called for it.
    const auto remove = [&](const MapObject& object) {
        const CQvError refusal = database.CheckRemoveObject(object);
        return refusal.IsError() ? refusal : database.RemoveObject(object.handle);
    };
    const auto stay = [](const CQvError&) { return true; }; // the others go all the same
    const Objects removed =
        qv::ChangeWithProgress(u"Usuwanie obiektów"_s, database, qv::DownToPoints(selected), remove, stay, this);
    // What is left comes from the returned list and not from the database, since removed objects
    // can still be looked up there, with active unset. Their rows therefore stay and turn red.
    ShowLeft(Without(selected, removed), u"Nie usunięto %1 obiektów."_s);
}

void CGMultiEditObj::Erase()
{
    if (!MayGoOn(u"Wybrane obiekty zostaną bezpowrotnie skasowane."_s))
        return;
    CGDatabase& database = document_.Database();
    const auto erase = [&](const MapObject& object) {
        const CQvError refusal = database.CheckEraseObject(object, true);
        return refusal.IsError() ? refusal : database.EraseObject(object.handle);
    };
    qv::ReasonCounts refusals;
    // Starts as the whole selection and is cut down afterwards to what the database still holds.
    // The result of the run is not used, as it need not name objects that went along with others.
    Objects left = selected_;
    qv::ChangeWithProgress(u"Kasowanie obiektów"_s, database, qv::DownToPoints(left), erase, qv::Collect(refusals),
                           this);
    // Points go with the last line that stood on them.
    std::erase_if(left, [&](OBJHANDLE object) { return !database.GetLiveObject(object); });
    ShowLeft(left, u"Nie skasowano %1 obiektów."_s, ToQt(qv::ReasonLines(refusals.List())));
}

void CGMultiEditObj::Restore()
{
    if (!MayGoOn(u"Wybrane obiekty zostaną przywrócone."_s))
        return;
    CGDatabase& database = document_.Database();
    // Objects that are still active need no restoring and are taken out first. If A is active and
    // B is removed, only B is tried, and only B can be reported as left.
    Objects removed = selected_;
    std::erase_if(removed, [&](OBJHANDLE object) { return database.GetLiveObject(object)->active; });
    const Objects restored = qv::ChangeWithProgress(
        u"Przywracanie obiektów"_s, database, qv::FromPointsUp(removed),
        [&](const MapObject& object) { return qv::RestoreRemoved(database, object); }, qv::ShowRefusals(), this);
    ShowLeft(Without(removed, restored), u"Nie przywrócono usuniętych obiektów w liczbie %1."_s);
}

void CGMultiEditObj::Revert()
{
    CGDatabase& database = document_.Database();
    if (!MayGoOn(u"Zmiany wybranych obiektów zostaną wycofane."_s))
        return;
    Objects together;
    // The lambda fills a local variable by reference and the result is read on the next line, so
    // the work has to be over when RunBeside returns.
    qv::RunBeside([&] { together = qv::CollectToRevert(database, selected_); });
    // If {A} is selected but A can only be reverted together with P, then P remains here: both get
    // selected and nothing is reverted yet. Running the command again with both selected passes
    // this test.
    if (!Without(together, selected_).empty()) {
        SelectMoreToRevert(together);
        return;
    }
    if (together.empty()) {
        QvMessageBox(u"Brak zmian obiektów do wycofania."_s, {.icon = QvIcon::Information, .parent = this});
        return;
    }
    const Objects reverted = qv::ChangeWithProgress(u"Wycofywanie zmian"_s, database, together,
                                                    qv::RevertEach(database), qv::ShowRefusals(), this);
    // When nothing was reverted, the order and the selection stay untouched.
    if (reverted.empty())
        return;
    list_->SortAgain();
    list_->SelectObjects(together);
    QvMessageBox(u"Wycofano zmiany %1 obiektów."_s.arg(reverted.size()), {.icon = QvIcon::Information, .parent = this});
}

// The user sees what else would change and decides again.
void CGMultiEditObj::SelectMoreToRevert(const Objects& together)
{
    // Only objects not yet listed are added, so none gets a second row. They must be in the list
    // before SelectObjects, which looks through existing rows only. PutSelectedFirst comes last
    // because sorting after it would scatter the selected rows again.
    list_->AddObjects(Without(together, list_->GetObjects()));
    ShowCount();
    list_->SelectObjects(together);
    list_->SortAgain();
    list_->PutSelectedFirst();
    QvMessageBox(u"Należy wycofać zmiany dodatkowych obiektów!"_s, {.icon = QvIcon::Warning, .parent = this});
}

void CGMultiEditObj::MarkOnMap()
{
    const CGDatabase& database = document_.Database();
    const qv::Colour colour = document_.GetSettings().markColour;
    std::vector<JobDrawing::Element> marks;
    // Marks are collected first and handed to the drawing in one call afterwards. An object that
    // yields no mark is passed over.
    qv::RunBeside([&] {
        for (const OBJHANDLE object : selected_)
            if (auto mark = qv::MarkOf(database, *database.GetLiveObject(object), colour))
                marks.push_back(std::move(*mark));
    });
    qv::AddToDrawing(document_, qv::MarkLayer, std::move(marks));
}

// --- Faults

void CGMultiEditObj::DescribeFaults()
{
    // Needs at least one selected object, as front() of an empty vector is undefined.
    CGDescError::Show(Analyse(document_.Database(), selected_.front()), this);
}

void CGMultiEditObj::FollowFaults()
{
    // Several selected objects close the description and a single one is followed; with none
    // selected, an open description is left alone.
    if (selected_.size() > 1)
        CGDescError::CloseOpen();
    else if (!selected_.empty())
        CGDescError::Follow(Analyse(document_.Database(), selected_.front()));
}

void CGMultiEditObj::PrintList()
{
    // The dialog is a temporary that lives until exec returns, so the command waits for the user
    // to close it.
    CReportDlg(document_, selected_, this).exec();
}
