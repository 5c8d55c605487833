/*
 * Sends a random word of its own to the group at a fixed rhythm and waits to hear it again. Read
 * is one pass of the listener thread and does receiving, sending and the silence check in turn. If
 * the word stays away too long, a job tells the subscriber.
 */
#include "attic/network/MulticastUdpStateManager.h"

#include <algorithm>

#include "core/jobs/IThreadProcessor.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo {

using std::chrono::steady_clock;

static std::vector<uint8_t> OwnWord() {
  const std::string text = KitloCore::Guid::NewGuid().ToString();
  return {text.begin(), text.end()};
}

MulticastUdpStateManager::MulticastUdpStateManager(Core::IThreadProcessor& jobs, int port,
                                                   IUdpStateListener& subscriber, bool disabled, Rhythm rhythm)
    : _jobs(jobs), _port(port), _subscriber(subscriber), _rawGuid(OwnWord()), _disabled(disabled), _rhythm(rhythm) {}

void MulticastUdpStateManager::Init(const std::string& ipAddress) {
  _ipAddress = ipAddress;
  if (!_disabled && !ipAddress.empty()) OpenMulticast(_socket, _port, ipAddress);
}

void MulticastUdpStateManager::Start() {
  if (!_socket) return;
  // The word is due at once, and silence counts from the start rather than from a zero time.
  _lastStateTimestamp = _nextWord = steady_clock::now();
  _listener.Start([this] { Read(); });
}

void MulticastUdpStateManager::Read() {
  // The wait never exceeds the rhythm, so a short Word period is not delayed by a quiet network.
  const auto datagram = _socket->Receive(std::min(_rhythm.Word, std::chrono::milliseconds(50)));
  const auto now = steady_clock::now();
  // Other senders may use the same group, so only an exact copy of the own word counts.
  if (datagram && std::ranges::equal(*datagram, _rawGuid)) _lastStateTimestamp = now;
  if (now >= _nextWord) {
    _nextWord = now + _rhythm.Word;
    _socket->Send(_rawGuid);
  }
  if (now - _lastStateTimestamp <= _rhythm.Silence) return;
  // Restarts the count, so lasting silence is reported about every 15 s by default, not in each
  // pass.
  _lastStateTimestamp = now;
  // Stop does not withdraw a job already queued, so this object and the subscriber must outlive
  // it.
  _jobs.AddTask([this] { _subscriber.OnUdpStateChanged(false); }, Core::Priority::Low);
}

void MulticastUdpStateManager::Stop() {
  // The thread uses _socket without a check, so it must end before the socket goes.
  _listener.Stop();
  _socket.reset();
}

void MulticastUdpStateManager::Restart() {
  Stop();
  // Needed because Stop closed the socket; without a new one Start returns at once.
  Init(_ipAddress);
  Start();
}

}  // namespace Qel::Quarvo
