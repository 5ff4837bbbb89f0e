// A stage that has passed the centre's check. That is said of the job, whoever of its surveyors handed in, and many a
// centre checks twice and puts the stage into its map only after the second time. So after each check nothing but the
// map tells whether his work was taken:
//
//     the centre's newer versions    what he handed in
//     have nothing of it             stays handed in. It is on its way, or a colleague's work has passed: nobody can
//                                    tell, so he hears that the map lacks it.
//     have something of it           What came is accepted. The rest was not taken: it stays handed in, and is named.
//                                    So does what came without it: with another field changed, for the work of a
//                                    colleague.
//
// What is handed in goes into each further package until it is accepted, so that none of this can lose it.
#pragma once

#include "core/exchange/importedobject.h"

#include <string>
#include <vector>

namespace qv {

// What was handed in when all that the centre has said since is that the stage has passed.
std::vector<OBJHANDLE> FindPassed(const CGDatabase& database);

// Whether the centre's newer version has something that was changed here before it was handed in. Others may have
// changed the object, too.
bool HasWorkOfStage(const CGDatabase& database, const MapObject& handedIn, const ImportedObject& received);

// Whether all that was changed here stands in that version as it was before: somebody else's work has come, and this
// has not been taken. What the centre has corrected lacks nothing.
bool LacksWorkOfStage(const CGDatabase& database, const MapObject& handedIn, const ImportedObject& received);

// For the surveyor, behind other news, while the map has nothing of the stage; empty for none.
std::string AwaitedText(std::size_t objects);

} // namespace qv
