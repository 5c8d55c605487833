// The root of all online services: knows whether there is a service, reads the list of its servers while the game
// starts, and checks every 15 seconds whether it can be reached. Without an address it does nothing at all. Main
// thread.
#pragma once

#include <optional>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "services/hosts/HostResolver.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "shell/records/DeclaredRecords.h"
#include "shell/records/WorldDataAccess.h"

namespace Qel::Quarvo {

class IServiceLocator;

enum class MulticastMode { Read, Send };  // of announcements of worlds in the local network

class WexlorRoot final : public INetRoot {
 public:
  WexlorRoot(IServiceLocator& container, OnlineSettings settings, const IUserData& user);

  const OnlineSettings& Settings() const override { return _settings; }
  bool HasService() const override { return !_hosts.IP().empty(); }
  Peer2PeerConnectMode ConnectMode() const override { return Peer2PeerConnectMode::Lumvex; }  // hosts wait for guests
  bool HasInternetConnection() const override { return _hasInternetConnection; }
  Quarvo::HostResolver* HostResolver() override { return &_hosts; }

  Quarvo::MulticastMode MulticastMode() const { return Quarvo::MulticastMode::Read; }

  WorldDataAccesses Accesses;  // to the loaded world
  std::optional<Quarvo::InfoPanelData> InfoPanelData;
  PregeneratedWorldsController* PregeneratedWorlds() override;  // made when first needed, like the next two
  PregeneratedBlueprintsController* PregeneratedBlueprints() override;
  Quarvo::FurnitureBundleController* FurnitureBundleController() override;
  void UpdateDifficulty(KitloCore::LevelDifficulty difficulty) override;
  bool IsCanWrite(const std::string& playerId) const override;
  void StartEndlessCoroutine(const Engine::Routine& routine) override;

 private:
  void Connect();
  Engine::Routine ReadInfrastructureMap();
  Engine::Routine CheckConnection();
  void SetInternetConnection(bool isThere);
  void OnPauseChanged(bool isPaused);
  void OnFocusChanged(bool hasFocus);
  void OnApplicationClosed();

  IServiceLocator& _container;
  const OnlineSettings _settings;
  Quarvo::HostResolver _hosts;
  std::unique_ptr<PregeneratedWorldsController> _sharedWorlds;
  std::unique_ptr<PregeneratedBlueprintsController> _sharedBlueprints;
  std::unique_ptr<Quarvo::FurnitureBundleController> _sharedFurniture;
  bool _hasInternetConnection = false;
  Engine::RunRef _checking;
  Engine::Life _life;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
