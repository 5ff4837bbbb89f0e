/*
 * Moves, rotates, copies or deletes labels that the user picks on the map, either in the database
 * or in temporary labels that only the map shows. Start pushes one view command whose mode is the
 * state of the work: Click offers a click to DirectionPick first and then, by that mode, to Take,
 * Drop or SetLeader, and PickNext returns to picking a label. picked_ carries the label from Take
 * to PickNext, and MoveTo and CopyTo bring it up to date for the leader or the angle that may
 * follow. running_.onlyOnMap decides which of the two places is changed.
 */
#include "gui/editing/labels/labelpicks.h"

#include "core/presentation/labellayout.h"
#include "core/presentation/labels.h"
#include "core/presentation/placementedits.h"
#include "gui/shell/labelediting.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"

using namespace Qt::StringLiterals;

namespace {

// The corners of the label box with the first one repeated to close the line, so four corners give
// five points. An empty box stays empty, as front() must not be read from it.
QvPoints2 OutlineOf(const OBJDESCSTC& label, const qv::TextMeasure& measure)
{
    const QvPoints3 box = qv::LayOutLabel(label, measure).box;
    QvPoints2 outline(box.begin(), box.end());
    if (!outline.empty())
        outline.push_back(outline.front());
    return outline;
}

} // namespace

qv::LabelPicks::LabelPicks(Workplace& place, DirectionPick& direction)
    : document_(place.Document()), view_(place.View()), map_(place.Map()), direction_(direction)
{
    struct Offer
    {
        Command command;
        Running running;
    };
    const QString move = u"Wskaż opis do przesunięcia"_s, rotate = u"Wskaż opis do obrócenia"_s,
                  copy = u"Wskaż opis do skopiowania"_s, remove = u"Wskaż opis do usunięcia"_s;
    for (const Offer& offer : {Offer{Command::MoveLabel, {Edit::Move, false, move}},
                               {Command::RotateLabel, {Edit::Rotate, false, rotate}},
                               {Command::CopyLabel, {Edit::Copy, false, copy}},
                               {Command::DeleteLabel, {Edit::Delete, false, remove}},
                               {Command::MoveMapLabel, {Edit::Move, true, move}},
                               {Command::RotateMapLabel, {Edit::Rotate, true, rotate}},
                               {Command::CopyMapLabel, {Edit::Copy, true, copy}},
                               {Command::DeleteMapLabel, {Edit::Delete, true, remove}}})
        place.Commands().SetHandler(offer.command,
                                    {.run =
                                         [this, offer](RunningToken running) {
                                             // ConfirmMode comes second because it may drop the
                                             // temporary labels, which should not happen when
                                             // label editing is refused.
                                             if (ConfirmLabelEditing(document_) && ConfirmMode(offer.running.onlyOnMap))
                                                 Start(std::move(running), offer.running);
                                         },
                                     .needs = CommandNeed::CoordinateSystem});
    place.Commands().SetHandler(Command::ResetMapLabels, {[this] {
                                    const CQvWaitCursor wait;
                                    map_.DropTemporaryLabels();
                                }});
    // A picked label belongs to the code set and scale in which it was picked.
    connect(&document_, &CTesseraDoc::presentationChanged, this, [this] {
        // While no label is picked, the pick goes on: nothing in it depends on the old
        // presentation.
        if (picked_)
            view_.Commands().End(ViewModes::Picks);
    });
}

// Labels arranged for the map only would hide what the user does to those of the objects.
bool qv::LabelPicks::ConfirmMode(bool onlyOnMap)
{
    const bool hasTemporary = map_.Shown().content.HasTemporaryLabels();
    // Nothing is asked when the labels are already in the wanted state: temporary ones for the
    // map, none for the objects.
    if (onlyOnMap == hasTemporary)
        return true;
    if (onlyOnMap)
        return QvMessageBox(u"Czy wykonać tymczasową redakcję opisu tylko na mapie?"_s,
                            {.icon = QvIcon::Question,
                             .buttons = {QvButton::Ok, QvButton::Cancel},
                             .defaultButton = QvButton::Ok}) == QvButton::Ok;
    if (!QvAskYesNo(u"Wykonano tymczasową redakcję opisów tylko na mapie.\nPrzed rozpoczęciem redakcji opisu "
                    "zapamiętywanej w obiekcie konieczne jest przywrócenie redakcji wszystkim opisom.\n"
                    "Kontynuować?"_s))
        return false;
    map_.DropTemporaryLabels();
    return true;
}

