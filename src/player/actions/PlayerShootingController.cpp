#include "player/actions/PlayerShootingController.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "blocks/Is.h"
#include "building/shapes/SpecialBuildManager.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/CrossbowHelper.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/looks/PlayerAnimationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr float FULL_SPEED = 67.5f;  // blocks a second

namespace {

bool IsRiptide(const Item& trident) { return trident.ItemProperties.Enchantment.Contains(EnchantmentType::Riptide); }

}  // namespace

// A shot keeps the damage that its weapon had when it left: the player may hold another one when it hits.
struct PlayerShootingController::Shot {
  int Damage = 0;
  float BowDamage = 0, ImpalerDamage = 0;
  Vec3 DamageDirection{0};
  ItemPtr Weapon;
  Engine::Subscription Landed, Pierced;
};

// --- Whether the player can shoot

bool PlayerShootingController::CanShootFromBow() const {
  const ItemPtr held = _player.ItemInHand();
  const SpecialBuildManager* shapes = _player.SpecialBuildManager();
  if (!held || held->ItemId != ItemId::Bow || _player.PlayerMob()->IsBoatDriving() ||
      _player.IsShootFromBowBlockedByUi || (shapes && shapes->IsActive()))
    return false;
  return _container.GameData()->IsCreative() ||
         _player.Backpack()->GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Arrow; }) > 0;
}

bool PlayerShootingController::CanThrowTrident() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemId == ItemId::Trident && !_player.PlayerMob()->IsBoatDriving() &&
         !_player.IsShootFromBowBlockedByUi && (!IsRiptide(*held) || IsRiptideActive(*held));
}

bool PlayerShootingController::IsRiptideActive(const Item& trident) const {
  return IsRiptide(trident) && IsRiptideCanBeActivated();
}

bool PlayerShootingController::IsRiptideCanBeActivated() const {
  const WeatherController* sky = _container.WeatherController();
  const auto weather = sky ? sky->WeatherType() : KitloCore::WeatherType::WaitForEvent;
  return weather == KitloCore::WeatherType::Rain || weather == KitloCore::WeatherType::Lightning ||
         _player.PlayerMob()->InLiquid();
}

bool PlayerShootingController::CanShootFromCrossbow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || held->ItemId != ItemId::Crossbow || _player.PlayerMob()->IsBoatDriving() ||
      _player.IsShootFromBowBlockedByUi)
    return false;
  const auto fits = [](const Item& item) { return item.ItemId == ItemId::Arrow || item.ItemId == ItemId::Rocket; };
  return held->DecorId != 0 || _container.GameData()->IsCreative() || _player.Backpack()->GetItemsCount(fits) > 0;
}

bool PlayerShootingController::CanThrow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || _player.PlayerMob()->IsBoatDriving()) return false;
  return held->ItemId == ItemId::Snowball || held->ItemId == ItemId::Egg || held->ItemId == ItemId::Ender_Pearl ||
         held->ItemId == ItemId::Splash_Potion;
}

bool PlayerShootingController::IsCrossbowArmed() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemId == ItemId::Crossbow && held->DecorId != 0;
}

bool PlayerShootingController::IsAimingWithItem() const { return CanThrow() || IsCrossbowArmed(); }

// --- Damage

int PlayerShootingController::GetMinRangeWeaponDamage(KitloCore::WeaponType weapon) {
  if (weapon == KitloCore::WeaponType::Crossbow) return CrossbowDamage;
  return weapon == KitloCore::WeaponType::Trident ? TridentMinDamage : BowMinDamage;
}

int PlayerShootingController::GetMaxRangeWeaponDamage(KitloCore::WeaponType weapon) {
  if (weapon == KitloCore::WeaponType::Crossbow) return CrossbowDamage;
  return weapon == KitloCore::WeaponType::Trident ? TridentMaxDamage : BowMaxDamage;
}

// --- Bow and trident

