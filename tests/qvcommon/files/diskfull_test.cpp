// What the user reads when a file cannot be written to its end.
#include "qvcommon/files/safefile.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#ifdef __unix__
#include <csignal>
#include <cstring>
#include <sys/resource.h>

TEST(SafeFile, SaysWhyOnlyAPartWasWritten)
{
    const QTemporaryDir folder;
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{100'000, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const CQvError error = qv::WriteWholeFile(folder.path().toStdString() + "/large", std::string(1'000'000, 'x'));
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_EQ(error.GetExplanation(), std::strerror(EFBIG));
}

#endif
