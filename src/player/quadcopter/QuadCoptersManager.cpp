/*
 * Keeps the list of quadcopters and decides which of three cameras draws where: the player's own,
 * one for the small preview and one that fills the screen. _activeCopterIndex marks the chosen
 * quadcopter, _selectedFullscreenCopterIndex the one last put on the screen; they may differ.
 * Adding, removing, choosing and switching go through ProcessCameraOnChangedCallback, which
 * arranges the cameras from both. A late update sends back quadcopters that are too far away, then
 * moves the cameras, then times the preview.
 */
#include "player/quadcopter/QuadCoptersManager.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/scene/SceneObject.h"
#include "entities/drops/ItemHelper.h"
#include "entities/vehicles/QuadCopter.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "player/quadcopter/QuadCopterCamera.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int PREVIEW_WIDTH = 512, PREVIEW_HEIGHT = 256;
constexpr float PREVIEW_INTERVAL = 1.0f / 30;  // s

}  // namespace

QuadCoptersManager::QuadCoptersManager(IServiceLocator& container)
    : _container(container),
      _previewCamera(QuadCopterCamera::Make(QuadCopterCameraResourcePath, container)),
      _fullscreenCamera(QuadCopterCamera::Make(QuadCopterCameraResourcePath, container)),
      _isWorldBuildAllwed(container.GameSettings()->QuadCopterBuildWorld()) {
  // The controls keep this camera for good; SwitchToQuadCopter changes just their quadcopter.
  _controls.TargetCamera = _fullscreenCamera.Get();
}

QuadCoptersManager::~QuadCoptersManager() {
  for (const auto& camera : {_previewCamera, _fullscreenCamera})
    if (camera) Engine::Destroy(Engine::ObjectRef(&camera->Object()));
}

void QuadCoptersManager::Init() {
  _previewViewport = Engine::RenderTarget::Create(PREVIEW_WIDTH, PREVIEW_HEIGHT);
  _previewCamera->SetViewport(_previewViewport);
  _subscriptions.Add<&QuadCoptersManager::OnEjectedGame>(_container.EjectedGame, this);
  _subscriptions.Add<&QuadCoptersManager::OnQuadCopterBuildWorldChange>(
      _container.GameSettings()->OnQuadCopterBuildWorldChange, this);
  _subscriptions.Add<&QuadCoptersManager::OnLateUpdate>(_container.VantorEvents()->OnLateUpdate, this);
}

void QuadCoptersManager::OnEjectedGame() {
  _subscriptions.Clear();
  _instances.clear();
}

CameraController* QuadCoptersManager::PlayerCamera() const {
  IClientPlayerController* player = LocalPlayer(_container);
  return player ? player->Camera() : nullptr;
}

float QuadCoptersManager::FlyRadius() const {
  const IGameSettings& settings = *_container.GameSettings();
  // The setting is a share of the render distance in blocks, 16 to a chunk: 0.5 with 8 chunks is
  // 64, times FlyDistanceMulti.
  return settings.QuadCopterFlyDistance() * float(settings.RenderDistance() * 16) * FlyDistanceMulti;
}

// --- The list of quadcopters

QuadCopter* QuadCoptersManager::GetActiveCopter() const {
  // An index of -1, left by an empty list, becomes a huge size_t and fails the range check.
  const auto index = size_t(_activeCopterIndex);
  return index < _instances.size() ? _instances[index] : nullptr;
}

void QuadCoptersManager::AddInstance(QuadCopter& instance) {
  if (std::ranges::count(_instances, &instance)) return;
  _instances.push_back(&instance);
  _activeCopterIndex = InstancesCount() - 1;
  ProcessCameraOnChangedCallback();
}

void QuadCoptersManager::RemoveInstance(QuadCopter& instance) {
  const auto found = std::ranges::find(_instances, &instance);
  if (found == _instances.end()) return;
  const int index = int(found - _instances.begin());
  // Done before the erase, while the index still names the quadcopter that fills the screen.
  if (IsViewOnQuadCopter() && index == _selectedFullscreenCopterIndex) SwitchToPlayer();
  _instances.erase(found);
  // Keeps both indices on their quadcopters: if 2 is chosen, removing 0 makes it 1. If the chosen
  // one was the last in the list, the one before it follows, and removing the only one leaves -1.
  for (int* chosen : {&_activeCopterIndex, &_selectedFullscreenCopterIndex})
    if (*chosen > index || *chosen >= InstancesCount()) --*chosen;
  ProcessCameraOnChangedCallback();
}

