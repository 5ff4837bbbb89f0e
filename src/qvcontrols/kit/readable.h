// Colours of texts that tell something, made so that they can be read on light and on dark windows.
#pragma once

#include <QColor>

class QPalette;
class QWidget;

namespace qv {

QColor Readable(const QColor& colour, const QPalette& ground);

// What stands in the field is shown in red, until it is right.
void MarkFault(QWidget& field, bool isFaulty);

} // namespace qv
