#include "core/database/faults.h"

#include "core/coretext.h"

CQvError qv::ErasedObject(std::source_location where)
{
    return CQvError(CoreText(1160)).SetErrFileAndLine(where);
}
