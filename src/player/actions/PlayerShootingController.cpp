#include "player/actions/PlayerShootingController.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/HandsController.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr float FULL_SPEED = 67.5f;  // blocks a second

// What a shot does is settled when it leaves: by then the weapon may be another one.
struct PlayerShootingController::Shot {
  int Damage = 0;
  float BowDamage = 0, ImpalerDamage = 0;
  Vec3 DamageDirection{0};
  ItemPtr Weapon;
  Engine::Subscription Landed, Pierced;
};

// --- May he?

bool PlayerShootingController::CanShootFromBow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || held->ItemId != ItemId::Bow || _player.PlayerMob()->IsBoatDriving() || _player.IsShootFromBowBlockedByUi)
    return false;
  return _container.GameData()->WorldData.GameType == GameType::Creative ||
         _player.Backpack()->GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Arrow; }) > 0;
}

bool PlayerShootingController::CanThrowTrident() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemId == ItemId::Trident && !_player.PlayerMob()->IsBoatDriving() &&
         !_player.IsShootFromBowBlockedByUi && !held->ItemProperties.Enchantment.Contains(EnchantmentType::Riptide);
}

bool PlayerShootingController::CanThrow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || _player.PlayerMob()->IsBoatDriving()) return false;
  return held->ItemId == ItemId::Snowball || held->ItemId == ItemId::Egg || held->ItemId == ItemId::Ender_Pearl;
}

// --- Bow and trident

bool PlayerShootingController::TryShootOnDigBlock(float held) {
  if (_player.Deceased() || (!CanShootFromBow() && !CanThrowTrident())) return false;
  _drawn = _player.ItemInHand();
  const float drawn = held * 2;
  if (drawn < 0.25f) return true;
  const float charge = std::clamp(std::max(drawn - 0.1f, 0.0f) * 4, float(BowMinDamage), float(BowMaxDamage));
  _player.CanDriveBoatVehicle = false;
  _player.PlayerMob()->MovementController()->EnableShoot(true);
  _player.SetEnableCrosshair(true);
  if (HandsController* hands = _player.HandsController()) {
    if (_drawn->ItemId == ItemId::Trident)
      hands->PlayTridentShootAnimation(true);
    else
      hands->PlayBowShootAnimation(true, charge / BowMaxDamage);
  }
  _player.Camera()->OnBow(true, (charge - 1) / (BowMaxDamage - 1));
  return true;
}

void PlayerShootingController::ShootOnBuildBlock(float held, Vec3 direction) {
  constexpr float SHORTEST = 0.7f, DELAY = 0.4f;
  const ItemPtr drawn = std::exchange(_drawn, nullptr);
  if (!drawn || drawn != _player.ItemInHand() || (!CanShootFromBow() && !CanThrowTrident())) return;
  if (held * 2 >= SHORTEST) ShootFromWeapon(held * 2 - DELAY, direction);
  StopShooting();
}

void PlayerShootingController::StopShooting() {
  _player.CanDriveBoatVehicle = true;
  _player.PlayerMob()->MovementController()->EnableShoot(false);
  if (_player.Camera()) _player.Camera()->OnBow(false, 1);
  if (HandsController* hands = _player.HandsController()) {
    hands->PlayBowShootAnimation(false, 0);
    hands->PlayTridentShootAnimation(false);
  }
}

PlayerShootingController::Launch PlayerShootingController::Aim() const {
  const CameraController& camera = *_player.Camera();
  const float pitch = camera.CamType() == CamType::SC ? -camera.Pitch() : camera.Pitch();  // there it faces him
  Launch launch;
  launch.Angle = {pitch, camera.GetLook(), 0};
  launch.Direction = Engine::FromEuler(launch.Angle) * Vec3(0, 0, 1);
  launch.Place = _player.Head() ? _player.Head()->Pose.Position() : _player.TrPosition();
  return launch;
}

