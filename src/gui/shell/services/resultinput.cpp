/*
 * Notices when map objects or typed input no longer match a computed result. Computed stores a
 * hash of each input object; Follow compares the objects named in a change notice with these
 * hashes and calls Changed on the first difference. Changed may also be called from outside for
 * typed input. Once old, a result stays old until the next Computed, even if the objects return to
 * their former state.
 */
#include "gui/shell/services/resultinput.h"

#include "qvcommon/base/hash.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <algorithm>

using namespace Qt::StringLiterals;

qv::ResultInput::ResultInput(const CTesseraDoc& document, QObject* parent) : QObject(parent), document_(document)
{
    connect(&document, &CTesseraDoc::objectsChanged, this, &ResultInput::Follow);
}

void qv::ResultInput::Computed(std::span<const OBJHANDLE> objects, Belongs belongs)
{
    isOld_ = false;
    belongs_ = std::move(belongs);
    states_.clear();
    for (const OBJHANDLE object : objects)
        states_.emplace(object, StateOf(object));
}

void qv::ResultInput::Changed()
{
    // The exchange lets becameOld out once for each result, however many changes follow.
    if (!std::exchange(isOld_, true))
        emit becameOld();
}

// Place and values. A label that was moved, and the date of that, change no result.
std::size_t qv::ResultInput::StateOf(OBJHANDLE handle) const
{
    const CGDatabase& database = document_.Database();
    const MapObject* object = database.GetLiveObject(handle);
    // Missing and removed objects share the state 0, so a removal shows up as a difference from
    // the stored hash.
    if (!object || !object->active)
        return 0;
    std::size_t state = static_cast<std::size_t>(object->code->number);
    state = MixInto(state, object->position);
    const PartsView parts = object->Parts();
    for (const auto& vertices : {parts.visible, parts.primary})
        for (const VERTSTC& vertex : vertices) {
            // The vertices are followed to their points, so a line changes state when a point
            // under it moves, though its own record is untouched. A vertex without a point still
            // adds a default position and its flags.
            const MapObject* point = database.GetVertexPoint(vertex);
            state = MixInto(state, point ? CQvPoint2(point->position) : CQvPoint2());
            state = MixInto(state, vertex.flags.ToBits());
        }
    for (const ATTRVALSTC& value : parts.attributes)
        if (value.field->name != SystemField::ModificationDate)
            state = MixInto(state, std::hash<std::string_view>()(value.value));
    return state;
}

bool qv::ResultInput::IsOther(OBJHANDLE object) const
{
    const auto known = states_.find(object);
    // Objects that were not part of the input have no stored state and are never counted as
    // different here.
    return known != states_.end() && known->second != StateOf(object);
}

// Suppose a parcel is in the input and one of its corner points is moved. The notice names the
// point, which has no stored state; FindObjectsOnPoint leads to the parcel, whose hash now
// differs, so the result is old.
bool qv::ResultInput::Concerns(OBJHANDLE handle) const
{
    if (IsOther(handle))
        return true;
    const CGDatabase& database = document_.Database();
    const MapObject* object = database.GetLiveObject(handle);
    // Judged by belongs_ only if the object was not in the input; for known ones IsOther has
    // already decided.
    if (object && belongs_ && !states_.contains(handle) && belongs_(*object))
        return true;
    // A moved point takes the lines and areas along that stand on it.
    return object && object->Kind() == ObjectKind::Point &&
           std::ranges::any_of(database.FindObjectsOnPoint(handle), [this](OBJHANDLE on) { return IsOther(on); });
}

void qv::ResultInput::Follow(const ChangeNotice& notice)
{
    // Nothing to compare once the result is old, when only drafts changed, or before a first
    // Computed has given objects or a rule.
    if (isOld_ || notice.onlyDrafts || (states_.empty() && !belongs_))
        return;
    const auto concerns = [this](OBJHANDLE object) { return Concerns(object); };
    if (notice.everything || std::ranges::any_of(notice.changed, concerns) ||
        std::ranges::any_of(notice.removed, concerns) || std::ranges::any_of(notice.added, concerns))
        Changed();
}

bool qv::MayUseOldResult(const QString& question)
{
    return QvAskYesNo(u"Dane wejściowe zostały zmienione. "_s + question, QvButton::No);
}
