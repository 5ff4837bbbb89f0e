/*
 * Fills the gaps in the data of the open job from those of an imported file and returns the
 * result. The ucs, the cadastral place and the address list are treated apart from each other, and
 * what the job has already stays.
 */
#include "core/exchange/jobafterimport.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

using Places = std::vector<CCityStreetsDictionary>;

// A colleague's list may be older than the job's, or lack villages of another delivery.
void AddMissing(Places& own, const Places& ofFile)
{
    // Collected aside, so that the search sees the job's own places only. A new place that the
    // file lists twice comes in twice, in the file's order.
    Places missing;
    for (const CCityStreetsDictionary& place : ofFile) {
        // Searched from the end: where the job has a place twice, the streets must go to the one
        // that counts.
        const auto known = std::ranges::find_if(own.rbegin(), own.rend(), [&](const CCityStreetsDictionary& one) {
            return qv::EqualNoCase(one.city, place.city) && qv::EqualNoCase(one.secondText, place.secondText);
        });
        if (known == own.rend()) {
            missing.push_back(place);
            continue;
        }
        for (const std::string& street : place.streets)
            if (std::ranges::none_of(known->streets,
                                     [&](const std::string& one) { return qv::EqualNoCase(one, street); }))
                known->streets.push_back(street);
    }
    // Of two places with one name the last one counts.
    own.insert(own.begin(), missing.begin(), missing.end());
}

} // namespace

JobData qv::JobAfterImport(JobData own, const JobData& ofFile)
{
    if (own.ucs.GetName().empty())
        own.ucs = ofFile.ucs;
    // One filled field is enough to keep all three as they are.
    if (own.cadastralUnit.empty() && own.cadastralPrecinct.empty() && own.cadastralSheet.empty()) {
        own.cadastralUnit = ofFile.cadastralUnit;
        own.cadastralPrecinct = ofFile.cadastralPrecinct;
        own.cadastralSheet = ofFile.cadastralSheet;
    }
    AddMissing(own.addresses, ofFile.addresses);
    return own;
}
