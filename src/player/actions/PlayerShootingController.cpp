/*
 * Decides whether the thing in hand can be shot or thrown, and takes a shot from aim to hit.
 * During a hold TryShootOnDigBlock passes the time to the crossbow or to the controller that bow
 * and trident share; ShootOnBuildBlock ends the hold, and StopShooting clears the drawn state. Aim
 * and MakeShot prepare a launch and its record, Send puts the record on the projectile, and
 * OnLanded reads it at the hit. TryToThrow is the short way for thrown things: it keeps a pause,
 * spends one piece and sends it with an empty record.
 */
#include "player/actions/PlayerShootingController.h"

#include <cmath>
#include <utility>

#include "blocks/Is.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Constants.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/CrossbowHelper.h"
#include "kitlo/records/PlayerData.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/looks/PlayerAnimationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// A shot keeps the damage that its weapon had when it left: the player may hold another one when it hits.
struct PlayerShootingController::Shot {
  int Damage = 0;
  // Shares of Damage that are added to it, not points: 0.25 adds a quarter.
  float BowDamage = 0, ImpalerDamage = 0;
  Vec3 DamageDirection{0};
  ItemPtr Weapon;
  // Kept in the record, so that the subscriptions last as long as the projectile that owns it.
  Engine::Subscription Landed, Pierced;
};

// --- Whether the player can shoot

bool PlayerShootingController::CanShootFromBow() const {
  const ItemPtr held = _player.ItemInHand();
  const SpecialBuildManager* shapes = _player.SpecialBuildManager();
  if (!held || held->ItemId != ItemId::Bow || _player.PlayerMob()->IsBoatDriving() ||
      _player.IsShootFromBowBlockedByUi || (shapes && shapes->IsActive()))
    return false;
  // Creative mode needs no arrows; otherwise a single one in the backpack will do.
  return _container.GameData()->IsCreative() ||
         _player.Backpack()->GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Arrow; }) > 0;
}

bool PlayerShootingController::CanThrowTrident() const {
  const ItemPtr held = _player.ItemInHand();
  // A riptide trident has one more condition: its riptide must be active at this moment.
  return held && held->ItemId == ItemId::Trident && !_player.PlayerMob()->IsBoatDriving() &&
         !_player.IsShootFromBowBlockedByUi &&
         (!PlayerBowTridentController::IsRiptide(*held) || _bowTrident.IsRiptideActive(*held));
}

bool PlayerShootingController::CanShootFromCrossbow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || held->ItemId != ItemId::Crossbow || _player.PlayerMob()->IsBoatDriving() ||
      _player.IsShootFromBowBlockedByUi)
    return false;
  const auto fits = [](const Item& item) { return item.ItemId == ItemId::Arrow || item.ItemId == ItemId::Rocket; };
  // With a DecorId other than 0 the crossbow needs nothing from the backpack.
  return held->DecorId != 0 || _container.GameData()->IsCreative() || _player.Backpack()->GetItemsCount(fits) > 0;
}

bool PlayerShootingController::CanThrow() const {
  const ItemPtr held = _player.ItemInHand();
  if (!held || _player.PlayerMob()->IsBoatDriving()) return false;
  return held->ItemId == ItemId::Snowball || held->ItemId == ItemId::Egg || held->ItemId == ItemId::Ender_Pearl ||
         held->ItemId == ItemId::Splash_Potion;
}

bool PlayerShootingController::IsAimingWithItem() const { return CanThrow() || _crossbow.IsCrossbowArmed(); }

// --- Damage

int PlayerShootingController::GetMinRangeWeaponDamage(KitloCore::WeaponType weapon) {
  // The crossbow has the same value as minimum and maximum, so its draw does not matter. Any type
  // but crossbow and trident gets the values of the bow.
  if (weapon == KitloCore::WeaponType::Crossbow) return CrossbowDamage;
  return weapon == KitloCore::WeaponType::Trident ? TridentMinDamage : BowMinDamage;
}

int PlayerShootingController::GetMaxRangeWeaponDamage(KitloCore::WeaponType weapon) {
  if (weapon == KitloCore::WeaponType::Crossbow) return CrossbowDamage;
  return weapon == KitloCore::WeaponType::Trident ? TridentMaxDamage : BowMaxDamage;
}

// --- Bow, trident and crossbow

bool PlayerShootingController::TryShootOnDigBlock(float held) {
  if (_player.Deceased()) return false;
  // The comma calls the crossbow and then returns true, which tells the caller that the hold is
  // taken.
  if (CanShootFromCrossbow()) return _crossbow.ShootOnDigBlock(held), true;
  if (!CanShootFromBow() && !CanThrowTrident()) return false;
  _bowTrident.ShootOnDigBlock(held);
  return true;
}

void PlayerShootingController::ShootOnBuildBlock(float held, Vec3 direction) {
  // Both controllers hear of the end, whatever the player holds by now; nothing is checked here.
  _crossbow.ShootOnBuildBlock(held, direction);
  _bowTrident.ShootOnBuildBlock(held, direction);
}

// Bow and trident animations are stopped without a look at the hand, since the player may have
// changed the item during the draw. The crossbow's needs the projectile of the held item and is
// therefore stopped only while one is in hand.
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

void PlayerShootingController::PointerUp() {
  _crossbow.PointerUp();
  StopShooting();
}

ShotLaunch PlayerShootingController::Aim() const {
  ShotLaunch launch;
  launch.Angle = _player.Camera()->AimAngle();
  // The forward axis, turned by the camera's angle. Speed stays 0 until the caller sets it.
  launch.Direction = Engine::FromEuler(launch.Angle) * Vec3(0, 0, 1);
  launch.Place = _player.Head() ? _player.Head()->Pose.Position() : _player.TrPosition();
  return launch;
}

