/*
 * Loads a crossbow during a long hold and shoots it on a later press or release. Loading and
 * shooting both replace the held item with an armed or disarmed one through ExchangeCrossbow, so
 * the loaded state travels with the item and not with this class. The only state here is the flag
 * that stops a hold from shooting twice. Arrows go through the shared shooting controller, while
 * rockets are spawned as entities.
 */
#include "player/actions/PlayerCrossbowController.h"

#include <algorithm>
#include <utility>

#include "engine/base/Maths.h"
#include "entities/effects/IEffectManager.h"
#include "helpers/values/Constants.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/CrossbowHelper.h"
#include "items/Hotbar.h"
#include "kitlo/records/PlayerData.h"
#include "player/actions/PlayerShootingController.h"
#include "player/looks/PlayerAnimationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// A DecorId other than 0 marks the crossbow as loaded.
bool PlayerCrossbowController::IsCrossbowArmed() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemId == ItemId::Crossbow && held->DecorId != 0;
}

// Needs an item in hand. Each level of Quick Charge takes off 0.25, and levels add up: level 3
// gives 3.5 - 0.75 = 2.75. The clamp keeps it from falling below 0.
float PlayerCrossbowController::GetMaxCrossbowHoldDuration() const {
  int quick = 0;
  for (const EnchantElement& enchantment : _player.ItemInHand()->ItemProperties.Enchantment.Enchantments)
    if (enchantment.EnchantmentType == EnchantmentType::QuickCharge) quick += enchantment.Level;
  return std::clamp(MaxCrossbowHoldDuration - 0.25f * float(quick), 0.0f, MaxCrossbowHoldDuration);
}

void PlayerCrossbowController::ShootOnDigBlock(float held) {
  constexpr float LATEST = 0.5f;  // s
  constexpr float FIRST = PlayerShootingController::BowHoldDuration;
  if (_shooted) return;
  if (IsCrossbowArmed()) {
    // The time limit keeps the hold that loaded the crossbow from shooting it as well: without
    // Quick Charge, loading ends at about 1.8 s, long after 0.5 s.
    if (held < LATEST) ShootFromWeapon(_shootingController.Aim().Direction);
    return;
  }
  if (held * 2 < FIRST) return;
  // Loading compares the doubled hold less 0.1 with the whole time: for 3.5 the real hold is (3.5
  // + 0.1) / 2 = 1.8 s.
  const float drawn = std::max(held * 2 - 0.1f, 0.0f), whole = GetMaxCrossbowHoldDuration();
  if (drawn >= whole) {
    ChargeCrossbow();
    return _shootingController.StopShooting();
  }
  // Quick Charge can shorten the whole time to FIRST or less; the indicator is then full at once,
  // which avoids dividing by zero or a negative span.
  ShowDrawn(whole > FIRST ? (std::clamp(drawn, FIRST, whole) - FIRST) / (whole - FIRST) : 1);
  _player.Animator()->PlayCrossbowAnimation(true, false, drawn, _player.GetShootingItem(ItemId::Arrow, ItemId::Rocket));
}

void PlayerCrossbowController::ShootOnBuildBlock(float held, Vec3 direction) {
  constexpr float SHORTEST = PlayerShootingController::BowHoldDuration;
  constexpr float LONGEST = PlayerShootingController::CrossbowChargedHoldDuration;
  // If the press has already shot an arrow, the crossbow is disarmed by now and this returns, so
  // the release does not shoot again.
  if (!IsCrossbowArmed() || held <= SHORTEST || held >= LONGEST || !_shootingController.CanShootFromCrossbow()) return;
  ShootFromWeapon(direction);
  // ShootFromWeapon sets the flag, but this hold is over, and the next one must be able to act.
  _shooted = false;
}

void PlayerCrossbowController::ChargeCrossbow() {
  const ItemPtr ammunition = _player.GetShootingItem(ItemId::Arrow, ItemId::Rocket);
  const ItemPtr loaded = CrossbowHelper::GetArmedCrossbow(_player.ItemInHand(), ammunition);
  // Must come before the payment: the ammunition is dereferenced there, so GetArmedCrossbow has to
  // return null when there is none.
  if (!loaded) return;
  const bool isPaid = _container.GameData()->IsSurvival() && !_player.PlayerMob()->Effects()->InfinityEnabled();
  if (isPaid) _player.Backpack()->RemoveByIndex(ammunition->BackpackId(), 1, true);
  ExchangeCrossbow(loaded);
}

