/*
 * Turns items into flying things and settles what happens when they land. The projectile classes
 * override the hooks of BaseProjectile for the flight and the landing, and GetProjectile picks the
 * class by item id. ShootProjectile makes one, subscribes to its landing and only then launches
 * it; the handler passes on to OnFlyFinish, which deals damage, hands over a potion and lets
 * blocks react. OnFlyFinish also notes in Affected whom the shot struck, and the splash reads that
 * to leave him out. Landing code works from DestinationPos and LastDirection, so these must still
 * hold the last step of the flight.
 */
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/lifecycle/SpawnEgg.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/kinds/BlockFence.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/drops/ItemGO.h"
#include "entities/effects/IEffectManager.h"
#include "entities/projectiles/Bobber.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/stations/Campfire.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// Arrow and trident: they stick where they hit, and go with whom they hit.
class Sticking : public BaseProjectile {
 public:
  using BaseProjectile::BaseProjectile;

 protected:
  Vec3 MeshRotation() const override { return {0, 0, 270}; }
  Vec3 MeshScale() const override { return Vec3(1); }
  PositionKind GetPossitionToUse(Vec3) override { return PositionKind::Constrained; }
  // An arrow or trident whose block is air has nothing to stick in and goes, whatever the base
  // class would say.
  bool CheckIfNeedToBeDisposedWhenFinished(const VoxelPtr& position) override {
    return position.BlockData().ItemId() == ItemId::Air ||
           BaseProjectile::CheckIfNeedToBeDisposedWhenFinished(position);
  }
  void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) override {
    if (!reachDestination) {  // it sticks in no block, but lies flat on the ground
      SetItemGoPosition(DestinationPos - Vec3(0, 0.35f, 0));
      _view->MeshTr().Rotation = Engine::FromEuler({0, 0, 260});
    } else if (!entity) {
      // The mesh's own y axis, turned into the world, runs along the length of the thing. The
      // middle is drawn back along it by LengthOutside: 0 puts an arrow right at DestinationPos,
      // 0.45 leaves a trident almost half a block behind it.
      const Vec3 point = _view->Root.Rotation * _view->MeshTr().Rotation * Vec3(0, 1, 0);
      SetItemGoPosition(DestinationPos - point * LengthOutside());
    }
    BaseProjectile::OnFlyFinished(reachDestination, entity, blockWorldPos);
    // The base landing may already have disposed of it, hence the check. False goes to
    // StayWhereItIs when it only lies on the ground.
    if (!IsDisposed()) entity ? LeaveEntity() : StayWhereItIs(reachDestination);
  }
  // What becomes of it after it has hit somebody: by default it is gone, while a trident is
  // dropped or waits to return.
  virtual void LeaveEntity() { Dispose(); }
  virtual float LengthOutside() const { return 0; }  // blocks of its length before the middle that a wall does not hide
};

class Arrow final : public Sticking {
 public:
  using Sticking::Sticking;
  bool IsFlaming() const { return _isFlaming; }

 protected:
  // Catches fire once and stays alight: when the flag is set, the block is no longer looked up.
  // Burns reads the flag at the landing, so such an arrow lights TNT and campfires even when the
  // weapon has no fire enchantment.
  void EnterBlock(Vector3i block) override {
    if (_isFlaming || _container.World()->GetBlock(Dimension, block).ItemId() != ItemId::Flowing_Lava) return;
    _isFlaming = true;
    _view->SetFire(true);
  }

 private:
  bool _isFlaming = false;
};

class Trident final : public Sticking {
 public:
  static constexpr float LIGHTNING_INTERVAL = 0.2f;  // seconds
  using Sticking::Sticking;

