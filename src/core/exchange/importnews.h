// Whether a file tells the job anything new of an object that it has. Where it does not, the object stays as it is.
#pragma once

#include "core/exchange/importrun.h"

namespace qv {

// What the centre made of the object. A colleague hands on what he got from there, too.
bool IsOfCentre(const ImportRun& run, const MapObject& received);

bool HasNews(const ImportRun& run, const MapObject& received, const MapObject& stored);

} // namespace qv
