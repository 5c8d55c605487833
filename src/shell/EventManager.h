// The events of one loaded world, for parts of the game that do not know each other. The event manager is there before
// every service that listens, and goes with the world. Handlers run inside the raising call, on the raiser's thread;
// PlayerRegistered and WorldPreGenerationFinished are for the main thread.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class IClientPlayerController;
class IComparatorInput;
class INetworkPlayer;
class IPlayerController;
class PlayerMob;

class EventManager {
 public:
  Engine::Event<IClientPlayerController&, Vector3i> PlayerMoved;  // to another block
  Engine::Event<> PlayerArrived;        // he stands in loaded land: in a new game, or after a death or a long journey
  Engine::Event<Chunk&> ChunkRendered;  // whole, for the first time
  Engine::Event<Chunk&> ChunkDisposed;  // about to leave, with everything still in it
  Engine::Event<PlayerMob&, bool> PlayerInMoving;
  Engine::Event<> LightMultiplierChanged;
  Engine::Event<> GameRulesChanged;  // the running world was shared, or is no longer; see GameRules.h
  // A block gave way to water, lava or fire, which stands there already: the old block, and whether it drops.
  Engine::Event<DimensionType, Vector3i, BlockData, bool> NonSolidBlockDestroyedByWater;
  Engine::Event<bool> DisableUiRequested;
  Engine::Event<IComparatorInput&> ComparatorInputPowerChanged;

  void RaisePlayerMovedEvent(IClientPlayerController& player, Vector3i pos) { PlayerMoved.Raise(player, pos); }
  void RaiseChunkRendered(Chunk& chunk) { ChunkRendered.Raise(chunk); }
  void RaiseChunkDisposed(Chunk& chunk) { ChunkDisposed.Raise(chunk); }
  void RaisePlayerInMoving(PlayerMob& player, bool isInMoving) { PlayerInMoving.Raise(player, isInMoving); }
  void RaiseLightMultiplierChanged() { LightMultiplierChanged.Raise(); }
  void RaiseGameRulesChanged() { GameRulesChanged.Raise(); }
  void RaiseNonSolidBlockDestroyedByWater(DimensionType dimension, Vector3i pos, BlockData old, bool drop) {
    NonSolidBlockDestroyedByWater.Raise(dimension, pos, old, drop);
  }
  void RaiseDisableUiRequested(bool state) { DisableUiRequested.Raise(state); }
  void RaiseComparatorInputPowerChanged(IComparatorInput& input) { ComparatorInputPowerChanged.Raise(input); }

  // An event that comes once in the life of a world. Who subscribes later is called inside Add.
  class Latch {
   public:
    void Add(Engine::Delegate<> handler);
    void Remove(Engine::Delegate<> handler);
    std::weak_ptr<const void> Life() const { return _life.Ref(); }

   private:
    friend class EventManager;
    void Raise();
    std::vector<Engine::Delegate<>> _waiting;
    bool _isRaised = false;
    Core::ListLife _life;
  };
  Latch WorldPreGenerationFinished;
  void RaiseWorldPreGenerationFinished() { WorldPreGenerationFinished.Raise(); }

  // All registered players. Every handler hears of each of them once, in order, whichever of the two came first.
  class Registry {
   public:
    using Handler = Engine::Delegate<INetworkPlayer&>;
    void Add(Handler handler);
    void Remove(Handler handler);
    std::weak_ptr<const void> Life() const { return _life.Ref(); }

   private:
    friend class EventManager;
    struct Listener {
      Handler Call;
      size_t Told;  // how many players this listener has heard of
    };
    void Deliver();
    std::vector<INetworkPlayer*> _players;
    std::vector<Listener> _listeners;
    Core::ListLife _life;
  };
  Registry PlayerRegistered;
  void RaisePlayerRegistered(INetworkPlayer& player);
  void RaisePlayerDisposed(INetworkPlayer& player);  // later listeners of PlayerRegistered are not told of this player
};

}  // namespace Qel::Quarvo
