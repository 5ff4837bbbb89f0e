// What a job knows besides its objects and its drawing. Files carry all of it.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/ucs/qvucs.h"

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

struct CCityStreetsDictionary
{
    std::string city;
    std::string secondText;
    std::vector<std::string> streets;
};

// The window of the map when the job was saved.
struct JobView
{
    std::string name;
    double originX = 0;
    double originY = 0;
    double zoom = 0; // 0: the whole map
};

// By identifier: the fields and groups of an object that were changed after it was handed in, see ShapePart, too.
using ChangedParts = std::map<std::string, std::set<std::string>, std::less<>>;
inline constexpr std::string_view ShapePart = "/";

struct JobData
{
    CQvUcs ucs;
    std::string centreSystem; // the centre's coordinate system, while the job is in another one
    int mapScale = 2;         // scale bit: 1 = 1:250, 2 = 1:500, 4 = 1:1000, 8 = 1:2000, 16 = 1:5000, 32 = 1:10000

    std::string cadastralUnit;
    std::string cadastralPrecinct;
    std::string cadastralSheet;
    std::string jobIdentifier; // in the work register of the documentation centre

    std::string serviceAddress; // of the centre; with the two numbers below it binds the job to the centre
    int materialCode = 0;
    int stage = -1;
    int state = 0;
    std::string lastDecision; // see CentreState
    CQvDateTime lastExport;   // issued by the centre
    CQvDateTime lastUpdate;
    CQvDateTime lastSubmission; // the twelve-hour rule counts from here
    bool takesUpdates = false;
    bool correctsStage = false; // a rejected one: what is changed now goes into its next delivery

    std::string printStamp;
    JobView view;

    std::vector<std::string> rightsLines;
    std::vector<std::string> optionLines;
    std::vector<CCityStreetsDictionary> addresses;
    ChangedParts changedSince;              // until the job was opened, see CGDatabase::MayBeChangedSince
    std::set<std::string> drawingsHandedIn; // see handedindrawing.h
    // On work that other surveyors may have, too, see decisions.h.
    std::set<std::string> decisions;
    std::vector<RASTERSTC> rasters; // the first lies lowest
};

// Settings of the user that the database and its texts follow.
struct DatabaseSettings
{
    int coordinateDecimals = 2;
    int heightDecimals = 2;
    double checkPrecision = 0.1; // metres
    bool fullPrecision = false;
    double pointNameHeight = 1.8; // millimetres of paper
};
