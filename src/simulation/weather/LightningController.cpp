/*
 * Picks the place of a strike, draws a zigzag streak from the sky down to it over several frames,
 * and then hurts, ignites or transforms what is there. ShowLightning finds the target, stores a
 * Strike and takes a Streak from the free ones; OnUpdate lets it grow, calls Hit once after the
 * whole streak has been shown, lets it fade and gives the Streak back. Updates are subscribed to
 * only while there are strikes. The target is fixed at the start, but blocks and creatures are
 * looked up at the moment of the hit.
 */
#include "simulation/weather/LightningController.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/base/Maths.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/Material.h"
#include "engine/scene/Template.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/fire/FireRules.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int MIN_VIEW = 6, MAX_VIEW = 10;    // blocks: what is seen of a strike before the player
constexpr int MIN_LINES = 5, MAX_LINES = 60;  // points of a streak
constexpr float DAMAGE = 5;

// The columns one or two ahead of the player, and the way he looks along x or z.
struct Ahead {
  std::vector<const Chunk*> Columns;
  Vector2i Facing;
};
// Both parts of the direction are rounded to tenths. An axis above 0.7 is the facing, and the
// other one shifts the columns aside if it is 0.4 to 0.7: forward (0.5, 0, 0.87) becomes 0.5 and
// 0.9, which gives the columns (1, 1) and (1, 2) from his own.
Ahead ColumnsAhead(const IWorld& world, Vector3i player, Vec3 forward) {
  const auto side = [](float part) {
    return std::abs(part) >= 0.4f && std::abs(part) <= 0.7f ? (part > 0 ? 1 : -1) : 0;
  };
  const float x = std::nearbyint(forward.x * 10) / 10, z = std::nearbyint(forward.z * 10) / 10;
  Vector2i facing, aside;
  if (std::abs(z) > 0.7f)
    facing = {0, z > 0 ? 1 : -1}, aside = {side(x), 0};
  else if (std::abs(x) > 0.7f)
    facing = {x > 0 ? 1 : -1, 0}, aside = {0, side(z)};
  Ahead ahead{.Columns = {}, .Facing = facing};
  const auto add = [&](int columnsX, int columnsZ) {
    if (const Chunk* chunk = world.GetChunk(player + Vector3i(columnsX * 16, 0, columnsZ * 16)))
      ahead.Columns.push_back(chunk);
  };
  // Neither axis leads. At 45 degrees both are 0.7 and the one diagonal column is taken; if he
  // looks steeply up or down, both round to 0 and it is his own. A zero facing also turns off the
  // limits of view in FindTarget.
  if (facing == Vector2i())
    add(Engine::RoundToInt(forward.x), Engine::RoundToInt(forward.z));
  else
    for (int i = 1; i <= 2; ++i) add(facing.x * i + aside.x, facing.z * i + aside.z);
  return ahead;
}

}  // namespace

LightningController::LightningController(IServiceLocator& container, IClientPlayerController& player)
    : _container(container), _player(player) {}

LightningController::~LightningController() = default;

LightningController::Streak::Streak()
    : _core(Engine::SceneObject::Create("Lightning")->Add<Engine::LineRenderer>()),
      _glow(Engine::SceneObject::Create("LightningGlow")->Add<Engine::LineRenderer>()) {
  const Engine::MaterialPtr light = Engine::Material::Create("Lightning");
  _core->SetMaterial(light);
  _core->StartWidth = 0.3f;
  _core->EndWidth = 0.12f;
  _glow->SetMaterial(light);
  _glow->StartWidth = 1.4f;
  _glow->EndWidth = 0.7f;
  if (const Engine::TemplatePtr flash = Engine::Resources::Load<Engine::Template>("Particles/LightningFlash"))
    _flash = Engine::Instantiate(*flash);
}

LightningController::Streak::~Streak() {
  for (const auto& line : {_core, _glow})
    if (line) Engine::Destroy(Engine::ObjectRef(&line->Object()));
  if (_flash) Engine::Destroy(_flash);
}

void LightningController::Streak::Show(std::span<const Vec3> points, float brightness) {
  if (!_core || !_glow) return;
  const auto light = [&](float most) { return uint8_t(255 * most * brightness); };
  _core->SetPoints(points);
  _core->SetTint({255, 255, 255, light(1)});
  _glow->SetPoints(points);
  _glow->SetTint({110, 140, 255, light(0.22f)});
}

void LightningController::Streak::Flash(Vec3 place) {
  if (!_flash) return;
  _flash->Pose.SetPosition(place);
  _flash->Find<Engine::ParticleSystem>(true)->Play();
}

// --- The target

