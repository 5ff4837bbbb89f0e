// Computed points on their way into the job may lie where the map has some already: the surveyor decides, and sees
// which ones are meant.
#pragma once

#include <QString>

#include <optional>
#include <string>
#include <vector>

class QWidget;

namespace qv {

// The first ones, for a message.
QString FirstNames(const std::vector<std::string>& names);

// Whether these points shall be stored, too; nothing when he gives up. Without such points nobody is asked.
std::optional<bool> AskToStoreSimilar(const std::vector<std::string>& similar, QWidget* parent);

} // namespace qv