 protected:
  float LengthOutside() const override { return 0.45f; }  // only the prongs sink in
  // A trident with loyalty sets out for home at once.
  void SetOut() {
    // The result of CheckIfCanPickup is ignored; the call is made for what it sets going. Loyalty
    // is not asked for here, and OnFlyFinished calls this for tridents without it too.
    IClientPlayerController* player = LocalPlayer(_container);
    if (player && !IsDisposed()) CheckIfCanPickup(*player, player->TrPosition());
  }
  // SetOut has to come last: the landing may dispose of the trident, and SetOut then does nothing.
  void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) override {
    Sticking::OnFlyFinished(reachDestination, entity, blockWorldPos);
    SetOut();
  }
  // A loyal trident does not fall: it stops in the air and starts its way back from there. The
  // others fall as usual.
  void FallDown(Vec3 direction) override {
    if (!IsLoyal()) return Sticking::FallDown(direction);
    StayWhereItIs(false);
    SetOut();
  }
  // A loyal trident must not turn into a drop here, or nothing would be left for SetOut, which
  // runs right after the landing.
  void LeaveEntity() override {
    if (IsLoyal()) return StayWhereItIs(false);
    DropInstead(Quarvo::DropType::InstantPlace, ItemPosition, Vec3(0));
  }
  // A trident with Channeling calls lightning along its way through the rain.
  ProcessPositionResultType ProcessPosition(const VoxelPtr& voxel, Vec3 finalPos) override {
    // Without a weather controller the weather counts as WaitForEvent, which fails the test for
    // rain and lightning. So the controller is known to exist where the lightning is shown.
    const WeatherController* sky = _container.WeatherController();
    const auto weather = sky ? sky->WeatherType() : KitloCore::WeatherType::WaitForEvent;
    if ((weather == KitloCore::WeatherType::Rain || weather == KitloCore::WeatherType::Lightning) && voxel.HasValue() &&
        ItemProperties.Enchantment.Contains(EnchantmentType::Channeling) &&
        TravelTime - _lastLightningTime >= LIGHTNING_INTERVAL) {
      _lastLightningTime = TravelTime;
      _container.WeatherController()->ShowLighting(LightningType::LinkToBlock, voxel.WorldPos(), true);
    }
    return Sticking::ProcessPosition(voxel, finalPos);
  }

 private:
  // Starts below zero so that the first strike need not wait: at TravelTime 0 the difference is 1,
  // which is over the interval of 0.2. After a strike at 0.5 the next can come from 0.7 on.
  float _lastLightningTime = -1;
};

// Carries the local player along for as long as the way ahead is free. Nobody sees it, and nothing is left of it.
class Fenwhistle final : public BaseProjectile {
 public:
  using BaseProjectile::BaseProjectile;

 protected:
  bool CheckIfNeedToBeDisposedWhenFinished(const VoxelPtr&) override { return true; }
  void OnFlyFinished(bool, Entity*, Vector3i) override { Dispose(); }
  // Each new position of the projectile takes the player along. The check is made AHEAD of that
  // position in the direction of travel: going from x 10 to x 10.5 probes x 12.15. After the first
  // failed probe the flag stays false, so the player is left at the last good place while the
  // projectile flies on.
  void SetItemGoPosition(Vec3 position) override {
    constexpr float AHEAD = 1.65f;  // blocks
    BaseProjectile::SetItemGoPosition(position);
    IClientPlayerController* player = LocalPlayer(_container);
    // A position at or below height 0 is passed over without clearing the flag, so carrying can go
    // on once the height is positive again.
    if (!_isLastTeleportAttemptSuccess || !player || position.y <= 0) return;
    if (!_previousValidTeleportPos) _previousValidTeleportPos = position;
    Vec3 probe = position + Engine::Normalize(position - *_previousValidTeleportPos) * AHEAD;
    _isLastTeleportAttemptSuccess = player->Teleportation()->IsValidForTeleport(probe, false);
    if (!_isLastTeleportAttemptSuccess) return;
    player->Teleportation()->TeleportTo(position, true);
    _previousValidTeleportPos = position;
  }

 private:
  std::optional<Vec3> _previousValidTeleportPos;
  bool _isLastTeleportAttemptSuccess = true;
};

class Thrown : public BaseProjectile {  // breaks where it hits
 public:
  using BaseProjectile::BaseProjectile;

 protected:
  Vec3 MeshRotation() const override { return {0, 270, 0}; }
  Vec3 MeshScale() const override { return {1, 1, 0.25f}; }  // of an icon that lies about
  // The base landing comes first, because it may dispose of the projectile and then there is no
  // effect. Dispose comes last, because the effects still read its position, direction and item.
  void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) override {
    BaseProjectile::OnFlyFinished(reachDestination, entity, blockWorldPos);
    if (IsDisposed()) return;
    ApplyItemEffect(entity, blockWorldPos);
    Dispose();
  }
  virtual void ApplyItemEffect(Entity*, Vector3i /*block*/) {}  // it has hit an entity, or null, in that block
};

class Pumpkin final : public Thrown {
 public:
  using Thrown::Thrown;

 protected:
  Vec3 MeshRotation() const override { return {-90, 0, 90}; }
  Vec3 MeshScale() const override { return Vec3(1); }
};

