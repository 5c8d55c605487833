// Sockets that close themselves, and the words for their failures.
#pragma once

#include <functional>
#include <future>
#include <string>
#include <utility>

struct sockaddr_in;

namespace Qel::KitloCore {

class Socket {
 public:
  Socket() = default;
  explicit Socket(int handle) : _handle(handle) {}
  Socket(Socket&& other) noexcept : _handle(std::exchange(other._handle, -1)) {}
  Socket& operator=(Socket&& other) noexcept {
    std::swap(_handle, other._handle);
    return *this;
  }
  ~Socket();

  int Handle() const { return _handle; }
  explicit operator bool() const { return _handle >= 0; }
  // Ends the connection for both sides and wakes a thread that waits in a call on it. The handle stays taken until the
  // destructor, so that no other thread meets a stranger's socket under its number. "OK" or what went wrong.
  std::string Shutdown() const;

 private:
  int _handle = -1;
};

std::string SocketError(int code);                     // the text for an errno
[[noreturn]] void ThrowSocketError(const char* call);  // std::runtime_error for the present errno
// The IPv4 address of a host; throws std::runtime_error. Kept to this machine, it knows no name but "localhost".
sockaddr_in ResolveAddress(const std::string& host, int port);
// The address of a host in digits, when it is ready: the search for a name may take half a minute, and nobody has to
// wait for its end.
std::future<std::string> LookUpAddress(const std::string& host);
// The address of a host as above. Throws soon after the answer is no longer wanted.
sockaddr_in ResolveAddress(const std::string& host, int port, const std::function<bool()>& isWanted);
void PrepareConnection(const Socket& socket);  // sets no-delay, the send buffer and the time-out for lost peers
void ConfineConnection(const Socket& socket);  // before connecting: binds it to 127.0.0.1 when kept to this machine

}  // namespace Qel::KitloCore
