// A place that is typed into two fields, while something beside them follows each key.
#pragma once

#include "qvcommon/base/qvpoint.h"

class QLineEdit;

namespace qv {

// Refuses keys that no number has.
void TakeNumber(QLineEdit* edit);
// Unset as long as either field holds no number.
CQvPoint2 ReadPlace(const QLineEdit* x, const QLineEdit* y);

} // namespace qv