class ThrownEgg final : public Thrown {
 public:
  using Thrown::Thrown;

 protected:
  // With IsFromElsewhere set no chickens are hatched. The splash potion likewise drops no orbs and
  // puts out no fires then.
  void ApplyItemEffect(Entity*, Vector3i) override {
    if (IsFromElsewhere) return;
    const Vec3 before = DestinationPos - LastDirection;  // the free cell that it came from
    SpawnEgg::HatchChickens(Dimension, ToV3i(before), _container);
  }
};

// Takes the local player, when he has thrown it, to where it lands, for some of his health. Portals swallow it, and
// it is gone when he enters one.
class EnderPearl final : public Thrown {
 public:
  static constexpr float EFFECT_DAMAGE = 5;
  EnderPearl(IServiceLocator& container, DimensionType dimension, Vec3 position, const Item& item, int16_t age)
      : Thrown(container, dimension, position, item, age) {
    // The handler captures this, so the subscription is kept in a member and must not outlive the
    // pearl. It is made for whoever throws the pearl, as the shooter is not known in the
    // constructor.
    if (IClientPlayerController* player = Player())
      _portals = player->PlayerMob()->NetherPortalEntered.Subscribe([this](const PortalResult&) { Dispose(); });
  }

 protected:
  IClientPlayerController* Player() const {
    IClientPlayerController* player = LocalPlayer(_container);
    return player && player->PlayerMob() ? player : nullptr;
  }
  // For example, DestinationPos x 10.2 and LastDirection x 1 give 9.2, which rounds to cell 9, in
  // front of the block that was hit.
  Vector3i TargetPosition() const { return RoundToV3i(DestinationPos - LastDirection); }  // a step before it landed
  // Without a chunk at the target there is no world to arrive in, and the pearl has no effect.
  bool CanApplyEffect() const { return _container.World()->GetChunk(Dimension, TargetPosition()); }
  bool IsPortal(Vector3i cell) const {
    return _container.World()->GetBlock(Dimension, cell).ItemId() == KitloCore::ItemId::Portal;
  }
  // Looks for portals in every cell on its way, however long the step is.
  ProcessPositionResultType ProcessPosition(const VoxelPtr& voxel, Vec3 finalPos) override {
    const Vec3 way = finalPos - ItemPosition;
    // Samples lie less than a quarter of a block apart: a step of 2.6 blocks gives int(10.4) + 1 =
    // 11 samples. The added 1 also prevents a division by zero when the pearl has not moved, and
    // the last sample is finalPos itself.
    const int steps = int(Engine::Length(way) * 4) + 1;
    const Vector3i from = RoundToV3i(ItemPosition);
    for (int i = 1; i <= steps; ++i) {
      const Vector3i cell = RoundToV3i(ItemPosition + way * (float(i) / float(steps)));
      // The cell where the step begins does not count, so a pearl that starts inside a portal can
      // leave it.
      if (cell == from || !IsPortal(cell)) continue;
      Dispose();
      return ProcessPositionResultType::Break;
    }
    return Thrown::ProcessPosition(voxel, finalPos);
  }
  PositionKind GetPossitionToUse(Vec3 testPos) override {
    return IsPortal(RoundToV3i(testPos)) ? PositionKind::Constrained : PositionKind::Unconstrained;
  }
  bool CheckReachedDestination(const VoxelPtr&) override { return true; }
  void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) override {
    // Makes up for the step back in TargetPosition: x 10.2 becomes 11.2 here and 10.2 again there.
    // It must be done before the landing below, which runs ApplyItemEffect.
    if (IsPortal(blockWorldPos)) DestinationPos += LastDirection;  // the player comes to stand inside the portal
    Thrown::OnFlyFinished(reachDestination, entity, blockWorldPos);
  }
  void ApplyItemEffect(Entity* entity, Vector3i) override {
    IClientPlayerController* player = Player();
    // Only a pearl thrown by the local player's own body moves him; those of others just break.
    if (!player || !player->Teleportation() || Shooter.Get() != player->PlayerMob()) return;
    PlayerMob& body = *player->PlayerMob();
    if (!entity && !CanApplyEffect()) return;
    // After hitting somebody the player goes to the cell of the one he hit, without the check for
    // a chunk that a landing on a block needs.
    const Vector3i target = entity ? entity->VoxelPosition() : TargetPosition();
    // He leaves his vehicle before he is moved. The damage comes before the teleport, so if it
    // kills him he stays where he was.
    if (IVehicle* vehicle = body.Vehicle()) vehicle->RemoveCreature(body);
    player->ProduceImpactInternal(EFFECT_DAMAGE, Vec3(0), nullptr, DamageType::EnderPearl, nullptr);
    if (!body.IsDead()) player->Teleportation()->TryTeleportTo(target, false, true);
  }

 private:
  Engine::Subscription _portals;
};