Vector3i LightningController::FindTarget(LightningType type, Vector3i worldPos) const {
  const IWorld& world = *_container.World();
  const Vector3i player = _player.CurrentPosWorld();
  Vector3i best;
  // Finds the highest solid block of a column; the first of several.
  const auto search = [&](const Chunk& chunk, Vector2i facing) {
    for (int x = 0; x < 16; ++x)
      for (int z = 0; z < 16; ++z) {
        const Vector3i place = Vector3i(x, chunk.GetHeight(x, z), z) + chunk.WorldPos().Pos;
        const int dx = std::abs(place.x - player.x), dz = std::abs(place.z - player.z);
        // Near the player a place must lie close to his line of sight: if he faces along x, one 8
        // ahead and 7 aside is skipped, while 10 ahead and 7 aside counts.
        if (facing.x && dx < MAX_VIEW && dz > MIN_VIEW) continue;
        if (facing.z && dz < MAX_VIEW && dx > MIN_VIEW) continue;
        if (place.y > best.y) best = place;
      }
  };
  switch (type) {
    case LightningType::Random:
      for (const Chunk* chunk : world.GetAllChunks())
        if (chunk->WorldPos().Dimension == world.CurrentDimension()) search(*chunk, {});
      return best;
    case LightningType::LinkToPlayer: {
      const Ahead ahead = ColumnsAhead(world, player, _player.TrForward());
      for (const Chunk* chunk : ahead.Columns) search(*chunk, ahead.Facing);
      return best;
    }
    case LightningType::LinkToChunk:
      if (const Chunk* chunk = world.GetChunk(worldPos)) search(*chunk, {});
      return best;
    case LightningType::LinkToBlock:
      return worldPos;
    case LightningType::HitEntity:
      if (const Chunk* chunk = world.GetChunk(player); chunk && !chunk->Entities.empty())
        return chunk->Entities.front()->VoxelPosition();
      return {};
    case LightningType::None:
      break;
  }
  return {};
}

bool LightningController::ShowLightning(LightningType type, Vector3i worldPos) {
  constexpr float SKY = 127;
  const IWorld& world = *_container.World();
  // The search ends on solid ground, so a target under water is moved up to the surface. There Hit
  // finds liquid and lights no fire.
  Vector3i target = FindTarget(type, worldPos);
  while (Is::Liquid(world.GetBlock(target + Vector3i::Up).ItemId())) target += Vector3i::Up;
  // Zero means that nothing was found, so the block at the origin cannot be struck.
  if (target == Vector3i::Zero || _strikes.size() >= MaxLightnings) return false;
  if (_strikes.empty()) _subscriptions.Add<&LightningController::OnUpdate>(_container.VantorEvents()->OnUpdate, this);
  const Vec3 start(float(target.x), SKY, float(target.z));
  Strike& strike = _strikes.emplace_back();
  strike.Target = {target, world.CurrentDimension()};
  strike.Points = CalculatePoints(start, ToV3(target));
  if (_streaks.empty()) _streaks.push_back(std::make_unique<Streak>());
  strike.Look = std::move(_streaks.back());
  _streaks.pop_back();
  strike.Look->Flash(start);
  if (_container.SoundsManager()) _container.SoundsManager()->PlayLightning(start);
  return true;
}

// The points of a streak. It zigzags across the line of sight.
std::vector<Vec3> LightningController::CalculatePoints(Vec3 start, Vec3 target) const {
  // Two points per block: 7 blocks give 14 points, while 63 blocks would give 126 and are cut to
  // 60.
  const int count = std::clamp(int(2 * Engine::Distance(start, target)), MIN_LINES, MAX_LINES);
  const Vec3 forward = _player.TrForward();
  const bool isAlongZ = std::abs(forward.x) > std::abs(forward.z);
  std::vector<Vec3> points{start};
  for (int i = 1; i < count - 1; ++i) {
    const float reach = Core::RandomManager::NextFloat(MinOffset, MaxOffset);
    const float offset = Core::RandomManager::NextFloat(-reach, reach);
    // Each step starts from the shifted point before it and aims at the target again, so the
    // zigzag does not drift away. With 5 points the fractions are 1/5, 1/4 and 1/3: three steps of
    // a fifth of the way, and the last stretch covers two fifths.
    points.push_back(Engine::Lerp(points.back(), target, 1 / float(count - i + 1)) +
                     (isAlongZ ? Vec3(0, 0, offset) : Vec3(offset, 0, 0)));
  }
  points.push_back(target);
  return points;
}

// --- The streak on its way

