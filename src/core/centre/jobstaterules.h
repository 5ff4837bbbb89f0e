// What it means for a job that the documentation centre reports another stage or state of it.
#pragma once

#include "core/database/exportmarks.h"
#include "core/database/jobdata.h"

#include <string>

class CGDatabase;

namespace qv {

struct CentreState
{
    int stage = -1; // none
    int state = 0;  // see JobState
    // The time of a rejection, or else a digest of its reason. Until the centre has registered the corrected package it
    // repeats the old rejection; another one has the same numbers.
    std::string decision = {};

    friend bool operator==(const CentreState&, const CentreState&) = default;
};

// For the user; empty for a state that the centre does not have.
const char* GetKergStateName(int state);
bool IsRejected(const CentreState& state);
CentreState LastState(const JobData& job);

// What a report of the centre leads to, in the order of the fields.
struct StateReaction
{
    bool isAccepted = false;        // all that was handed in
    bool asksForCorrection = false; // the user says whether the stage is corrected now
    bool endsSubmission = false;    // the centre has the export, or has answered it
    bool isUndelivered = false;     // nobody has registered the export in time; the user hears of it
    bool endsCorrection = false;
};

// The first state that a job gets changes nothing but the state.
StateReaction ReactToState(const CentreState& known, const CentreState& reported, const CQvDateTime& submission,
                           const CQvDateTime& now);

// Questions and messages of a reaction.
std::string CorrectionQuestion(int state);
std::string LateDeliveryMessage(int officeIndex);

// What happened to the stage, for an object in it.
void MarkAfter(CGDatabase& database, OBJHANDLE object, StageEvent event);

// Stores the state and carries the reaction out; `corrects` is the user's answer.
void ApplyState(CGDatabase& database, const CentreState& reported, const StateReaction& reaction, bool corrects);

} // namespace qv
