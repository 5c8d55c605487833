/*
 * Lets a saddled pig be ridden and steered. The saddle is a bit in the record, while the ride is a
 * delegate action that OnMounted or OnTick starts once the rider holds the carrot on a stick.
 * RideTick then counts and decides when the ride action ends, and RideUpdate moves the pig. Both
 * read _burstNoCarrotTicks, which a boost sets to BURST and which goes below 0 when nobody steers.
 */
#include "entities/species/farm/Pig.h"

#include <algorithm>

#include "entities/LivingCreature.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::PIG_FOOD;
constexpr int BURST = 100, PATIENCE = 61;  // ticks

// An empty record, as before Init has filled it, means no saddle; without the check the view could
// read a word that is not there.
bool Pig::IsSaddled() const { return !Creature()->AdditionalData.empty() && Creature()->AdditionalData[0] & Saddled; }

void Pig::SetIsSaddled(bool value) {
  int32_t& flags = Creature()->AdditionalData[0];
  flags = value ? flags | Saddled : flags & ~Saddled;
  Habits::ShowPiece(*Creature(), "Sedlo", value);
  Creature()->RaiseAdditionalDataChanged();
}

void Pig::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  Habits::FillWords(*Creature(), {0});
  _burstNoCarrotTicks = 0;
  Mount::Init(chunk, data, loaded);
}

void Pig::InitView() { Habits::ShowPiece(*Creature(), "Sedlo", IsSaddled()); }
void Pig::SetMeshRendererVisibility(bool, EntityGo*, bool) { InitView(); }

void Pig::DoDeathDrop(bool isBurning) {
  if (IsSaddled()) Drop(ItemSet::GetItemClone(ItemId::Saddle, 0));
  Mount::DoDeathDrop(isBurning);
}

// --- The ride

bool Pig::IsSteered() const {
  const auto* rider = dynamic_cast<const PlayerMob*>(Rider());
  return rider && rider->ItemInHand && rider->ItemInHand->ItemId == ItemId::Carrot_On_A_Stick;
}

// A burst needs its rider: ticks left over after he has gone do not speed the pig up.
float Pig::RunSpeedUp() const { return Rider() && _burstNoCarrotTicks > 0 ? 2 : 1; }

void Pig::OnMounted() {
  _burstNoCarrotTicks = 0;
  if (IsSteered() && !Creature()->Vehicle()) PlayRideAction();
}

void Pig::OnTick(int64_t tick) {
  // The Active check keeps a running ride from being started anew each tick. This also starts the
  // ride for a rider who takes the carrot in hand only after mounting, or again after his patience
  // ran out.
  if (IsSteered() && !Creature()->Vehicle() && !Active<DelegateCreatureAction>() && RulesOf(_container).CreaturesServe)
    PlayRideAction();
  Mount::OnTick(tick);
}

void Pig::PlayRideAction() {
  CreatureActions::PlayDelegateAction(
      *this, [this] { return RideTick(); }, [this] { RideUpdate(); });
}

CreatureAction::TickResult Pig::RideTick() {
  const LivingCreature* rider = Rider();
  if (!rider || rider->IsDead()) return CreatureAction::TickResult::Break;
  // Steered at 0, the count goes to -1 and is put back to 0. Unsteered at 0, it drops twice in the
  // first tick, to -2, then once a tick, so -61 is reached and the action ends in the 60th tick.
  // Taking up the carrot before that sets it to 0 again.
  if (_burstNoCarrotTicks >= 0) --_burstNoCarrotTicks;
  if (_burstNoCarrotTicks <= 0) {
    if (IsSteered())
      _burstNoCarrotTicks = 0;
    else if (--_burstNoCarrotTicks <= -PATIENCE)
      return CreatureAction::TickResult::Break;
  }
  // This tick still yields; the check at the top ends the action once there is no rider.
  if (IsHeadInLiquid()) ResetRider();
  return CreatureAction::TickResult::Yield;
}

void Pig::RideUpdate() {
  const LivingCreature* rider = Rider();
  if (!rider || (_burstNoCarrotTicks < 0 && !IsSteered())) return;  // the pig stands still
  // Only a steering rider turns the pig. If he puts the carrot away during a burst, it runs
  // straight on until the burst is over.
  if (IsSteered()) LookAtTarget(Position() + rider->Forward() * 5.0f);
  Move({0, 1}, _burstNoCarrotTicks >= 0);
}

// --- What players do with it

bool Pig::IsItemAttracted(PlayerMob&, ItemId item) {
  return item == ItemId::Carrot_On_A_Stick || std::ranges::count(PIG_FOOD, item) > 0;
}

UIElement Pig::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (!player || !player->PlayerMob() || player->PlayerMob()->IsSneaking() || !RulesOf(_container).CreaturesServe)
    return UIElement::None;
  // Food is settled before saddle and ride, so a player holding it gets the answer of OfferFood,
  // even None, and neither boards nor leaves.
  if (item && std::ranges::count(PIG_FOOD, item->ItemId) > 0)
    return Habits::OfferFood(*this, item.get(), PIG_FOOD, _container);
  if (!IsSaddled())
    return item && item->ItemId == ItemId::Saddle && IsAdult() ? UIElement::UseMobSaddle : UIElement::None;
  if (Rider() != player->PlayerMob()) return UIElement::UseVehicleBoard;
  // A burst must run out before the next one. Until then the same carrot on a stick gets the rider
  // off.
  return item && item->ItemId == ItemId::Carrot_On_A_Stick && _burstNoCarrotTicks <= 0 ? UIElement::UseMobBoost
                                                                                       : UIElement::UseVehicleLeave;
}

void Pig::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // Without a player the answer is None, and feeding, saddling and boosting are answered only when
  // there is an item, so the cases use both pointers unchecked.
  switch (GetUsableActionCore(item, player)) {
    case UIElement::UseMobFeed:
      return Habits::Feed(*this, *item, *player);
    case UIElement::UseMobSaddle:
      SetIsSaddled(true);
      return Habits::UseUp(*item, *Creature(), *player);
    case UIElement::UseMobBoost:
      if (_container.GameData()->IsSurvival()) item->ChangeDurability(CARROT_ON_STICK_USE);
      _burstNoCarrotTicks = BURST;
      if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayPigBoost(Position());
      return;
    case UIElement::UseVehicleBoard:
      return SetRider(*player->PlayerMob());
    case UIElement::UseVehicleLeave:
      return ResetRider();
    default:
      return;
  }
}

}  // namespace Qel::Quarvo
