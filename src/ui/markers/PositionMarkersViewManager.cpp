/*
 * Signs over the world for the marked places of the dimension the player is in. Events from the
 * markers and the player decide which views are in use and what they say, while the late update
 * only moves them. A view without a marker is free and is taken again before a new one is
 * instantiated, so the list of views never shrinks. Dispose drops the subscriptions before it
 * clears the player pointer, because their handlers use that pointer unchecked.
 */
#include "ui/markers/PositionMarkersViewManager.h"

#include <algorithm>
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
constexpr float ICON = 56;           // its size
constexpr float APART = 56;          // from its middle to that of the words
constexpr float GAP = 8;             // between the words and an edge
constexpr float QUICK_SLOTS = 120;   // up to where they reach
constexpr float STEADY = 24;         // how much higher an icon must rise until its words are below it again

// An icon that would be hidden by the quick slots waits above them until its place has left the screen, and slides round
// their corners.
Engine::Vec2 ClearOf(const Engine::Rect& slots, Engine::Vec2 place) {
  // Free space between the side of the icon and the slots, negative while they overlap. Each unit
  // of it lowers the height the icon must keep by one, which makes the slide round the corner.
  // With slots from x 300 to 700 and their top at 100, an icon at x 500 stays at 136 or higher,
  // and one at x 250 has 22 units free and may sink to 114.
  const float beside = std::max(slots.X - place.x, place.x - slots.Max().x) - ICON / 2;
  const float lowest = slots.Max().y + GAP + ICON / 2 - std::max(beside, 0.0f);
  if (slots.Width == 0 || place.y >= lowest) return place;
  // Once the place is more than half an icon below the screen, the sign goes far out of sight
  // instead of waiting above the slots for good.
  return {place.x, place.y < -ICON / 2 ? OFF_SCREEN : lowest};
}

}  // namespace

// --- The sign of one place

int PositionMarkerView::ResolveDistance(Vector3i place, Engine::Vec3 from) {
  // Rounds to the nearest whole number, where the cast alone would cut the fraction off: 11.6
  // gives 12.
  return int(std::nearbyint(glm::length(ToV3(place) - from)));
}

std::string PositionMarkerView::ResolveMarkerName(const PositionMarker& marker, Engine::Vec3 from) {
  return marker.Name + " (" + std::to_string(ResolveDistance(marker.Position, from)) + ")";
}

void PositionMarkerView::SetUp(PositionMarkerManager::MarkerPtr marker, const IClientPlayerController& player) {
  _marker = std::move(marker);
  Engine::Ref<Engine::Image> icon;
  Engine::Bind(Engine::ObjectRef(&Object()), "Icon", icon);
  // The picture is chosen here alone, as UpdateView leaves it untouched. A marker whose type
  // changes must therefore pass through SetUp again, which OnMarkerChanged sees to.
  icon->SetPicture(Engine::Resources::Load<Engine::Sprite>(
      _marker->MarkerType == PositionMarkerType::Death ? "Ui/HudSkull" : "Ui/HudFlag"));
  Object().SetActive(true);
  UpdateView(player);
}

void PositionMarkerView::UpdateView(const IClientPlayerController& player) {
  // Free views stay in the manager's list and are reached by its update loop too, so a null marker
  // is normal here.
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
  // The width is measured from the text, so this must follow SetPlainText. A label of 160 gets a
  // plate of 200; the height stays as it was.
  plate.SetSize({label->PreferredWidth() + MARGIN, plate.Size().y});
}

void PositionMarkerView::UpdatePosition(const Engine::Camera& camera, std::span<const Engine::Rect> covers,
                                        const Engine::Rect& slots) {
  const Engine::Vec3 seen = camera.WorldToScreen(ToV3(_marker->Position));
  // A point behind the camera can still be projected to coordinates within the screen, so a
  // negative depth sends the sign out of sight.
  const Engine::Vec2 pixel = seen.z < 0 ? Engine::Vec2(OFF_SCREEN) : Engine::Vec2(seen);
  // Pixels become the units of the screen in which the slots and covers are given.
  const Engine::Vec2 place = ClearOf(slots, pixel / UIManager::Instance().ScaleFactor());
  Engine::RectNode::Of(Object()).SetAnchoredPosition(place);
  KeepWordsInView(place, covers);
}

