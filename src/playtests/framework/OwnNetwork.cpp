/*
 * Moves the process into a network namespace of its own and switches on the loopback interface
 * there, which is down in a new namespace. If a step fails, one line goes to stderr and the
 * program carries on.
 */
#include "playtests/framework/OwnNetwork.h"

#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "kitlo/net/Socket.h"

namespace Qel::Quarvo::PlayTests {

static bool Leave() {
  if (unshare(CLONE_NEWNET) == 0) return true;
  // Only root may leave the network. Others first become the root of a user namespace, in which they keep their name.
  const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
  if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
  const auto write = [](const char* file, const std::string& text) {
    return bool(std::ofstream(file) << text << std::flush);
  };
  // The kernel lets an ordinary user write gid_map only after setgroups is denied. Each map has
  // one entry, such as "1000 1000 1".
  return write("/proc/self/setgroups", "deny") && write("/proc/self/uid_map", user + " " + user + " 1") &&
         write("/proc/self/gid_map", group + " " + group + " 1");
}

void EnterOwnNetwork() {
  ifreq loopback{};
  std::strcpy(loopback.ifr_name, "lo");
  loopback.ifr_flags = IFF_UP | IFF_RUNNING;
  const bool hasLeft = Leave();
  // Opened after Leave, since a socket belongs to the namespace in which it was made.
  const KitloCore::Socket socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
  if (!hasLeft || ioctl(socket.Handle(), SIOCSIFFLAGS, &loopback) != 0)
    std::fprintf(stderr, "The play tests have no network of their own: %s\n", std::strerror(errno));
}

}  // namespace Qel::Quarvo::PlayTests
