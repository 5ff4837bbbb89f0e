#include "gui/editing/mappicks.h"

#include "core/database/geometry.h"
#include "core/presentation/placementedits.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const QString pickSymbol = u"Wskaż symbol do obrócenia"_s;

} // namespace

qv::MapPicks::MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, CommandTable& commands,
                       CommandCount& running, std::function<bool()> hasSystem)
    : document_(document), view_(view), map_(map), running_(running)
{
    connect(&document, &CTesseraDoc::presentationChanged, this, &MapPicks::ForgetTurnedSymbol);
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, &MapPicks::ForgetTurnedSymbol);
    const auto set = [&](Command command, std::function<void()> run) {
        commands.SetHandler(command, {[run = std::move(run), hasSystem] {
                                if (hasSystem())
                                    run();
                            }});
    };
    set(Command::RotateSymbol, [this] { RotateSymbols(); });
    commands.SetHandler(Command::RotateToFrame, {[this] { TurnToFrame(); }, [this] { return IsTurning(); }});
    commands.SetHandler(Command::RotateAlongLine, {[this] {
                                                       isAlongLine_ = true;
                                                       view_.Commands().ChangeTop(ViewMode::PickObject);
                                                       view_.Commands().SetPrompt(this, u"Wskaż segment linii"_s);
                                                   },
                                                   [this] { return IsTurning(); }});
    set(Command::DeleteSymbol, [this] { DeleteSymbols(); });
    set(Command::PlaceSymbols, [this] { ResetSymbols(); });
    set(Command::InsertSideLengths, [this] { SetSideLengths(true); });
    set(Command::RemoveSideLengths, [this] { SetSideLengths(false); });
}

void qv::MapPicks::Start(Command command, ViewMode mode, const QString& prompt,
                         std::function<void(const ViewClick&)> clicked)
{
    auto running = std::make_shared<RunningCommand>(running_, command);
    view_.Commands().Push({.mode = mode, .prompt = prompt, .owner = {this, std::move(clicked), [running]() mutable {
                                                                         running.reset();
                                                                     }}});
}

void qv::MapPicks::RotateSymbols()
{
    turned_.reset();
    Start(Command::RotateSymbol, ViewMode::PickSymbol, pickSymbol, [this](const ViewClick& click) {
        if (!turned_)
            TakeTurnedSymbol(click);
        else if (isAlongLine_)
            TurnAlongLine(click);
        else
            Turn(GMVectAngle(turned_->symbol.position, click.position));
    });
}

bool qv::MapPicks::IsTurning() const
{
    const VIEW_COMMAND* top = view_.Commands().Top();
    return turned_ && top && top->mode == ViewMode::RotateSymbol;
}

void qv::MapPicks::TakeTurnedSymbol(const ViewClick& click)
{
    turned_ = FindSymbolAt(map_.Shown(), click.window);
    isAlongLine_ = false;
    if (!turned_)
        return;
    view_.Commands().ChangeTop(ViewMode::RotateSymbol, turned_->symbol.position);
    view_.Commands().SetPrompt(this, u"Wskaż kąt obrotu symbolu"_s);
}

std::optional<qv::MapPicks::Segment> qv::MapPicks::SegmentAt(const ViewClick& click) const
{
    const CGDatabase& database = document_.Database();
    double reach = std::hypot(click.window.maxX - click.window.minX, click.window.maxY - click.window.minY) / 2;
    std::optional<Segment> nearest;
    for (const OBJHANDLE handle : database.FindInExtent(click.window, OBJSEL::LinesAndAreas)) {
        const MapObject& object = *database.GetObjectByHandle(handle);
        if (!object.code->settings.visible)
            continue;
        const auto found = FindNearestSegment(database, object, click.position, reach);
        if (!found)
            continue;
        nearest = {database.GetObjectByHandle(found->from)->position, database.GetObjectByHandle(found->to)->position};
        reach = std::min(reach, std::abs(GMPntFromLineDistance(click.position, nearest->from, nearest->to)));
    }
    return nearest;
}

