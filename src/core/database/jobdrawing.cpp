/*
 * Stores the free elements in one table per kind and reaches them by handles made of kind and
 * place. Changes of elements pass through Content::Put, which raises the revision, notes the
 * handle, keeps the set of freed places and, while recording, saves what stood there before.
 * Recording runs from StartRecording, with any number of TakeBack calls, to StopRecording. Layers,
 * blocks and patterns lie apart on the heap, so that pointers to them survive the growth of their
 * containers.
 */
#include "core/database/jobdrawing.h"

#include "core/database/recordtable.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

namespace {

// The elements of one kind; freed places are taken again, the lowest first.
struct ElementTable
{
    // Between calls, the empty places are exactly those whose index is in freed; Elements relies
    // on that.
    qv::TableInBlocks<std::optional<JobDrawing::Element>> elements;
    std::set<std::uint32_t> freed;
};

template <typename Item>
using ByName = std::map<std::string, std::unique_ptr<Item>, qv::LessPolish>;

template <typename Item>
const Item* Find(const ByName<Item>& items, std::string_view name)
{
    const auto found = items.find(name);
    return found == items.end() ? nullptr : found->second.get();
}

template <typename Item>
const Item* AddOnce(ByName<Item>& items, Item item)
{
    // The name is copied into the key before the item is moved. A known name keeps its old item,
    // and the new one is dropped.
    const auto [place, isNew] = items.try_emplace(item.name);
    if (!isNew)
        return nullptr;
    place->second = std::make_unique<Item>(std::move(item));
    return place->second.get();
}

template <typename Item>
std::vector<const Item*> List(const ByName<Item>& items)
{
    std::vector<const Item*> list;
    for (const auto& [name, item] : items)
        list.push_back(item.get());
    return list;
}

} // namespace

struct JobDrawing::Content
{
    // In the order of the variant, which is PRIMHANDLE::Kind less 1: texts, kind 2, are in table
    // 1.
    std::array<ElementTable, std::variant_size_v<Element>> tables;
    std::uint64_t revision = 0;
    std::vector<PRIMHANDLE> changes; // that led to this revision, the last one last
    std::vector<std::unique_ptr<PrimitiveLayer>> layers;
    std::unordered_map<std::string, PrimitiveLayer*, qv::HashNoCase, qv::SameNoCase> layersByName;
    bool isRecording = false;
    std::deque<std::pair<PRIMHANDLE, std::optional<Element>>> history; // what stood at a place before
    ByName<def_symbol> blocks;
    ByName<LINEPATTERNDEFSTC> patterns;

    // Null for a handle of no kind or an unknown one, beyond the table, or of a freed place. Kind
    // 0 less 1 wraps round to a huge number, which the size test would catch as well.
    const std::optional<Element>* Place(PRIMHANDLE handle) const
    {
        const std::size_t table = static_cast<std::size_t>(handle.GetKind()) - 1;
        if (!handle || table >= tables.size() || handle.Index() >= tables[table].elements.Size())
            return nullptr;
        const std::optional<Element>& place = tables[table].elements[handle.Index()];
        return place ? &place : nullptr;
    }

    // With a higher revision and an empty list, ChangesSince cannot answer for any earlier
    // revision and gives nothing.
    void ChangeAll()
    {
        ++revision;
        changes.clear();
    }

    void Put(PRIMHANDLE handle, std::optional<Element> element)
    {
        ++revision;
        constexpr std::size_t mostChanges = 1'000'000; // four megabytes
        // Whoever then asks from further back than the new list reaches gets nothing from
        // ChangesSince and must take everything as changed.
        if (changes.size() == mostChanges)
            changes.clear();
        changes.push_back(handle);
        ElementTable& table = tables[static_cast<std::size_t>(handle.GetKind()) - 1];
        if (element)
            table.freed.erase(handle.Index());
        else
            table.freed.insert(table.freed.end(), handle.Index()); // many go in their order
        std::optional<Element>& place = table.elements[handle.Index()];
        if (isRecording)
            history.emplace_back(handle, std::move(place));
        place = std::move(element);
    }
};

JobDrawing::JobDrawing() : content_(std::make_unique<Content>()) {}
JobDrawing::~JobDrawing() = default;

PRIMHANDLE JobDrawing::Add(Element element)
{
    const std::size_t kind = element.index();
    ElementTable& table = content_->tables[kind];
    const auto place = table.freed.empty() ? static_cast<std::uint32_t>(table.elements.Size()) : *table.freed.begin();
    if (place == table.elements.Size())
        table.elements.Append({});
    const PRIMHANDLE handle(static_cast<PRIMHANDLE::Kind>(kind + 1), place);
    content_->Put(handle, std::move(element));
    return handle;
}

void JobDrawing::Remove(PRIMHANDLE handle)
{
    if (content_->Place(handle))
        content_->Put(handle, {});
}

const JobDrawing::Element* JobDrawing::Find(PRIMHANDLE handle) const
{
    const std::optional<Element>* place = content_->Place(handle);
    return place ? &**place : nullptr;
}

