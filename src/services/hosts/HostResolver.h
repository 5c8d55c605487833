// Chooses the server of the online service: from a list, by the player's key, and after some calls without an answer
// the next one. Without a list there is one address for each type of server. Main thread.
#pragma once

#include <string>
#include <vector>

#include "shell/ports/IHostResolver.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Quarvo {

class IUserData;

class HostResolver final : public IHostResolver {
 public:
  static constexpr int NetworkErrorsThreshold = 3;  // calls without an answer

  HostResolver(const OnlineSettings& settings, const IUserData& user);

  bool IsReady() const override { return !_isReadingMap; }
  std::string IP() const override;
  void OnNetworkError(const std::string& address) override;

  Quarvo::ServerType ServerType() const override { return _type; }
  void SetServerType(Quarvo::ServerType type) override;
  std::string CustomServerUrl() const override { return _customUrl; }
  void SetCustomServerUrl(const std::string& address) override;
  Engine::Event<> ServerChanged;  // the settings name another server

  // Calls to the service wait from BeginReadingMap to EndReadingMap, while the list of servers is read.
  void BeginReadingMap() { _isReadingMap = true; }
  void EndReadingMap();
  void SetInfrastructureMap(std::vector<std::string> balancers);
  void SetSingleHost(const std::string& host) { SetInfrastructureMap({host}); }
  void ResetInfrastructureMap() { SetInfrastructureMap({}); }
  size_t BalancersCount() const { return _balancers.empty() ? 1 : _balancers.size(); }
  void SelectBalancer();
  void SwitchBalancer();

 private:
  std::string DefaultUrl() const;

  const OnlineSettings& _settings;
  const IUserData& _user;
  Quarvo::ServerType _type = Quarvo::ServerType::Release;
  std::string _customUrl;
  std::vector<std::string> _balancers;
  size_t _serverIndex = 0;
  int _networkErrorsCount = 0;
  bool _isReadingMap = false;
};

}  // namespace Qel::Quarvo
