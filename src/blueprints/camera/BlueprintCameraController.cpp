/*
 * Runs the view from above in which a player marks out a plan, places one or takes a picture of
 * it. Starting a mode switches the scene object on, and the signal raised with it brings the frame
 * events: OnUpdate moves the pivot and then the marker, and OnLateUpdate lets the anchor follow.
 * Input only changes the pivot, `_targetY`, `_dir` and the zoom, which the next frame reads.
 * FixPlace turns the marker into a place, and FinishPlace builds there and brings the player near.
 * A picture is taken of the marker's present box, so the marker has to be set up before.
 */
#include "blueprints/camera/BlueprintCameraController.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <typeinfo>

#include "blocks/Block.h"
#include "blueprints/camera/MakeBlueprintCamera.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "blueprints/model/BoxCells.h"
#include "blueprints/model/BuiltPlans.h"
#include "blueprints/model/WildLand.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/TypeName.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUnlockProgress.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/environment/EnvironmentManager.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr int PICTURE_WIDTH = 640, PICTURE_HEIGHT = 480;
constexpr int WORLD_TOP = 128;
constexpr float LEVEL = 10, STEEPEST = 89;  // degrees by which the camera looks down
// One bit for each layer to hide; the camera gets the inverse as its mask.
constexpr uint32_t UNSEEN = 1u << int(LayerType::Hand) | 1u << int(LayerType::SignalSmokeCollider),
                   NOT_IN_PICTURES = 1u << int(LayerType::Player) | 1u << int(LayerType::Cursor);

// The player's place as blocks are measured: his height is that of his block's middle.
Vec3 PlaceOf(const IClientPlayerController& player) {
  const Vec3 feet = player.TrPosition();
  return {feet.x, float(player.CurrentPosWorld().y), feet.z};
}

}  // namespace

// Null, with a logged error, if there is no network, no local player, or one that is not a client
// player. Callers have to check for it.
std::shared_ptr<IBlueprintCameraController> MakeBlueprintCamera(IServiceLocator& container) {
  IPlayerController* player = container.Network() ? container.Network()->PlayerManager().GetLocalPlayer() : nullptr;
  if (auto* local = dynamic_cast<IClientPlayerController*>(player))
    return std::make_shared<BlueprintCameraController>(container, *local);
  Core::DebugQel::LogError(player ? "Unexpected player type " + Core::ShortTypeName(typeid(*player))
                                  : "player is null");
  return nullptr;
}

BlueprintCamera& BlueprintCameraController::MakeCamera() {
  Engine::RegisterComponent<BlueprintCamera>("BlueprintCamera");
  const auto source = Engine::Resources::Load<Engine::Template>(BlueprintCameraResorcePath);
  if (!source) throw std::runtime_error("The template of the blueprint camera is missing");
  return *Engine::Instantiate(*source)->Find<BlueprintCamera>(true);
}

// Init gets this object while it is still being built. That works because Init only stores the
// reference and subscribes to ActiveStateChanged, which belongs to the base class and so exists
// already.
BlueprintCameraController::BlueprintCameraController(IServiceLocator& container, IClientPlayerController& player)
    : _container(container), _player(player), _fields(MakeCamera().Init(container, *this)) {
  _animation = std::make_unique<BlueprintAnimation>(container, *this, _fields.BpMeshFilter);
  _placingPitch = Anchor().Euler().x;
  IGameSettings& settings = *container.GameSettings();
  _maxCameraOffset = GetMaxCameraOffset(settings.RenderDistance());
  _subscriptions.Add<&BlueprintCameraController::OnRenderDistanceChange>(settings.OnRenderDistanceChange, this);
  _subscriptions.Add<&BlueprintCameraController::Teardown>(container.EjectedGame, this);
}

BlueprintCameraController::~BlueprintCameraController() {
  if (_fields.Marker) _fields.Marker->Dispose();
  if (_fields.SceneObject) Engine::Destroy(_fields.SceneObject);
}

// Runs when the game is ejected. Disable comes only if the view is on, since it also detaches the
// player's camera and hides the marker.
void BlueprintCameraController::Teardown() {
  if (_enabled) Disable();
  _subscriptions.Clear();
}

// --- Switching the camera on and off

