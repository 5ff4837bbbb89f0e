/*
 * Puts elements into the job's drawing and takes them out again, then tells the rest of the
 * program through drawingChanged. Additions and removals both end in Changed, which marks the
 * document as modified unless only marks were touched. Removing a layer means gathering its
 * handles and handing them to RemoveFromDrawing. With more than manyElements in one go, a Busy is
 * held and the signal carries an empty list, which stands for "many changed". Edge lengths are
 * flags of areas in the database, so they are removed in a transaction, without that signal.
 */
#include "gui/shell/documentdrawing.h"

#include "core/database/geometry.h"
#include "core/presentation/maptexts.h"
#include "gui/shell/configuration.h"
#include "gui/shell/workplace.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/polish.h"
#include "qvcontrols/kit/busy.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace Qt::StringLiterals;

namespace {

bool CanBeSeen(const CPrimPolyline& line)
{
    return line.points.size() > 1;
}

bool CanBeSeen(const CPrimText& text)
{
    return !text.text.empty() && qv::IsSet(text.position.x) && qv::IsSet(text.position.y);
}

// For the kinds that have one position. Polylines and texts go to the plain overloads above, which
// win over a template.
template <typename Placed>
bool CanBeSeen(const Placed& element)
{
    return qv::IsSet(element.position.x) && qv::IsSet(element.position.y);
}

const PrimitiveLayer* LayerOf(const JobDrawing::Element& element)
{
    return std::visit([](const CPrimElement& any) { return any.layer; }, element);
}

// Null when no layer has this name, in whatever case it is written. Unlike FindOrAddLayer, this
// never makes a layer.
const PrimitiveLayer* FindLayer(const JobDrawing& drawing, std::string_view name)
{
    const auto layers = drawing.Layers();
    const auto found = std::ranges::find_if(layers, [&](const auto& one) { return qv::EqualNoCase(one->name, name); });
    return found == layers.end() ? nullptr : found->get();
}

// Frames of all sheets of a county, or marks on all its parcels, take their time. Nobody looks where each of them lies:
// drawing the map anew is quicker.
constexpr std::size_t manyElements = 10'000;

// Exactly 10,000 elements still go without a Busy, 10,001 get one. Callers also read its presence
// as the sign to stop copying changed elements for the signal.
std::optional<qv::Busy> BusyWith(std::size_t elements)
{
    return elements > manyElements ? std::optional<qv::Busy>(std::in_place) : std::nullopt;
}

// Without elements: many changed.
void Changed(CTesseraDoc& document, bool areMarks, const std::vector<JobDrawing::Element>& elements)
{
    // Marks alone do not make the job one that has to be saved.
    if (!areMarks)
        document.SetDocModified();
    emit document.drawingChanged(elements);
}

void RemoveEdgeLengths(CTesseraDoc& document)
{
    // The handles are gathered first and the flags changed afterwards, so that no object changes
    // while ForEachObject walks through them. Without such areas no transaction is begun.
    CGDatabase& database = document.Database();
    std::vector<OBJHANDLE> areas;
    database.ForEachObject(OBJSEL::Areas, [&](const MapObject& area) {
        if (area.flags.Has(ObjectFlag::EdgeLengths))
            areas.push_back(area.handle);
    });
    if (areas.empty())
        return;
    CGDatabase::Transaction transaction(database);
    qv::Busy busy;
    for (const OBJHANDLE area : areas) {
        // Breaking off leaves before Commit, which is reached only when every area has been done.
        if (!busy.KeepGoing())
            return;
        database.SetObjectFlags(area, ObjectFlag::EdgeLengths, {});
    }
    transaction.Commit();
}

} // namespace

PRIMHANDLE qv::AddToDrawing(CTesseraDoc& document, std::string_view layer, JobDrawing::Element element)
{
    // Goes through the list version, so that both follow the same rules; an element that cannot be
    // seen comes back as an empty handle.
    const std::vector<PRIMHANDLE> added = AddToDrawing(document, layer, std::vector{std::move(element)});
    return added.empty() ? PRIMHANDLE() : added.front();
}

