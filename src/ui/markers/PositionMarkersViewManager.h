// The signs of the marked places over the world: each stands where its place is seen, with its name and how far that
// is. They belong to the HUD and are hidden with it. Main thread.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "mechanics/markers/PositionMarkerManager.h"

namespace Qel::Quarvo {

class IClientPlayerController;

class PositionMarkerView final : public Engine::Component {
 public:
  const PositionMarkerManager::MarkerPtr& Marker() const { return _marker; }  // null: not in use
  void SetUp(PositionMarkerManager::MarkerPtr marker, const IClientPlayerController& player);
  void UpdateView(const IClientPlayerController& player);  // name, colour and distance
  // `covers`: parts of the HUD at the upper edge, behind which no words can be read; `slots`: the quick slots, or empty.
  // Both in units of the screen.
  void UpdatePosition(const Engine::Camera& camera, std::span<const Engine::Rect> covers, const Engine::Rect& slots);
  void Hide();

  static std::string ResolveMarkerName(const PositionMarker& marker, Engine::Vec3 from);  // "Home (12)"
  static int ResolveDistance(Vector3i place, Engine::Vec3 from);

 private:
  void KeepWordsInView(Engine::Vec2 place, std::span<const Engine::Rect> covers);

  PositionMarkerManager::MarkerPtr _marker;
};

class PositionMarkersViewManager final : public Engine::Component {
 public:
  void Init(IServiceLocator& container, IClientPlayerController& player);
  void Dispose();

 protected:
  void OnLateUpdate() override;

 private:
  using MarkerPtr = PositionMarkerManager::MarkerPtr;

  void Fill();
  void OnMarkerChanged(DimensionType dimension, const MarkerPtr& marker, bool isThere);
  PositionMarkerView* FindView(const MarkerPtr& marker) const;  // for null a view that is free; null: there is none

  IServiceLocator* _container = nullptr;
  IClientPlayerController* _player = nullptr;
  std::vector<Engine::Ref<PositionMarkerView>> _markers;  // used again, never destroyed
  std::vector<Engine::Subscription> _events;
};

}  // namespace Qel::Quarvo
