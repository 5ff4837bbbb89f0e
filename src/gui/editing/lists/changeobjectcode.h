// Gives objects another code, which the user picks.
#pragma once

#include "gui/shell/tesseradoc.h"
#include "qvcommon/base/result.h"

class QWidget;

// Gives those that were changed. Objects of several kinds have no code in common; those that may not be edited stay as
// they are.
qv::Result<std::vector<OBJHANDLE>> ChangeObjectsCode(CTesseraDoc& document, const std::vector<OBJHANDLE>& objects,
                                                     QWidget* parent = nullptr);

namespace qv {

class Workplace;

void RegisterCodeChange(qv::Workplace& place);

} // namespace qv