void qv::MapPicks::TurnAlongLine(const ViewClick& click)
{
    const std::optional<Segment> line = SegmentAt(click);
    if (!line)
        return;
    const double angle = std::fmod(GMVectAngle(line->from, line->to), Pi);
    const PRIMHANDLE mark =
        AddToDrawing(document_, MarkLayer,
                     CPrimPolyline{{document_.GetSettings().markColour}, {CQvPoint3(line->from), CQvPoint3(line->to)}});
    const QvButton answer =
        QvMessageBox(u"Wyznaczono kąt %1g, obrócić go o 200g?"_s.arg(ToQt(FormatFixed(GMRad2Grad(angle), 2))),
                     {.icon = QvIcon::Question,
                      .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                      .defaultButton = QvButton::No});
    RemoveFromDrawing(document_, {&mark, 1});
    if (answer == QvButton::Cancel)
        view_.Commands().End(ViewModes::All);
    else
        Turn(answer == QvButton::Yes ? angle + Pi : angle);
}

// As the symbol was drawn in its file; one that always stands upright does so again.
void qv::MapPicks::TurnToFrame()
{
    constexpr double east = Pi / 2;
    Turn(turned_->symbol.primitive->upright ? std::nullopt : std::optional(east));
}

// The symbol belongs to the code set and scale in which it was picked.
void qv::MapPicks::ForgetTurnedSymbol()
{
    if (!turned_)
        return;
    turned_.reset();
    view_.Commands().End(ViewModes::Picks);
}

void qv::MapPicks::Turn(std::optional<double> angle)
{
    const CQvError error = SetSymbolAngle(document_.Database(), turned_->object, turned_->symbol, angle);
    turned_.reset();
    view_.Commands().ChangeTop(ViewMode::PickSymbol);
    view_.Commands().SetPrompt(this, pickSymbol);
    if (error.IsError())
        DisplayError(error);
}

void qv::MapPicks::DeleteSymbols()
{
    Start(Command::DeleteSymbol, ViewMode::PickSymbol, u"Wskaż symbol do usunięcia"_s, [this](const ViewClick& click) {
        const auto picked = FindSymbolAt(map_.Shown(), click.window);
        if (!picked)
            return;
        if (const CQvError error = UpdateSymbolPlacement(document_.Database(), picked->object, picked->symbol);
            error.IsError())
            DisplayError(error);
    });
}

void qv::MapPicks::ChangeChosen(Command command, const QString& title, const SelectionLimits& limits,
                                std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended)
{
    auto running = std::make_shared<RunningCommand>(running_, command);
    const auto changeAll = [this, change = std::move(change)](const std::vector<OBJHANDLE>& objects) {
        CGDatabase::Transaction together(document_.Database());
        for (const OBJHANDLE object : objects)
            if (const CQvError error = change(object); error.IsError()) {
                DisplayError(error);
                break;
            }
        together.Commit();
    };
    SelectObjectsModeless(document_, view_, {limits, title, changeAll, [running, ended = std::move(ended)]() mutable {
                                                 running.reset();
                                                 if (ended)
                                                     ended();
                                             }});
}

void qv::MapPicks::ResetSymbols()
{
    ChangeChosen(Command::PlaceSymbols, u"Wybierz obiekty którym przywrócić domyślne symbole"_s,
                 {.rights = CodeRight::Edit},
                 [this](OBJHANDLE object) { return ResetSymbolPlacements(document_.Database(), object); });
}

void qv::MapPicks::SetSideLengths(bool shown)
{
    if (std::exchange(isChoosingSides_, true))
        return;
    ChangeChosen(
        shown ? Command::InsertSideLengths : Command::RemoveSideLengths, u"Wybierz struktury"_s,
        {.kind = OBJSEL::Areas},
        [this, shown](OBJHANDLE object) {
            const ObjectFlags mark = ObjectFlag::EdgeLengths;
            document_.Database().SetObjectFlags(object, mark, shown ? mark : ObjectFlags());
            return CQvError();
        },
        [self = QPointer(this)] {
            if (self)
                self->isChoosingSides_ = false;
        });
}
