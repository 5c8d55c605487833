// The player's quadcopters: the preview of what they see, and the switch between his own eyes and theirs. Whoever loses
// one gets it back as an item, once. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class CameraController;
class IPlayerController;
class IServiceLocator;
class QuadCopter;
class QuadCopterControls;

class QuadCoptersManager {
 public:
  static constexpr int MaxInstances = 1;
  static constexpr float FlyDistanceMulti = 0.3f;

  explicit QuadCoptersManager(IServiceLocator& container);
  ~QuadCoptersManager();
  void Init();  // when the local player is there

  Engine::Event<> ViewportChanged, SwitchedToPlayer, SwitchedToQuadCopter;

  int InstancesCount() const;
  QuadCopter* GetActiveCopter() const;  // that the preview follows; null: none
  void AddInstance(QuadCopter& instance);
  void RemoveInstance(QuadCopter& instance);

  bool IsViewOnQuadCopter() const;
  bool IsViewOnActiveQuadCopter() const;
  void SwitchToQuadCopter();
  void SwitchToPlayer();
  void SwitchBetweenQuadCopters();
  void SelectPreviousCopter();
  void SelectNextCopter();
  void ActivateAutoPilot();
  void ReturnToPlayerInventory(QuadCopter& instance);
  void ReturnActiveCopterToPlayerInventory();
  void DropAsItem();  // the player has died

  const Engine::RenderTargetPtr& PreviewViewport() const;  // drawn only while it is shown
  QuadCopterControls& Controls() const;
  CameraController* PlayerCamera() const;
  float FlyRadius() const;          // blocks from the player
  bool IsWorldBuildAllwed() const;  // as set by the player

 private:
  struct Cameras;

  IServiceLocator& _container;
  std::unique_ptr<Cameras> _cameras;
};

// Sets one down before that face. `onSpawned` only runs when it came.
namespace SpawnQuadCopter {
void Spawn(IPlayerController& player, Vector3i worldPos, Vector3i normal, std::function<void()> onSpawned);
}

}  // namespace Qel::Quarvo
