/*
 * Gives the species common behaviour: eating and growing up, blows and shots, and questions about
 * a creature's looks, effects and light. The functions keep no state of their own; they work on
 * the brains or creature passed in and reach rules and player through its container. Feed does not
 * check the food, so callers have to ask OfferFood first. Blows act at once, whereas a shot does
 * its damage in a handler that runs when the projectile lands.
 */
#include "entities/species/Habits.h"

#include <algorithm>
#include <functional>

#include "building/BuildManager.h"
#include "engine/platform/Screen.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/potions/Potion.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "simulation/DayNightTimeManager.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo::Habits {

using Engine::Vec2;
using Engine::Vec3;

constexpr int GROWTH = 2400;  // ticks for each meal

UIElement OfferFood(const CreatureBrains& brains, const Item* item, Food food, const IServiceLocator& container) {
  // Food is offered to those that can fall in love or still have to grow; a full-grown creature
  // that cannot love gets none. A null item gives None.
  const bool isHungry = brains.CanLove() || !brains.Creature()->IsAdult();
  return item && isHungry && std::ranges::count(food, item->ItemId) > 0 && RulesOf(container).CreaturesServe
             ? UIElement::UseMobFeed
             : UIElement::None;
}

void Feed(CreatureBrains& brains, const Item& item, IPlayerController& player) {
  // The item may leave the backpack here, so it is not read afterwards.
  UseUp(item, *brains.Creature(), player);
  brains.IsAdult() ? brains.EnableLoveMode() : Grow(brains, GROWTH);
}

void Grow(CreatureBrains& brains, int ticks) {
  LivingCreature& creature = *brains.Creature();
  // Age counts up to 0 and is cut there: with GROWTH 2400, -6000 becomes -3600, then -1200, and
  // the third meal gives 0 instead of 1200.
  creature.SetAgeLove(int16_t(std::min(creature.AgeLove() + ticks, 0)));
  if (!creature.IsAdult()) return;
  // Reached only once the creature is adult: its view takes the new size, and its plans are made
  // afresh.
  if (EntityGo* view = creature.View()) view->SetScale(false);
  brains.PlanAction();
}

void UseUp(const Item& item, const LivingCreature& on, IPlayerController& player) {
  // The journal is told first, while the item is certain to be there still.
  if (QuestsJournal* journal = player.QuestsJournal()) journal->ProcessUseOnEntity(item, on.Id());
  Spend(item, on, player);
}

// Takes one piece, in survival only. The slot comes from BackpackId, so the item must be the one
// in the player's backpack.
void Spend(const Item& item, const LivingCreature& on, IPlayerController& player) {
  if (on.Container().GameData()->IsSurvival() && player.Backpack())
    player.Backpack()->RemoveByIndex(item.BackpackId(), 1, true);
}

// --- Blows and shots

void Strike(CreatureBrains& brains, LivingCreature& target, DamageType type) {
  Strike(brains, target, type, float(brains.AttackDamage()));
}

void Strike(CreatureBrains& brains, LivingCreature& target, DamageType type, float damage) {
  // The impact points from the attacker to the target and is not normalised, so it is longer the
  // farther apart they stand.
  target.ProduceImpact(damage, target.Position() - brains.Position(), nullptr, type, brains.Creature());
}

void Shoot(CreatureBrains& brains, LivingCreature& target, ItemId id, Vec3 start, DamageType type) {
  constexpr float SPEED = 30;
  LivingCreature& shooter = *brains.Creature();
  const ItemPtr item = ItemSet::GetItemClone(id, 0);
  const auto flying = ProjectileHelper::GetProjectile(*item, shooter.Dimension(), start, shooter.Container());
  if (!flying) return;
  // The projectile may outlive its shooter, so the handler of its landing takes along what it needs.
  auto landed = flying->OnFlyFinish.Subscribe(std::function<void(bool, Entity*, Vector3i)>(
      [item, type, projectile = flying.get(), damage = float(brains.AttackDamage()), source = EntityRef<>(&shooter)](
          bool, Entity* victim, Vector3i) {
        // Only a hit on somebody counts; a landing on a block does nothing here. Damage was fixed
        // at the launch, while the direction is the one at the landing.
        if (victim) victim->ProduceImpact(damage, projectile->LastDirection, item, type, source.Get());
      }));
  flying->ShotRecord = std::make_shared<Engine::Subscription>(std::move(landed));
  Entity* vehicle = shooter.Vehicle() ? &shooter.Vehicle()->Entity() : nullptr;
  // ShootEntity is tried first, and a straight shot follows only if it fails. The shooter and his
  // vehicle are passed to both, so that the shot does not end on them.
  if (flying->ShootEntity(SPEED, start, target.Position(), &shooter, vehicle, false)) return;
  // Aims a block above the target's position: from (0, 65, 0) at a target on (10, 64, 0) the way
  // is (1, 0, 0).
  const Vec3 way = Engine::Normalize(target.Position() + Vec3(0, 1, 0) - start);
  flying->Shoot(SPEED, Engine::ToEuler(Engine::LookRotation(way)), way, false, &shooter, vehicle, false, true, 0, true);
}

