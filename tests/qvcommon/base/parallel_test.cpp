// Long work on a machine that gives no further thread: a limit of the user, say, or the end of the memory.
#ifdef __linux__

#include "qvcommon/base/parallel.h"

#include <gtest/gtest.h>
#include <numeric>
#include <pthread.h>
#include <vector>

namespace {

class NoFurtherThreads
{
public:
    NoFurtherThreads()
    {
        pthread_getattr_default_np(&usual_);
        pthread_attr_t impossible = usual_;
        pthread_attr_setstacksize(&impossible, std::size_t(1) << 48); // more than any process can have
        pthread_setattr_default_np(&impossible);
    }
    ~NoFurtherThreads() { pthread_setattr_default_np(&usual_); }
    NoFurtherThreads(const NoFurtherThreads&) = delete;
    NoFurtherThreads& operator=(const NoFurtherThreads&) = delete;

private:
    pthread_attr_t usual_;
};

} // namespace

TEST(Parallel, WorkIsDoneWithTheThreadsThatThereAre)
{
    const NoFurtherThreads limit;
    ASSERT_THROW(std::thread([] {}), std::system_error);
    std::vector<int> done(1000);
    EXPECT_TRUE(qv::ForBlocks(done.size(), 10, [&](std::size_t begin, std::size_t end) {
        std::fill(done.begin() + std::ptrdiff_t(begin), done.begin() + std::ptrdiff_t(end), 1);
    }));
    EXPECT_EQ(std::accumulate(done.begin(), done.end(), 0), 1000);
    EXPECT_TRUE(qv::RunAside([&] { done.clear(); }, [] { return true; }));
    EXPECT_TRUE(done.empty());
}

#endif