void qv::LabelPicks::Start(RunningToken token, const Running& running)
{
    // The callback holds the token until the pick ends and then lets it go together with the
    // picked label.
    const auto ended = [this, token = std::move(token)]() mutable {
        token.reset();
        picked_.reset();
    };
    running_ = running;
    view_.Commands().Push({.mode = ViewMode::PickLabel,
                           .prompt = running.prompt,
                           .owner = {this, [this](const ViewClick& click) { Click(click); }, ended}});
}

void qv::LabelPicks::Click(const ViewClick& click)
{
    // Has to come first: the modes of a direction pick would fall into the last branch below and
    // set a leader.
    if (direction_.TakeClick(click))
        return;
    const ViewMode mode = view_.Commands().Top()->mode;
    if (mode == ViewMode::PickLabel) {
        Take(click);
    } else if (mode == ViewMode::DropLabel) {
        Drop(click.position);
    } else {
        // What remains is the point mode that AskForLeader has set.
        DisplayError(SetLeader(click.position));
        PickNext();
    }
}

void qv::LabelPicks::Take(const ViewClick& click)
{
    const ShownMap map = map_.Shown();
    const auto found = FindLabelAt(map, click.window);
    if (!found)
        return;
    const MapObject& object = *document_.Database().GetObjectByHandle(found->object);
    // Temporary labels leave the object unchanged, so no right to edit it is needed. After a
    // refusal another label can be picked at once.
    if (!running_.onlyOnMap)
        if (const CQvError error = document_.Database().CheckObjectRights(object, CodeRight::Edit); error.IsError()) {
            DisplayError(error);
            return;
        }
    picked_ = {found->object, found->index, map.content.GetPresentation(found->object).labels[found->index],
               click.position};
    if (running_.edit == Edit::Delete) {
        DisplayError(Delete());
        PickNext();
    } else if (running_.edit == Edit::Rotate) {
        ChooseDirection();
    } else {
        view_.Commands().ChangeTop(ViewMode::DropLabel, click.position, OutlineOf(picked_->label, *map.style.font));
        view_.Commands().SetPrompt(this, u"Wskaż położenie opisu"_s);
    }
}

void qv::LabelPicks::Drop(const CQvPoint2& place)
{
    // The label moves by the way from the first click to this one, so it need not be picked at its
    // own position: picked at (102, 51) and dropped at (112, 61), a label at (100, 50) goes to
    // (110, 60).
    const CQvPoint2 way = Difference(picked_->from, place);
    const CQvPoint2 position{picked_->label.position.x + way.x, picked_->label.position.y + way.y};
    const bool isCopy = running_.edit == Edit::Copy;
    const CQvError error = isCopy ? CopyTo(position) : MoveTo(position);
    // The outline would follow the pointer into the question.
    view_.Commands().ChangeTop(ViewMode::PickLabel);
    if (error.IsError()) {
        DisplayError(error);
        PickNext();
    } else if (isCopy) {
        AskForDirection();
    } else {
        AskForLeader();
    }
}

void qv::LabelPicks::AskForLeader()
{
    if (!QvAskYesNo(u"Czy wstawić odnośnik?"_s, QvButton::No)) {
        PickNext();
        return;
    }
    // The next click arrives in this mode and Click hands it to SetLeader.
    view_.Commands().ChangeTop(view_.GetPointMode());
    view_.Commands().SetPrompt(this, u"Wskaż punkt zaczepienia odnośnika"_s);
}

void qv::LabelPicks::AskForDirection()
{
    // Labels with an automatic angle skip the question.
    if (!picked_->label.automaticAngle && QvAskYesNo(u"Czy obrócić opis?"_s, QvButton::No))
        ChooseDirection();
    else
        PickNext();
}

void qv::LabelPicks::ChooseDirection()
{
    const OBJDESCSTC& label = picked_->label;
    QvPoints2 outline = OutlineOf(label, *view_.GetTextMeasure());
    // Turned back by its own angle, as DirectionChoice wants the outline facing north: a label at
    // 0.5 radians is turned by -0.5.
    for (CQvPoint2& corner : outline)
        corner = GMRotatePoint(label.position, -label.angle, corner);
    direction_.Begin({.mode = ViewMode::RotateLabel,
                      .prompt = u"Wskaż kąt obrotu opisu"_s,
                      .pivot = label.position,
                      .outline = std::move(outline),
                      .hasTwoWays = label.definition->turn != LabelTurn::Along,
                      .chosen = [this](std::optional<double> angle) {
                          // Turn reads picked_, which PickNext clears, so the order matters.
                          DisplayError(Turn(angle));
                          PickNext();
                      }});
}

