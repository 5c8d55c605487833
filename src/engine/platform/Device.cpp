/*
 * Gathers facts about a Linux machine from system files and calls into one shared record, and
 * keeps two atomic flags about the network. Detect() fills only some fields; the others keep their
 * defaults or what Replace() put there. CheckOnline() reports a change against the stored flag,
 * while SetNetworkUse() stores the new state without raising the event.
 */
#include "engine/platform/Device.h"

#include <ifaddrs.h>
#include <malloc.h>
#include <net/if.h>
#include <sys/socket.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <thread>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
extern "C" size_t __sanitizer_get_current_allocated_bytes();  // not every compiler brings its header
#endif

namespace Qel::Engine::Device {

namespace {

DeviceInfo info;
std::atomic<bool> isOnline{false}, isNetworkAllowed{true};

// The text after `key` and the separators behind it, in the first line that begins with it.
std::string Look(const char* file, std::string_view key) {
  std::ifstream stream(file);
  for (std::string line; std::getline(stream, line);) {
    if (!line.starts_with(key)) continue;
    // PRETTY_NAME="Some System" gives Some System: the separators in front and the closing quote
    // are cut. An empty key takes the first line whole.
    size_t begin = line.find_first_not_of(" \t:=\"", key.size());
    if (begin == std::string::npos) return {};
    return line.substr(begin, line.find_last_not_of("\" \t") - begin + 1);
  }
  return {};
}

std::string FindLanguage() {
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(name);
    if (!value || !*value) continue;
    std::string tag = value;
    // de_DE.UTF-8 becomes de_DE, then de-DE. C.UTF-8 becomes C, which ends the search with en-US.
    tag = tag.substr(0, tag.find_first_of(".@"));
    if (tag == "C" || tag == "POSIX") break;
    if (size_t line = tag.find('_'); line != std::string::npos) tag[line] = '-';
    return tag;
  }
  return "en-US";
}

bool HasNetwork() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return false;
  bool isFound = false;
  for (ifaddrs* one = all; one && !isFound; one = one->ifa_next) {
    // An interface with an IP address is enough; no server is asked.
    bool isUp = (one->ifa_flags & IFF_UP) && (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK);
    isFound = isUp && one->ifa_addr && (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
  }
  freeifaddrs(all);
  return isFound;
}

}  // namespace

Event<bool> OnlineChanged;

const DeviceInfo& Info() { return info; }
void Replace(DeviceInfo replacement) { info = std::move(replacement); }

void Detect() {
  // Multiplied in 64 bits: 4194304 pages of 4096 bytes are 16384 MB, but their byte count would
  // overflow an int.
  info.SystemMemoryMb =
      static_cast<int>(int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE) / (int64_t{1024} * 1024));
  info.Processor = Look("/proc/cpuinfo", "model name");
  // hardware_concurrency() may return 0 when it cannot tell.
  info.Cores = std::max(static_cast<int>(std::thread::hardware_concurrency()), 1);
  info.Model = Look("/sys/class/dmi/id/product_name", "");
  info.System = Look("/etc/os-release", "PRETTY_NAME");
  if (utsname name; info.System.empty() && uname(&name) == 0) info.System = name.sysname;
  info.Language = FindLanguage();
}

int64_t ProcessMemoryBytes() {
  std::ifstream stream("/proc/self/statm");
  int64_t all = 0, resident = 0;
  // Both numbers count pages, hence the multiplication. An unreadable file leaves 0.
  stream >> all >> resident;
  return resident * sysconf(_SC_PAGESIZE);
}

int64_t GivenOutBytes() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  return int64_t(__sanitizer_get_current_allocated_bytes());
#else
  const auto memory = mallinfo2();
  return int64_t(memory.uordblks + memory.hblkhd);
#endif
}

bool IsOnline() { return isOnline.load(std::memory_order_relaxed); }
bool IsNetworkAllowed() { return isNetworkAllowed; }
void SetNetworkUse(bool isAllowed) {
  isNetworkAllowed = isAllowed;
  isOnline = isAllowed && HasNetwork();
}
void CheckOnline() {
  bool isNow = isNetworkAllowed && HasNetwork();
  // The exchange stores the new state before listeners hear of it, and tells whether it differs.
  if (isOnline.exchange(isNow) != isNow) OnlineChanged.Raise(isNow);
}

}  // namespace Qel::Engine::Device
