// Computed points on their way into the job may lie where the map has one already.
#pragma once

#include <QString>

#include <optional>
#include <string>
#include <vector>

class QWidget;

namespace qv {

// The first ones, for a message.
QString FirstNames(const std::vector<std::string>& names);

// Whether such points shall be stored, too; nothing when the surveyor gives up. Without any he is not asked.
std::optional<bool> AskToStoreSimilar(bool areThere, QWidget* parent);

} // namespace qv
