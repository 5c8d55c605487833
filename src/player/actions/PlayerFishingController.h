// The player fishes: a press casts the bobber, the next one reels it in. It comes back by itself when the rod is put
// away, when it is too far off, and when he dies. Main thread.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Engine {
class LineRenderer;
}

namespace Qel::Quarvo {

class Bobber;
class IClientPlayerController;
class IServiceLocator;

class PlayerFishingController {
 public:
  PlayerFishingController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  Quarvo::Bobber* Bobber() const { return _bobber.get(); }  // null: no line is cast
  bool TryFishOnDigBlock(float held);                       // in every frame of a hold; true: the rod used it
  bool Press();                                             // of a button or key, which casts and reels in at once
  void UseFishingRod();
  void PointerUp() { _bobberReacted = false; }
  void OnUpdate();
  void DrawFishingLine();  // after hand and bobber have moved in this frame
  void TryReturnBobber() { ReturnBobber(false); }
  bool IsPosInBorders(KitloCore::Vector3i pos) const;  // inside the land around the player, at any height

 private:
  bool HoldsRod() const;
  void ThrowUpFishingRod();
  void ReturnBobber(bool catching);
  void OnPlayerDied(KitloCore::DamageType) { TryReturnBobber(); }

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::shared_ptr<Quarvo::Bobber> _bobber;
  Engine::Ref<Engine::LineRenderer> _fishingLine;
  bool _bobberReacted = false;  // the current press has cast or reeled in already
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