std::vector<PRIMHANDLE> qv::AddToDrawing(CTesseraDoc& document, std::string_view layer,
                                         std::vector<JobDrawing::Element> elements)
{
    const auto canBeSeen = [](const JobDrawing::Element& element) {
        return std::visit([](const auto& any) { return CanBeSeen(any); }, element);
    };
    // Decided before the layer is looked up: otherwise a call with nothing to show would leave an
    // empty layer behind and modify the document.
    if (std::ranges::none_of(elements, canBeSeen))
        return {};
    JobDrawing& drawing = document.Database().Drawing();
    const PrimitiveLayer* found = drawing.FindOrAddLayer(layer);
    std::vector<PRIMHANDLE> added;
    std::vector<JobDrawing::Element> changed;
    std::optional<Busy> busy = BusyWith(elements.size());
    for (JobDrawing::Element& element : elements) {
        if (busy)
            (void)busy->KeepGoing(); // half a drawing is of no use
        // Skipped elements get no handle, so the result can be shorter than the input and its
        // positions need not match.
        if (!canBeSeen(element))
            continue;
        if (auto* text = std::get_if<CPrimText>(&element); text && text->text.size() > qv::LongestMapText)
            text->text.resize(qv::LongestMapText);
        // Overrides whatever layer the caller has set.
        std::visit([&](CPrimElement& any) { any.layer = found; }, element);
        // The copy must come before Add, which takes the element by move.
        if (!busy)
            changed.push_back(element);
        added.push_back(drawing.Add(std::move(element)));
    }
    if (busy)
        FreeAside(std::move(elements));
    Changed(document, EqualNoCase(layer, MarkLayer), changed);
    return added;
}

void qv::RemoveFromDrawing(CTesseraDoc& document, std::span<const PRIMHANDLE> elements)
{
    JobDrawing& drawing = document.Database().Drawing();
    // Null while the drawing has no such layer; an element that lies on a layer then counts as no
    // mark.
    const PrimitiveLayer* marks = FindLayer(drawing, MarkLayer);
    std::vector<JobDrawing::Element> removed;
    // One element outside the mark layer turns areMarks off for good. isAny keeps an empty list,
    // or one of handles no longer known, from modifying the document.
    bool isAny = false, areMarks = true;
    std::optional<Busy> busy = BusyWith(elements.size());
    for (const PRIMHANDLE handle : elements) {
        if (busy)
            (void)busy->KeepGoing();
        const JobDrawing::Element* element = drawing.Find(handle);
        if (!element)
            continue;
        isAny = true;
        // Layer and copy are taken before Remove, while the element is still in the drawing.
        areMarks = areMarks && LayerOf(*element) == marks;
        if (!busy)
            removed.push_back(*element);
        drawing.Remove(handle);
    }
    if (isAny)
        Changed(document, areMarks, removed);
}

void qv::RemoveLayerFromDrawing(CTesseraDoc& document, std::string_view layer)
{
    const JobDrawing& drawing = document.Database().Drawing();
    const PrimitiveLayer* found = FindLayer(drawing, layer);
    if (!found)
        return;
    // A list of its own, so that RemoveFromDrawing does not walk through what it is shortening.
    std::vector<PRIMHANDLE> elements = drawing.Elements();
    // Counts the whole drawing, since each element is looked at here. RemoveFromDrawing decides
    // anew by the number that is left.
    std::optional<Busy> busy = BusyWith(elements.size());
    std::erase_if(elements, [&](PRIMHANDLE handle) {
        if (busy)
            (void)busy->KeepGoing();
        const JobDrawing::Element* element = drawing.Find(handle);
        return !element || LayerOf(*element) != found;
    });
    RemoveFromDrawing(document, elements);
}

double qv::UprightAngle(double angle)
{
    constexpr double pi = std::numbers::pi;
    // The inner fmod keeps the sign of the angle, so a turn is added and fmod taken again: -90
    // degrees becomes 270, and then 90 by the half turn below. The result lies from 0 up to, but
    // not including, 180 degrees; 180 itself gives 0.
    const double inTurn = std::fmod(std::fmod(angle, 2 * pi) + 2 * pi, 2 * pi);
    return inTurn >= pi ? inTurn - pi : inTurn;
}

std::optional<JobDrawing::Element> qv::MarkOf(const CGDatabase& database, const MapObject& object, Colour colour)
{
    constexpr int cross = 2;
    constexpr double width = -3; // pixels
    constexpr double arcStep = 5 * qv::Degree;
    switch (object.Kind()) {
    case ObjectKind::Point:
        return CPrimPoint{{colour}, cross, object.position};
    case ObjectKind::Line:
    case ObjectKind::Area:
        return CPrimPolyline{{colour},
                             VerticesToPolyline(database, object.DrawnVertices(), object.Kind(), arcStep),
                             CPrimPolyline::Kind::Straight,
                             width};
    default:
        return {};
    }
}

void qv::RegisterDrawingCommands(qv::Workplace& place)
{
    // The handlers keep a reference to the document, which must therefore outlive the command
    // table.
    CTesseraDoc& document = place.Document();
    CommandTable& commands = place.Commands();
    commands.SetHandler(Command::RemoveMarks, {[&document] { RemoveLayerFromDrawing(document, MarkLayer); }});
    // Takes the labels of grid crosses along, for they lie on the same layer.
    commands.SetHandler(Command::EraseSheetFrame,
                        {.run = [&document] { RemoveLayerFromDrawing(document, SheetFrameLayer); },
                         .needs = CommandNeed::CoordinateSystem});
    commands.SetHandler(Command::RemoveAllSideLengths, {[&document] { RemoveEdgeLengths(document); }});
}
