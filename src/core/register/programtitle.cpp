/*
 * Formats a version as in "19.3.0" and joins the program name to an office's phrase without adding
 * a space.
 */
#include "core/register/programtitle.h"

#include "core/register/offices.h"
#include "qvcommon/text/format.h"

std::string qv::ProgramVersion::Text() const
{
    return Format("%d.%d.%d", major, minor, build);
}

std::string qv::ProgramTitle(int officeIndex)
{
    return std::string(ProgramName) + GetOffice(officeIndex).phrase;
}
