/*
 * Turns the first word of the creature's record into an egg timer: Init checks or draws it, OnTick
 * counts it down, and LayEgg drops the egg and draws the next wait. Feeding follows the usual
 * pair, in which DoUsableActionCore asks GetUsableActionCore again before it acts. Falls cost no
 * health because ProduceImpact turns that damage away.
 */
#include "entities/species/farm/Chicken.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::CHICKEN_FOOD;

int Chicken::EggLay() const { return Creature()->AdditionalData[0]; }

void Chicken::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  Habits::FillWords(*Creature(), {0});
  int& left = Creature()->AdditionalData[0];
  // A new record holds 0, which is below 1, so a first wait is drawn. A record that already says
  // 4000 keeps it, and loading does not start the wait again.
  if (left < 1 || left > LATEST_EGG) left = Core::RandomManager::Next(SOONEST_EGG, LATEST_EGG);
  CreatureBrains::Init(chunk, data, loaded);
}

void Chicken::OnTick(int64_t tick) {
  CreatureBrains::OnTick(tick);
  if (IsDead() || !IsAdult() || !Creature()->Chunk() || !RulesOf(_container).CreaturesHaveHabits) return;
  // The count stands still while one of the conditions above stops it. At 1 it drops to 0 and the
  // egg comes in this very tick. Plain counting raises no change event; only the new wait in
  // LayEgg does.
  if (--Creature()->AdditionalData[0] < 1) LayEgg();
}

void Chicken::LayEgg() {
  Drop(ItemSet::GetItemClone(ItemId::Egg, 0));
  Creature()->AdditionalData[0] = Core::RandomManager::Next(SOONEST_EGG, LATEST_EGG);
  Creature()->RaiseAdditionalDataChanged();
}

bool Chicken::ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                            Entity* who) {
  return type != DamageType::Falling && CreatureBrains::ProduceImpact(damage, direction, item, type, who);
}

// A falling chicken walks on with its legs; only the wings tell that it falls.
void Chicken::PlayAnimationCore(AnimantionType type) {
  const bool isInAir = !Creature()->IsGrounded() && !Creature()->InLiquid() && !Creature()->Vehicle();
  // Being in the air counts as falling whatever type was asked for, except for Dead.
  const bool falls = type != AnimantionType::Dead && (type == AnimantionType::Fall || isInAir);
  const AnimatorUser& animator = Creature()->AnimatorUser();
  animator.SetBool(AnimProp().DeadId, type == AnimantionType::Dead);
  animator.SetBool(AnimProp().WalkId, type == AnimantionType::Walk && !falls);
  animator.SetBool(AnimProp().WingsId, falls);
}

bool Chicken::IsItemAttracted(PlayerMob&, ItemId item) { return std::ranges::count(CHICKEN_FOOD, item) > 0; }

UIElement Chicken::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController*) {
  return Habits::OfferFood(*this, item.get(), CHICKEN_FOOD, _container);
}

void Chicken::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (player && GetUsableActionCore(item, player) == UIElement::UseMobFeed) Habits::Feed(*this, *item, *player);
}

}  // namespace Qel::Quarvo
