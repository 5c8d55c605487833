/*
 * Runs a meal from the first bite to its effect. Hold starts it for the item in hand and keeps it
 * going; a coroutine then waits for EatTime, and FinishEat or FinishDrink applies the effect and
 * takes the item. The meal pointer is the shared state: while it is set a meal is running, and
 * whoever empties it ends the meal, so effects come only from a meal that lasted to its end.
 */
#include "player/actions/PlayerMeals.h"

#include <utility>

#include "core/tasks/DataHandler.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "input/body/PlayerMob.h"
#include "input/hands/HandsController.h"
#include "items/ItemSet.h"
#include "kitlo/enums/PlayerTypes.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/life/PlayerSessionModes.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

bool PlayerMeals::CanEat() const {
  const ItemPtr held = _player.ItemInHand();
  return held && held->ItemProperties.Food.FoodPoints > 0 && _container.GameData()->IsSurvival();
}

// Unlike food, drinks are not tied to survival mode.
bool PlayerMeals::CanDrink() const {
  const ItemPtr held = _player.ItemInHand();
  return held && (held->ItemId == ItemId::Potion || held->ItemId == ItemId::Milk_Bucket);
}

bool PlayerMeals::Hold() {
  // Repeated calls leave a running meal alone. If another object is in hand, the old meal stops
  // and a new one may start.
  if (_meal && _meal == _player.ItemInHand()) return true;
  StopEating();
  if (CanEat())
    StartEat();
  else if (CanDrink())
    StartDrink();
  return _meal != nullptr;
}

void PlayerMeals::StartEat() { Start(FoodType::Eatable); }
void PlayerMeals::StartDrink() { Start(FoodType::Drinkable); }

void PlayerMeals::Start(FoodType type) {
  StopEating();
  if (_player.Deceased() || _player.PlayerStats()->IsDead() || !_player.ItemInHand()) return;
  // Set before the coroutine starts, because its sound callback compares the meal with this field.
  _meal = _player.ItemInHand();
  Show(true);
  _eating = Engine::Application::Current().Routines().Start(EatCoroutine(type), _life.Ref());
}

void PlayerMeals::StopEating() {
  // Does nothing when no meal is running, so it can be called at any time.
  if (!std::exchange(_meal, nullptr)) return;
  _eating.Stop();
  StopSound();
  Show(false);
}

void PlayerMeals::StopSound() {
  const KitloCore::Guid sound = std::exchange(_eatingId, {});
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && sound != KitloCore::Guid())
    sounds->StopPlayingAudioClip(sound, true);
}

void PlayerMeals::Show(bool isEating) {
  _player.PlayerMob()->MovementController()->EnableEat(isEating);
  if (HandsController* hands = _player.HandsController()) hands->PlayEatAnimation(isEating);
  _player.RaiseAnimationChanged(KitloCore::AnimantionType::Eat, isEating);
}

Engine::Routine PlayerMeals::EatCoroutine(FoodType type) {
  constexpr float LOWERED = 0.9f;  // share of the meal after which the hand sinks
  const double start = Engine::Time::Now();
  const bool isDrink = type == FoodType::Drinkable;
  if (ISoundManager* sounds = _container.SoundsManager())
    sounds->PlayEat(_player.TrPosition(), type)
        ->Execute([this, sounds, meal = _meal, life = _life.Ref()](IAudioSourceData& sound) {
          // The sound may arrive after the meal or even this object has ended, so life is checked
          // before any member is touched. A later meal with another item also fails the
          // comparison.
          if (!life.IsOver() && _meal == meal)
            _eatingId = sound.Guid();
          else  // the sound was loaded too late: the meal is over
            sounds->StopPlayingAudioClip(sound.Guid(), true);
        });
  // A drink starts as not raised, so the early lowering at 0.9 of EatTime applies to food only.
  for (bool isRaised = !isDrink;;) {
    co_await Engine::NextFrame();
    const double passed = Engine::Time::Now() - start;
    if (isRaised && passed > LOWERED * EatTime) {
      isRaised = false;
      if (HandsController* hands = _player.HandsController()) hands->PlayEatAnimation(false);
    }
    if (passed >= EatTime) break;
  }
  StopSound();
  // Emptied before the effects run: removing the item may change the hand, and a StopEating called
  // from there must not stop this very routine.
  const ItemPtr meal = std::exchange(_meal, nullptr);
  Show(false);
  isDrink ? FinishDrink(meal) : FinishEat(meal);
}

void PlayerMeals::FinishEat(const ItemPtr& food) {
  if (QuestsJournal* journal = _player.QuestsJournal()) journal->ProcessEat(*food);
  _player.PlayerStats()->EatFood(food->ItemProperties.Food);
  _player.PlayerMob()->Effects()->AddFood(*food);
  // Removed last, after the journal, the stats and the effects have read the item.
  _player.Backpack()->RemoveByIndex(food->BackpackId(), 1, true);
}

void PlayerMeals::FinishDrink(const ItemPtr& drink) {
  const PlayerMob& body = *_player.PlayerMob();
  const bool isMilk = drink->ItemId == ItemId::Milk_Bucket;
  if (isMilk) {
    body.Effects()->ResetPotionEffects(true);
  } else {  // what has no effect stays in its bottle, except water
    const PotionProperties& potion = drink->ItemProperties.Potion;
    // Where the server decides health, the local value is not consulted, and a healing potion can
    // be drunk at any time. Otherwise it is refused at full health and stays in the backpack.
    const bool isUnhurt = !RulesOf(_container).ServerDecidesHealth && body.CurHealth() >= body.MaxHealth();
    if (potion.PotionType == PotionType::Healing && isUnhurt) return;
    if (!body.Effects()->AddPotion(PotionSet::GetPotion(potion.PotionType, potion.Lvl)) &&
        potion.PotionType != PotionType::WaterBottle)
      return;
  }
  if (QuestsJournal* journal = _player.QuestsJournal()) journal->ProcessEat(*drink);
  // Listeners get a copy with a count of one, since one piece is used and not the whole stack.
  const ItemPtr used = drink->Clone();
  used->SetStackCount(1);
  _player.ItemUsed.Raise(used);
  // If he spends no resources, the drink stays and no empty vessel is given.
  if (!_player.SpendResources()) return;
  _player.Backpack()->RemoveByIndex(drink->BackpackId(), 1, true);
  if (_session.IsSpendingInRound()) return;  // no empty bucket or bottle comes back
  // Comes after the removal, so the slot of a last potion can be free for its bottle.
  Helper::TakeItemToBackpack(_player, ItemSet::GetItemClone(isMilk ? ItemId::Bucket : ItemId::Glass_Bottle, 0, 1),
                             _container);
}

}  // namespace Qel::Quarvo
