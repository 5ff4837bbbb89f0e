/*
 * Hands the arguments to Run, prints its message if there is one, and returns its exit code.
 */
#include "inimerge.h"
#include "qvcommon/text/qttext.h"

#include <cstdio>

int main(int argc, char** argv)
{
    const inimerge::Outcome outcome = inimerge::Run({argv + 1, argv + argc});
    if (!outcome.message.empty())
        std::puts(ToQt(outcome.message).toLocal8Bit().constData());
    return int(outcome.code);
}
