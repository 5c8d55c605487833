// The one implementation of IPlayerManager; see there.
#pragma once

#include "core/signals/Subscriptions.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

class IServiceLocator;

// The players belong to others. Each must be removed before it is destroyed, or the searches would
// read a dead object.
class PlayerManager final : public IPlayerManager {
 public:
  explicit PlayerManager(IServiceLocator& container);

  int Count() const override { return int(_players.size()); }
  // This is the live list, not a copy: adding or removing a player during a loop over it makes the
  // iterators invalid.
  const std::vector<INetworkPlayer*>& GetPlayers() const override { return _players; }
  IPlayerController* GetLocalPlayer() const override { return _localPlayer; }
  INetworkPlayer* GetPlayer(std::string_view playerId) const override;
  INetworkPlayer* GetNearest(DimensionType dimension, Vector3i place) const override;
  bool IsAnyWithin(DimensionType dimension, Vector3i place, float distance) const override;
  void AddLocalPlayer(IPlayerController& player) override;
  void AddPlayer(INetworkPlayer& player) override;
  void RemovePlayer(INetworkPlayer& player) override;
  void RemovePlayer(std::string_view playerId) override;

 private:
  void OnInjectedGame();
  void OnEjectedGame();

  IServiceLocator& _container;
  std::vector<INetworkPlayer*> _players;  // in the order in which they came; each id once
  // Null until AddLocalPlayer is called, and again after the game is ejected.
  IPlayerController* _localPlayer = nullptr;
  // Declared last and so destroyed first, before the list that its handlers use.
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