// Spreads its potion over whoever is close to the block that it hits.
class SplashPotion final : public Thrown {
 public:
  using Thrown::Thrown;

 protected:
  void ApplyItemEffect(Entity*, Vector3i block) override {
    Core::DebugQel::Log("Ground pos = " + block.ToString());
    // With the rule off the potion breaks without even particles or sound.
    if (!RulesOf(_container).EffectsWork) return;
    const Vec3 above(block.x, block.y + 1, block.z);
    if (IParticleManager* particles = _container.ParticleManager()) particles->ShowPotion(above, DecorId);
    if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlaySplashPotion(above);
    const PotionType type = ItemProperties.Potion.PotionType;
    if (type == PotionType::Experience) return ApplyExperiencePotion(block);
    // A water bottle only quenches, fire resistance quenches and gives its effect as well, and the
    // other types give their effect alone. Experience has already returned above.
    if (type == PotionType::WaterBottle || type == PotionType::FireResistance) ApplyWaterBottle(block);
    if (type != PotionType::WaterBottle) ApplyUsualPotion(block);
  }

 private:
  void ApplyExperiencePotion(Vector3i block) const {
    if (!IsFromElsewhere)
      _container.DropManager()->DropItem(Dimension, block, ItemSet::GetXpOrbItem(Core::RandomManager::Next(3, 12)));
  }
  void ApplyUsualPotion(Vector3i block) const {
    const PotionProperties& potion = ItemProperties.Potion;
    // Whoever was struck directly is left out, because OnFlyFinish has already dealt with him.
    // Each creature gets a new effect, since AddPotion is handed ownership; a type without an
    // effect gives null and is skipped.
    for (LivingCreature* creature : GetEntities(block))
      if (auto effect = creature == Affected.Get() ? nullptr : PotionSet::GetPotion(potion.PotionType, potion.Lvl))
        creature->Effects()->AddPotion(std::move(effect));
  }

  std::vector<LivingCreature*> GetEntities(Vector3i block) const {
    std::vector<Entity*> near;
    // With IsFromElsewhere set no creatures are collected, and only the bodies of players remain.
    if (const IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem(); life && !IsFromElsewhere)
      near = life->GetNearbyEntities(Dimension, block);
    // A player may already be among the nearby entities; adding him twice would give him the
    // potion twice.
    for (PlayerMob* player : PlayerBodies(_container))
      if (std::ranges::find(near, player) == near.end()) near.push_back(player);
    std::vector<LivingCreature*> found;
    for (Entity* entity : near) {
      const Vector3i away = entity->VoxelPosition() - block;
      // Near means the cube of 27 cells around the block: with the block at height 64, a creature
      // at 65 is reached and one at 66 is not.
      const bool isNear = std::max({std::abs(away.x), std::abs(away.y), std::abs(away.z)}) <= 1;
      if (auto* creature = dynamic_cast<LivingCreature*>(entity);
          creature && isNear && creature->Dimension() == Dimension && !creature->IsDead())
        found.push_back(creature);
    }
    return found;
  }

  // Puts out fires and campfires around a block, and creatures that burn there.
  void ApplyWaterBottle(Vector3i block) const {
    if (!IsFromElsewhere)
      for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
          for (int z = -1; z <= 1; ++z) QuenchColumn(block + Vector3i(x, y, z));
    // Burning creatures are put out even when IsFromElsewhere keeps the blocks as they are.
    for (LivingCreature* creature : GetEntities(block)) creature->StopBurning(true);
  }