bool JobDrawing::Replace(PRIMHANDLE handle, Element element)
{
    const std::optional<Element>* place = content_->Place(handle);
    // The handle carries the kind, so an element of another kind cannot take the place.
    if (!place || (*place)->index() != element.index())
        return false;
    content_->Put(handle, std::move(element));
    return true;
}

// A second call while recording keeps the history and returns a later place, so that inner changes
// can be taken back alone.
std::size_t JobDrawing::StartRecording()
{
    content_->isRecording = true;
    return content_->history.size();
}

// Goes from the newest change to the oldest, so that an element changed twice ends as it was at
// first. Recording is off meanwhile, or Put would lengthen the very history that the loop
// shortens. Undoing counts as a change, too: the revision goes on rising. Places added since then
// stay in the table as freed ones.
void JobDrawing::TakeBack(std::size_t place)
{
    content_->isRecording = false;
    for (; content_->history.size() > place; content_->history.pop_back())
        content_->Put(content_->history.back().first, std::move(content_->history.back().second));
    content_->isRecording = true;
}

void JobDrawing::StopRecording()
{
    content_->isRecording = false;
    content_->history.clear();
}

std::vector<PRIMHANDLE> JobDrawing::Elements() const
{
    std::vector<PRIMHANDLE> handles;
    for (std::size_t kind = 0; kind < content_->tables.size(); ++kind) {
        const ElementTable& table = content_->tables[kind];
        if (table.freed.size() == table.elements.Size())
            continue; // of a drawing that was taken back, perhaps
        handles.reserve(handles.size() + table.elements.Size() - table.freed.size());
        // Both run upwards, so one pass is enough: of 4 places with 1 and 3 freed, it lists 0 and
        // 2.
        auto freed = table.freed.begin();
        for (std::uint32_t i = 0; i < table.elements.Size(); ++i)
            if (freed != table.freed.end() && *freed == i)
                ++freed;
            else
                handles.emplace_back(static_cast<PRIMHANDLE::Kind>(kind + 1), i);
    }
    return handles;
}

std::uint64_t JobDrawing::Revision() const
{
    return content_->revision;
}

std::optional<std::vector<PRIMHANDLE>> JobDrawing::ChangesSince(std::uint64_t revision) const
{
    const std::vector<PRIMHANDLE>& changes = content_->changes;
    const std::uint64_t count = content_->revision - revision;
    // A revision that is still to come makes count wrap round, which the first test catches. At
    // revision 10 with 4 noted changes, 8 gives the last two, 10 an empty list and 5 nothing.
    if (revision > content_->revision || count > changes.size())
        return {};
    return std::vector(changes.end() - static_cast<std::ptrdiff_t>(count), changes.end());
}

const PrimitiveLayer* JobDrawing::FindOrAddLayer(std::string_view name)
{
    // Cut before the search, so that names alike up to the limit find one layer instead of making
    // two.
    name = name.substr(0, LongestLayerName);
    if (const auto found = content_->layersByName.find(name); found != content_->layersByName.end())
        return found->second;
    PrimitiveLayer& layer =
        *content_->layers.emplace_back(std::make_unique<PrimitiveLayer>(PrimitiveLayer{std::string(name)}));
    content_->layersByName.emplace(name, &layer);
    return &layer;
}

bool JobDrawing::SetLayerVisible(std::string_view name, bool visible)
{
    const auto found = content_->layersByName.find(name);
    if (found == content_->layersByName.end())
        return false;
    // No element was put, yet those on the layer look different now. Setting the same state again
    // leaves the revision alone.
    if (std::exchange(found->second->visible, visible) != visible)
        content_->ChangeAll();
    return true;
}

bool JobDrawing::RemoveLayer(std::string_view name)
{
    const auto found = content_->layersByName.find(name);
    if (found == content_->layersByName.end())
        return false;
    const PrimitiveLayer* layer = found->second;
    // Elements lists live handles only, so Find gives no null here.
    const auto liesOn = [&](PRIMHANDLE handle) {
        return std::visit([layer](const CPrimElement& any) { return any.layer == layer; }, *Find(handle));
    };
    if (std::ranges::any_of(Elements(), liesOn))
        return false;
    content_->layersByName.erase(found);
    std::erase_if(content_->layers, [layer](const auto& one) { return one.get() == layer; });
    return true;
}

const def_symbol* JobDrawing::AddBlockDef(def_symbol block)
{
    return AddOnce(content_->blocks, std::move(block));
}

const def_symbol* JobDrawing::FindBlockDef(std::string_view name) const
{
    // The member Find hides the template of the same name, hence the "::".
    return ::Find(content_->blocks, name);
}

const LINEPATTERNDEFSTC* JobDrawing::AddLinePattern(LINEPATTERNDEFSTC pattern)
{
    return AddOnce(content_->patterns, std::move(pattern));
}

const LINEPATTERNDEFSTC* JobDrawing::FindLinePattern(std::string_view name) const
{
    return ::Find(content_->patterns, name);
}

std::span<const std::unique_ptr<PrimitiveLayer>> JobDrawing::Layers() const
{
    return content_->layers;
}

std::vector<const def_symbol*> JobDrawing::BlockDefs() const
{
    return List(content_->blocks);
}

std::vector<const LINEPATTERNDEFSTC*> JobDrawing::LinePatterns() const
{
    return List(content_->patterns);
}
