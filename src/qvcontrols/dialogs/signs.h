// The signs of message boxes, drawn so that they are crisp in every size.
#pragma once

#include "qvcontrols/dialogs/messagebox.h"

#include <QPixmap>

namespace qv {

QPixmap SignPicture(QvIcon icon, int size, qreal pixelRatio);

} // namespace qv
