/*
 * Searches by polling: Update first collects answers to the last question, then asks the next one
 * when its time has come. Ask goes through the sources by precedence. An open _socket marks the
 * time for answers, in which the service's answer is held back until Collect picks a server.
 * Results leave through Report, which halts the search until Resume or Start.
 */
#include "network/modes/HostSearch.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "core/DebugQel.h"
#include "engine/platform/Device.h"
#include "kitlo/messages/ServerSearch.h"
#include "kitlo/net/LocalNetwork.h"
#include "kitlo/net/Socket.h"
#include "kitlo/net/UdpSocket.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/settings/PrefComponent.h"

namespace Qel::Quarvo {

namespace ServerSearch = KitloCore::ServerSearch;

namespace {

constexpr std::chrono::milliseconds FOR_ANSWERS{300};

// Reads "host" or "host:port".
MultiplayerHostViewModel ReadAddress(const std::string& text, KitloCore::MultiplayerType type) {
  const size_t colon = text.rfind(':');
  MultiplayerHostViewModel host{.Host = text.substr(0, colon), .Port = ServerSearch::PORT, .MultiplayerType = type};
  if (colon != std::string::npos) std::from_chars(text.data() + colon + 1, text.data() + text.size(), host.Port);
  return host;
}

// Compares two IPv4 addresses by their numbers.
bool IsLower(const std::string& a, const std::string& b) {
  const auto parts = [](const std::string& address) {
    std::array<int, 4> numbers{};
    const char *at = address.data(), *end = at + address.size();
    for (int& number : numbers) {
      at = std::from_chars(at, end, number).ptr;
      if (at != end) ++at;
    }
    return numbers;
  };
  return parts(a) < parts(b);
}

}  // namespace

HostSearch::HostSearch(IServiceLocator& container, KitloCore::MultiplayerType type)
    : _container(container), _type(type) {}
// Defined here because the header only declares UdpSocket, and unique_ptr needs the whole type to
// delete it.
HostSearch::~HostSearch() = default;

void HostSearch::Start() {
  _isRunning = true;
  _questions = 0;
  _next = Clock::now();
}

// Keeps _questions and _next, so a server that was none has used up one of the questions.
void HostSearch::Resume() { _isRunning = true; }

void HostSearch::Stop() {
  _isRunning = false;
  _socket = nullptr;
}

void HostSearch::Update() {
  if (!_isRunning) return;
  if (_socket) Collect();
  // Collect may have reported a server and so ended the search, hence the second look at
  // _isRunning.
  if (!_isRunning || Clock::now() < _next) return;
  _next = Clock::now() + CheckHostDelay;
  // Questions go out at 0, 5 and 10 s; the fourth time, at 15 s, ends the search.
  if (++_questions <= CheckHostCount) return Ask();
  Stop();
  Failed.Raise();
}

void HostSearch::Ask() {
  if (!Engine::Device::IsNetworkAllowed()) return;
  const INetRoot* net = _container.NetRoot();
  if (net && !net->Settings().Rounds.empty()) return Report(ReadAddress(net->Settings().Rounds, _type));
  // Must come before the request to the service, because it clears _ofService.
  AskLocalNetwork();
  if (!net || !net->HasService() || !_container.RestApiClient()) return;
  _container.RestApiClient()->RequestHost({.MultiplayerType = _type},
                                          [this, life = _life.Ref()](int64_t, const MultiplayerHostViewModel& host) {
                                            // The answer may come after this object is gone, so
                                            // life is tested before any member is touched.
                                            if (life.IsOver() || !_isRunning || host.MultiplayerType != _type) return;
                                            _socket ? void(_ofService = host) : Report(host);
                                          },
                                          {});
}

void HostSearch::AskLocalNetwork() {
  try {
    _socket = std::make_unique<KitloCore::UdpSocket>();
    for (const std::string& address : KitloCore::LocalNetwork::BroadcastAddresses())
      _socket->Send(ServerSearch::Question(), address, ServerSearch::PORT);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogWarning(std::string("The local network can't be asked for a server: ") + failure.what());
    _socket = nullptr;
  }
  const std::string typed = ReadAddress(StringPrefComponent(TypedAddressKey).Get(), _type).Host;
  if (typed != std::exchange(_typedName, typed)) {
    _typed.clear();
    _lookup = {};
  }
  // A lookup still under way is kept for the next question; a finished one was emptied by get, so
  // the name is resolved anew.
  if (!typed.empty() && !_lookup.valid()) _lookup = KitloCore::LookUpAddress(typed);
  _best = _ofService = {};
  _collected = Clock::now() + FOR_ANSWERS;
}

void HostSearch::AskTyped() {
  if (!_lookup.valid() || _lookup.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  try {
    _typed = _lookup.get();
    _socket->Send(ServerSearch::Question(), _typed, ServerSearch::PORT);
  } catch (const std::exception&) {  // the name is unknown
  }
}

void HostSearch::Collect() {
  AskTyped();
  KitloCore::UdpSocket::Sender from;
  while (const auto datagram = _socket->Receive(from)) {
    const std::optional<ServerSearch::Answer> answer = ServerSearch::Read(*datagram);
    if (!answer || std::ranges::find(answer->Sorts, _type) == answer->Sorts.end()) continue;
    // A typed address replaces any other and is never replaced; otherwise the lower one wins.
    // Answers from .10, .9 and a typed .20 end with .20.
    if (_best.Host.empty() || (_best.Host != _typed && (from.Address == _typed || IsLower(from.Address, _best.Host))))
      _best = {.Host = from.Address, .Port = answer->Port, .MultiplayerType = _type};
  }
  if (Clock::now() < _collected) return;
  _socket = nullptr;
  if (_best.Host.empty()) _best = std::exchange(_ofService, {});
  if (!_best.Host.empty()) Report(std::exchange(_best, {}));
}

void HostSearch::Report(const MultiplayerHostViewModel& host) {
  // Stops first, so that a listener of Found can call Resume or Start without being undone.
  Stop();
  Found.Raise(host);
}

}  // namespace Qel::Quarvo
