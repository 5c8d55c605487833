// Whether the game has an online service, and can reach it. Main thread unless marked.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/net/TcpHeader.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Engine {
class Routine;
}

namespace Qel::Quarvo {

class FurnitureBundleController;
class IHostResolver;
class PregeneratedBlueprintsController;
class PregeneratedWorldsController;

enum class Peer2PeerConnectMode { Udp, Lumvex };

class INetRoot {
 public:
  virtual ~INetRoot() = default;

  virtual bool HasService() const = 0;  // false: no address is configured; what only leads there is not shown
  virtual bool HasInternetConnection() const = 0;
  Engine::Event<bool> InternetConnectionStatusChanged;
  virtual IHostResolver* HostResolver() { return nullptr; }
  virtual const OnlineSettings& Settings() const = 0;

  virtual bool IsStarted() const { return false; }
  virtual bool IsRenderOff() const { return false; }  // any thread; true: sections get no meshes
  virtual KitloCore::SeasonEventType SeasonEventType() const { return {}; }
  virtual KitloCore::EncryptionMode EncryptionMode() const { return KitloCore::EncryptionMode::All; }
  virtual Peer2PeerConnectMode ConnectMode() const { return Peer2PeerConnectMode::Udp; }
  virtual std::string RoomId() const { return {}; }

  virtual PregeneratedWorldsController* PregeneratedWorlds() { return nullptr; }
  virtual PregeneratedBlueprintsController* PregeneratedBlueprints() { return nullptr; }
  virtual Quarvo::FurnitureBundleController* FurnitureBundleController() { return nullptr; }

  virtual void UpdateDifficulty(KitloCore::LevelDifficulty) {}  // of the loaded world and of the settings
  virtual bool IsCanWrite(const std::string& /*playerId*/) const { return false; }
  virtual void StartEndlessCoroutine(const Engine::Routine&) {}  // runs until the program ends
};

}  // namespace Qel::Quarvo
