#include "gui/editing/mappicks.h"

#include "core/database/geometry.h"
#include "core/presentation/placementedits.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/map/hittest.h"
#include "gui/shell/documentdrawing.h"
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
                       CommandCount& running)
    : document_(document), view_(view), map_(map), running_(running)
{
    const auto set = [&](Command command, std::function<void()> run) {
        commands.SetHandler(command, {std::move(run), [&document] { return document.HasCoordinateSystem(); }});
    };
    set(Command::RotateSymbol, [this] { RotateSymbols(); });
    commands.SetHandler(Command::RotateToFrame, {[this] { Turn({}); }, [this] { return IsTurning(); }});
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

std::optional<qv::MapPicks::PickedSymbol> qv::MapPicks::SymbolAt(const ViewClick& click) const
{
    const HitTest test(click.window, *view_.GetTextMeasure());
    std::optional<PickedSymbol> found;
    // What is drawn last lies on top.
    for (const DrawnObject& drawn : map_.Source().Query(click.window))
        for (const OBJSYMBSTC& symbol : map_.Content().GetPresentation(drawn.key.object).symbols)
            if (symbol.symbol && symbol.drawn && !symbol.position.IsNull() &&
                test.Test(SymbolItem{symbol.symbol, symbol.position, symbol.angle, symbol.scaleX, symbol.scaleY}).found)
                found = PickedSymbol{drawn.key.object, symbol};
    return found;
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
    turned_ = SymbolAt(click);
    isAlongLine_ = false;
    if (!turned_)
        return;
    view_.Commands().ChangeTop(ViewMode::RotateSymbol, turned_->symbol.position);
    view_.Commands().SetPrompt(this, u"Wskaż kąt obrotu symbolu"_s);
}

void qv::MapPicks::TurnAlongLine(const ViewClick& click)
{
    const CGDatabase& database = document_.Database();
    const double reach = std::hypot(click.window.maxX - click.window.minX, click.window.maxY - click.window.minY) / 2;
    for (const OBJHANDLE handle : database.FindInExtent(click.window, OBJSEL::LinesAndAreas)) {
        const MapObject& object = *database.GetObjectByHandle(handle);
        const auto segment =
            object.code->settings.visible ? FindNearestSegment(database, object, click.position, reach) : std::nullopt;
        if (!segment)
            continue;
        const CQvPoint2 from = database.GetObjectByHandle(segment->from)->position;
        const CQvPoint2 to = database.GetObjectByHandle(segment->to)->position;
        const double angle = std::fmod(GMVectAngle(from, to), Pi);
        const PRIMHANDLE mark =
            AddToDrawing(document_, MarkLayer,
                         CPrimPolyline{{document_.GetSettings().markColour}, {CQvPoint3(from), CQvPoint3(to)}});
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
        return;
    }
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
        const auto picked = SymbolAt(click);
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