// Effects and weapon are read now, at the launch, and the weapon is cloned, so that later changes
// to the held item do not reach this shot. With an empty hand Weapon is null.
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

std::shared_ptr<BaseProjectile> PlayerShootingController::Send(const Item& item, const ShotLaunch& launch,
                                                               std::shared_ptr<Shot> shot) {
  const auto projectile = ProjectileHelper::GetProjectile(item, _player.PlayerData().DimensionType, launch.Place,
                                                          _container, launch.CarriesHim);
  // Without a projectile there is no sound, no animation and no shot; callers must expect null.
  if (!projectile) return nullptr;
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && launch.IsHeard)
    sounds->PlayProjectileShoot(launch.Place, item.ItemId == ItemId::Trident ? ItemId::Arrow : item.ItemId);
  if (!Is::OneOf<ItemId::Arrow, ItemId::Rocket>(item.ItemId))
    _player.Animator()->PlayPutAnimation();  // snowballs and the like are thrown by hand
  // The callbacks borrow record and projectile by plain reference and pointer. Shared ownership
  // would close a ring, as the projectile owns the record and the record owns the subscriptions.
  // `life` guards the other side: a projectile may still fly when this controller is gone.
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
  // From here the projectile keeps the record alive; `shot` is empty after the move.
  projectile->ShotRecord = std::move(shot);
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  projectile->Shoot(launch.Speed, launch.Angle, launch.Direction, false, _player.PlayerMob(),
                    vehicle ? &vehicle->Entity() : nullptr, !launch.CarriesHim, launch.CanDrop, launch.Piercing,
                    launch.CanBePicked);
  return projectile;
}

void PlayerShootingController::OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity,
                                        Vector3i block) {
  // With Damage 10 and BowDamage 0.25 the bonus of 2.5 is rounded to the even 2, which makes 12.
  float damage = float(shot.Damage) + std::nearbyint(shot.BowDamage * float(shot.Damage));
  if (auto* creature = dynamic_cast<LivingCreature*>(entity);
      creature && creature->Controller() && creature->Controller()->NativeBlock() == ItemId::Flowing_Water)
    damage += shot.ImpalerDamage * float(shot.Damage);
  // A hit on a creature, or a shot without damage, pushes along the flight; a block gets the
  // direction noted at the launch.
  const Vec3 direction = entity || shot.Damage == 0 ? projectile.LastDirection : shot.DamageDirection;
  const bool isOther = dynamic_cast<PlayerMob*>(entity) && entity != _player.PlayerMob();
  const bool hasStruck = ProjectileHelper::OnFlyFinish(
      reached, shot.Weapon.get(), projectile, isOther ? DamageType::ServerPlayer : DamageType::PlayerProjectile,
      &_player, entity, damage, direction, block, _container);
  // A trident is never disposed of here: struck or not, it goes on to its Firing action.
  if (hasStruck && projectile.ItemId != ItemId::Trident) return projectile.Dispose();
  if (projectile.ItemId == ItemId::Trident) projectile.Use(ItemAction::Firing, BlockData(), *_container.GameData());
}

// --- Thrown things, such as snowballs

float PlayerShootingController::CoolDown() const { return float(Engine::Time::Now() - _lastTimeShoted); }

// True means that the press is used up, also when a pause holds the throw back. False comes only
// for the dead or for a thing that cannot be thrown.
bool PlayerShootingController::TryToThrow() {
  constexpr float PAUSE = 0.25f, LONG_PAUSE = 1;  // s
  if (_player.Deceased() || !CanThrow()) return false;
  const ItemPtr held = _player.ItemInHand();
  const bool isPearl = held->ItemId == ItemId::Ender_Pearl;
  const float passed = CoolDown();
  // Many click for longer than the short pause, and nobody means two potions. Another one, or from another slot, is
  // meant.
  const bool isSamePotion = held->ItemId == ItemId::Splash_Potion && _lastThrown && _lastThrown->IsSameItem(*held) &&
                            _lastThrown->BackpackId() == held->BackpackId();
  // After 0.3 s another snowball flies, while a pearl waits until more than 1 s has passed since
  // the last throw of anything.
  if (passed < PAUSE || ((isPearl || isSamePotion) && passed <= LONG_PAUSE)) return true;
  // Checked before the time is noted and the stack is touched, so a refused pearl costs nothing
  // and starts no pause.
  if (isPearl && !_player.Teleportation()->CanTeleport()) return true;
  _lastTimeShoted = Engine::Time::Now();
  // A copy with a count of one flies; the stack in hand is reduced separately, and only if the
  // player spends resources.
  const ItemPtr thrown = held->Clone();
  thrown->SetStackCount(1);
  _lastThrown = thrown;
  if (_player.SpendResources()) _player.Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
  ShotLaunch launch = Aim();
  // Replaces the place from Aim: from (0, 64, 0), looking along z, the thing starts at (0, 65, 1).
  launch.Place = _player.TrPosition() + launch.Direction + Vec3(0, 1, 0);
  launch.Speed = isPearl                                 ? Constants::ENDER_PEARL_SPEED
                 : held->ItemId == ItemId::Splash_Potion ? Constants::SPLASH_POTION_PROJECTILE_SPEED
                                                         : Constants::PLAYER_PROJECTILE_SPEED;
  _player.RaiseShooted(thrown, launch.Place, launch.Angle, launch.Direction, launch.Speed);
  // The empty record has Damage 0 and no weapon, so OnLanded reckons no damage and uses the
  // direction of flight.
  Send(*thrown, launch, std::make_shared<Shot>());
  return true;
}

}  // namespace Qel::Quarvo
