/*
 * Owns the ChunkletGO objects in _all, while _free, _switching and _fading hold bare pointers into
 * it; these stay valid because _all does not shrink while the owner lives. Take hands an object
 * out, and its Detach ends in Return, which clears it from the work lists. Ticks drive the delayed
 * hiding; frames drive the player's column and the fading fog.
 */
#include "render/chunklets/ChunkletObjects.h"

#include <algorithm>
#include <cstdlib>

#include "engine/frame/Time.h"
#include "helpers/values/Constants.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/chunklets/CullerGizmo.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Lerp;

namespace {

constexpr float FADE_SECONDS = 2;
constexpr float FADE_REACH = 33.84f, FADE_WIDTH = 22.56f;  // blocks

DevicePerformance Device(const IServiceLocator& container) {
  const IGameSettings* settings = container.GameSettings();
  return settings ? settings->GetPerformance() : DevicePerformance::High;
}

}  // namespace

// At level 0 the fog ends 33.84 - 22.56 = 11.28 blocks before the object, which hides it. With
// distance 50 and a scene of 100 to 150, level 0 gives 16.16 to 38.72 and level 0.5 gives 75 to
// 111.28. The minimum keeps a distant object's fade from reaching beyond the scene's own fog.
Engine::Fog::Range FadeRange(float level, float distance, Engine::Fog::Range scene) {
  const float start = distance - FADE_REACH + 2 * FADE_REACH * level;
  return {Lerp(std::min(start, scene.Start), scene.Start, level),
          Lerp(std::min(start + FADE_WIDTH, scene.End), scene.End, level)};
}

ChunkletObjects::ChunkletObjects(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&ChunkletObjects::OnTick>(_container.VantorEvents()->OnTick, this);
}

ChunkletObjects::~ChunkletObjects() {
  for (auto& object : _all) object->Forget();
}

ChunkletGO* ChunkletObjects::Take() {
  if (_free.empty()) return _all.emplace_back(std::make_unique<ChunkletGO>(*this)).get();
  ChunkletGO* object = _free.back();
  _free.pop_back();
  return object;
}

void ChunkletObjects::Return(ChunkletGO& object) {
  // Both lists must let go of the object before it is free, or its next chunklet would inherit a
  // pending hide or a fade.
  std::erase(_switching, &object);
  std::erase_if(_fading, [&](const Fading& fading) { return fading.Object == &object; });
  _free.push_back(&object);
}

bool ChunkletObjects::HasSmoothLight() const { return Device(_container) >= DevicePerformance::Medium; }

const IPlayerController* ChunkletObjects::Player() const {
  return _container.Network() ? _container.Network()->PlayerManager().GetLocalPlayer() : nullptr;
}

// Compares in blocks and ignores height: with the player's column at x = 64, a corner at x = 32 is
// near and one at x = 16 is not.
bool ChunkletObjects::IsNear(Vector3i corner) const {
  return _hasPlayer && std::abs(_playerChunk.x - corner.x) <= NEAR * 16 &&
         std::abs(_playerChunk.z - corner.z) <= NEAR * 16;
}

void ChunkletObjects::OnFrame() {
  FollowPlayer();
  Fade();
  if (CullerGizmo::Enabled) CullerGizmo::Draw(_container);
}

void ChunkletObjects::FollowPlayer() {
  const IPlayerController* player = Player();
  const Vector3i chunk = player ? player->CurrentPosChunk() : Vector3i();
  if (_hasPlayer == (player != nullptr) && chunk == _playerChunk) return;
  // Both fields must be set before the loop, since IsCloseToPlayer reads them through IsNear.
  _hasPlayer = player;
  _playerChunk = chunk;
  for (auto& object : _all)
    if (object->IsCloseToPlayer() != object->IsClose()) object->RefreshMaterials();
}

// --- Culling

void ChunkletObjects::OnTick(int64_t tick) {
  const WorldCuller* culler = _container.WorldCuller();
  const bool isCullingOn = culler && culler->CullingIsOn();
  // Cull returns true while the delay runs, so an object leaves the list once it is hidden or has
  // been seen again.
  if (isCullingOn)
    std::erase_if(_switching, [tick](ChunkletGO* object) { return !object->Cull(tick); });
  else if (_wasCullingOn)
    for (auto& object : _all) object->ShowAnyway();
  _wasCullingOn = isCullingOn;
}

// --- Stepping out of the fog

void ChunkletObjects::StartFade(ChunkletGO& object) {
  if (Device(_container) == DevicePerformance::High) _fading.push_back({&object, 0});  // hidden from this frame on
}

void ChunkletObjects::Fade() {
  const IPlayerController* player = _fading.empty() ? nullptr : Player();
  const Vector3i eye = player ? player->CurrentPosWorld() : Vector3i();
  const auto scene = Engine::Fog::Current();
  const float delta = Engine::Time::Delta();
  std::erase_if(_fading, [&](Fading& fading) {
    // The level is taken before time moves on, so a fade starts at 0. With frames of 0.5 s the fog
    // is set for levels 0, 0.25 and 0.5, and the fourth call reaches 2 s and removes the object's
    // own fog.
    const float level = fading.Time / FADE_SECONDS;
    fading.Time += delta;
    if (fading.Time >= FADE_SECONDS) {
      fading.Object->SetFog({});
      return true;
    }
    if (!scene) {  // as on the map
      fading.Object->SetFog({});
    } else if (player) {
      const Vector3i away = fading.Object->WorldPos() - eye;
      const Engine::Vec3 seen(away.x, float(away.y) * Constants::FogHeightShare, away.z);
      const Engine::Fog::Range fog = FadeRange(level, Engine::Length(seen), *scene);
      fading.Object->SetFog(Engine::Fog::Vector(fog.Start, fog.End));
    }
    return false;
  });
}

}  // namespace Qel::Quarvo