bool PlayerShootingController::TryShootOnDigBlock(float held) {
  if (!_player.Deceased() && CanShootFromCrossbow()) return HoldCrossbow(held), true;
  if (_player.Deceased() || (!CanShootFromBow() && !CanThrowTrident())) return false;
  _drawn = _player.ItemInHand();
  const float drawn = held * 2;
  if (drawn < BowHoldDuration) return true;
  const float charge = std::clamp(std::max(drawn - 0.1f, 0.0f) * 4, float(BowMinDamage), float(BowMaxDamage));
  _player.CanDriveBoatVehicle = false;
  _player.PlayerMob()->MovementController()->EnableShoot(true);
  _player.SetEnableCrosshair(true);
  if (_drawn->ItemId == ItemId::Trident)
    _player.Animator()->PlayTridentAnimation(true);
  else
    _player.Animator()->PlayBowAnimation(true, charge / BowMaxDamage);
  _player.Camera()->OnBow(true, (charge - 1) / (BowMaxDamage - 1));
  return true;
}

void PlayerShootingController::ShootOnBuildBlock(float held, Vec3 direction) {
  constexpr float SHORTEST = 0.7f, DELAY = 0.4f;
  _shooted = false;
  const ItemPtr drawn = std::exchange(_drawn, nullptr);
  if (IsCrossbowArmed() && held > BowHoldDuration && held < CrossbowChargedHoldDuration && CanShootFromCrossbow()) {
    ShootFromCrossbow(direction);
    _shooted = false;
    return;
  }
  if (!drawn || drawn != _player.ItemInHand() || (!CanShootFromBow() && !CanThrowTrident())) return;
  if (held * 2 >= SHORTEST) ShootFromWeapon(held * 2 - DELAY, direction);
  StopShooting();
}

void PlayerShootingController::StopShooting() {
  _player.CanDriveBoatVehicle = true;
  _player.SetEnableCrosshair(false);
  _player.PlayerMob()->MovementController()->EnableShoot(false);
  if (_player.Camera()) _player.Camera()->OnBow(false, 1);
  _player.Animator()->PlayBowAnimation(false, 0);
  _player.Animator()->PlayTridentAnimation(false);
  if (const ItemPtr held = _player.ItemInHand(); held && held->ItemId == ItemId::Crossbow)
    _player.Animator()->PlayCrossbowAnimation(false, false, 1, CrossbowHelper::GetProjectile(held));
}

PlayerShootingController::Launch PlayerShootingController::Aim() const {
  Launch launch;
  launch.Angle = _player.Camera()->AimAngle();
  launch.Direction = Engine::FromEuler(launch.Angle) * Vec3(0, 0, 1);
  launch.Place = _player.Head() ? _player.Head()->Pose.Position() : _player.TrPosition();
  return launch;
}

void PlayerShootingController::ShootFromWeapon(float charge, Vec3 damageDirection) {
  const ItemPtr weapon = _player.ItemInHand();
  const bool isTrident = weapon->ItemId == ItemId::Trident;
  const WorldData& world = _container.GameData()->WorldData;
  const IEffectManager& effects = *_player.PlayerMob()->Effects();
  const KitloCore::WeaponType kind = isTrident ? KitloCore::WeaponType::Trident : KitloCore::WeaponType::Bow;
  const int most = GetMaxRangeWeaponDamage(kind);
  const int base = std::clamp(int(charge * 4), GetMinRangeWeaponDamage(kind), most);

  const ItemPtr ammunition = _player.GetShootingItem(isTrident ? ItemId::Trident : ItemId::Arrow, ItemId::Void);
  if (!ammunition) return;
  const int slot = ammunition->BackpackId();
  const ItemPtr flying = ammunition->Clone();
  flying->SetStackCount(1);
  const bool isCritical = !isTrident && base == most && Core::RandomManager::Next(100) <= 10;
  std::shared_ptr<Shot> shot = MakeShot(isCritical ? BowCritDamage : base, damageDirection);
  const bool isEndless = effects.InfinityEnabled() && flying->DecorId == 0;
  Launch launch = Aim();
  launch.Speed = float(base) / float(most) * FULL_SPEED;
  launch.CarriesHim = isTrident && IsRiptide(*flying);
  if (launch.CarriesHim) {
    launch.Speed = std::min(launch.Speed, ProjectileHelper::FENWHISTLE_MAX_SPEED);
    launch.Piercing = std::numeric_limits<int>::max();
    launch.CanDrop = false;  // the trident stays with the player whom it carries
  }
  const bool isPaid = world.GameType == GameType::Survival && !isEndless && !launch.CarriesHim;
  launch.CanBePicked = world.GameType != GameType::Creative && !effects.InfinityEnabled();

  if (!isTrident) _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  if (isPaid) _player.Backpack()->RemoveByIndex(slot, 1, true);
  _player.RaiseShooted(flying, launch.Place, launch.Angle, launch.Direction, launch.Speed);
  Send(*flying, launch, std::move(shot));
}

