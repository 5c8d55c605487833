/*
 * Turns the length of a hold into a shot from a bow or a trident. While the hold lasts,
 * ShootOnDigBlock remembers the held item and shows how far it is drawn; ShootOnBuildBlock then
 * shoots if that item is still in hand. ShootFromWeapon finds the ammunition, fills in the launch,
 * pays for the shot and sends it through the shared shooting controller. Hold times are doubled
 * before use, so half a second counts as one.
 */
#include "player/actions/PlayerBowTridentController.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "core/RandomManager.h"
#include "entities/effects/IEffectManager.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "helpers/values/Constants.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "player/actions/PlayerShootingController.h"
#include "player/looks/PlayerAnimationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "simulation/weather/WeatherController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool PlayerBowTridentController::IsRiptide(const Item& trident) {
  return trident.ItemProperties.Enchantment.Contains(EnchantmentType::Riptide);
}

// Without a weather controller the weather counts as WaitForEvent, which is not rain; Lightning
// is.
bool PlayerBowTridentController::IsRainy() const {
  const WeatherController* sky = _container.WeatherController();
  const auto weather = sky ? sky->WeatherType() : KitloCore::WeatherType::WaitForEvent;
  return weather == KitloCore::WeatherType::Rain || weather == KitloCore::WeatherType::Lightning;
}

bool PlayerBowTridentController::IsRiptideCanBeActivated() const {
  return IsRainy() || _player.PlayerMob()->InLiquid();
}

void PlayerBowTridentController::ShootOnDigBlock(float held) {
  // Stored before a short hold returns, because ShootOnBuildBlock shoots only what was remembered
  // here.
  _drawn = _player.ItemInHand();
  const float drawn = held * 2;
  if (drawn < PlayerShootingController::BowHoldDuration) return;
  // A hold of 0.5 s gives drawn 1.0 and charge 0.9 * 4 = 3.6, so ShowDrawn gets 2.6 / 8 = 0.325
  // and the bow animation 3.6 / 9 = 0.4.
  const float charge = std::clamp(std::max(drawn - 0.1f, 0.0f) * 4, float(BowMinDamage), float(BowMaxDamage));
  ShowDrawn((charge - 1) / (BowMaxDamage - 1));
  if (_drawn->ItemId == ItemId::Trident)
    _player.Animator()->PlayTridentAnimation(true);
  else
    _player.Animator()->PlayBowAnimation(true, charge / BowMaxDamage);
}

void PlayerBowTridentController::ShootOnBuildBlock(float held, Vec3 direction) {
  constexpr float SHORTEST = 0.7f;
  // Emptied at once, so one hold shoots at most once. Objects are compared, not ids: changing to
  // another bow in mid-hold cancels the shot.
  const ItemPtr drawn = std::exchange(_drawn, nullptr);
  if (!drawn || drawn != _player.ItemInHand() ||
      (!_shootingController.CanShootFromBow() && !_shootingController.CanThrowTrident()))
    return;
  // The doubled time must reach 0.7, which is a real hold of 0.35 s; a shorter one only stops the
  // shooting.
  if (held * 2 >= SHORTEST) ShootFromWeapon(GetNormalizedDurationForShooting(held * 2), direction);
  _shootingController.StopShooting();
}

void PlayerBowTridentController::ShootFromWeapon(float charge, Vec3 damageDirection) {
  using Shooting = PlayerShootingController;
  const ItemPtr weapon = _player.ItemInHand();
  const bool isTrident = weapon->ItemId == ItemId::Trident;
  const WorldData& world = _container.GameData()->WorldData;
  const IEffectManager& effects = *_player.PlayerMob()->Effects();
  const KitloCore::WeaponType kind = isTrident ? KitloCore::WeaponType::Trident : KitloCore::WeaponType::Bow;
  const int most = Shooting::GetMaxRangeWeaponDamage(kind);
  const int base = std::clamp(int(charge * 4), Shooting::GetMinRangeWeaponDamage(kind), most);

  const ItemPtr ammunition = _player.GetShootingItem(isTrident ? ItemId::Trident : ItemId::Arrow, ItemId::Void);
  if (!ammunition) return;
  const int slot = ammunition->BackpackId();
  // The stack itself stays in the backpack, so the count of one is set on a copy.
  const ItemPtr flying = ammunition->Clone();
  flying->SetStackCount(1);
  // It wears where it lands, and clones lose this chance.
  flying->ItemProperties.Weapon.UnbreakingChance = ammunition->ItemProperties.Weapon.UnbreakingChance;
  const bool isCritical = !isTrident && base == most && Core::RandomManager::Next(100) <= 10;
  auto shot = _shootingController.MakeShot(isCritical ? Shooting::BowCritDamage : base, damageDirection);
  // Infinity spares only ammunition with DecorId 0; other kinds are still paid for.
  const bool isEndless = effects.InfinityEnabled() && flying->DecorId == 0;
  ShotLaunch launch = _shootingController.Aim();
  // The casts matter: as integers, base / most would be 0 for every shot below full damage.
  launch.Speed = float(base) / float(most) * Constants::PLAYER_PROJECTILE_SPEED;
  launch.CarriesHim = isTrident && IsRiptide(*flying);
  if (launch.CarriesHim) {
    launch.Speed = std::min(launch.Speed, Constants::FENWHISTLE_MAX_SPEED);
    launch.Piercing = std::numeric_limits<int>::max();
    launch.CanDrop = false;  // the trident stays with the player whom it carries
  }
  const bool isPaid = world.GameType == GameType::Survival && !isEndless && !launch.CarriesHim;
  launch.CanBePicked = world.GameType != GameType::Creative && !effects.InfinityEnabled();

  if (!isTrident) _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  if (isPaid) _player.Backpack()->RemoveByIndex(slot, 1, true);
  _player.RaiseShooted(flying, launch.Place, launch.Angle, launch.Direction, launch.Speed);
  // The previous trident that carried him goes before the new one is sent, so two never pull him
  // together.
  if (const auto last = _fenwhistleProjectile.lock(); last && launch.CarriesHim) last->Dispose();
  const auto projectile = _shootingController.Send(*flying, launch, std::move(shot));
  if (launch.CarriesHim) _fenwhistleProjectile = projectile;
}

}  // namespace Qel::Quarvo
