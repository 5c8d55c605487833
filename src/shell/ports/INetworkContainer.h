// Everything that has to do with other players and with content from outside. What a game does not have is null.
// Main thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class BenchmarkController;
class ChatManager;
class FurnitureBundleController;
class GameData;
class IMultiplayerMode;
class INetRoot;
class IPlayerManager;
class LanWorldsController;
class LocalUser;
class Peer2PeerManager;
class PregeneratedBlueprintsController;
class PregeneratedWorldsController;
struct InfoPanelData;

class INetworkContainer {
 public:
  virtual ~INetworkContainer() = default;

  virtual IPlayerManager& PlayerManager() = 0;    // always there
  virtual const std::string& UserId() const = 0;  // of this device in every shared game
  virtual LocalUser* User() { return nullptr; }
  virtual bool IsRenderOff() const { return false; }  // no meshes are built, columns count as drawn all the same

  virtual INetRoot* NetRoot() { return nullptr; }
  virtual void SetNetRoot(INetRoot* /*root*/) {}  // once, when the root of the online services has been made
  virtual IMultiplayerMode* MultiplayerManager() { return nullptr; }
  virtual void SetMultiplayerManager(IMultiplayerMode* /*mode*/) {}  // null: it has gone
  virtual Quarvo::Peer2PeerManager* Peer2PeerManager() { return nullptr; }
  virtual PregeneratedWorldsController* PregeneratedWorlds() { return nullptr; }
  virtual PregeneratedBlueprintsController* PregeneratedBlueprints() { return nullptr; }
  virtual Quarvo::FurnitureBundleController* FurnitureBundleController() { return nullptr; }
  virtual Quarvo::BenchmarkController* BenchmarkController() { return nullptr; }  // developers have one
  virtual Quarvo::InfoPanelData* InfoPanelData() { return nullptr; }

  // The chat. It is there while other players can be: in worlds on a server, and from the beginning of a shared game to
  // its end. Whoever begins such a game starts it, a world on a server after its MultiplayerManager; leaving the world
  // ends it, too.
  virtual Quarvo::ChatManager* ChatManager() { return nullptr; }
  virtual void StartChat() {}  // with an empty conversation, and the players who are there
  virtual void EndChat() {}
  Engine::Event<> ChatChanged;  // it has begun or ended

  virtual LanWorldsController* LanWorlds() { return nullptr; }  // that friends on this network have opened

  virtual void Disconnect() {}
  virtual void CreateWorld(GameData& /*gameData*/) {}  // writes its record and enters it
  // Makes the MultiplayerManager and the chat of a world on a server, and removes them. Friends' games have neither.
  virtual void RegisterMultiplayerComponents(MultiplayerType /*type*/, bool /*peer2peer*/) {}
  virtual void RemoveMultiplayerComponents() {}
};

}  // namespace Qel::Quarvo
