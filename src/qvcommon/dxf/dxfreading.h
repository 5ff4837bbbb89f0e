// Makes drawing elements of the pairs that a file has for them.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/dxf/dxfpairs.h"
#include "qvcommon/dxf/dxftransf.h"

#include <span>
#include <string_view>

namespace qv {

// Gathers the pairs of an element with its vertices, up to the one that begins the next element; the reader stands at
// that one. False when the file ends before.
bool ReadDxfElementPairs(DxfPairReader& file, std::string_view name, DxfPairs& pairs);

// Others are passed over: dimensions, say.
bool IsReadDxfEntity(std::string_view name);
// `pairs` are those behind the name of the element, with its vertices. Nothing comes of an element that this system
// does not show, nor of a text without letters. A failure names the element and holds what the file has for it.
Result<CQvDxfEntity> ReadDxfEntity(std::string_view name, const DxfPairs& pairs);

} // namespace qv

// Joins a chain to another one where their ends meet, turning them round as needed.
void AppendPointArr(QvPoints3& target, QvPoints3 source);