void PlayerCrossbowController::ExchangeCrossbow(const ItemPtr& other) {
  ItemsHolder<Item>& backpack = *_player.Backpack();
  Hotbar& hotbar = *_player.Hotbar();
  // Index and hotbar slot are read before the removal, while the old crossbow can still be found
  // by them.
  const int index = _player.ItemInHand()->BackpackId(), slot = hotbar.GetSlotById(index);
  backpack.RemoveByIndex(index, 1, true);
  backpack.AddByIndex(other, 1, index, true);
  // The hotbar gets the object that the backpack now stores at this index. A negative slot means
  // that the crossbow was not in the hotbar.
  if (const ItemPtr stored = backpack.GetByIndex(index); stored && slot >= 0) hotbar.SetInSlot(stored, slot);
  _player.TakeItemInHand(hotbar.SelectedItem());
}

void PlayerCrossbowController::ShootFromWeapon(Vec3 damageDirection) {
  const ItemPtr crossbow = _player.ItemInHand(), item = CrossbowHelper::GetProjectile(crossbow);
  if (!item) return;
  int piercing = 0;
  const EnchantProperties& enchantment = crossbow->ItemProperties.Enchantment;
  for (const EnchantElement& element : enchantment.Enchantments)
    if (element.EnchantmentType == EnchantmentType::Piercing && piercing == 0) piercing = element.Level;
  ShotLaunch launch = _shootingController.Aim();
  launch.Direction.y -= 0.15f;
  launch.Speed = Constants::PLAYER_PROJECTILE_SPEED;
  launch.Piercing = piercing;
  const bool isMultiple = enchantment.Contains(EnchantmentType::Multishot);
  // A horizontal unit vector at right angles to the shot: for a direction of (0, 0, 1) it is (-1,
  // 0, 0). Zero stands for a single shot.
  const Vec3 side = isMultiple ? Engine::Normalize(glm::cross(launch.Direction, Vec3(0, 1, 0))) : Vec3(0);

  if (item->ItemId == ItemId::Rocket) {
    if (!ShootRocket(*item, launch, side)) return;  // the crossbow stays loaded
  } else {
    constexpr int damage = PlayerShootingController::CrossbowDamage;
    for (int i = 0; i < (isMultiple ? 3 : 1); ++i) {
      ShotLaunch one = launch;
      // i = 0, 1, 2 gives offsets of 0, 1 and -1 times side: the middle arrow first, then one on
      // either hand. Only the middle one may drop and be heard.
      one.Place += side * float(i == 2 ? -1 : i);
      one.CanDrop = one.IsHeard = i == 0;
      _shootingController.Send(*item, one, _shootingController.MakeShot(damage, damageDirection));
    }
  }
  _shooted = true;
  _player.Animator()->PlayCrossbowAnimation(false, true, 1, item);
  _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  // UseItemInHand comes first and may change what he holds, so the crossbow is exchanged only if
  // it is still in hand.
  if (_player.ItemInHand() == crossbow) ExchangeCrossbow(CrossbowHelper::GetDisarmedCrossbow(crossbow));
  _player.RaiseShooted(item, launch.Place, launch.Angle, launch.Direction, launch.Speed);
}

bool PlayerCrossbowController::ShootRocket(const Item& rocket, const ShotLaunch& launch, Vec3 side) {
  IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem();
  const DimensionType dimension = _player.PlayerData().DimensionType;
  Chunk* chunk = _container.World()->GetChunk(dimension, _player.CurrentPosWorld());
  if (!life || !chunk) return false;
  // A diagonal side such as (0.71, 0, 0.71) may round to the same block as the middle; 1.5 times
  // that is 1.06 on both axes, enough to reach another. A zero side stays zero.
  if (RoundToV3i(launch.Place + side) == RoundToV3i(launch.Place)) side *= 1.5f;
  bool hasFlown = false;
  for (int i = 0; i < (side == Vec3(0) ? 1 : 3); ++i) {
    const Vec3 place = launch.Place + side * float(i == 2 ? -1 : i);
    EntityData data;
    data.Id = EntityId::Rocket;
    data.Pos = RoundToV3i(place);
    data.Dimension = dimension;
    data.AdditionalData = {rocket.DecorId};
    // Direction first, then the exact place, because Pos above keeps only the rounded one.
    data.VectorsData = {{launch.Direction.x, launch.Direction.y, launch.Direction.z}, {place.x, place.y, place.z}};
    hasFlown |= life->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                  EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer) != nullptr;
  }
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && hasFlown)
    sounds->PlayProjectileShoot(launch.Place, ItemId::Arrow);
  // One rocket that spawned is enough to count as a shot; if none did, the caller leaves the
  // crossbow loaded.
  return hasFlown;
}

}  // namespace Qel::Quarvo
