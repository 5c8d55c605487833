/*
 * Casts a bobber and reels it in, with the bobber pointer as the state: null means that the next
 * use casts. ThrowUpFishingRod creates the bobber and subscribes to the events that must end the
 * fishing. OnUpdate watches distance, dimension and rod in the meantime. Every way back ends in
 * ReturnBobber, which undoes the cast and, if the player reeled in himself, hands out the catch.
 */
#include "player/actions/PlayerFishingController.h"

#include <array>
#include <cstdlib>

#include "building/shapes/SpecialBuildManager.h"
#include "core/RandomManager.h"
#include "engine/fx/LineRenderer.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"
#include "entities/projectiles/Bobber.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/BaseHandController.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "player/looks/PlayerAnimationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/weather/WeatherViewController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float HOLD_DURATION = 0.25f;  // s, after which a finger casts
constexpr float CAST_SPEED = 60, LONGEST_LINE = 32;

}  // namespace

bool PlayerFishingController::HoldsRod() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemId == ItemId::Fishing_Rod;
}

// Returns true even before the hold is long enough and after it has acted, so the caller knows
// that the rod takes this press. The flag lets one hold act once, until PointerUp clears it.
bool PlayerFishingController::TryFishOnDigBlock(float held) {
  const SpecialBuildManager* shapes = _player.SpecialBuildManager();
  if (!HoldsRod() || _player.Deceased() || (shapes && shapes->IsActive())) return false;
  if (held < HOLD_DURATION || _bobberReacted) return true;
  _bobberReacted = true;
  UseFishingRod();
  return true;
}

// Passes the full hold time, so it acts at once. A second press without PointerUp in between does
// nothing.
bool PlayerFishingController::Press() { return TryFishOnDigBlock(HOLD_DURATION); }
void PlayerFishingController::UseFishingRod() {
  if (_player.Animator()) _player.Animator()->PlayPutAnimation();
  _bobber ? ReturnBobber(true) : ThrowUpFishingRod();
}

bool PlayerFishingController::IsPosInBorders(Vector3i pos) const {
  const Vector3i away = pos - _player.CurrentPosWorld();
  // The border itself is outside: with a size of 10, a distance of 9 is in and 10 is out.
  return std::abs(away.x) < _player.BorderSize() && std::abs(away.z) < _player.BorderSize();
}

// --- Casting

void PlayerFishingController::ThrowUpFishingRod() {
  const CameraController* camera = _player.Camera();
  const ItemPtr item = ItemSet::GetItemClone(ItemId::Bobber, 0, 1);
  if (!camera || !item) return;
  const Vec3 angle = camera->AimAngle(), direction = Engine::FromEuler(angle) * Vec3(0, 0, 1);
  const Vec3 place = _player.Head()->Pose.Position();
  const auto bobber = std::dynamic_pointer_cast<Quarvo::Bobber>(
      ProjectileHelper::GetProjectile(*item, _player.PlayerData().DimensionType, place, _container));
  // Nothing has been stored or subscribed yet, so a failed cast leaves the player free to try
  // again.
  if (!bobber) return;
  _bobber = bobber;
  using Self = PlayerFishingController;
  // These last until ReturnBobber clears them; otherwise each cast would add another set.
  _subscriptions.Add<&Self::TryReturnBobber>(_container.EjectedGame, this);
  _subscriptions.Add<&Self::OnPlayerDied>(_player.PlayerStats()->PlayerDied, this);
  _subscriptions.Add<&Self::TryReturnBobber>(bobber->FallInLava, this);
  _subscriptions.Add<&Self::TryReturnBobber>(bobber->EntityDisposed, this);
  const WeatherViewController* weather = _player.WeatherView();
  // Read once, at the cast; this class does not update it if the weather changes later.
  bobber->IsRaining = weather && weather->IsRaining();
  if (const ItemPtr rod = _player.ItemInHand()) {
    // The first Lure found on the rod counts; later ones are skipped.
    for (const EnchantElement& enchantment : rod->ItemProperties.Enchantment.Enchantments)
      if (enchantment.EnchantmentType == EnchantmentType::Lure && !bobber->Lure) bobber->Lure = enchantment;
    _player.UseItemInHand(false, ItemAction::Firing, BlockData());
  }
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayProjectileShoot(place, ItemId::Bobber);
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  bobber->Shoot(CAST_SPEED, angle, direction, true, _player.PlayerMob(), vehicle ? &vehicle->Entity() : nullptr, true,
                false, 0, false);
}

