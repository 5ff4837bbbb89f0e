#include "qvcommon/base/freememory.h"

#include <cstdlib> // tells which library this is

#ifdef __GLIBC__
#include <malloc.h>
#endif

void qv::ReturnFreeMemory()
{
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}
