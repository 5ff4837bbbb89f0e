// The tie between a job and the documentation centre, and the rights that the centre gives in a data file.
#pragma once

#include "core/database/jobdata.h"
#include "qvcommon/base/qverror.h"

#include <span>
#include <string>

class CGCodeRegister;

// What the centre told last of a job, as far as it matters here. The numbers stand in files.
struct JobState
{
    enum : int
    {
        Unknown = 0,
        VerificationPassed = 1, // the first of two checks; some centres have no other
        VerificationFailed = 2,
        InVerification = 3,
        ControlPassed = 4,
        ControlFailed = 5,
        InControl = 6,
        NothingHandedIn = 7,
        Closed = 8
    };
};

// The job belongs to a survey work that the centre keeps.
bool IsBoundToJob(const JobData& job);
// The centre found faults in the last stage, which the surveyor now corrects.
bool IsRejected(int stage, int state);
bool IsRejected(const JobData& job);
// The job was carried into another coordinate system: what it has must not get onto the centre's map, nor the other
// way.
CQvError CheckSystemOfCentre(const JobData& job);
// An error that says why the centre's changes cannot be taken over automatically.
CQvError CanAutoUpdate(const JobData& job);

// What every print of a job of the office says, unless the centre gave the job a text of its own.
std::string UsualPrintStamp(int officeIndex);

// False for a time far ahead, which a centre gives only by mistake. Nothing is older than such a time, so whoever
// trusted it would refuse every later update.
bool IsPossibleTime(const CQvDateTime& time);

// Lines such as "K=GESDZI=3" (a code) or "G=Budynki=1" (a table) replace all rights; without lines they stay.
void ApplyCodeRights(CGCodeRegister& codes, std::span<const std::string> rightsLines);