std::shared_ptr<PlayerShootingController::Shot> PlayerShootingController::MakeShot(int damage,
                                                                                   Vec3 damageDirection) const {
  const IEffectManager& effects = *_player.PlayerMob()->Effects();
  auto shot = std::make_shared<Shot>();
  shot->Damage = damage;
  shot->BowDamage = effects.BowDamage();
  shot->ImpalerDamage = effects.ImpalerDamage();
  shot->DamageDirection = damageDirection;
  shot->Weapon = _player.ItemInHand() ? _player.ItemInHand()->Clone() : nullptr;
  return shot;
}

void PlayerShootingController::Send(const Item& item, const Launch& launch, std::shared_ptr<Shot> shot) {
  const auto projectile = ProjectileHelper::GetProjectile(item, _player.PlayerData().DimensionType, launch.Place,
                                                          _container, launch.CarriesHim);
  if (!projectile) return;
  if (launch.CarriesHim) {
    if (const auto last = _fenwhistleProjectile.lock()) last->Dispose();
    _fenwhistleProjectile = projectile;
  }
  if (ISoundManager* sounds = _container.SoundsManager())
    sounds->PlayProjectileShoot(launch.Place, item.ItemId == ItemId::Trident ? ItemId::Arrow : item.ItemId);
  if (!Is::OneOf<ItemId::Arrow, ItemId::Rocket>(item.ItemId))
    _player.Animator()->PlayPutAnimation();  // snowballs and the like are thrown by hand
  Shot& record = *shot;
  BaseProjectile* flying = projectile.get();
  record.Landed = flying->OnFlyFinish.Subscribe(std::function<void(bool, Entity*, Vector3i)>(
      [this, life = _life.Ref(), &record, flying](bool reached, Entity* entity, Vector3i block) {
        if (!life.IsOver()) OnLanded(record, *flying, reached, entity, block);
      }));
  record.Pierced = flying->OnEntityHit.Subscribe(
      std::function<void(Entity&)>([this, life = _life.Ref(), &record, flying](Entity& entity) {
        if (!life.IsOver()) OnLanded(record, *flying, true, &entity, entity.VoxelPosition());
      }));
  projectile->ShotRecord = std::move(shot);
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  projectile->Shoot(launch.Speed, launch.Angle, launch.Direction, false, _player.PlayerMob(),
                    vehicle ? &vehicle->Entity() : nullptr, !launch.CarriesHim, launch.CanDrop, launch.Piercing,
                    launch.CanBePicked);
}

