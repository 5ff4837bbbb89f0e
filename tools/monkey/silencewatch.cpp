#include "silencewatch.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <tuple>
#include <utility>
#ifdef __unix__
#include <csignal>
#include <execinfo.h>
#include <unistd.h>
#endif

namespace {

// Milliseconds without an event.
constexpr qint64 longestSilence = 200; // the user begins to wonder
constexpr qint64 hangs = 120'000;
constexpr qint64 betweenLooks = 40;

qint64 Now()
{
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

#ifdef __unix__

// Where the window's thread was at each look of the present silence.
struct Place
{
    std::array<void*, 60> frames;
    int count = 0;
};
std::array<Place, 12> places;
std::atomic<int> looks = 0;

void NotePlace(int)
{
    if (const int look = looks; look < int(places.size())) {
        Place& place = places[std::size_t(look)];
        place.count = backtrace(place.frames.data(), int(place.frames.size()));
        looks = look + 1;
    }
}

void TellPlaces()
{
    for (int look = 0; look < looks; ++look) {
        std::printf("look %d\n", look);
        std::fflush(stdout);
        const Place& place = places[std::size_t(look)];
        backtrace_symbols_fd(place.frames.data(), place.count, STDOUT_FILENO);
    }
}

// While the event loop is away, nothing moves on the screen, and nobody can stop the program.
void WatchSilence(const std::stop_token& stop, const std::atomic<qint64>& lastBeat, pthread_t window)
{
    for (; !stop.stop_requested(); usleep(betweenLooks * 1000))
        if (const qint64 silence = Now() - lastBeat; silence > hangs) {
            TellPlaces();
            pthread_kill(window, SIGABRT);
        } else if (silence > betweenLooks)
            pthread_kill(window, SIGUSR1);
}

#endif

// Milliseconds that this thread worked, and that it could have worked but for other programs.
std::pair<qint64, qint64> ProcessorTime()
{
    long long worked = 0;
    long long queued = 0;
    if (std::FILE* file = std::fopen("/proc/thread-self/schedstat", "r")) {
        if (std::fscanf(file, "%lld %lld", &worked, &queued) != 2)
            worked = queued = 0;
        std::fclose(file);
    }
    return {worked / 1'000'000, queued / 1'000'000};
}

} // namespace

SilenceWatch::SilenceWatch(std::function<QString()> tellAction) : tellAction_(std::move(tellAction)), lastBeat_(Now())
{
    std::tie(worked_, queued_) = ProcessorTime(); // starting the program is no silence
    connect(&clock_, &QTimer::timeout, this, &SilenceWatch::Beat);
    clock_.start(10);
#ifdef __unix__
    // The first call takes memory, which a signal in the middle of taking some would wait for in vain.
    void* first = nullptr;
    (void)backtrace(&first, 1);
    std::signal(SIGUSR1, NotePlace);
    watcher_ = std::jthread(WatchSilence, std::cref(lastBeat_), pthread_self());
#endif
}

void SilenceWatch::Beat()
{
    const qint64 now = Now();
    const qint64 silence = now - lastBeat_.exchange(now);
    const auto [worked, queued] = ProcessorTime();
    // A busy machine is no fault of the program.
    if (silence - (queued - queued_) > longestSilence) {
        std::printf("silent for %lld ms (worked %lld, waited for other programs %lld): %s\n",
                    static_cast<long long>(silence), static_cast<long long>(worked - worked_),
                    static_cast<long long>(queued - queued_), qPrintable(tellAction_()));
#ifdef __unix__
        TellPlaces();
#endif
    }
#ifdef __unix__
    looks = 0;
#endif
    worked_ = worked;
    queued_ = queued;
}