void QuadCoptersManager::SelectPreviousCopter() {
  // Stops at the first without going round, as SelectNextCopter stops at the last.
  _activeCopterIndex = std::max(_activeCopterIndex - 1, 0);
  ProcessCameraOnChangedCallback();
}

void QuadCoptersManager::SelectNextCopter() {
  _activeCopterIndex = std::min(_activeCopterIndex + 1, InstancesCount() - 1);
  ProcessCameraOnChangedCallback();
}

void QuadCoptersManager::ActivateAutoPilot() {
  if (QuadCopter* copter = GetActiveCopter()) copter->AutoPilotEnabled = !copter->AutoPilotEnabled;
}

// --- Which camera fills the screen

bool QuadCoptersManager::IsViewOnQuadCopter() const { return _fullscreenCamera && _fullscreenCamera->IsActive(); }
bool QuadCoptersManager::IsViewOnActiveQuadCopter() const {
  return IsViewOnQuadCopter() && _activeCopterIndex == _selectedFullscreenCopterIndex;
}

void QuadCoptersManager::ProcessCameraOnChangedCallback() {
  QuadCopter* copter = GetActiveCopter();
  // With the active quadcopter on the screen, the preview shows the player. With another one
  // there, the preview shows the active one and the player's camera draws nothing. Otherwise the
  // player has the screen.
  if (IsViewOnActiveQuadCopter()) {
    // Switched off first, as both cameras draw into the same render target.
    ShowInPreview(nullptr);
    SetPlayerView(PlayerView::Preview);
  } else {
    ShowInPreview(copter);
    SetPlayerView(IsViewOnQuadCopter() ? PlayerView::Hidden : PlayerView::Screen);
  }
  ViewportChanged.Raise();
}

void QuadCoptersManager::ShowInPreview(QuadCopter* copter) {
  if (!_previewCamera) return;
  if (!copter) return _previewCamera->Deactivate();
  _previewCamera->Activate();
  _previewCamera->SetTarget(copter);
}

void QuadCoptersManager::SetPlayerView(PlayerView view) {
  _playerView = view;
  CameraController* camera = PlayerCamera();
  if (!camera) return;
  camera->SetViewport(view == PlayerView::Preview ? _previewViewport : nullptr);
  // For the preview too it starts undrawn; DrawPreview switches it on when a picture is due.
  camera->SetIsDrawn(view == PlayerView::Screen);
}

void QuadCoptersManager::SwitchToQuadCopter() {
  QuadCopter* copter = GetActiveCopter();
  if (!copter || !_fullscreenCamera) return;
  // Set before the callback, which compares both indices to arrange the cameras.
  _selectedFullscreenCopterIndex = _activeCopterIndex;
  copter->AutoPilotEnabled = false;
  _fullscreenCamera->Activate();
  _fullscreenCamera->SetTarget(copter);
  _controls.TargetCopter = copter;
  ProcessCameraOnChangedCallback();
  SwitchedToQuadCopter.Raise();
}

void QuadCoptersManager::SwitchToPlayer() {
  // Switched off first, so that the callback finds no quadcopter on the screen and gives it back
  // to the player.
  if (_fullscreenCamera) _fullscreenCamera->Deactivate();
  ProcessCameraOnChangedCallback();
  SwitchedToPlayer.Raise();
}

void QuadCoptersManager::SwitchBetweenQuadCopters() {
  // While a quadcopter other than the active one fills the screen, this goes to the active one and
  // not to the player.
  IsViewOnActiveQuadCopter() ? SwitchToPlayer() : SwitchToQuadCopter();
}

// --- Each frame

void QuadCoptersManager::OnLateUpdate() {
  // Comes first, as it may remove quadcopters and so change the cameras that are updated next.
  ValidateQuadCoptersFlyDistance();
  for (const auto& camera : {_previewCamera, _fullscreenCamera})
    if (camera) camera->UpdateCallback();
  DrawPreview();
}

