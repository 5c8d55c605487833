/*
 * Shows the loaded land through a second, orthographic camera whose picture fills a panel. Open
 * changes the light and the culling for the map, then starts Follow, which waits for the generator
 * and from then on reads the keys, places the camera and moves the player's mark in every frame.
 * CullChunks picks the chunklets to show and has the walls around them built. Wheel, keys and
 * fingers end in Turn and Zoom, which keep angle and size in range; the next camera update uses
 * them. Close puts the world back, and needs the player for that until its last steps.
 */
#include "ui/map/MinimapPanel.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/input/Input.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "input/camera/CamType.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IGenerator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/environment/EnvironmentManager.h"
#include "ui/framework/UIManager.h"
#include "ui/map/MapEdge.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
namespace Input = Engine::Input;

namespace {

constexpr float DISTANCE = 128;  // of the camera from what it turns around; only what lies behind it is cut off
// Measured from the camera, which stands 128 before its target: the view begins 384 blocks before
// the target and ends 640 beyond it.
constexpr float NEAR_PLANE = -256, FAR_PLANE = 768;
constexpr float PINCH = 1.0f / 30;                   // blocks that a pixel between two fingers changes
constexpr float NOTCH = 0.1f;                        // share of the size that a notch of the wheel changes
constexpr float TURN_SPEED = 90, ZOOM_SPEED = 0.8f;  // by keys or a stick, in a second: degrees, share
constexpr float SEEN = 0.4f;                         // share of the size by which the player may lie beside the middle
constexpr double JUMP = 1;                           // s, and more than one takes

}  // namespace

// A render distance of 12 gives 8, which makes a square of 17 by 17 columns; 6 still gives 5, and
// 20 gives 13.
int MinimapPanel::Radius(int renderDistance) { return std::clamp(renderDistance - 4, 5, 13); }

void MinimapPanel::OnCreate() {
  _camera = Engine::SceneObject::Create("MapCamera")->Add<Engine::Camera>();
  _camera->Object().SetActive(false);
  // The camera draws this layer alone, so the walls of the edge are put into it too.
  _camera->LayerMask = 1u << int(LayerType::Ground);
  _camera->Background = Engine::Color(0, 0, 0, 0);
  _camera->Near = NEAR_PLANE;
  _camera->Far = FAR_PLANE;
  _camera->Orthographic = true;
  _camera->OrthographicSize = MAX_CAMERA_SIZE;

  const Engine::ObjectRef edge = Engine::SceneObject::Create("MapEdge");
  edge->Layer = uint8_t(LayerType::Ground);
  edge->SetActive(false);
  _edge = edge->Add<Engine::MeshRenderer>();
  _edge->SetMaterials({Engine::Material::Create("Plain")});
  _edge->SetProperties({.Fog = Engine::Vec4(0, 0, 0, 1)});

  Bind("Picture", _picture);
  Bind("PlayerMark", _playerMark);
  Bind("PlayerMark/Look", _lookMark);
  Engine::Ref<Engine::Control> surface;
  Bind("Surface", surface);
  WhileThere(surface->Down.Subscribe([this](int finger, Vec2 pixel) { OnPointerDown(finger, pixel); }));
  WhileThere(surface->Up.Subscribe([this](int finger, Vec2) { OnPointerUp(finger); }));
  WhileThere(surface->Dragged.Subscribe([this](int finger, Vec2 pixel, Vec2 delta) { OnDrag(finger, pixel, delta); }));
}

void MinimapPanel::OnDestroy() {
  // Camera and edge are scene objects made apart from the panel's own parts, so they are destroyed
  // here by hand.
  if (_camera) Engine::Destroy(Engine::ObjectRef(&_camera->Object()));
  if (_edge) Engine::Destroy(Engine::ObjectRef(&_edge->Object()));
}

// --- Opening and closing

