/*
 * Provides the socket, the listening thread and the broadcast facade for multicast.
 * EditorBroadcast needs its mode and address first, because the later Init with the port builds
 * the manager from them. Before that, its start and stop calls do nothing.
 */
#include "attic/network/MulticastManager.h"

#include <openssl/evp.h>
#include <pthread.h>

#include "attic/network/HashKey.h"
#include "core/DebugQel.h"
#include "kitlo/net/LocalNetwork.h"

namespace Qel::Quarvo {

namespace LocalNetwork = KitloCore::LocalNetwork;

int32_t GetMd5Hash(std::span<const uint8_t> bytes) {
  uint8_t digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  // MD5 yields 16 bytes and the call reports that in size, so the unused rest of the larger buffer
  // stays out of the hash.
  EVP_Digest(bytes.data(), bytes.size(), digest, &size, EVP_md5(), nullptr);
  return ByteHash(std::span(digest, size));
}

MulticastSocket::MulticastSocket(int port, const std::string& ipAddress) : _socket(port) {
  // No group is joined when traffic stays on this machine; Send then uses OWN_BROADCAST, so both
  // places must test the same condition.
  if (!LocalNetwork::IsKeptToThisMachine()) _socket.Join(MulticastIp, ipAddress);
}

bool MulticastSocket::Send(std::span<const uint8_t> data) const {
  return _socket.Send(data, LocalNetwork::IsKeptToThisMachine() ? LocalNetwork::OWN_BROADCAST : MulticastIp,
                      _socket.Port());
}

std::optional<std::span<const uint8_t>> MulticastSocket::Receive(std::chrono::milliseconds wait) {
  KitloCore::UdpSocket::Sender from;
  return _socket.Receive(from, int(wait.count()));
}

void MulticastListener::Start(std::function<void()> pass) {
  // Assigning to a std::thread that is still joinable would terminate the program, so the old
  // thread has to end first.
  Stop();
  _enabled = true;
  _listener = std::thread([this, pass = std::move(pass)] {
    pthread_setname_np(pthread_self(), "Multicast");
    while (_enabled) pass();
  });
}

void MulticastListener::Stop() {
  // The flag must fall before the join, or the loop would not end. The join waits for the current
  // pass, so pass must not call Stop itself.
  _enabled = false;
  if (_listener.joinable()) _listener.join();
}

bool OpenMulticast(std::optional<MulticastSocket>& socket, int port, const std::string& ipAddress) {
  try {
    // If the constructor throws, emplace leaves the optional empty, even if it held a socket
    // before. The return value relies on that.
    socket.emplace(port, ipAddress);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogError(std::string("Second connect: ") + failure.what());
  }
  return socket.has_value();
}

void LogMulticastFault(const std::exception& failure) { Core::DebugQel::LogWarning(failure.what()); }

// --- EditorBroadcast

IUdpBroadcast& EditorBroadcast::Init(MulticastMode mode, std::string ipAddress) {
  _mode = mode;
  _ipAddress = std::move(ipAddress);
  return *this;
}

// The interval is ignored, as each StartServer sends a single announcement.
void EditorBroadcast::Init(int port, int, ILanMessageSubscriber<LanWorldData>& subscriber) {
  _multicastWorld = std::make_unique<MulticastManager<LanWorldData>>(port, subscriber, _mode);
  _multicastWorld->Init(_ipAddress);
}

void EditorBroadcast::StartServer(const LanWorldData& worldData) {
  if (_multicastWorld) _multicastWorld->SendMessage(worldData);
}
void EditorBroadcast::StartListening() {
  if (_multicastWorld) _multicastWorld->Start();
}
void EditorBroadcast::StopListening() {
  // Also closes the socket, so listening again needs another Init with the port.
  if (_multicastWorld) _multicastWorld->Stop();
}

}  // namespace Qel::Quarvo