void QuadCoptersManager::DrawPreview() {
  _sincePreview += Engine::Time::Delta();
  const bool isDue = _isPreviewShown && _sincePreview >= PREVIEW_INTERVAL;
  // The remainder is kept so that the mean rate holds: at 50 frames a second, 0.04 s leaves
  // 0.0067. After a stall of 1 s at most one interval stays, which gives one more picture in the
  // next frame and no long burst.
  if (isDue) _sincePreview = std::min(_sincePreview - PREVIEW_INTERVAL, PREVIEW_INTERVAL);
  if (_previewCamera && _previewCamera->IsActive()) _previewCamera->SetIsDrawn(isDue);
  if (CameraController* camera = PlayerCamera(); camera && _playerView == PlayerView::Preview)
    camera->SetIsDrawn(isDue);
}

void QuadCoptersManager::ValidateQuadCoptersFlyDistance() {
  IClientPlayerController* player = LocalPlayer(_container);
  if (_instances.empty() || !player || !player->PlayerMob() || IsViewOnActiveQuadCopter()) return;
  const Engine::Vec3 home = ToV3(player->CurrentPosWorld());
  const float radius = FlyRadius();
  // Goes by index, since a return erases from _instances and would break an iterator. The
  // quadcopter that moves into the gap has its turn in a later frame.
  for (size_t i = 0; i < _instances.size(); ++i) {
    QuadCopter& copter = *_instances[i];
    const bool isElsewhere = copter.Dimension() != player->PlayerData().DimensionType;
    // In another dimension the distance means nothing, so it isn't asked. Exactly at the radius
    // already counts as too far.
    if (isElsewhere || Engine::SquaredLength(copter.Position() - home) >= radius * radius)
      ReturnToPlayerInventory(copter);
  }
}

// --- Quadcopters go back into the backpack

void QuadCoptersManager::Dispose(QuadCopter& instance) {
  // The list and the cameras let go of the quadcopter before its entity is disposed of.
  RemoveInstance(instance);
  _container.EntityLifeCycleSystem()->DisposeEntity(instance.Chunk(), instance);
}

void QuadCoptersManager::ReturnToPlayerInventory(QuadCopter& instance) {
  if (!std::ranges::count(_instances, &instance)) return;  // it was returned before
  // Comes before the item is given, so a second call finds nothing in the list and gives no second
  // item.
  Dispose(instance);
  IClientPlayerController* player = LocalPlayer(_container);
  if (player && _container.GameData()->IsSurvival())
    Helper::TakeItemToBackpack(*player, ItemSet::GetItemClone(ItemId::QuadCopter, 0, 1), _container);
}

void QuadCoptersManager::ReturnActiveCopterToPlayerInventory() {
  if (QuadCopter* copter = GetActiveCopter()) ReturnToPlayerInventory(*copter);
}

void QuadCoptersManager::DropAsItem() {
  QuadCopter* copter = GetActiveCopter();
  if (!copter) return;
  // Read before Dispose, after which the quadcopter must not be used.
  const Vector3i place = copter->VoxelPosition();
  const DimensionType dimension = copter->Dimension();
  Dispose(*copter);
  if (IDropManager* drops = _container.DropManager())
    drops->DropItem(dimension, place, ItemSet::GetItemClone(ItemId::QuadCopter, 0, 1));
}

// --- Placing a quadcopter

void SpawnQuadCopter::Spawn(IPlayerController& player, Vector3i worldPos, Vector3i normal,
                            const std::function<void()>& onSpawned, IServiceLocator& container) {
  QuadCoptersManager* copters = container.QuadCoptersManager();
  if (!copters || copters->InstancesCount() + 1 > QuadCoptersManager::MaxInstances || !player.PlayerMob()) return;
  if (!RulesOf(container).DecidesForCreatures) return;  // guests of a shared game could not steer it
  EntityData data;
  data.Dimension = container.World()->CurrentDimension();
  Chunk* chunk = container.World()->GetChunk(data.Dimension, worldPos);
  if (!chunk) return;
  data.Id = EntityId::QuadCopter;
  data.Pos = worldPos;
  // A yaw of 270 gives 450, which wraps to 90.
  data.Rotation = Engine::Repeat(player.PlayerMob()->Yaw() + 180, 360);  // the quadcopter faces the player
  data.AdditionalData = {int(data.Rotation), 0, 0};
  if (!container.EntityLifeCycleSystem()->SpawnEntityByPlayer(*chunk, data, normal, EntitySpawnRules::SendToServer))
    return;
  // Runs just after a successful spawn, before the view changes.
  onSpawned();
  copters->SwitchToQuadCopter();
}

}  // namespace Qel::Quarvo