void MinimapPanel::Open(PanelParams options) {
  const auto shown = As<MinimapPanelOptions>(options);
  auto* player = shown ? dynamic_cast<IClientPlayerController*>(shown->Player) : nullptr;
  // Checked before Panel::Open, so that a wrong call leaves the panel closed and the world as it
  // was.
  if (!player) throw std::invalid_argument("The map needs its player");
  Panel::Open(std::move(options));
  _player = player;
  _chunkPos = player->CurrentPosChunk();
  _startTime = Engine::Time::Real();
  _fingers[0] = _fingers[1] = {};
  _zoom = false;
  // SetBright reads _player, so it has to come after the assignment above.
  SetBright(true);
  WhileOpen(player->OnPlayerWorldPosChange.Subscribe([this](INetworkPlayer&, Vector3i, Vector3i) {
    // Opened in a jump, it has gone before he could press a key that was meant for it.
    const bool wasInJump = Engine::Time::Real() - _startTime < JUMP;
    wasInJump ? void(UIManager::Instance().CloseIfActive(TYPE)) : UIManager::Instance().TakeAway(TYPE);
  }));
  WhileOpen(Input::Scrolled.Subscribe([this](Vec2, Vec2 notches, bool& isTaken) {
    isTaken = true;
    // One notch up at size 50 gives 45. One notch down at 96 would give 105.6, which Zoom holds at
    // 96.
    Zoom(_camera->OrthographicSize * (1 - NOTCH * notches.y));
  }));
  _camera->Object().SetActive(true);
  // The order matters: the mark is projected through the camera, which must have its target and
  // its pose by then.
  AdjustForScreen();
  UpdateCameraTransform();
  UpdatePlayerMark();
  StartRoutine(Follow());
}