void BlueprintCameraController::SetEnabled(bool value) {
  // Lets only real changes through. A picture can start while the view is already on, and a second
  // signal would then subscribe the frame handlers and register the camera twice.
  if (_enabled == value) return;
  _enabled = value;
  _fields.SceneObject->SetActive(value);
  ActiveStateChanged.Raise(value);
}

Engine::Transform& BlueprintCameraController::Pivot() const { return _fields.SceneObject->Pose; }
Engine::Transform& BlueprintCameraController::Anchor() const { return _fields.CameraAnchor->Pose; }

// The common start of marking and placing; `offset` leads from the player to the pivot. It also
// sets `_playerPos`, the middle of the range in which the pivot may move, so callers that change
// that place do it afterwards.
void BlueprintCameraController::Enable(CameraMode mode, Vec3 offset) {
  SetEnabled(true);
  _cameraMode = mode;
  _isHeld = false;
  _player.AttachBlueprintCamera(_controls, _fields.CameraAnchor);
  _fields.Camera->Target = nullptr;
  _fields.Camera->LayerMask = ~UNSEEN;
  _fields.Camera->FieldOfView = _container.GameSettings()->FieldOfView();
  // A plan is marked out where the player looks, but placed in the view in which the last one was placed. That one has
  // no roll: straight down it is only rounding error, and a little below 0 it reads as 360.
  const bool isMaking = mode == CameraMode::Make;
  const float pitch = isMaking ? std::clamp(_player.Camera()->Pitch(), LEVEL, STEEPEST) : _placingPitch;
  const float yaw = isMaking || !_placingYaw ? _player.Camera()->GetLook() : *_placingYaw;
  // The camera looks down the pivot's upward axis, so its pitch is the pivot's plus 90. A camera
  // pitch of 60 makes a pivot pitch of -30, which reads back as 330; the limits 10 and 89 become
  // 280 and 359, the same as in Look.
  Pivot().SetEuler({pitch - 90, yaw, 0});
  _playerPos = PlaceOf(_player);
  _fields.Marker->SetActive(true);
  _fields.Marker->ResetRotation();
  Pivot().SetPosition(_playerPos + offset);
  _targetY = _playerPos.y + offset.y;
  _extraZoomDistance = 0;
  _overrideMaxY = false;
}

void BlueprintCameraController::Disable() {
  _player.DetachBlueprintCamera();
  _fields.Camera->Target = nullptr;
  _fields.Marker->SetActive(false);
  SetEnabled(false);
}

// Does not go through Enable, because the marker's box and the player's place have to stay as they
// are. The callback runs within this call and gets the texture that the camera draws to from then
// on.
void BlueprintCameraController::EnableSnapshotCamera(const std::function<void(Engine::TexturePtr)>& onComplete) {
  SetEnabled(true);
  _fields.Marker->SetActive(false);
  _cameraMode = CameraMode::Snapshot;
  _fields.Camera->LayerMask = ~(UNSEEN | NOT_IN_PICTURES);
  const Vec3 center = _fields.Marker->Position(), now = Pivot().Position();
  _targetY = center.y;
  // The nearest distance that ZoomCamera allows: 13 for a largest size of 12.
  _targetCamY = _desiredCamY = MaxSize() + 1;
  Pivot().SetPosition({center.x, now.y, center.z});
  // OnLateUpdate leaves the anchor alone in this mode, so it is set here once: back onto the
  // pivot's axis, which its glide may have left, and looking straight down that axis.
  Anchor().SetLocal({0, Anchor().LocalPosition().y, 0}, Engine::FromEuler({90, 0, 0}));
  _fields.Camera->Target = Engine::RenderTarget::Create(PICTURE_WIDTH, PICTURE_HEIGHT);
  onComplete(_fields.Camera->Target->Picture());
  _player.EnvironmentManager()->FogController.DisableFog();
}

// --- Each frame

void BlueprintCameraController::OnUpdate() {
  if (_cameraMode == CameraMode::Snapshot) {
    ZoomCamera();
    _container.DayNightTime()->ChangeAlwaysDayTmp(true);
  } else {
    // The pivot goes first, so that the marker is put where the pivot is in this frame. The height
    // that PlaceSelection finds is used by the next MoveCamera.
    MoveCamera();
    PlaceSelection();
  }
  // Input counts for one frame; without this the pivot would go on gliding after the last call of
  // Move.
  _dir = Vec2(0);
}

