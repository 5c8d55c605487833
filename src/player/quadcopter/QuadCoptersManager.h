// The player's quadcopters: which one he steers, whether its camera or his own fills the screen, and the small preview
// of the other view. A quadcopter that is lost comes back as an item, once. Main thread.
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
  static constexpr int MaxInstances = 1;  // that a player can place; saved worlds may hold more
  static constexpr float FlyDistanceMulti = 0.3f;
  static constexpr const char* QuadCopterCameraResourcePath = "Prefabs/QuadCopterCamera";

  explicit QuadCoptersManager(IServiceLocator& container);
  ~QuadCoptersManager();
  void Init();  // once the local player exists

  Engine::Event<> ViewportChanged, SwitchedToPlayer, SwitchedToQuadCopter;

  int InstancesCount() const { return int(_instances.size()); }
  QuadCopter* GetActiveCopter() const;  // the one that the preview shows; null: none
  void AddInstance(QuadCopter& instance);
  void RemoveInstance(QuadCopter& instance);  // does nothing if it was removed before

  bool IsViewOnQuadCopter() const;
  bool IsViewOnActiveQuadCopter() const;
  void SwitchToQuadCopter();
  void SwitchToPlayer();
  void SwitchBetweenQuadCopters();
  void SelectPreviousCopter();
  void SelectNextCopter();
  void ActivateAutoPilot();  // or switches it off
  void ReturnToPlayerInventory(QuadCopter& instance);
  void ReturnActiveCopterToPlayerInventory();
  void DropAsItem();  // when the player has died

  const Engine::RenderTargetPtr& PreviewViewport() const { return _previewViewport; }
  void ShowPreview(bool isShown) { _isPreviewShown = isShown; }  // the preview is only drawn while it is shown
  Quarvo::QuadCopterControls& QuadCopterControls() { return _controls; }
  CameraController* PlayerCamera() const;
  float FlyRadius() const;                                         // blocks from the player that a quadcopter can fly
  bool IsWorldBuildAllwed() const { return _isWorldBuildAllwed; }  // a setting of the player

 private:
  enum class PlayerView { Screen, Preview, Hidden };

  void ProcessCameraOnChangedCallback();
  void ShowInPreview(QuadCopter* copter);  // null: no quadcopter
  void SetPlayerView(PlayerView view);
  void Dispose(QuadCopter& instance);
  void OnLateUpdate();
  void DrawPreview();
  void ValidateQuadCoptersFlyDistance();
  void OnEjectedGame();
  void OnQuadCopterBuildWorldChange(bool value) { _isWorldBuildAllwed = value; }

  IServiceLocator& _container;
  std::vector<QuadCopter*> _instances;  // in the order in which they came; each removes itself
  int _activeCopterIndex = 0, _selectedFullscreenCopterIndex = -1;
  Engine::Ref<QuadCopterCamera> _previewCamera, _fullscreenCamera;
  Quarvo::QuadCopterControls _controls;
  Engine::RenderTargetPtr _previewViewport;
  PlayerView _playerView = PlayerView::Screen;
  bool _isPreviewShown = false, _isWorldBuildAllwed = false;
  float _sincePreview = 0;  // s
  Core::Subscriptions _subscriptions;
};

// Places a quadcopter in front of a block's face. `onSpawned` only runs if that worked.
namespace SpawnQuadCopter {
void Spawn(IPlayerController& player, Vector3i worldPos, Vector3i normal, const std::function<void()>& onSpawned,
           IServiceLocator& container);
}

}  // namespace Qel::Quarvo