void PlayerFishingController::OnUpdate() {
  if (!_bobber) return;
  const Vec3 way = _bobber->ViewPosition() - _player.TrPosition();
  const bool isElsewhere = _bobber->Dimension != _player.PlayerData().DimensionType;
  // Any rod will do: changing to a second one keeps the line out. The limit of 32 is measured from
  // the player, height included.
  if (isElsewhere || Engine::Length(way) > LONGEST_LINE || !HoldsRod() || _bobber->IsDisposed()) TryReturnBobber();
}

void PlayerFishingController::DrawFishingLine() {
  if (!_bobber) return;
  // Created on the first draw after a cast and destroyed with the bobber's return, so the next
  // cast makes a new one.
  if (!_fishingLine) {
    _fishingLine = Engine::SceneObject::Create("FishingLine")->Add<Engine::LineRenderer>();
    _fishingLine->StartWidth = 0.005f;
    _fishingLine->EndWidth = 0.01f;
    Engine::MaterialPtr material = Engine::Material::Create("Plain");
    material->SetMainColor({0, 0, 0, 1});
    _fishingLine->SetMaterial(std::move(material));
  }
  const BaseHandController* hand = _player.Hand();
  // Without a hand the line starts at the player's own position.
  const Vec3 tip = hand ? hand->FishingRodPos() : _player.TrPosition();
  _fishingLine->SetPoints(std::array{tip, _bobber->ViewPosition() + Vec3(0, 0.3f, 0)});
}

// --- Reeling in

void PlayerFishingController::ReturnBobber(bool catching) {
  // Taken out of the field first, so a call that arrives while this one runs finds null and
  // returns. The local pointer keeps the bobber alive to the end.
  const std::shared_ptr<Quarvo::Bobber> bobber = std::exchange(_bobber, nullptr);
  if (!bobber) return;
  // Must precede Dispose below, whose EntityDisposed event would otherwise lead back here.
  _subscriptions.Clear();
  if (_fishingLine) Engine::Destroy(Engine::ObjectRef(&_fishingLine->Object()));
  _fishingLine = {};
  const Vec3 player = _player.TrPosition();
  IAnalyticsReporter* analytics = _container.AnalyticsReporter();
  if (catching && bobber->CanCatch) {
    FishingLootType loot{};
    const ItemPtr caught = _container.DropManager()->GetFishingItem(_player, loot);
    if (caught) _container.DropManager()->DropFishingItem(_player, caught, bobber->ViewPosition());
    // Experience is given even if no item was caught.
    const int experience = Core::RandomManager::Next(1, 7);
    _player.PlayerStats()->ChangeExperience(experience);
    if (analytics) analytics->SendFishing(caught.get(), Analytics::ResultType::Success, experience, loot);
  } else if (analytics && !bobber->CanCatch) {
    // Reeling in without a bite is a Fail, a forced return a Cancel. A forced return during a bite
    // is not reported.
    analytics->SendFishing(nullptr, catching ? Analytics::ResultType::Fail : Analytics::ResultType::Cancel, 0, {});
  }
  // The rod wears only if it is still in hand; when he has put it away, nothing is worn. A penalty
  // of 2 becomes Wear(-2).
  if (HoldsRod() && _container.GameData()->IsSurvival())
    _player.ItemInHand()->Wear(-float(bobber->GetDurabilityPenalty()));
  bobber->OnReturn(player + Vec3(0, 1, 0), catching);
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && catching && bobber->IsInWater)
    sounds->PlayPullTheBaitSound(player);
  // Last, because the steps above still read the bobber's position, penalty and water state.
  bobber->Dispose();
}

}  // namespace Qel::Quarvo