  // Goes down to the ground below a cell, or up out of it, and then through what lies on it until there is air above.
  void QuenchColumn(Vector3i start) const {
    // ENOUGH_AIR counts the air cells passed, not necessarily in a row. HIGHEST limits both
    // climbs, so a column with no air above still ends.
    constexpr int HIGHEST = 124, ENOUGH_AIR = 2;
    std::vector<Vector3i> fires;
    VoxelPtr at(*_container.World(), Dimension, start);
    const auto look = [&] {
      const Vector3i place = at.WorldPos();
      // Fires are only noted here and destroyed after the walk, so that no fire block is removed
      // while the pointer still moves through the column.
      if (at.BlockData().ItemId() == KitloCore::ItemId::Fire) fires.push_back(place);
      if (at.BlockData().ItemId() != KitloCore::ItemId::Campfire) return;
      if (auto* fire = _container.TileEntityManager()->GetCampfire<Campfire>(Dimension, place)) fire->Extinguish();
    };
    while (!at.IsCollider() && at.LocalY() >= 1) at.GoDown();
    // Looks after each step up, so the first free cell is looked at here and again in the loop
    // below. With ground at 64 and fire at 65, the fire is noted twice.
    for (; at.HasValue() && at.IsCollider() && at.LocalY() <= HIGHEST; look()) at.GoUp();
    for (int air = 0; !at.IsCollider() && at.LocalY() <= HIGHEST;) {
      if (at.BlockData().ItemId() == KitloCore::ItemId::Air) ++air;
      look();
      at.GoUp();
      // Stops when enough air lies below and the next cell is air too. With fire at 65 and air
      // from 66 on, it passes 66 and 67 and stops at 68.
      if (air >= ENOUGH_AIR && at.BlockData().ItemId() == KitloCore::ItemId::Air) break;
    }
    DestroyFires(fires);
  }

  void DestroyFires(const std::vector<Vector3i>& fires) const {
    IWorld& world = *_container.World();
    for (Vector3i fire : fires) {
      const BlockDataPosition place = world.GetBlockDataPosition(Dimension, fire);
      // Asks again whether it still burns: the same place may be listed twice, and an earlier
      // destruction may have changed it.
      if (!place.Chunk || place.BlockData().ItemId() != KitloCore::ItemId::Fire) continue;
      EvolvedBlocks updated;
      _container.GeneralBuildManager()->ProcessDestroy(place, nullptr, true, updated, true, false);
      world.RaiseUpdatedBlockEvents(updated);
    }
  }
};

// A shot without a weapon, such as one with a null Weapon in Shot, does not set on fire by this
// test.
bool SetsOnFire(const Item* weapon) {
  return weapon && (weapon->ItemProperties.Enchantment.Contains(EnchantmentType::FireAspect) ||
                    weapon->ItemProperties.Enchantment.Contains(EnchantmentType::Flame));
}

bool Burns(const BaseProjectile& projectile) {
  const auto* arrow = dynamic_cast<const Arrow*>(&projectile);
  return arrow && arrow->IsFlaming();
}

// The blocks that react when they are hit themselves. For others OnFlyFinish looks one step
// further along the impact.
bool IsTarget(BlockData block) {
  return block.ItemId() == ItemId::TNT || block.ItemId() == ItemId::Painting || block.ItemId() == ItemId::Campfire;
}

}  // namespace

std::shared_ptr<BaseProjectile> ProjectileHelper::GetProjectile(const Item& item, DimensionType dimension,
                                                                Vec3 position, IServiceLocator& container,
                                                                bool fenwhistle) {
  // The type_identity argument only carries the class to make, so the classes must share one
  // constructor signature. Age starts at 0.
  const auto make = [&]<class T>(std::type_identity<T>) -> std::shared_ptr<BaseProjectile> {
    return std::make_shared<T>(container, dimension, position, item, int16_t(0));
  };
  switch (item.ItemId) {
    case ItemId::Arrow:
      return make(std::type_identity<Arrow>());
    case ItemId::Bobber:
      return make(std::type_identity<Bobber>());
    case ItemId::Trident:
      return fenwhistle ? make(std::type_identity<Fenwhistle>()) : make(std::type_identity<Trident>());
    case ItemId::Snowball:
      return make(std::type_identity<Thrown>());
    case ItemId::PumpkinProjectile:
      return make(std::type_identity<Pumpkin>());
    case ItemId::Egg:
      return make(std::type_identity<ThrownEgg>());
    case ItemId::Splash_Potion:
      return make(std::type_identity<SplashPotion>());
    case ItemId::Ender_Pearl:
      return make(std::type_identity<EnderPearl>());
    default:
      return nullptr;
  }
}

