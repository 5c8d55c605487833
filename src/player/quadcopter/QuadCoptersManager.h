// The player's quadcopters: who steers which, whose eyes fill the screen, and the small picture of the other view.
// Whoever loses one gets it back as an item, once. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Ref.h"
#include "kitlo/math/Vector3i.h"
#include "player/quadcopter/QuadCopterControls.h"

namespace Qel::Quarvo {

class CameraController;
class IPlayerController;
class IServiceLocator;

class QuadCoptersManager {
 public:
  static constexpr int MaxInstances = 1;  // that can be set down; more may come with the land
  static constexpr float FlyDistanceMulti = 0.3f;

  explicit QuadCoptersManager(IServiceLocator& container);
  ~QuadCoptersManager();
  void Init();  // when the local player is there

  Engine::Event<> ViewportChanged, SwitchedToPlayer, SwitchedToQuadCopter;

  int InstancesCount() const { return int(_instances.size()); }
  QuadCopter* GetActiveCopter() const;  // that the preview follows; null: none
  void AddInstance(QuadCopter& instance);
  void RemoveInstance(QuadCopter& instance);  // also one that has left already

  bool IsViewOnQuadCopter() const;
  bool IsViewOnActiveQuadCopter() const;
  void SwitchToQuadCopter();
  void SwitchToPlayer();
  void SwitchBetweenQuadCopters();
  void SelectPreviousCopter();
  void SelectNextCopter();
  void ActivateAutoPilot();  // or ends it
  void ReturnToPlayerInventory(QuadCopter& instance);
  void ReturnActiveCopterToPlayerInventory();
  void DropAsItem();  // the player has died

  const Engine::RenderTargetPtr& PreviewViewport() const { return _previewViewport; }
  void ShowPreview(bool isShown) { _isPreviewShown = isShown; }  // nobody draws it in vain
  Quarvo::QuadCopterControls& QuadCopterControls() { return _controls; }
  CameraController* PlayerCamera() const;
  float FlyRadius() const;                                         // blocks from the player
  bool IsWorldBuildAllwed() const { return _isWorldBuildAllwed; }  // as set by the player

 private:
  enum class PlayerView { Screen, Preview, Hidden };

  void ProcessCameraOnChangedCallback();
  void ShowInPreview(QuadCopter* copter);  // null: nothing
  void SetPlayerView(PlayerView view);
  void Dispose(QuadCopter& instance);
  void OnLateUpdate();
  void DrawPreview();
  void ValidateQuadCoptersFlyDistance();
  void OnEjectedGame();
  void OnQuadCopterBuildWorldChange(bool value) { _isWorldBuildAllwed = value; }

  IServiceLocator& _container;
  std::vector<QuadCopter*> _instances;  // in the order of coming; each leaves when it goes
  int _activeCopterIndex = 0, _selectedFullscreenCopterIndex = -1;
  Engine::Ref<QuadCopterCamera> _previewCamera, _fullscreenCamera;
  Quarvo::QuadCopterControls _controls;
  Engine::RenderTargetPtr _previewViewport;
  PlayerView _playerView = PlayerView::Screen;
  bool _isPreviewShown = false, _isWorldBuildAllwed = false;
  float _sincePreview = 0;  // s
  Core::Subscriptions _subscriptions;
};

// Sets one down before that face. `onSpawned` only runs when it came.
namespace SpawnQuadCopter {
void Spawn(IPlayerController& player, Vector3i worldPos, Vector3i normal, const std::function<void()>& onSpawned,
           IServiceLocator& container);
}

}  // namespace Qel::Quarvo
