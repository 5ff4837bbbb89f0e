// Tells, in grey, what the user does first to get rows into a list. For lists that the user fills.
#pragma once

#include <QString>

class QAbstractItemView;

namespace qv {

// `blankRows` stand in the list from the start, to be typed into.
void HintWhileEmpty(QAbstractItemView& list, const QString& hint, int blankRows = 0);

} // namespace qv