void qv::LabelPicks::PickNext()
{
    picked_.reset();
    view_.Commands().ChangeTop(ViewMode::PickLabel);
    view_.Commands().SetPrompt(this, running_.prompt);
}

// --- The changes

CQvError qv::LabelPicks::ShowChanged()
{
    // SetTemporaryLabels takes the whole set of an object, so one label is replaced in a copy of
    // the shown ones.
    std::vector<OBJDESCSTC> labels = map_.Shown().content.GetPresentation(picked_->object).labels;
    if (picked_->index >= labels.size())
        return {}; // a copy that went meanwhile, with all that was arranged for the map
    labels[picked_->index] = picked_->label;
    map_.SetTemporaryLabels(picked_->object, std::move(labels));
    return {};
}

CQvError qv::LabelPicks::MoveTo(const CQvPoint2& position)
{
    // SetDescPosition gets the label as it was before the move, and the leader call gets it with
    // the new position.
    const OBJDESCSTC before = picked_->label;
    picked_->label.position = position;
    picked_->label.leader.SetNull();
    if (running_.onlyOnMap)
        return ShowChanged();
    // The new position and the removed leader are committed together or not at all. If either
    // fails, Drop shows the error and PickNext discards the changed picked_.
    CGDatabase::Transaction together(document_.Database());
    CQvError error = SetDescPosition(document_.Database(), picked_->object, before, position);
    if (!error.IsError() && !before.leader.IsNull())
        error = SetDescSecondPoint(document_.Database(), picked_->object, picked_->label, picked_->label.leader);
    if (!error.IsError())
        together.Commit();
    return error;
}

CQvError qv::LabelPicks::CopyTo(const CQvPoint2& position)
{
    OBJDESCSTC& label = picked_->label;
    if (running_.onlyOnMap) {
        std::vector<OBJDESCSTC> labels = map_.Shown().content.GetPresentation(picked_->object).labels;
        // The copy goes to the end: with three labels there it gets index 3, read before push_back
        // adds it.
        picked_->index = labels.size();
        label.position = position;
        label.leader.SetNull();
        labels.push_back(label);
        map_.SetTemporaryLabels(picked_->object, std::move(labels));
        return {};
    }
    CGDatabase& database = document_.Database();
    CGDatabase::Transaction together(database);
    const Result<std::size_t> copy = CopyObjectDesc(database, picked_->object, label, position);
    if (copy.IsError())
        return copy.error;
    // Read before SetNull below; the copy has its leader cleared in the database only if the
    // original had one.
    const bool hadLeader = !label.leader.IsNull();
    picked_->index = copy.value;
    label.position = position;
    label.leader.SetNull();
    // The return on an error skips Commit, so no copy with the old leader remains.
    if (hadLeader)
        if (CQvError error = SetDescSecondPoint(database, picked_->object, label, label.leader); error.IsError())
            return error;
    together.Commit();
    return {};
}

CQvError qv::LabelPicks::SetLeader(const CQvPoint2& leader)
{
    if (!running_.onlyOnMap)
        return SetDescSecondPoint(document_.Database(), picked_->object, picked_->label, leader);
    picked_->label.leader = leader;
    return ShowChanged();
}

CQvError qv::LabelPicks::Turn(std::optional<double> angle)
{
    if (!running_.onlyOnMap)
        return SetDescAngle(document_.Database(), picked_->object, picked_->label, angle);
    TurnLabel(picked_->label, angle);
    return ShowChanged();
}

CQvError qv::LabelPicks::Delete()
{
    if (!running_.onlyOnMap)
        return DeleteObjectDesc(document_.Database(), picked_->object, picked_->label);
    std::vector<OBJDESCSTC> labels = map_.Shown().content.GetPresentation(picked_->object).labels;
    // Later labels move down by one: without index 1 of three, the former 2 becomes 1. The index
    // in picked_ is of no use afterwards, and Take calls PickNext at once.
    labels.erase(labels.begin() + std::ptrdiff_t(picked_->index));
    map_.SetTemporaryLabels(picked_->object, std::move(labels));
    return {};
}
