#include "ui/markers/PositionMarkersViewManager.h"

#include <cmath>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "helpers/values/Conversions.h"
#include "kitlo/records/PlayerData.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/markers/MarkerColors.h"

namespace Qel::Quarvo {

namespace {

constexpr float MARGIN = 40;         // of the label's plate, on both sides together
constexpr float OFF_SCREEN = -1000;  // pixels

}  // namespace

// --- The sign of one place

int PositionMarkerView::ResolveDistance(Vector3i place, Engine::Vec3 from) {
  return int(std::nearbyint(glm::length(ToV3(place) - from)));
}

std::string PositionMarkerView::ResolveMarkerName(const PositionMarker& marker, Engine::Vec3 from) {
  return marker.Name + " (" + std::to_string(ResolveDistance(marker.Position, from)) + ")";
}

void PositionMarkerView::SetUp(PositionMarkerManager::MarkerPtr marker, const IClientPlayerController& player) {
  _marker = std::move(marker);
  Engine::Ref<Engine::Image> icon;
  Engine::Bind(Engine::ObjectRef(&Object()), "Icon", icon);
  icon->SetPicture(Engine::Resources::Load<Engine::Sprite>(
      _marker->MarkerType == PositionMarkerType::Death ? "Ui/HudSkull" : "Ui/HudFlag"));
  Object().SetActive(true);
  UpdateView(player);
}

void PositionMarkerView::UpdateView(const IClientPlayerController& player) {
  if (!_marker) return;
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Image> icon;
  Engine::Ref<Engine::Label> label;
  Engine::ObjectRef back;
  Engine::Bind(self, "Icon", icon);
  Engine::Bind(self, "Label", label);
  Engine::Bind(self, "Back", back);
  const Engine::Color color = ColorOf(*_marker);
  icon->SetTint(color);
  label->SetTint(color);
  label->SetOutline(OutlineOf(color));
  label->SetPlainText(ResolveMarkerName(*_marker, player.TrPosition()));
  Engine::RectNode& plate = Engine::RectNode::Of(*back);
  plate.SetSize({label->PreferredWidth() + MARGIN, plate.Size().y});
}

void PositionMarkerView::UpdatePosition(const Engine::Camera& camera) {
  const Engine::Vec3 seen = camera.WorldToScreen(ToV3(_marker->Position));
  const Engine::Vec2 pixel = seen.z < 0 ? Engine::Vec2(OFF_SCREEN) : Engine::Vec2(seen);
  Engine::RectNode::Of(Object()).SetAnchoredPosition(pixel / UIManager::Instance().ScaleFactor());
}

void PositionMarkerView::Hide() {
  _marker = nullptr;
  Object().SetActive(false);
}

// --- The signs of all places

void PositionMarkersViewManager::Init(IServiceLocator& container, IClientPlayerController& player) {
  Dispose();
  PositionMarkerManager* markers = container.PositionMarkerManager();
  if (!markers) return;
  _container = &container;
  _player = &player;
  _events.push_back(player.DimensionChanged.Subscribe([this](DimensionType) { Fill(); }));
  const auto update = [this] {
    for (const auto& view : _markers) view->UpdateView(*_player);
  };
  _events.push_back(
      player.OnPlayerWorldPosChange.Subscribe([update](INetworkPlayer&, Vector3i, Vector3i) { update(); }));
  if (IPlayerStats* stats = player.PlayerStats()) _events.push_back(stats->OnRestore.Subscribe(update));
  const auto changed = [this](DimensionType dimension, const MarkerPtr& marker) {
    OnMarkerChanged(dimension, marker, true);
  };
  _events.push_back(markers->MarkerAdded.Subscribe(changed));
  _events.push_back(markers->MarkerChanged.Subscribe(changed));
  _events.push_back(markers->MarkerRemoved.Subscribe(
      [this](DimensionType dimension, const MarkerPtr& marker) { OnMarkerChanged(dimension, marker, false); }));
  Fill();
}

void PositionMarkersViewManager::Dispose() {
  _events.clear();
  for (const auto& view : _markers)
    if (view) view->Hide();
  _player = nullptr;
}

void PositionMarkersViewManager::Fill() {
  for (const auto& view : _markers) view->Hide();
  const DimensionType dimension = _player->PlayerData().DimensionType;
  for (const MarkerPtr& marker : _container->PositionMarkerManager()->Markers(dimension))
    OnMarkerChanged(dimension, marker, true);
}

PositionMarkerView* PositionMarkersViewManager::FindView(const MarkerPtr& marker) const {
  for (const auto& view : _markers)
    if (view->Marker() == marker) return view.Get();
  return nullptr;
}

void PositionMarkersViewManager::OnMarkerChanged(DimensionType dimension, const MarkerPtr& marker, bool isThere) {
  if (dimension != _player->PlayerData().DimensionType) return Core::DebugQel::LogError("Invalid dimension");
  PositionMarkerView* view = FindView(marker);
  if (!isThere || !marker->MustBeShown) {
    if (view) view->Hide();
    return;
  }
  if (!view) view = FindView(nullptr);
  if (!view) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/PositionMarkerView");
    if (!source) return;
    _markers.push_back(Engine::Instantiate(*source, Engine::ObjectRef(&Object()))->Add<PositionMarkerView>());
    view = _markers.back().Get();
  }
  view->SetUp(marker, *_player);
}

void PositionMarkersViewManager::OnLateUpdate() {
  const Engine::Ref<Engine::Camera> camera = Engine::Camera::Main();  // the player's, or that of his quadcopter
  if (!_player || !camera) return;
  for (const auto& view : _markers)
    if (view->Marker()) view->UpdatePosition(*camera);
}

}  // namespace Qel::Quarvo
