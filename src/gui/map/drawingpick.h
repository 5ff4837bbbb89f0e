// Lets the user point at elements of the job's own drawing, the lines of a sheet frame for one.
#pragma once

#include "core/database/jobdrawing.h"

#include <QPointer>
#include <QString>

#include <functional>
#include <string>
#include <vector>

class CTesseraView;

namespace qv {

struct DrawingPick
{
    QString prompt;
    PRIMHANDLE::Kind kind;
    std::string layer;
    // What lies under the first click that meets any; the pick is over by then.
    std::function<void(const std::vector<PRIMHANDLE>&)> picked;
    std::function<void()> ended; // in any case, first
};

// The drawing must live until the pick is over.
void PickFromDrawing(CTesseraView& view, const JobDrawing& drawing, QObject* owner, DrawingPick pick);

} // namespace qv