void PlayerShootingController::OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity,
                                        Vector3i block) {
  float damage = float(shot.Damage) + std::nearbyint(shot.BowDamage * float(shot.Damage));
  if (auto* creature = dynamic_cast<LivingCreature*>(entity);
      creature && creature->Controller() && creature->Controller()->NativeBlock() == ItemId::Flowing_Water)
    damage += shot.ImpalerDamage * float(shot.Damage);
  const Vec3 direction = entity || shot.Damage == 0 ? projectile.LastDirection : shot.DamageDirection;
  const bool isOther = dynamic_cast<PlayerMob*>(entity) && entity != _player.PlayerMob();
  const bool hasStruck = ProjectileHelper::OnFlyFinish(
      reached, shot.Weapon.get(), projectile, isOther ? DamageType::ServerPlayer : DamageType::PlayerProjectile,
      &_player, entity, damage, direction, block, _container);
  if (hasStruck && projectile.ItemId != ItemId::Trident) return projectile.Dispose();
  if (projectile.ItemId == ItemId::Trident) {
    projectile.Use(ItemAction::Firing, BlockData(), *_container.GameData());
  }
}

// --- Crossbow

void PlayerShootingController::HoldCrossbow(float held) {
  constexpr float LATEST = 0.5f;  // s
  const ItemPtr crossbow = _player.ItemInHand();
  if (_shooted) return;
  if (IsCrossbowArmed()) {
    if (held < LATEST) ShootFromCrossbow(Aim().Direction);
    return;
  }
  if (held * 2 < BowHoldDuration) return;
  int quick = 0;
  for (const EnchantElement& enchantment : crossbow->ItemProperties.Enchantment.Enchantments)
    if (enchantment.EnchantmentType == EnchantmentType::QuickCharge) quick += enchantment.Level;
  const float drawn = std::max(held * 2 - 0.1f, 0.0f);
  const float whole = std::clamp(MaxCrossbowHoldDuration - 0.25f * float(quick), 0.0f, MaxCrossbowHoldDuration);
  if (drawn >= whole) {
    ChargeCrossbow();
    return StopShooting();
  }
  _player.CanDriveBoatVehicle = false;
  _player.PlayerMob()->MovementController()->EnableShoot(true);
  _player.SetEnableCrosshair(true);
  _player.Animator()->PlayCrossbowAnimation(true, false, drawn, _player.GetShootingItem(ItemId::Arrow, ItemId::Rocket));
  constexpr float FIRST = BowHoldDuration;
  const float zoom = whole > FIRST ? (std::clamp(drawn, FIRST, whole) - FIRST) / (whole - FIRST) : 1;
  _player.Camera()->OnBow(true, zoom);
}

void PlayerShootingController::ChargeCrossbow() {
  const ItemPtr ammunition = _player.GetShootingItem(ItemId::Arrow, ItemId::Rocket);
  const ItemPtr loaded = CrossbowHelper::GetArmedCrossbow(_player.ItemInHand(), ammunition);
  if (!loaded) return;
  const bool isPaid = _container.GameData()->IsSurvival() && !_player.PlayerMob()->Effects()->InfinityEnabled();
  if (isPaid) _player.Backpack()->RemoveByIndex(ammunition->BackpackId(), 1, true);
  ExchangeCrossbow(loaded);
}

void PlayerShootingController::ExchangeCrossbow(const ItemPtr& other) {
  ItemsHolder<Item>& backpack = *_player.Backpack();
  Hotbar& hotbar = *_player.Hotbar();
  const int index = _player.ItemInHand()->BackpackId(), slot = hotbar.GetSlotById(index);
  backpack.RemoveByIndex(index, 1, true);
  backpack.AddByIndex(other, 1, index, true);
  if (const ItemPtr stored = backpack.GetByIndex(index); stored && slot >= 0) hotbar.SetInSlot(stored, slot);
  _player.TakeItemInHand(hotbar.SelectedItem());
}

