// The program's pictures for commands, in colours that suit the window.
#pragma once

#include <QIcon>

namespace qv {

// `name` as in resources/icons, without its ending.
QIcon CommandIcon(const QString& name);

} // namespace qv
