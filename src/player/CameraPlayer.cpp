/*
 * Keeps the place, look and record of a viewer without a body. The constructor chooses a start
 * from the record and subscribes to the game; once the world is built, a start of unknown height
 * is put on the ground, and ticks begin. Callers change the position or the look, and the next
 * tick turns that into velocity, events and requests for columns. The end of the game and the
 * destructor share one clean-up, and saving writes place and look back into the record.
 */
#include "player/CameraPlayer.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/VectorExtension.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/LocalUser.h"
#include "player/PlayerEyes.h"
#include "player/TextureAnimator.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/environment/EnvironmentManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Vec3;

namespace {

constexpr int SEARCH_GROUND = 126;  // a start at this height or above means: wherever the ground is
constexpr float EYES = 2;           // above the block he stands on
constexpr float LOOK_STEP = 15;     // degrees

// The nearest ground with nothing on it and some room ahead, to the North: neither the top of a tree nor a lake, and no
// flower right before the eyes. Where there is none, the highest block of the place itself.
Vector3i FindGround(const IWorld& world, DimensionType dimension, Vector3i start) {
  constexpr int REACH = 20, ROOM = 6, CLEAR = 4;
  // The height of the column, or -1 where it is not loaded. `& 15` gives the place within a chunk
  // for negative coordinates too: -1 becomes 15.
  auto heightAt = [&](int x, int z) {
    const Chunk* chunk = world.GetChunk(dimension, {x, 0, z});
    return chunk ? chunk->GetHeight(x & 15, z & 15) : -1;
  };
  auto isGood = [&](int x, int z) {
    const int height = heightAt(x, z);
    const Chunk* chunk = world.GetChunk(dimension, {x, 0, z});
    if (!chunk || height < 0 || chunk->GetLiquidHeight(x & 15, z & 15) >= height) return false;
    const BlockData ground = chunk->GetBlock(x & 15, height, z & 15);
    if (BlockSet::GetBlock(ground.ItemId(), ground.DecorId()).IsTransparent()) return false;
    // A step up of one block passes, a wall of two does not. Columns that are not loaded count as
    // -1 and so never block the view.
    for (int i = 1; i <= ROOM; ++i)
      if (heightAt(x, z + i) > height + 1) return false;
    for (int i = 0; i <= CLEAR; ++i)
      if (world.GetBlock({x, height + 1, z + i}).ItemId() != ItemId::Air) return false;
    return true;
  };
  // Searches in square rings, so that a nearer place wins: reach 0 is the start itself, reach 1
  // the eight columns around it. The test for `reach` skips the inner columns, which have been
  // tried already.
  for (int reach = 0; reach <= REACH; ++reach)
    for (int x = start.x - reach; x <= start.x + reach; ++x)
      for (int z = start.z - reach; z <= start.z + reach; ++z)
        if (std::max(std::abs(x - start.x), std::abs(z - start.z)) == reach && isGood(x, z))
          return {x, heightAt(x, z), z};
  return {start.x, heightAt(start.x, start.z), start.z};
}

}  // namespace

CameraPlayer::CameraPlayer(IServiceLocator& container, std::string id, std::string nickname, int gender)
    : _container(container), _id(std::move(id)), _nickname(std::move(nickname)), _gender(uint8_t(gender)) {
  const IGameSettings& settings = *_container.GameSettings();
  _worldSize = settings.RenderDistance();
  _fieldOfView = settings.FieldOfView();
  _record = _container.GameData()->GetPlayerData(_id);
  // Must follow the record, from which it is read, and come before the registration below, so that
  // listeners find a position.
  ChooseStart();

  _container.GameSettings()->OnRenderDistanceChange.Add(
      Delegate<int, int>::Bind<&CameraPlayer::OnRenderDistanceChanged>(this));
  _container.GameSettings()->OnFieldOfViewChange.Add(Delegate<float>::Bind<&CameraPlayer::OnFieldOfViewChanged>(this));
  _container.EjectedGame.Subscribe(Delegate<>::Bind<&CameraPlayer::OnEjectedGame>(this));
  if (_container.EventManager()) _container.EventManager()->RaisePlayerRegistered(*this);
  if (_container.World())
    _container.World()->WorldBuilded.Subscribe(Delegate<>::Bind<&CameraPlayer::OnWorldBuilded>(this));
  _eyes = Engine::SceneObject::Create("PlayerCamera");
  _eyes->Add<Engine::Camera>();
  _eyes->Add<PlayerEyes>(*this);
  _environment = std::make_unique<Quarvo::EnvironmentManager>(_container, *this);
  _animator = std::make_unique<TextureAnimator>(_container);
  OnPlayerInited.Raise(*this);
}

CameraPlayer::~CameraPlayer() {
  if (_eyes) Engine::Destroy(_eyes);
  _container.EjectedGame.Unsubscribe(Delegate<>::Bind<&CameraPlayer::OnEjectedGame>(this));
  OnEjectedGame();
}

void CameraPlayer::OnEjectedGame() {
  // Runs when the game ends and again from the destructor, so the services are fetched anew and
  // checked each time.
  if (IGameSettings* settings = _container.GameSettings()) {
    settings->OnRenderDistanceChange.Remove(Delegate<int, int>::Bind<&CameraPlayer::OnRenderDistanceChanged>(this));
    settings->OnFieldOfViewChange.Remove(Delegate<float>::Bind<&CameraPlayer::OnFieldOfViewChanged>(this));
  }
  if (_container.World())
    _container.World()->WorldBuilded.Unsubscribe(Delegate<>::Bind<&CameraPlayer::OnWorldBuilded>(this));
  if (std::exchange(_isAttached, false) && _container.VantorEvents())
    _container.VantorEvents()->OnTick.Unsubscribe(Delegate<int64_t>::Bind<&CameraPlayer::OnTick>(this));
}