// The words stand below the icon, and above it near the quick slots. They move aside, until the icon is out of sight:
// then they follow it.
void PositionMarkerView::KeepWordsInView(Engine::Vec2 place, std::span<const Engine::Rect> covers) {
  Engine::RectNode& words = Engine::RectNode::Of(*Engine::FindPart(Engine::ObjectRef(&Object()), "Back"));
  const Engine::Vec2 half = words.Size() / 2.0f, screen = Engine::RectNode::Of(*Object().Parent()).LocalRect().Size();
  // Limits for the words: the edges of the screen at first, then narrowed by the covers. A cover
  // across the middle lowers the top, and those at the sides are handled below, once the height of
  // the words is known.
  float left = 0, right = screen.x, top = screen.y;
  for (const Engine::Rect& cover : covers)
    if (cover.X < screen.x / 2 && cover.Max().x > screen.x / 2) top = std::min(top, cover.Y - GAP);  // the compass

  // Two thresholds keep the words from jumping to and fro when the icon hovers near one height.
  // With a plate 32 high they go above the icon when it sinks under 192, and return below it only
  // at 216 or more.
  const bool isAbove = place.y - APART - half.y < QUICK_SLOTS + (words.AnchoredPosition().y > 0 ? STEADY : 0);
  // Above, the words keep their usual distance or rise further, until their lower edge is at
  // QUICK_SLOTS. Below, they drop further if their upper edge would pass the top.
  const float up = isAbove ? std::max(QUICK_SLOTS + half.y - place.y, APART) : std::min(top - half.y - place.y, -APART);
  for (const Engine::Rect& cover : covers) {
    // A cover that lies wholly higher than the words cannot hide them and sets no limit to the
    // sides.
    if (place.y + up + half.y < cover.Y) continue;
    if (cover.Max().x < screen.x / 2) left = std::max(left, cover.Max().x);
    if (cover.X > screen.x / 2) right = std::min(right, cover.X);
  }
  left += GAP + half.x;
  // The inner max keeps the upper bound from falling below the lower one, which std::clamp does
  // not allow; where there is too little room, the left limit wins. With left at 68, an icon at x
  // 20 has its words moved 48 to the right.
  const float aside = std::clamp(place.x, left, std::max(right - GAP - half.x, left)) - place.x;
  const Engine::Vec2 farthest = half + ICON / 2;
  // At this distance the plate and the icon just touch. With a plate 32 high, words above the icon
  // rise by at most 164, which is reached when the icon is at -28, just under the lower edge; from
  // there on they sink with it.
  words.SetAnchoredPosition({std::clamp(aside, -farthest.x, farthest.x),
                             std::clamp(up, top - screen.y - farthest.y, QUICK_SLOTS + farthest.y)});
}

void PositionMarkerView::Hide() {
  _marker = nullptr;
  Object().SetActive(false);
}

// --- The signs of all places

void PositionMarkersViewManager::Init(IServiceLocator& container, IClientPlayerController& player) {
  // A second Init must not leave the old subscriptions in place, or each event would be handled
  // twice.
  Dispose();
  PositionMarkerManager* markers = container.PositionMarkerManager();
  // The player stays null in this case, so the late update does nothing either.
  if (!markers) return;
  _container = &container;
  _player = &player;
  _events.push_back(player.DimensionChanged.Subscribe([this](DimensionType) { Fill(); }));
  // Walking changes the distance in every label, so all views are written again.
  const auto update = [this] {
    for (const auto& view : _markers) view->UpdateView(*_player);
  };
  _events.push_back(
      player.OnPlayerWorldPosChange.Subscribe([update](INetworkPlayer&, Vector3i, Vector3i) { update(); }));
  if (IPlayerStats* stats = player.PlayerStats()) _events.push_back(stats->OnRestore.Subscribe(update));
  // Added and changed markers take the same way, since OnMarkerChanged finds out whether a view
  // exists already.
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
  // Hiding first frees all views, so the markers of the new dimension can use them again.
  for (const auto& view : _markers) view->Hide();
  const DimensionType dimension = _player->PlayerData().DimensionType;
  for (const MarkerPtr& marker : _container->PositionMarkerManager()->Markers(dimension))
    OnMarkerChanged(dimension, marker, true);
}

// Compares pointers, not contents: two markers with the same name and place still have a view
// each.
PositionMarkerView* PositionMarkersViewManager::FindView(const MarkerPtr& marker) const {
  for (const auto& view : _markers)
    if (view->Marker() == marker) return view.Get();
  return nullptr;
}

void PositionMarkersViewManager::OnMarkerChanged(DimensionType dimension, const MarkerPtr& marker, bool isThere) {
  if (dimension != _player->PlayerData().DimensionType) return Core::DebugQel::LogError("Invalid dimension");
  PositionMarkerView* view = FindView(marker);
  // A marker whose sign is switched off is treated like a removed one: its view becomes free.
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
  // Also runs for a view that shows this marker already, which renews its name, colour and
  // picture.
  view->SetUp(marker, *_player);
}

void PositionMarkersViewManager::OnLateUpdate() {
  const Engine::Ref<Engine::Camera> camera = Engine::Camera::Main();  // the player's, or that of his quadcopter
  if (!_player || !camera) return;
  // Spares the search for the parts of the HUD while no sign is in use.
  if (std::ranges::none_of(_markers, [](const auto& view) { return bool(view->Marker()); })) return;
  const auto placeOf = [this](const char* part) {
    const Engine::ObjectRef object = Engine::FindPart(Object().Parent(), part);
    // The empty rectangle stands for a part that is absent or hidden. Its width of 0 is what the
    // loop below and ClearOf test for.
    if (!object || !object->IsActiveInTree()) return Engine::Rect();
    const Engine::Rect pixels = Engine::RectNode::Of(*object).PixelRect();
    const float unit = UIManager::Instance().ScaleFactor();
    return Engine::Rect{pixels.X / unit, pixels.Y / unit, pixels.Width / unit, pixels.Height / unit};
  };
  std::vector<Engine::Rect> covers;
  for (const char* part : {"TopLeft", "TopCenter", "TopRight", "Corner"})
    if (const Engine::Rect cover = placeOf(part); cover.Width > 0) covers.push_back(cover);
  const Engine::Rect slots = placeOf("HotbarPanel/Row");
  for (const auto& view : _markers)
    if (view->Marker()) view->UpdatePosition(*camera, covers, slots);
}

}  // namespace Qel::Quarvo