void BlueprintCameraController::OnLateUpdate() {
  if (_cameraMode == CameraMode::Snapshot) return;
  const Vec3 now = Anchor().Position();
  // Covers four fifths of the remaining way in a frame: 10 blocks off become 2, then 0.4.
  Anchor().SetPosition(now + 0.8f * (_trPos - now));
  Anchor().LookAt(Pivot().Position());
  if (_cameraMode == CameraMode::Place) {
    // Read after LookAt, so that the view kept for the next plan is the one on the screen.
    _placingPitch = Anchor().Euler().x;
    _placingYaw = Anchor().Euler().y;
  }
  if (PlayerMob* body = _player.PlayerMob()) body->UpdateView();  // his own camera is off
}

// --- Input

void BlueprintCameraController::CameraControls::Look(Vec2 deltaPixels) {  // the screen's width is 180 degrees
  // On a screen 1920 pixels wide, 192 pixels turn by 18 degrees. The least width of 1 prevents a
  // division by zero.
  _owner.Look(deltaPixels * (180.0f / float(std::max(Engine::Screen::Size().Width, 1))));
}

void BlueprintCameraController::Move(Vec2 direction) {
  if (_isHeld) return;
  // A move gives up the floor chosen by VerticalMove, and PlaceSelection follows the ground again.
  _overrideMaxY = false;
  _dir = direction;
}

void BlueprintCameraController::Look(Vec2 degrees) {
  const Vec3 now = Pivot().Euler();
  Vec2 turn = degrees * _fields.Sensitivity;
  // The farther out a picture is zoomed, the slower it turns: a size of 10 seen from 20 halves the
  // turn. The check also keeps zero out of the divisor.
  if (_cameraMode == CameraMode::Snapshot && _desiredCamY > 0) turn *= MaxSize() / _desiredCamY;
  // With a roll above 90 the pitch reads the other way round, so the sign of the turn changes and
  // a different upper limit holds. MoveCamera reverses its forward direction in the same case.
  const bool isOver = now.z > 90;
  const float pitch = now.x + (isOver ? turn.y : -turn.y);
  Pivot().SetEuler({std::clamp(pitch, MinVerticalRot, isOver ? 315.0f : 359.0f), now.y + turn.x, now.z});
  // The axis on which the camera stands has turned, so other blocks may now be in its way.
  RecomputeMaxY();
}

void BlueprintCameraController::Zoom(int delta) {
  const int now = std::clamp(_extraZoomDistance + delta, 0, MaxExtraZoomDistance);
  // Zooming in lowers MaxSize(), which is only the least distance for a picture and would not
  // bring the camera nearer by itself. From 5 with a delta of -8 the extra distance becomes 0, and
  // the wanted distance drops by 5.
  if (now < _extraZoomDistance) _desiredCamY -= float(_extraZoomDistance - now);
  _extraZoomDistance = now;
}

// Moves the pivot up or down. While a plan is placed it goes to the next floor above or below.
void BlueprintCameraController::VerticalMove(int direction) {
  if (_isHeld) return;
  if (_cameraMode != CameraMode::Place) {
    _targetY += float(direction);
  } else if (direction != 0) {
    VoxelPtr cell(*_container.World(), _fields.Marker->Dimension(), ToV3i(Pivot().Position()));
    // For a box 10 high this is 118. The search gives up on reaching it, so 117 is the last floor
    // it can choose.
    const int highest = WORLD_TOP - _fields.Marker->Size().y;
    const auto isFloor = [&] { return !cell.IsCollider() && cell.GetDown().IsCollider(); };
    // Steps before it tests, so that the present floor is not found again. A cleared cell means
    // that there is no further floor, and then height and pivot stay as they are.
    while (cell.HasValue()) {
      direction < 0 ? cell.GoDown() : cell.GoUp();
      if (cell.HasValue() && (direction < 0 ? cell.LocalY() <= 0 : cell.LocalY() >= highest)) cell.ClearValue();
      if (cell.HasValue() && isFloor()) break;
    }
    if (cell.HasValue()) {
      // Keeps PlaceSelection from putting `_targetY` back on the nearest ground.
      _overrideMaxY = true;
      _targetY = float(cell.LocalY());
      Pivot().SetPosition(ToV3(cell.WorldPos()));
    }
  }
  const float reach = float(_maxCameraOffset);
  // Limits the height around the player first and by the world last, so the world's limits win: a
  // player at 20 with a reach of 230 gets 0 to 127.
  _targetY = std::clamp(std::clamp(_targetY, _playerPos.y - reach, _playerPos.y + reach), 0.0f, float(WORLD_TOP - 1));
}

