// What may be done with an object: the rights of its code, and what depends on it.
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/gdatabasecontent.h"
#include "core/database/jobbinding.h"
#include "qvcommon/text/format.h"

#include <algorithm>

// Works out what may be done with an object and words the refusal when it may not. Rights come
// from the code and the flags of the object, and HeldRights takes them all away once it is removed
// or no longer live. The checks for removing and erasing add the lines and areas that stand on a
// point, while the check for restoring looks at the points below an object instead. Nothing is
// changed here, so callers ask first and then act.
CodeRights CGDatabase::GetObjectRights(const MapObject& object) const
{
    if (!object.code)
        return {};
    const CodeRights own = object.code->settings.rights;
    // What was entered here can be edited and removed even if its code grants neither; only Insert
    // still depends on the code. A code with Edit alone gives Edit and Remove for an entered
    // object, but just Edit for another. Erase is masked out in both cases and can come only from
    // the last line.
    const CodeRights rights = object.flags.Has(ObjectFlag::Entered)
                                  ? (own & CodeRight::Insert) | CodeRight::Edit | CodeRight::Remove
                                  : own & (CodeRight::Insert | CodeRight::Edit | CodeRight::Remove);
    // What the centre has, or is about to accept, can be removed, but never erased: it would come back with the next
    // update.
    const bool isStageOut = !IsRejected(GetJob()) || !GetJob().lastSubmission.IsNull(); // a corrected one, too
    // An export mark blocks erasing only while the stage is out. After a rejection with no last
    // submission noted, the mark no longer counts.
    const bool isHandedIn = object.flags.HasAny(qv::AnyExportedChange) && isStageOut;
    return content_->IsOfThisJob(object) && !isHandedIn ? rights | CodeRight::Erase : rights;
}

bool CGDatabase::IsOfThisJob(const MapObject& object) const
{
    return content_->IsOfThisJob(object);
}

// Entered here, or imported with an identifier of its own.
bool CGDatabase::Content::IsOfThisJob(const MapObject& object) const
{
    // Acceptance outweighs the other marks, so it is asked first.
    if (object.flags.Has(ObjectFlag::Accepted))
        return false;
    const MapObject* before = store.Find(object.original);
    if (object.flags.Has(ObjectFlag::Entered))
        return !before;
    // The original tells how the object came here, as editing may have changed the marks of the
    // live version.
    return qv::CameWithFile((before ? before : &object)->flags);
}

CodeRights CGDatabase::Content::HeldRights(const MapObject& object) const
{
    return object.IsLive() && object.active ? owner.GetObjectRights(object) : CodeRights();
}

// Asking for no rights succeeds even for a removed object, which holds none.
bool CGDatabase::HasRights(const MapObject& object, CodeRights rights) const
{
    return rights.IsEmpty() || content_->HeldRights(object).Has(rights);
}

std::string CGDatabase::GetObjectName(const MapObject& object) const
{
    return content_->namer ? content_->namer(object) : std::string(object.ValueOf(SystemField::Number));
}

CQvError CGDatabase::CheckObjectRights(const MapObject& object, CodeRights rights) const
{
    if (object.IsLive() && HasRights(object, rights))
        return {};
    std::string state;
    // The order matters: an erased original is reported as erased, not as an original.
    if (!object.code || object.flags.Has(ObjectFlag::Erased))
        state = std::string(" ") + qv::CoreText(1296);
    else if (object.flags.Has(ObjectFlag::Original))
        state = std::string(" ") + qv::CoreText(1343);
    else if (!object.active)
        state = std::string(" ") + qv::CoreText(1297);

    const std::string codeName = object.code ? object.code->name : std::string();
    const CodeRights held = content_->HeldRights(object);
    std::string message;
    // Writes one line for each right that is asked for and not held. If Edit and Remove are asked
    // and only Edit is held, just the text for Remove appears. For an object that is gone nothing
    // is held, so all rights asked for are listed.
    for (const auto& [right, text] : {std::pair(CodeRight::Insert, 1356),
                                      {CodeRight::Edit, 1357},
                                      {CodeRight::Remove, 1359},
                                      {CodeRight::Erase, 1361}}) {
        if (!rights.Has(right) || held.Has(right))
            continue;
        if (!message.empty())
            message += '\n';
        message += qv::Format(qv::CoreText(text), state, codeName, GetObjectName(object),
                              object.ValueOf(SystemField::Identifier));
    }
    return CQvError(message, {},
                    object.IsLive() && object.active ? qv::faults::RightMissing : qv::faults::ObjectIsGone);
}

std::size_t CGDatabase::Content::CountUsers(const MapObject& point, bool withOriginals) const
{
    if (point.Kind() != ObjectKind::Point)
        return 0;
    std::vector<OBJHANDLE> users = store.UsersOfPoint(point.handle.Index());
    if (!withOriginals)
        std::erase_if(users,
                      [this](OBJHANDLE user) { return !store.Find(user)->IsLive() || !store.Find(user)->active; });
    // Originals that saw the point move stand on its own original.
    const std::size_t moved = withOriginals && point.original ? store.UsersOfPoint(point.original.Index()).size() : 0;
    return users.size() + moved;
}

CQvError CGDatabase::Refusal(int text, const MapObject& object, std::size_t users) const
{
    std::string message =
        qv::FormatInserts(qv::CoreText(text), object.code ? object.code->name : std::string(), GetObjectName(object));
    // Zero users means that the refusal has another reason, and the second line is left out.
    if (users)
        message += "\n" + qv::FormatInserts(qv::CoreText(1186), users);
    return CQvError(message);
}

CQvError CGDatabase::CheckRemoveObject(const MapObject& object) const
{
    if (const CQvError error = CheckObjectRights(object, CodeRight::Remove); error.IsError())
        return error;
    const std::size_t users = content_->CountUsers(object, false);
    return users ? Refusal(1301, object, users) : CQvError();
}

CQvError CGDatabase::CheckEraseObject(const MapObject& object, bool checkRights) const
{
    if (checkRights)
        if (const CQvError error = CheckObjectRights(object, CodeRight::Erase); error.IsError())
            return error;
    // Removed users hold the point as well, since they could not be restored without it.
    const std::size_t users = content_->CountUsers(object, true);
    return users ? Refusal(1185, object, users) : CQvError();
}

// No rights are asked, because a removed object holds none and would always be refused.
CQvError CGDatabase::CheckRestoreObject(const MapObject& object) const
{
    if (!object.IsLive())
        return CQvError(qv::CoreText(6063));
    constexpr ObjectFlags ofSurveyor = ObjectFlag::Entered | ObjectFlag::Changed | ObjectFlag::ChangedExported;
    if (!object.active && !object.flags.HasAny(ofSurveyor)) // the centre removed it
        return Refusal(6064, object);
    // Removed vertex points pass, as RestoreObject brings them back; other points must be there
    // already. An object without vertices counts as whole.
    const bool isWhole = std::ranges::all_of(object.Parts().Vertices(), [this](const VERTSTC& vertex) {
        const MapObject* point = GetObjectByHandle(OBJHANDLE(ObjectKind::Point, vertex.point));
        return point && (point->IsVertexPoint() || (point->IsLive() && point->active));
    });
    return isWhole ? CQvError() : Refusal(6065, object);
}