// Waits until the land around the player is whole, then updates the map in every frame.
Engine::Routine MinimapPanel::Follow() {
  if (_container.Generator()->WaitingForCreateChunks() > 0) {
    UIManager::Instance().SpinnerPanel.Open({.Request = {}, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
    while (_container.Generator()->WaitingForCreateChunks() > 0) co_await Engine::NextFrame();
    UIManager::Instance().SpinnerPanel.Close();
  }
  for (;;) {
    // CullChunks stores the count that it worked on, so it runs again when the number of loaded
    // columns changes. Close sets the count to 0, which brings about the first run after the next
    // opening.
    if (_chunksCount != _container.World()->GetAllChunksCount()) _maxWorldHeight = CullChunks(true);
    // Input comes first, then the camera, then the mark, so that all three belong to the same
    // frame.
    ReadKeys();
    UpdateCameraTransform();
    UpdatePlayerMark();
    co_await Engine::NextFrame();
  }
}

void MinimapPanel::Close(bool bySystemButton) {
  // Read before Panel::Close ends the open state. Without a player, a second call must not reach
  // SetBright, which would use the null pointer.
  const bool wasOpen = IsOpen();
  Panel::Close(bySystemButton);
  if (!wasOpen) return;
  // The map can close while Follow still waits for the generator with the spinner up.
  UIManager::Instance().SpinnerPanel.Close();
  if (_camera) _camera->Object().SetActive(false);
  if (_edge) _edge->Object().SetActive(false);
  // Every chunklet is shown again before SetBright hands the choice back to the world's culler, so
  // that the culler has the last word.
  if (_container.World()) CullChunks(false);
  SetBright(false);
  _player = nullptr;
  // This follows CullChunks, which has just set the count anew.
  _maxWorldHeight = _chunksCount = 0;
  if (IAnalyticsReporter* analytics = _container.AnalyticsReporter())
    analytics->SendMapQuit(int64_t(Engine::Time::Real() - _startTime));
}

void MinimapPanel::SetBright(bool on) {
  if (EnvironmentManager* environment = _player->EnvironmentManager())
    on ? environment->FogController.DisableFog() : environment->FogController.EnableFog();
  if (DayNightTimeManager* clock = _container.DayNightTime()) clock->ChangeAlwaysDayTmp(on);
  WorldCuller* culler = _container.WorldCuller();
  if (!culler) return;
  // The usual culling is off while the map is open, because CullChunks decides then what is drawn.
  // When it returns, it gets the player's place at once.
  culler->SetCullingIsOn(!on);
  if (!on) culler->UpdatePosition(_player->TrPosition(), true);
}

void MinimapPanel::AdjustForScreen() {
  Panel::AdjustForScreen();
  // A closed map needs no target; Open calls this again once the panel is open.
  if (!IsOpen()) return;
  const Engine::PixelSize size = Engine::Screen::Size();
  // A target of the right size is kept, so that opening the map again costs no new one.
  if (_camera->Target && _camera->Target->Width() == size.Width && _camera->Target->Height() == size.Height) return;
  _camera->Target = Engine::RenderTarget::Create(size.Width, size.Height);
  _picture->SetTexture(_camera->Target->Picture());
}

// --- The view of the land

// Hides what the map does not need. Inside the square around the player it shows the chunklets from the lowest ground
// of each column up to its highest point, land or water.
int MinimapPanel::CullChunks(bool cull) {
  const int radius = Radius(_container.GameSettings()->RenderDistance());
  const auto isInside = [&](const Chunk& column) {
    const Vector2i corner = column.WorldPos().Pos;
    // Both places are corners in blocks. With a radius of 8, a column 128 blocks away is shown and
    // one 144 blocks away is not; the larger of the two distances counts, which makes a square.
    return std::max(std::abs(corner.x - _chunkPos.x), std::abs(corner.z - _chunkPos.z)) / 16 <= radius;
  };
  int highest = 0;
  _chunksCount = _container.World()->GetAllChunksCount();
  for (Chunk* chunk : _container.World()->GetAllChunks()) {
    // Taken over hidden columns as well, and also when the culling is undone.
    highest = std::max(highest, chunk->GetMaxHeight());
    const bool isNear = isInside(*chunk);
    // An empty range, which no index fits, for columns that are not near.
    int first = 0, last = -1;
    if (cull && isNear) {  // far columns are hidden whole
      int low = Chunk::SIZE_Y, high = 0;
      for (int i = 0; i < Chunk::SIZE_X * Chunk::SIZE_Z; ++i) {
        const int x = i / Chunk::SIZE_Z, z = i % Chunk::SIZE_Z;
        low = std::min(low, chunk->GetHeight(x, z));  // also below water, which is clear
        high = std::max(high, chunk->MaximumHeightConsideringWaterLevel(x, z));
      }
      // If the lowest ground is 58 and the highest point 75, chunklets 3 to 4 are shown, which
      // hold the blocks 48 to 79.
      first = std::max(low, 0) / 16, last = high / 16;
    }
    for (Chunklet& chunklet : chunk->Chunklets()) {
      const bool isShown = !cull || (isNear && first <= chunklet.Index() && chunklet.Index() <= last);
      // An earlier run may have left the flag false, so it is raised before the renderer is
      // switched. Hidden chunklets then keep it false, and after CullChunks(false) it is true for
      // all.
      chunklet.CanChangeRenderState = true;
      if (auto* object = dynamic_cast<ChunkletGO*>(chunklet.ChunkletGo()))
        isShown ? object->ShowAnyway() : object->SetRendererEnabled(false);
      chunklet.CanChangeRenderState = isShown;
    }
  }
  if (cull) {
    // The walls use the same test as the chunklets above, so they stand exactly around the shown
    // square.
    _edge->SetMesh(MakeMapEdge(*_container.World(), isInside));
    _edge->Object().SetActive(true);
  }
  return highest;
}

// The camera turns around the middle of the player's column at the height of the land, but never so far above or below
// him that he would leave the picture.
void MinimapPanel::UpdateCameraTransform() {
  const Vector3i column = _player->CurrentPosChunk();
  const float player = _player->TrPosition().y, reach = _camera->OrthographicSize * SEEN;
  // With a size of 32 the reach is 12.8: for a player at 64 and land up to 120 the camera aims at
  // 76.8. Adding 8 to the corner gives the middle of a column.
  const Vec3 target(column.x + 8, std::clamp(float(_maxWorldHeight), player - reach, player + reach), column.z + 8);
  Engine::Transform& pose = _camera->Pose();
  // The rotation is set first, because the position is found by going back along the new forward
  // direction.
  pose.SetLocalEuler({_cameraRotation, 0});
  pose.SetPosition(target - pose.Forward() * DISTANCE);
}

void MinimapPanel::UpdatePlayerMark() {
  const Vec3 place = _player->TrPosition(), look = _player->TrForward();
  const Vec2 seen(_camera->WorldToScreen(place));
  Engine::RectNode::Of(*_playerMark).SetAnchoredPosition(seen / UIManager::Instance().ScaleFactor());
  // The look is flattened and a point one step ahead is projected too, so the arrow follows the
  // direction as it appears on the tilted picture.
  const Vec2 ahead = Vec2(_camera->WorldToScreen(place + Vec3(look.x, 0, look.z))) - seen;
  // The angle is measured clockwise from straight up, hence the minus sign: a look to the right of
  // the picture gives -90 degrees.
  _lookMark->Pose.SetLocalEuler({0, 0, -std::atan2(ahead.x, ahead.y) * Engine::RADIANS_TO_DEGREES});
}

// --- Turning and zooming

void MinimapPanel::Turn(float pitch, float yaw) {
  // The pitch stays within its limits, while the yaw may grow without end.
  _cameraRotation = {std::clamp(_cameraRotation.x + pitch, MinRotationX, MaxRotationX), _cameraRotation.y + yaw};
}

void MinimapPanel::Zoom(float size) { _camera->OrthographicSize = std::clamp(size, MIN_CAMERA_SIZE, MAX_CAMERA_SIZE); }

void MinimapPanel::ReadKeys() {
  // Scaled by the time of the frame, so the speed does not depend on the frame rate: a key held
  // for half a second turns by 45 degrees.
  const float turn = TURN_SPEED * Engine::Time::Delta(), zoom = ZOOM_SPEED * Engine::Time::Delta();
  Turn((Input::Value(_moveY) + Input::Value(_lookY)) * turn, (Input::Value(_moveX) + Input::Value(_lookX)) * turn);
  Zoom(_camera->OrthographicSize * (1 + Input::Value(_zoomKeys) * zoom));
}

void MinimapPanel::OnPointerDown(int finger, Vec2 pixel) {
  // The first free place is taken; a third finger finds none and is not followed.
  for (std::optional<Finger>& free : _fingers)
    if (!free) {
      free = {finger, pixel};
      return;
    }
}

void MinimapPanel::OnPointerUp(int finger) {
  for (std::optional<Finger>& held : _fingers)
    if (held && held->Id == finger) {
      held.reset();
      break;
    }
  // After a pinch the finger that stays down does not turn the map, since zooming ends when both
  // places are free.
  if (!_fingers[0] && !_fingers[1]) _zoom = false;
}

void MinimapPanel::OnDrag(int finger, Vec2 pixel, Vec2 delta) {
  const Engine::PixelSize screen = Engine::Screen::Size();
  if (_fingers[0] && _fingers[1]) _zoom = true;
  // A drag over the whole height would turn by 180 degrees and one over the whole width by 360. On
  // a screen 1080 pixels high, 6 pixels make a degree.
  if (!_zoom) Turn(-delta.y / (float(screen.Height) / 180), delta.x / (float(screen.Width) / 360));
  for (int i = 0; i < 2; ++i) {
    std::optional<Finger>& moved = _fingers[i];
    const std::optional<Finger>& other = _fingers[1 - i];
    if (!moved || moved->Id != finger) continue;
    // Fingers that move from 300 to 360 pixels apart make the size 2 blocks smaller, which brings
    // the land nearer.
    if (_zoom && other)
      Zoom(_camera->OrthographicSize -
           (Engine::Length(pixel - other->Pixel) - Engine::Length(moved->Pixel - other->Pixel)) * PINCH);
    // Stored after the zoom, which needs the old place, and also while turning, so that a pinch
    // begins from where the fingers are now.
    moved->Pixel = pixel;
    return;
  }
}

}  // namespace Qel::Quarvo
