// Asks the system for a route to the internet.

#include "qvcommon/files/processes.h"

#ifdef __unix__

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// Connecting a datagram socket chooses a route and sends nothing.
template <typename Address>
bool HasRoute(const Address& address, int family)
{
    const int connection = socket(family, SOCK_DGRAM, 0);
    if (connection < 0)
        return false;
    const bool found = connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(connection);
    return found;
}

} // namespace

bool IsInternetAvailable()
{
    // Root name servers: no company or home network has them inside, so only a default route leads there.
    sockaddr_in v4{};
    v4.sin_family = AF_INET;
    v4.sin_port = htons(80);
    inet_pton(AF_INET, "198.41.0.4", &v4.sin_addr);
    sockaddr_in6 v6{};
    v6.sin6_family = AF_INET6;
    v6.sin6_port = htons(80);
    inet_pton(AF_INET6, "2001:503:ba3e::2:30", &v6.sin6_addr);
    return HasRoute(v4, AF_INET) || HasRoute(v6, AF_INET6);
}

#else

// The request itself will tell.
bool IsInternetAvailable()
{
    return true;
}

#endif
