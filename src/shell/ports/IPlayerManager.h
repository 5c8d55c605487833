// The players of the running game. Main thread.
#pragma once

#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IPlayerController;

class IPlayerManager {
 public:
  virtual ~IPlayerManager() = default;

  virtual int Count() const = 0;
  virtual const std::vector<INetworkPlayer*>& GetPlayers() const = 0;  // the local one too
  virtual IPlayerController* GetLocalPlayer() const = 0;               // null while there is none
  virtual INetworkPlayer* GetPlayer(std::string_view playerId) const = 0;
  // Searches among the players of all devices; places in blocks. Those on other devices have no PlayerMob.
  virtual INetworkPlayer* GetNearest(DimensionType dimension, Vector3i place) const = 0;  // null: nobody is there
  virtual bool IsAnyWithin(DimensionType dimension, Vector3i place, float distance) const = 0;
  virtual void AddLocalPlayer(IPlayerController& player) = 0;
  virtual void AddPlayer(INetworkPlayer& player) = 0;
  virtual void RemovePlayer(INetworkPlayer& player) = 0;
  virtual void RemovePlayer(std::string_view playerId) = 0;

  Engine::Event<INetworkPlayer&> OnPlayerAdded, OnPlayerRemoved;
};

}  // namespace Qel::Quarvo