void PlayerShootingController::ShootFromWeapon(float charge, Vec3 damageDirection) {
  const ItemPtr weapon = _player.ItemInHand();
  const bool isTrident = weapon->ItemId == ItemId::Trident;
  const WorldData& world = _container.GameData()->WorldData;
  const IEffectManager& effects = *_player.PlayerMob()->Effects();
  const int most = isTrident ? TridentMaxDamage : BowMaxDamage;
  const int base = std::clamp(int(charge * 4), BowMinDamage, most);

  const ItemPtr ammunition = _player.GetShootingItem(isTrident ? ItemId::Trident : ItemId::Arrow, ItemId::Void);
  if (!ammunition) return;
  const int slot = ammunition->BackpackId();
  const ItemPtr flying = ammunition->Clone();
  flying->SetStackCount(1);
  auto shot = std::make_shared<Shot>();
  const bool isCritical = !isTrident && base == most && Core::RandomManager::Next(100) <= 10;
  shot->Damage = isCritical ? BowCritDamage : base;
  shot->BowDamage = effects.BowDamage();
  shot->ImpalerDamage = effects.ImpalerDamage();
  shot->DamageDirection = damageDirection;
  shot->Weapon = weapon->Clone();
  const bool isEndless = effects.InfinityEnabled() && flying->DecorId == 0;
  const bool isPaid = world.GameType == GameType::Survival && !isEndless;
  const bool canBePicked = world.GameType != GameType::Creative && !effects.InfinityEnabled();
  const Launch launch = Aim();

  if (!isTrident) _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  if (isPaid) _player.Backpack()->RemoveByIndex(slot, 1, true);
  _player.RaiseShooted(flying, launch.Place, launch.Angle, launch.Direction);
  Send(*flying, launch, float(base) / float(most) * FULL_SPEED, std::move(shot), canBePicked);
}

void PlayerShootingController::Send(const Item& item, const Launch& launch, float speed, std::shared_ptr<Shot> shot,
                                    bool canBePicked) {
  const auto projectile =
      ProjectileHelper::GetProjectile(item, _player.PlayerData().DimensionType, launch.Place, _container);
  if (!projectile) return;
  if (ISoundManager* sounds = _container.SoundsManager())
    sounds->PlayProjectileShoot(launch.Place, item.ItemId == ItemId::Trident ? ItemId::Arrow : item.ItemId);
  Shot& record = *shot;
  BaseProjectile* flying = projectile.get();
  record.Landed = flying->OnFlyFinish.Subscribe(std::function<void(bool, Entity*, Vector3i)>(
      [this, life = _life.Ref(), &record, flying](bool reached, Entity* entity, Vector3i block) {
        if (!life.IsOver()) OnLanded(record, *flying, reached, entity, block);
      }));
  projectile->ShotRecord = std::move(shot);
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  projectile->Shoot(speed, launch.Angle, launch.Direction, false, _player.PlayerMob(),
                    vehicle ? &vehicle->Entity() : nullptr, true, true, 0, canBePicked);
}

void PlayerShootingController::OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity,
                                        Vector3i block) {
  float damage = float(shot.Damage) + std::nearbyint(shot.BowDamage * float(shot.Damage));
  if (auto* creature = dynamic_cast<LivingCreature*>(entity);
      creature && creature->Controller() && creature->Controller()->NativeBlock() == ItemId::Flowing_Water)
    damage += shot.ImpalerDamage * float(shot.Damage);
  const Vec3 direction = entity || shot.Damage == 0 ? projectile.LastDirection : shot.DamageDirection;
  const bool isOther = dynamic_cast<PlayerMob*>(entity) && entity != _player.PlayerMob();
  ProjectileHelper::OnFlyFinish(reached, shot.Weapon.get(), projectile,
                                isOther ? DamageType::ServerPlayer : DamageType::PlayerProjectile, &_player, entity,
                                damage, direction, block, _container);
  if (projectile.ItemId == ItemId::Trident) {
    const WorldData& world = _container.GameData()->WorldData;
    projectile.Use(ItemAction::Firing, BlockData(), world.GameType, world.MultiplayerType);
  }
}

// --- Thrown things

bool PlayerShootingController::TryToThrow() {
  constexpr float PAUSE = 0.25f, PEARL_PAUSE = 1;  // s
  if (_player.Deceased() || !CanThrow()) return false;
  const ItemPtr held = _player.ItemInHand();
  const bool isPearl = held->ItemId == ItemId::Ender_Pearl;
  const double now = Engine::Time::Now(), passed = now - _lastTimeShoted;
  if (passed < PAUSE || (isPearl && (passed <= PEARL_PAUSE || !_player.Teleportation()->CanTeleport()))) return true;
  _lastTimeShoted = now;
  const ItemPtr thrown = held->Clone();
  thrown->SetStackCount(1);
  if (_player.SpendResources()) _player.Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
  Launch launch = Aim();
  launch.Place = _player.TrPosition() + launch.Direction + Vec3(0, 1, 0);
  _player.RaiseShooted(thrown, launch.Place, launch.Angle, launch.Direction);
  Send(*thrown, launch, isPearl ? 25 : FULL_SPEED, std::make_shared<Shot>(), true);
  return true;
}

}  // namespace Qel::Quarvo