// --- Marking out a plan, and placing one

// The camera looks along with the player, and the box begins where there is something to mark: on the ground below him,
// or around the whole height of the building above which he is.
void BlueprintCameraController::StartMake(const std::optional<MarkedBox>& before) {
  Enable(CameraMode::Make, {});
  if (before) {
    // The pivot stands under the middle column, rounded down: a width of 5 adds 2, and 4 adds 1.
    const Vector3i size = before->Size, place = before->Start + Vector3i((size.x - 1) / 2, 0, (size.z - 1) / 2);
    _targetY = float(place.y);
    Pivot().SetRotation(before->View);
    Pivot().SetPosition(ToV3(place));
    _fields.Marker->Init(place + Vector3i(0, size.y / 2, 0), size, nullptr);
    return FixCameraPosition();
  }
  const IGameSettings& settings = *_container.GameSettings();
  const VoxelPtr feet(*_container.World(), ToV3i(_playerPos));
  int height = 1;
  if (const auto building = WildLand(_container).FindBuilding(feet, settings.MaxBlueprintSizeXZ() / 2)) {
    // With the ground at 60 and the roof at 69 the box is 10 high. If only 8 are allowed, it
    // begins at 62, so that it keeps the roof and loses the lowest layers.
    height = std::min(building->Roof + 1 - building->Ground, settings.MaxBlueprintSizeY());
    _playerPos.y = float(building->Roof + 1 - height);
  } else if (_player.PlayerMob()->InSoarState()) {
    VoxelPtr ground = feet.GetDown();
    while (ground.HasValue() && !ground.IsCollider()) ground.GoDown();
    // If the search leaves the world without meeting ground, the box begins at the player's own
    // height.
    if (ground.HasValue()) _playerPos.y = float(ground.LocalY() + 1);
  }
  _targetY = _playerPos.y;
  Pivot().SetPosition(_playerPos);
  _fields.Marker->Init(ToV3i(_playerPos) + Vector3i(0, height / 2, 0), {1, height, 1}, nullptr);
  FixCameraPosition();
}

MarkedBox BlueprintCameraController::Marked() const {
  // The view goes along with the box, so that StartMake can later go on from the same angle.
  return {_fields.Marker->StartBlock(), _fields.Marker->Size(), Pivot().Rotation()};
}

void BlueprintCameraController::StartPlace(BlueprintPtr plan) {
  constexpr float STEP = 0.5f;
  const Vector3i size = plan->Size;
  const Vector2i middle = plan->BasementCenter();
  // The pivot stands on the middle of the basement, not of the whole plan. With a width of 9 and a
  // basement middle of 2, the marker lies 2 blocks beyond the pivot. WouldCoverPlayer reads this,
  // so it is set before the loop.
  _markerOffset = {size.x / 2 - middle.x, size.z / 2 - middle.z};
  const Vec3 forward = _player.TrForward();
  // Half the diagonal of the footprint and one block more: 6 for a plan of 6 by 8.
  float distance = 1 + 0.5f * std::hypot(float(size.x), float(size.z));
  while (WouldCoverPlayer(forward * distance, size)) distance += STEP;
  Enable(CameraMode::Place, {forward.x * distance, 0, forward.z * distance});
  _fields.Marker->Init(ToV3i(Pivot().Position()), size, plan);
  FixCameraPosition();
}

// Whether the player would stand in the marker's box, or would after a quarter turn of it: rounding and the middle of
// the footprint can bring it back to him.
bool BlueprintCameraController::WouldCoverPlayer(Vec3 offset, Vector3i size) const {
  const Vector3i center = ToV3i(PlaceOf(_player) + offset) + _markerOffset, player = _player.CurrentPosWorld();
  const auto covers = [&](int sizeX, int sizeZ) {
    // The player's column counted from the edge of the box. A width of 4 around 10 covers 9 to 12,
    // which gives 0 to 3.
    const int x = player.x - center.x + (sizeX - 1) / 2, z = player.z - center.z + (sizeZ - 1) / 2;
    return x >= 0 && z >= 0 && x < sizeX && z < sizeZ;
  };
  return covers(size.x, size.z) || covers(size.z, size.x);
}