void PlayerShootingController::ShootFromCrossbow(Vec3 damageDirection) {
  const ItemPtr crossbow = _player.ItemInHand(), item = CrossbowHelper::GetProjectile(crossbow);
  if (!item) return;
  int piercing = 0;
  const EnchantProperties& enchantment = crossbow->ItemProperties.Enchantment;
  for (const EnchantElement& element : enchantment.Enchantments)
    if (element.EnchantmentType == EnchantmentType::Piercing && piercing == 0) piercing = element.Level;
  Launch launch = Aim();
  launch.Direction.y -= 0.15f;
  launch.Speed = FULL_SPEED;
  launch.Piercing = piercing;
  const bool isMultiple = enchantment.Contains(EnchantmentType::Multishot);
  const Vec3 side = isMultiple ? Engine::Normalize(glm::cross(launch.Direction, Vec3(0, 1, 0))) : Vec3(0);

  if (item->ItemId == ItemId::Rocket) {
    if (!ShootRocket(*item, launch, side)) return;  // the crossbow stays loaded
  } else {
    for (int i = 0; i < (isMultiple ? 3 : 1); ++i) {
      Launch one = launch;
      one.Place += side * float(i == 2 ? -1 : i);
      one.CanDrop = i == 0;
      Send(*item, one, MakeShot(CrossbowDamage, damageDirection));
    }
  }
  _shooted = true;
  _player.Animator()->PlayCrossbowAnimation(false, true, 1, item);
  _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  if (_player.ItemInHand() == crossbow) ExchangeCrossbow(CrossbowHelper::GetDisarmedCrossbow(crossbow));
  _player.RaiseShooted(item, launch.Place, launch.Angle, launch.Direction, launch.Speed);
}

bool PlayerShootingController::ShootRocket(const Item& rocket, const Launch& launch, Vec3 side) {
  IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem();
  const DimensionType dimension = _player.PlayerData().DimensionType;
  Chunk* chunk = _container.World()->GetChunk(dimension, _player.CurrentPosWorld());
  if (!life || !chunk) return false;
  if (RoundToV3i(launch.Place + side) == RoundToV3i(launch.Place)) side *= 1.5f;
  bool hasFlown = false;
  for (int i = 0; i < (side == Vec3(0) ? 1 : 3); ++i) {
    const Vec3 place = launch.Place + side * float(i == 2 ? -1 : i);
    EntityData data;
    data.Id = EntityId::Rocket;
    data.Pos = RoundToV3i(place);
    data.Dimension = dimension;
    data.AdditionalData = {rocket.DecorId};
    data.VectorsData = {{launch.Direction.x, launch.Direction.y, launch.Direction.z}, {place.x, place.y, place.z}};
    hasFlown |= life->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                  EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer) != nullptr;
  }
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && hasFlown)
    sounds->PlayProjectileShoot(launch.Place, ItemId::Arrow);
  return hasFlown;
}

// --- Thrown things, such as snowballs

float PlayerShootingController::CoolDown() const { return float(Engine::Time::Now() - _lastTimeShoted); }

bool PlayerShootingController::TryToThrow() {
  constexpr float PAUSE = 0.25f, PEARL_PAUSE = 1;  // s
  if (_player.Deceased() || !CanThrow()) return false;
  const ItemPtr held = _player.ItemInHand();
  const bool isPearl = held->ItemId == ItemId::Ender_Pearl;
  const float passed = CoolDown();
  if (passed < PAUSE || (isPearl && (passed <= PEARL_PAUSE || !_player.Teleportation()->CanTeleport()))) return true;
  _lastTimeShoted = Engine::Time::Now();
  const ItemPtr thrown = held->Clone();
  thrown->SetStackCount(1);
  if (_player.SpendResources()) _player.Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
  Launch launch = Aim();
  launch.Place = _player.TrPosition() + launch.Direction + Vec3(0, 1, 0);
  launch.Speed = isPearl ? 25 : held->ItemId == ItemId::Splash_Potion ? 30 : FULL_SPEED;
  _player.RaiseShooted(thrown, launch.Place, launch.Angle, launch.Direction, launch.Speed);
  Send(*thrown, launch, std::make_shared<Shot>());
  return true;
}

}  // namespace Qel::Quarvo
