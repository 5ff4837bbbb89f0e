// What an object shows on the map in the current scale: its name, colour, labels and symbols, all in map
// coordinates. It is derived from the object, its code and the user's placements, and never stored with the job.
//
// Building reads the database and the register only, so many threads may build at once while nothing changes them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/jobdrawing.h"
#include "core/register/coderegister.h"

#include <memory>
#include <string>
#include <vector>

// One placed symbol.
struct OBJSYMBSTC
{
    const CODEPRIMITIVESTC* primitive = nullptr;
    const def_symbol* symbol = nullptr;
    CQvPoint2 position; // unset: a row along lines, placed when drawn
    double angle = 0;   // radians from north towards east
    double scaleX = 1;
    double scaleY = 1;
    bool drawn = true;
    bool upright = false;
};

// One label.
struct OBJDESCSTC
{
    const CODEDESCSTC* definition = nullptr;
    int number = 0; // the segment, for labels that repeat along a line
    int verticalAlignment = 0;
    int horizontalAlignment = 0;
    CQvPoint2 position;
    double angle = 0;
    CQvPoint2 leader; // where a line from the label ends; unset: none
    double height = 0;
    std::string text; // at most 63 characters
    bool shown = true;
    bool automaticAngle = true;
    bool display = false;
};

// The drawn form that the object brought with it for this scale.
struct CPrimContainer
{
    std::vector<CPrimPolyline> polylines;
    std::vector<CPrimText> texts;
    std::vector<CPrimPoint> points;
    std::vector<CPrimBlock> blocks;
};

struct ObjectPresentation
{
    std::string name; // at most 63 characters
    qv::Colour colour;
    std::vector<OBJDESCSTC> labels;
    std::vector<OBJSYMBSTC> symbols;
    std::shared_ptr<const CPrimContainer> ownForm;
    bool onlyOwnForm = false; // the code's lines and symbols are not drawn
    bool blanksInterior = true;
};

namespace qv {

// The width of texts, which only a program with windows knows.
class TextMeasure
{
public:
    virtual ~TextMeasure() = default;
    // In metres, for a text of this height in metres. Called from several threads.
    virtual double Width(std::string_view text, double height) const = 0;
};

std::string BuildObjectName(const CGDatabase& database, const MapObject& object);
ObjectPresentation BuildPresentation(const CGDatabase& database, const MapObject& object);
// Without name, labels and single symbols: what is left of an object on a map of small scale.
ObjectPresentation BuildOutlinePresentation(const CGDatabase& database, const MapObject& object);

} // namespace qv