void BlueprintCameraController::PlaceSelection() {
  BlockData block = BlockDatas::AirBlock;
  if (_cameraMode == CameraMode::Place) {
    if (!_overrideMaxY) {
      Vector3i ground;
      // The result can be ignored, because after a failure `ground` is the layer just below the
      // box and the height stays as it was.
      VerticalRaycast(ToV3i(_fields.Marker->Position()), ground, block);
      _targetY = float(ground.y + 1);
    }
    if (_fields.Marker->Dimension() == DimensionType::Nether)
      _targetY = std::min(_targetY, float(WORLD_TOP) - 2 * _fields.Marker->HalfHeight());
  }
  Vector3i target = ToV3i(Pivot().Position());
  if (_cameraMode == CameraMode::Place) target = target + _markerOffset;
  // The marker takes the new height at once, while the pivot still glides towards it.
  target.y = int(_targetY);
  _fields.Marker->Place(target, block);
}

// Finds the ground below a place, or the top of the blocks in which it lies.
bool BlueprintCameraController::VerticalRaycast(Vector3i origin, Vector3i& hitPoint, BlockData& block) const {
  hitPoint = origin;
  // The answer if nothing is found. A box 5 high around layer 70 begins at 68, so this gives 67,
  // and the caller's + 1 leads back to 68.
  hitPoint.y = origin.y - (_fields.Marker->Size().y - 1) / 2 - 1;
  const BlockDataPosition start = _container.World()->GetBlockDataPosition(_fields.Marker->Dimension(), origin);
  if (!IsStable(start.Chunk) || !start.Chunk->State().IsBiomeInited()) return false;
  const auto at = [&](int y) {
    return start.Chunk->GetBlockUnsafe(XyzToIndex(start.InChunkPos.x, y, start.InChunkPos.z));
  };
  const auto isSolid = [&](int y) {
    const BlockData found = at(y);
    return found.ItemId() != ItemId::Air && found.ItemId() != ItemId::Void && found.Block().IsCollider();
  };
  int y = std::min(origin.y, WORLD_TOP - 1);  // a high building can reach above the world
  // Inside blocks the search climbs to the last solid one of the stack, and fails if that reaches
  // the top of the world. In free space it falls to the first solid one, and fails below 0.
  if (isSolid(y)) {
    while (y < WORLD_TOP - 1 && isSolid(y + 1)) ++y;
    if (y == WORLD_TOP - 1) return false;
  } else {
    while (y >= 0 && !isSolid(y)) --y;
    if (y < 0) return false;
  }
  hitPoint.y = y;
  block = at(y);
  return true;
}

std::optional<BlueprintPlace> BlueprintCameraController::FixPlace() {
  // Checked afresh, so that Valid() answers for the marker's present place.
  _fields.Marker->CheckVolume();
  if (!_fields.Marker->Valid() || !_player.IsCanWrite()) return {};
  return BlueprintPlace{_fields.Marker->Dimension(), _fields.Marker->StartBlock(), _fields.Marker->Rotation(),
                        _fields.Marker->Position()};
}

