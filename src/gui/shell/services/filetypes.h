// The kinds of data files as a question for a file offers them.
#pragma once

#include "core/exchange/fileformats.h"
#include "qvcontrols/dialogs/filedialog.h"

namespace qv {

std::vector<QvFileType> FileTypesFor(FileUse use);
// One type that shows the files of all the others.
QvFileType AllOf(const QString& text, const std::vector<QvFileType>& types);

} // namespace qv