void ProjectileHelper::ShootProjectile(const Shot& shot, IServiceLocator& container) {
  const auto projectile = shot.Item ? GetProjectile(*shot.Item, shot.Dimension, shot.Position, container)
                                    : std::shared_ptr<BaseProjectile>();
  if (!projectile) return;
  if (ISoundManager* sounds = container.SoundsManager()) sounds->PlayProjectileShoot(shot.Position, shot.Item->ItemId);
  // The copy of the shot keeps its item and weapon alive until the landing, but Who is a bare
  // pointer and the container a reference, so both must last that long. The projectile is captured
  // as a bare pointer because it holds this subscription itself; a shared pointer would keep it
  // alive forever.
  auto landed = projectile->OnFlyFinish.Subscribe(std::function<void(bool, Entity*, Vector3i)>(
      [shot, flying = projectile.get(), &container](bool reached, Entity* entity, Vector3i block) {
        OnFlyFinish(reached, shot.Weapon.get(), *flying, shot.DamageType, shot.Who, entity, float(shot.Damage),
                    shot.DamageDirection, block, container);
      }));
  projectile->ShotRecord = std::make_shared<Engine::Subscription>(std::move(landed));
  projectile->Shoot(shot.Speed, shot.Angle, shot.ShootDirection, shot.IsBobber, shot.Exclude1, shot.Exclude2,
                    shot.FirstBlocks, true, 0, true);
}

bool ProjectileHelper::OnFlyFinish(bool reachDestination, const Item* weapon, BaseProjectile& projectile,
                                   DamageType damageType, IPlayerController* who, Entity* entity, float damage,
                                   Vec3 impactDirection, Vector3i blockWorldPos, IServiceLocator& container) {
  const Vec3 place = ToV3(blockWorldPos);
  if (ISoundManager* sounds = container.SoundsManager(); sounds && reachDestination)
    sounds->PlayProjectileHit(place, projectile.ItemId);
  if (entity) {
    // The impact may remove the entity, so afterwards it is reached through this reference and not
    // through the pointer.
    const EntityRef<> hit(entity);
    // A player's hit is dealt with the projectile instead of the weapon: so shields turn arrows, and potions act.
    const Item* item = who || projectile.ItemId == ItemId::Arrow ? &projectile : weapon;
    // Item::Clone is named outright to copy the plain item and not the flying projectile. The
    // impact must stay left of the &&: it has to happen for each item, while hasWorked can be true
    // only for a splash potion.
    const bool hasWorked = entity->ProduceImpact(damage, impactDirection, item ? item->Item::Clone() : nullptr,
                                                 damageType, who ? who->PlayerMob() : nullptr) &&
                           projectile.ItemId == ItemId::Splash_Potion;
    // Set before the return below, so that the splash leaves him out even when the blow has
    // already given him the potion.
    projectile.Affected = hit;  // the blow may have thrown him out of reach of what splashes
    auto* creature = dynamic_cast<LivingCreature*>(hit.Get());
    if (!creature || creature->IsDead() || hasWorked) return false;
    const PotionProperties& potion = projectile.ItemProperties.Potion;
    // Tipped arrows and splash potions whose blow did not work hand over their effect here. An
    // item without a potion effect gives null and adds nothing.
    if (auto effect = PotionSet::GetPotion(potion.PotionType, potion.Lvl, projectile.ItemId == ItemId::Arrow))
      creature->Effects()->AddPotion(std::move(effect));
    return false;
  }
  if (who && !who->ItemInHand()) return false;  // blocks only react while the player holds something
  const IWorld& world = *container.World();
  const DimensionType dimension = projectile.Dimension;
  Vector3i at = blockWorldPos;
  // The landing cell is often the free one in front of the block: from x 11 with a direction of
  // (0.9, 0.1, 0) the block at x 12 is looked at. The step is the rounded direction, so a longer
  // vector would skip blocks.
  if (!IsTarget(world.GetBlock(dimension, at))) at = at + RoundToV3i(impactDirection);
  const BlockData block = world.GetBlock(dimension, at);
  const bool isBurning = SetsOnFire(weapon) || Burns(projectile);
  if (block.ItemId() == ItemId::TNT && isBurning) Block::IgniteTNT(dimension, at, container, nullptr);
  if (block.ItemId() == ItemId::Campfire && isBurning)
    block.Block().Ignite(nullptr, block, dimension, at, Vec3(0), container);
  if (block.ItemId() == ItemId::Painting && container.GeneralBuildManager()) {
    EvolvedBlocks updated;
    container.GeneralBuildManager()->ProcessDestroy(block, dimension, at, who, true, updated, true, false);
    return true;
  }
  // Asking for the player first keeps creatures and dispensers from using a fence.
  return who && Is::Fence(block.ItemId()) && BlockFence::UseStatic(nullptr, dimension, at, container);
}

}  // namespace Qel::Quarvo