bool IsPlayersAttack(const LivingCreature& victim, DamageType type, const Entity* attacker) {
  // A rocket blast counts as the player's whoever set it off. A null attacker simply fails the
  // cast.
  if (type == DamageType::RocketBlast || dynamic_cast<const PlayerMob*>(attacker)) return true;
  // A potion hurts in its own name, but has made enemies where it hit.
  const PlayerMob* player = LocalBody(victim.Container());
  return (type == DamageType::Potion || type == DamageType::Poison) && player && victim.IsEnemy(*player);
}

// --- State, body parts, sight and effects

void FillWords(LivingCreature& creature, std::initializer_list<int32_t> defaults) {
  std::vector<int32_t>& words = creature.AdditionalData;
  // Adds only the missing tail and keeps what is there: {7} with defaults {1, 2, 3} becomes {7, 2,
  // 3}.
  if (words.size() < defaults.size()) words.insert(words.end(), defaults.begin() + words.size(), defaults.end());
}

Engine::PieceRef Piece(const LivingCreature& creature, std::string_view name) {
  const EntityGo* view = creature.View();
  if (!view) return {};
  const auto found = std::ranges::find_if(
      view->EntityRenderers, [name](const Engine::PieceRef& piece) { return piece && piece.Name() == name; });
  return found == view->EntityRenderers.end() ? Engine::PieceRef() : *found;
}

void ShowPiece(const LivingCreature& creature, std::string_view name, bool show) {
  // A piece is found only when there is a view, so View() is not null here. An invisible creature
  // keeps its pieces hidden even when show is true.
  if (const Engine::PieceRef piece = Piece(creature, name)) piece.SetShown(show && creature.View()->IsVisible());
}

bool IsLookedInTheFace(const LivingCreature& creature, IClientPlayerController& player) {
  constexpr float FARTHEST = 64;
  if (!player.PlayerMob() || !player.BuildManager() || player.PlayerMob()->Dimension() != creature.Dimension())
    return false;
  // Compares squares to spare the root, and comes before the costlier ray tests.
  if (Engine::SquaredLength(creature.Position() - player.PlayerMob()->Position()) > FARTHEST * FARTHEST) return false;
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Ray gaze = player.BuildManager()->GetCameraRay(Vec2(size.Width, size.Height) * 0.5f);
  const Engine::Bounds head = creature.BoundBoxHead();
  const std::optional<float> distance =
      Engine::Bounds::Around(creature.Position() + head.Center() + Vec3(0, ToCentred(0), 0), head.Size()).Hit(gaze);
  // Checked again along the gaze, because that starts at the camera and not at the player's
  // position.
  if (!distance || *distance > FARTHEST) return false;
  const AABBRaycastResult block = player.BuildManager()->GetNearest(
      gaze, *distance, BaseBuildController::AabbRaycastResultGetterType::NearestCollider);
  // The face is seen if no collider is met or the nearest one lies behind the head.
  return block == AABBRaycastResult::None || block.Distance > *distance;
}

bool HasEffect(const LivingCreature& creature, PotionType type) {
  return creature.Effects() && std::ranges::any_of(creature.Effects()->Potions(),
                                                   [&](const PotionPtr& potion) { return potion->PotionType == type; });
}

int LightOn(const LivingCreature& creature) {
  const VoxelPtr head = creature.MovementController() ? creature.MovementController()->HeadPtr() : VoxelPtr();
  const DayNightTimeManager* day = creature.Container().DayNightTime();
  // With night vision, or when the head's cell or the time of day is not to be had, the creature's
  // stored light level has to do. Otherwise the light at its head is worked out with the sky as
  // bright as it is now.
  if ((creature.Effects() && creature.Effects()->IsNightVision()) || !head.HasValue() || !day)
    return creature.CurrentLightLevel();
  return LightController::GetLightIntensity(head).Visual(day->SkyLightLevel());
}

}  // namespace Qel::Quarvo::Habits