// --- Where he starts

void CameraPlayer::ChooseStart() {
  const WorldData& world = _container.GameData()->WorldData;
  KitloCore::PlayerData& record = *_record;
  // Two zero positions mean that he has never been in this world. He then takes over its start.
  if (record.SpawnPosition == Vector3i() && record.RespawnPosition == Vector3i()) {
    record.SpawnPosition = record.RespawnPosition = world.WorldSpawnPosition;
    record.DimensionType = DimensionType::Upper;
  } else if (!world.IsNew && record.SpawnPosition.y <= 1 && !record.IsFlying) {
    record.SpawnPosition.y = SEARCH_GROUND;
  }
  // The ground can be searched only when columns are there, so the wish is kept until
  // OnWorldBuilded. Someone who flies stays at his height.
  _needsGround = record.SpawnPosition.y >= SEARCH_GROUND && !record.IsFlying;
  SetLook(record.PlayerRotation.x, record.PlayerRotation.y);
  TeleportTo(Vec3(record.SpawnPosition.x, record.SpawnPosition.y, record.SpawnPosition.z));
}

void CameraPlayer::OnWorldBuilded() {
  if (std::exchange(_needsGround, false)) {
    Vector3i start = _record->SpawnPosition;
    // The search returns the ground block, and the start is the cell above it. Without the column
    // the start stays as it is.
    if (_container.World()->GetChunk(_record->DimensionType, start))
      start = FindGround(*_container.World(), _record->DimensionType, start) + Vector3i(0, 1, 0);
    _record->SpawnPosition = _record->RespawnPosition = start;
    _container.GameData()->WorldData.WorldSpawnPosition = start;
    // Takes the step up back before adding the eye height: ground at 63 gives a start at 64 and
    // eyes at 65.
    TeleportTo(Vec3(start.x, start.y - 1 + EYES, start.z));
  }
  // The world can be built more than once, but the tick must be subscribed only once.
  if (!std::exchange(_isAttached, true))
    _container.VantorEvents()->OnTick.Subscribe(Delegate<int64_t>::Bind<&CameraPlayer::OnTick>(this));
}

// --- Where he is

glm::quat CameraPlayer::TrRotation() const { return Engine::FromEuler({_pitch, _yaw, 0}); }
Vec3 CameraPlayer::TrForward() const { return TrRotation() * Vec3(0, 0, 1); }

void CameraPlayer::SetLook(float yaw, float pitch) {
  _yaw = yaw;
  // Angles beyond 180 are read as negative ones: 350 becomes -10. The clamp then stops the look at
  // straight up and straight down.
  _pitch = std::clamp(pitch > 180 ? pitch - 360 : pitch, -90.0f, 90.0f);
}

void CameraPlayer::TeleportTo(Vec3 position) {
  // Both positions are set, or the next tick would take the jump for a huge velocity.
  _position = _lastPosition = position;
  _velocity = {};
  UpdateCurrentPosition();
}

void CameraPlayer::OnTick(int64_t) {
  _velocity = (_position - _lastPosition) * float(IVantorEvents::TicksInSeconds);
  _lastPosition = _position;
  const Vector3i old = _block;
  UpdateCurrentPosition();
  if (_block != old && _container.EventManager()) _container.EventManager()->RaisePlayerMovedEvent(*this, _block);
  // With steps of 15 degrees, a yaw of 44 is in sector 2 and 45 in sector 3, so small turns ask
  // for nothing.
  const int sector = int(std::floor(_yaw / LOOK_STEP));  // what he looks at now comes first
  if (std::exchange(_sector, sector) != sector && _container.Generator()) _container.Generator()->BuildWorld(*this);
}

void CameraPlayer::UpdateCurrentPosition() {
  const Vector3i block = RoundToV3i(_position);
  // Clearing the low four bits rounds down to the corner of the chunk, below zero too: 20 becomes
  // 16, and -5 becomes -16.
  const Vector3i chunk(block.x & ~15, 0, block.z & ~15);
  if (chunk != _chunk) {
    // Raised before the field changes: a listener that asks for the current chunk still gets the
    // old one and must use the arguments.
    OnPlayerChunkPosChange.Raise(*this, _chunk, chunk);
    _chunk = chunk;
  }
  if (block != _block) {
    OnPlayerWorldPosChange.Raise(*this, _block, block);
    _block = block;
  }
}

void CameraPlayer::OnRenderDistanceChanged(int old, int now) {
  // A world that is loaded whole does not depend on the render distance.
  if (old == now || _container.GameData()->WorldData.LoadWholeWorld) return;
  _worldSize = now;
  if (_container.PoolManager()) _container.PoolManager()->Resize();
  if (_container.Generator()) _container.Generator()->RebuildWorld(*this);
}

// --- Who he is

const std::string& CameraPlayer::PlayerOfflineId() const {
  const LocalUser* user = _container.Network() ? _container.Network()->User() : nullptr;
  return user ? user->OfflineId() : _id;
}

void CameraPlayer::SetNickname(const std::string& name) {
  _nickname = name;
  NicknameChanged.Raise(*this);
}

void CameraPlayer::SavePlayer() {
  if (_needsGround) return;  // he has not been put anywhere yet
  _record->SpawnPosition = RoundToV3i(_position);
  _record->PlayerRotation = {_yaw, _pitch, 0};
  // Marks the saved height as wanted, so that ChooseStart neither lifts him nor searches for
  // ground next time.
  _record->IsFlying = 1;
  _container.GameData()->SetPlayerData(_record);
}

}  // namespace Qel::Quarvo
