// What becomes of the surveyor's work on an object when the centre sends a newer version of it.
//
// Three versions decide: the one that the centre told last (the object's original version), the one that it sends now,
// and the surveyor's. What differs between the first and the last is his own and stays:
//   data, shape   where the centre left them as they were; he sees both versions, and may choose otherwise
//   labels        always
//   relations     always; they are tied when all objects of an update are there, see ImportedTies
// What was handed in, accepted, changed since or taken back counts otherwise: see the tables of exportmarks.h.
// Everything else comes from the centre. Its new version is the one to go back to from then on, and what differs from
// it is marked as changed.
//
// The work of another surveyor (JoinWork) is compared in the same way, with the version that both began with in the
// place of the centre's last one:
//   only one of them changed a part    his counts
//   both changed it                    the surveyor chooses; his own stays where it is the younger one
//   nobody knows what they began with  all that differs counts as changed by both
//   labels that both moved             stand where the younger version has them; nobody is asked
#pragma once

#include "core/database/exportmarks.h"
#include "core/editing/versionmerge.h"

namespace qv {

// Where each part of an object comes from when two versions of it meet.
struct Proposal
{
    Version code = Version::Received;
    Version shape = Version::Received;
    std::vector<std::optional<Version>> values = {}; // as the merge lists them; not said: the one that there is
    bool isAsked = false;                            // both changed the same: the surveyor has to choose
};
// Part by part, what only one side changed since `common` comes from there. None: nobody knows what both began with.
// Changes nothing.
Proposal Decide(const CGDatabase& database, const VersionMerge& merge, const MapObject* common,
                const MeetingRule& rule);

// What another surveyor of the same job made of an object.
struct ColleaguesVersion
{
    MapObject object;
    const MapObject* before = nullptr; // what both began with; none where nobody can tell
    // He changed it before the surveyor did: where both changed the same, the surveyor's stays.
    bool isOlder = false;
    bool isOfOlderMap = false; // the job has a newer version of the centre
};
// Puts both works together, and asks where both changed the same and the colleague's is the younger version. `store`
// gets the result, which may stand on points that go after this. It is not called when nothing of his comes: the job
// has it already, the surveyor has gone on from there, or prefers his own.
CQvError JoinWork(CGDatabase& database, OBJHANDLE stored, ColleaguesVersion theirs, const MergeChooser& choose,
                  const std::function<CQvError(MapObject)>& store);

// What the surveyor changed himself and the centre may not have yet: more than others did by tying their objects to it.
bool HasOwnWork(const MapObject& stored);
// Whether a newer version of the centre may ask him to choose. Arranged labels and symbols, and ties, join it unasked.
bool MayAskAboutUpdate(const MapObject& stored);

// Code, shape, values and reasons for having none; labels and relations don't count.
bool HasSameData(const CGDatabase& database, const MapObject& a, const MapObject& b, double tolerance = 0);

// The centre sends back what it was handed, in whole centimetres.
bool IsAsHandedIn(const CGDatabase& database, const MapObject& current, const MapObject& received);

// Against the original version, when that is what the centre has.
void MarkWhatDiffers(CGDatabase& database, OBJHANDLE object);
// The same after somebody else changed the object: the centre has not answered meanwhile.
void MarkWhatOthersChanged(CGDatabase& database, OBJHANDLE object);

} // namespace qv

// Nobody is asked when there is nothing to choose, or when the centre has removed the object. Gives where the object is
// from then on: one that became something of another kind has a new handle. Its relations and marks stay as they were
// until these are settled, too.
qv::Result<OBJHANDLE> MergeObjectData(CGDatabase& database, OBJHANDLE current, MapObject received,
                                      const MergeChooser& choose);
