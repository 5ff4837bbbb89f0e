// Computed points on their way into the job may be there already: the surveyor decides, and sees which ones are meant.
#pragma once

#include "core/checks/twinpoints.h"
#include "core/editing/correctedpoints.h"

#include <QString>

#include <optional>
#include <string>
#include <vector>

class QWidget;

namespace qv {

// The first ones, for a message.
QString FirstNames(const std::vector<std::string>& names);

// Whether the points that the map has in other places shall move, with what stands on them; nothing when he gives up
// storing. Without such points nobody is asked.
std::optional<bool> AskToMovePoints(const CGDatabase& database, std::vector<MisplacedPoint> misplaced, QWidget* parent);

// Whether the points that stand in their places shall get the accuracy of the new result; as above.
std::optional<bool> AskToRenewAccuracy(const std::vector<std::string>& points, QWidget* parent);

// Whether these points shall be stored, too; nothing when he gives up. Without such points nobody is asked.
std::optional<bool> AskToStoreSimilar(const TwinPoints& similar, QWidget* parent);

} // namespace qv
