/*
 * Decides which server address the game talks to. IP returns the chosen balancer, or the address
 * of the server type while there are no balancers. A new list goes in through
 * SetInfrastructureMap, and EndReadingMap follows, because setting the list puts the index back to
 * 0 and would undo the choice. Repeated network errors move on to the next balancer.
 */
#include "services/hosts/HostResolver.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "engine/net/Http.h"
#include "engine/platform/Device.h"
#include "helpers/game/PlayerCodes.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// The address without a slash at its end. Empty for unencrypted addresses, because passwords are sent there.
std::string Trusted(std::string address) {
  while (address.ends_with('/')) address.pop_back();
  return Engine::Http::IsTrustworthy(address) ? address : std::string();
}

}  // namespace

HostResolver::HostResolver(const OnlineSettings& settings, const IUserData& user) : _settings(settings), _user(user) {
  const PrefsManager& prefs = PrefsManager::I();
  // An override in the settings wins, and the stored preferences are then not used.
  if (!settings.Override.empty()) {
    _type = Quarvo::ServerType::Custom;
    _customUrl = settings.Override;
    return;
  }
  const auto stored = Quarvo::ServerType(prefs.ServerType.Get());
  // A stored number that names no server type is ignored, so the default stays.
  if (!KitloCore::NameOf(stored).empty()) _type = stored;
  _customUrl = prefs.CustomServerUrl.Get();
}

std::string HostResolver::IP() const {
  if (!Engine::Device::IsNetworkAllowed()) return {};
  return _balancers.empty() ? DefaultUrl() : _balancers[_serverIndex];
}

std::string HostResolver::DefaultUrl() const {
  switch (_type) {
    case Quarvo::ServerType::Release:
      return Trusted(_settings.Servers.Release);
    case Quarvo::ServerType::Develop:
      return Trusted(_settings.Servers.Develop);
    case Quarvo::ServerType::Localhost:
      return Trusted(_settings.Servers.Localhost);
    case Quarvo::ServerType::Custom:
      return Trusted(_customUrl);
  }
  return {};
}

void HostResolver::SetServerType(Quarvo::ServerType type) {
  if (type == _type || KitloCore::NameOf(type).empty()) return;
  _type = type;
  ResetInfrastructureMap();
  ServerChanged.Raise();
}

void HostResolver::SetCustomServerUrl(const std::string& address) {
  if (address == _customUrl) return;
  _customUrl = address;
  // The address is kept for later, but while another type is in use nothing changes for listeners.
  if (_type != Quarvo::ServerType::Custom) return;
  ResetInfrastructureMap();
  ServerChanged.Raise();
}

void HostResolver::EndReadingMap() {
  SelectBalancer();
  // The choice and this flag come before the event, so that listeners already see the final
  // address.
  _isReadingMap = false;
  Ready.Raise();
}

void HostResolver::SetInfrastructureMap(std::vector<std::string> balancers) {
  // Addresses that fail the check become empty and are removed before the list is used, so an
  // index cannot lead to one.
  for (std::string& address : balancers) address = Trusted(std::move(address));
  std::erase(balancers, "");
  _balancers = std::move(balancers);
  _serverIndex = 0;
  _networkErrorsCount = 0;
}

void HostResolver::SelectBalancer() {
  const auto count = int64_t(BalancersCount());
  const std::string key = _user.PlayerPublicKey();
  _serverIndex = key.empty() ? size_t(Core::RandomManager::Next(0, int(count)))
                             : size_t((CodePlayerId(key).value_or(0) % count + count) % count);
}

void HostResolver::OnNetworkError(const std::string& address) {
  const std::string current = IP();
  // Late errors from a balancer that was already left do not count against the current one.
  if (current.empty() || !address.starts_with(current)) return;
  if (++_networkErrorsCount >= NetworkErrorsThreshold) SwitchBalancer();
}

void HostResolver::SwitchBalancer() {
  const size_t next = (_serverIndex + 1) % BalancersCount();
  // With a single balancer the next one is the same, so there is nothing to switch to.
  if (next == _serverIndex) return;
  _serverIndex = next;
  _networkErrorsCount = 0;
}

}  // namespace Qel::Quarvo
