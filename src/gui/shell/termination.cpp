#include "gui/shell/termination.h"

#ifdef __unix__

#include <QSocketNotifier>

#include <array>
#include <csignal>
#include <unistd.h>
#include <utility>

namespace {

constexpr std::array endings = {SIGTERM, SIGHUP, SIGINT};

// A signal may come in the middle of anything, so its handler only writes into a pipe that the event loop reads.
std::array<int, 2> signalPipe = {-1, -1};

void TellEventLoop(int)
{
    const char sign = 1;
    [[maybe_unused]] const auto ignored = write(signalPipe[1], &sign, 1);
}

} // namespace

qv::Termination::Termination(QObject* parent) : QObject(parent)
{
    if (signalPipe[0] != -1 || pipe(signalPipe.data()) != 0)
        return;
    auto* reader = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, this);
    connect(reader, &QSocketNotifier::activated, this, [this, reader] {
        reader->setEnabled(false);
        emit requested();
    });
    for (const int one : endings)
        std::signal(one, TellEventLoop);
}

qv::Termination::~Termination()
{
    for (const int one : endings)
        std::signal(one, SIG_DFL);
    for (int& end : signalPipe)
        close(std::exchange(end, -1));
}

#else

// Elsewhere the desktop tells every program itself.
qv::Termination::Termination(QObject* parent) : QObject(parent) {}
qv::Termination::~Termination() = default;

#endif
