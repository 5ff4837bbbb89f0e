// Lets the Tab key go through a window as it is read, in whatever order its controls were created.
#pragma once

class QWidget;

namespace qv {

void TabAlongLayout(QWidget& window);

} // namespace qv