void BlueprintCameraController::FinishPlace(BlueprintPtr plan, const BlueprintPlace& place, bool instant) {
  if (instant) {
    IBlueprintShow::Building building{
        .Plan = plan,
        .Name = plan->Name(),
        .Dimension = place.Dimension,
        .Placement = plan->CalcEntityTransformData(place.Pos, place.Direction, true, false)};
    const Blueprint::Placement& placed = building.Placement;
    // The world's record has the building from now on, so that it is not lost if the program is killed during its show.
    BlueprintData& bought =
        _container.BlueprintManager()->BuildWhenLoaded({plan, place.Dimension, placed, place.Direction, {}, {}});
    // Leaving here keeps the record made above, without a show and without moving the player.
    if (!IsLoaded(*_container.World(), place.Dimension, placed.EntityPos, placed.EntitySize) ||
        !BlueprintWorldExtention::MayUsePlans(*_container.GameData()))  // the player went elsewhere, or friends joined
      return;
    bought.IsCelebrated = true;
    // The callbacks hold copies, among them the Guid in place of the reference `bought`. They also
    // hold `this`, so the controller has to live until they have run.
    _animation->Build(
        std::move(building),
        [this, plan] {
          if (!plan->SharedInfo.IsShared()) return;
          if (IUnlockProgress* progress = _container.BlueprintsProgressController())
            progress->TryObligateToUpdateProgress(plan->SharedInfo);
          SetBlueprintAsBuilt(plan->Uid());
        },
        [this, plan, place, guid = bought.Guid] {
          _container.BlueprintManager()->RemoveBlueprintInstance(guid);
          BuildBlueprint(plan, place, true);
        });
  } else {
    BuildBlueprint(plan, place, false);
  }
  if (place.Dimension != _container.World()->CurrentDimension()) return;
  const float height = instant ? place.Center.y : float(place.Pos.y);  // a guide is built from its lowest layer
  GoNear(place.Center, plan->Size, {place.Center.x, height, place.Center.z});
}

void BlueprintCameraController::BuildBlueprint(const BlueprintPtr& plan, const BlueprintPlace& place, bool instant) {
  const BlueprintInfo built = Blueprint::Build(_container, plan, place.Dimension, place.Pos, instant, place.Direction);
  // An instant building needs no instance; FinishPlace removes its record just before it is built.
  if (!instant) _container.BlueprintManager()->CreateBlueprintInstance(built);
}

void BlueprintCameraController::LookAt(Vec3 place) {
  _player.LookAtTarget(place);
  const Vec3 way = place - PlaceOf(_player) - Vec3(0, 1, 0);  // from the player's head, not from this camera
  // A positive pitch looks down, hence the minus: a place 4 below the head and 4 away gives 45.
  _player.Camera()->SetPitch(-std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES);
}

void BlueprintCameraController::GoNear(Vec3 center, Vector3i size, Vec3 look) {
  constexpr float FAR = 16;
  // Turns the player even if he stays. After a teleport the direction is different, so he is
  // turned once more.
  LookAt(look);
  const Vector3i middle = ToV3i(center);
  if ((middle - _player.CurrentPosWorld()).magnitude() <= FAR) return;
  const bool isFlying = _player.PlayerMob()->InSoarState();
  if (const auto spot = TryGetPosNearBlueprint(middle, size, !isFlying, 2, isFlying ? 10 : 20)) {
    _player.Teleportation()->TeleportTo(*spot, true);
    LookAt(look);
  }
}

std::optional<Vector3i> BlueprintCameraController::TryGetPosNearBlueprint(Vector3i center, Vector3i size,
                                                                          bool requireGrounded, int safeHeight,
                                                                          int tries) const {
  constexpr int HIGHEST = 124;
  // For a footprint of 10 by 6 the spots lie between 12 and 16 blocks from the middle, outside the
  // building.
  const int most = std::max(size.x, size.z), outer = most + 6, inner = most + 2;
  for (; tries > 0; --tries) {
    const Vec2 away = Core::RandomManager::RandomPointInsideCircle(float(outer), float(inner));
    VoxelPtr cell(*_container.World(), _fields.Marker->Dimension(), ToV3i(ToV3(center) + Vec3(away.x, 0, away.y)));
    // A spot inside blocks is raised to the first free cell. One in the air is lowered for a
    // walking player until it has ground under it or is too far from the middle.
    if (cell.IsCollider())
      while (cell.IsCollider() && cell.LocalY() <= HIGHEST) cell.GoUp();
    else if (requireGrounded)
      while (cell.HasValue() && !cell.GetDown().IsCollider() && (cell.WorldPos() - center).magnitude() <= float(outer))
        cell.GoDown();
    if (!cell.HasValue() || (requireGrounded && !cell.GetDown().IsCollider())) continue;
    VoxelPtr room = cell;
    int free = 0;
    // Counts the free cells from the feet upwards. A spot that is still inside a block after the
    // climb counts 0, and the next try begins.
    for (; free < safeHeight && room.HasValue() && !room.IsCollider(); ++free) room.GoUp();
    if (free == safeHeight) return cell.WorldPos();
  }
  return {};
}

}  // namespace Qel::Quarvo