void LightningController::OnUpdate() {
  constexpr int AFTERGLOW = 16;  // frames
  // By index and with the size read anew, because Hit may append to _strikes and so move its
  // elements.
  for (size_t i = 0; i < _strikes.size(); ++i) {
    Strike& strike = _strikes[i];
    const auto reached = size_t(++strike.Frame);  // it grows by one point a frame
    // Of 14 points, frame 1 shows two and frame 13 all; frame 14 begins the afterglow and hits.
    if (reached < strike.Points.size()) {
      strike.Look->Show(std::span(strike.Points).first(reached + 1), 1);
      continue;
    }
    const bool isFlickering = strike.Glow % 6 == 3;
    strike.Look->Show(strike.Points, isFlickering ? 0.2f : 1 - float(strike.Glow) / AFTERGLOW);
    // Counted up before the hit, so that it happens once. The reference may dangle after Hit,
    // which is why the target is copied and nothing follows the call.
    if (strike.Glow++ > 0) continue;
    Hit(Vector3iD(strike.Target));  // may bring new strikes
  }
  // Done after the loop, so that indexes stay valid and _strikes is not empty during a Hit; a
  // strike begun there does not subscribe a second time.
  std::erase_if(_strikes, [this](Strike& strike) {
    if (strike.Glow < AFTERGLOW) return false;
    strike.Look->Show({}, 0);
    _streaks.push_back(std::move(strike.Look));
    return true;
  });
  if (_strikes.empty()) _subscriptions.Clear();
}

// --- What a strike does

void LightningController::Hit(const Vector3iD& target) {
  const BlockDataPosition place = _container.World()->GetBlockDataPosition(target.Dim, target.Pos), above = place.Up();
  const BlockData struck = place.BlockData();
  if (!place.Chunk || !above.Chunk || struck.IsBlueprint() || above.BlockData().IsBlueprint()) return;
  // Creatures come first, and TNT is lit whether or not they were hit. Fire appears only if nobody
  // was, and only in air above a block that is not liquid.
  const bool isAnyHurt = HitCreatures(place);
  if (struck.ItemId() == ItemId::TNT) return Block::IgniteTNT(target.Dim, target.Pos, _container, nullptr);
  if (isAnyHurt || Is::Liquid(struck.ItemId()) || above.BlockData().ItemId() != ItemId::Air) return;
  EvolvedBlocks lit;
  Burning::SetOrUpdateFire(lit, above, BlockDatas::FireBlock, above.BlockData());
  _container.World()->UpdateBlockWithRender(lit, true, true);
  if (_container.WeatherController()) _container.WeatherController()->AddFireToProcess(above);
}

bool LightningController::HitCreatures(const BlockDataPosition& place) {
  constexpr int NEAR = 1, NEAR_TRADERS = 16;  // squared distances in blocks
  bool isAny = false;
  const auto hurt = [&](Entity& body) {
    body.ProduceImpact(DAMAGE, Vec3(0, 1, 0), nullptr, KitloCore::DamageType::Lightning, nullptr);
    isAny = true;
  };
  const Vector3i feet = _player.CurrentPosWorld();
  const bool isHit = feet == place.WorldPos || feet == place.WorldPos + Vector3i::Up;  // in the block or on it
  if (_player.PlayerMob() && isHit) hurt(*_player.PlayerMob());
  IEntityLifeCycleSystem* creatures = _container.EntityLifeCycleSystem();
  // A copy, because hurting, spawning and disposing may change the list. Whether an entity is
  // still listed is checked before its pointer is used.
  for (Entity* entity : std::vector<Entity*>(place.Chunk->Entities)) {
    if (std::ranges::count(place.Chunk->Entities, entity) == 0 || !dynamic_cast<LivingCreature*>(entity)) continue;
    const Vector3i body = entity->VoxelPosition();
    const int distance = (body - place.WorldPos).sqrMagnitude();
    // The mask gives the place within the column for negative coordinates, too: -1 becomes 15.
    const bool isUnderRoof = place.Chunk->GetHeight(body.x & 15, body.z & 15) > body.y;
    // A trader up to four blocks away gives way to a witch: 3, 2 and 1 blocks along the axes make
    // 14 and count, 4 and 1 make 17 and do not. Under a roof he is hurt like the others, within
    // distance 1.
    if (distance <= NEAR_TRADERS && SpawnManagerExtentions::IsTrader(entity->Id()) && !isUnderRoof && creatures) {
      EntityData witch;
      witch.Id = EntityId::Witch;
      witch.Pos = place.WorldPos;
      isAny = true;
      // The witch may be refused; then the trader stays.
      if (creatures->SpawnEntity(*place.Chunk, witch, EntitySpawnPolicy::OnlyPeacefulChecks,
                                 EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer))
        creatures->DisposeEntity(place.Chunk, *entity);
    } else if (distance <= NEAR) {
      hurt(*entity);
    }
  }
  return isAny;
}

}  // namespace Qel::Quarvo
