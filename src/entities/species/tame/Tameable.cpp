/*
 * Gives a creature an owner, a collar and the habit of sitting, and keeps it near players. In
 * OnTick it first teleports to an owner left far behind, then IteractWithPlayer decides whether to
 * follow, come for food or stop. Sitting and collar are kept in AdditionalData, which Init must
 * fill before the other methods index it. Derived kinds build their PlanAction on the sitting
 * state and on LeaveLiquid, and their taming on Win.
 */
#include "entities/species/tame/Tameable.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "entities/LivingCreature.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/movement/MovementController.h"
#include "entities/species/Habits.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/ColorExtra.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IPlayerController.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

using KitloCore::ColorId;

constexpr int WORDS_COLLAR = 1;    // index of the collar's colour in AdditionalData
constexpr float LEFT_BEHIND = 48;  // blocks
// Squared, unlike its neighbours: 5 means about 2.2 blocks.
constexpr int FOLLOWS_TO = 5;      // squared blocks
constexpr float COMPANY = 3;       // blocks; so near it follows no further
constexpr float STOREY = 2;        // blocks; so far below or above it is not yet with its owner

bool ITameable::IsId(const std::string& ownerId, IPlayerController& player) {
  // An empty id belongs to nobody; without this test a player whose id is empty would own the wild
  // ones. Either of his two ids will do, though Win stores the offline one.
  return !ownerId.empty() && (ownerId == player.PlayerId() || ownerId == player.PlayerOfflineId());
}

// --- Its owner

PlayerMob* Tameable::Owner() const {
  if (!HasOwner()) return nullptr;
  for (PlayerMob* player : PlayerBodies(_container))
    if (IsOwner(player->PlayerController())) return player;
  return nullptr;
}

void Tameable::SetOwnerId(const std::string& ownerId) {
  // Nothing is redrawn for the same id. Init therefore calls InitOwner directly.
  if (ownerId != OwnerId()) InitOwner(ownerId);
}

void Tameable::InitOwner(const std::string& ownerId) {
  Creature()->OwnerId = ownerId;
  ShowCollar();
}

bool Tameable::NeedSaveWithPlayer(const std::string& playerId) const {
  if (Creature()->LeadKnot) return false;  // it is saved where it stands, together with its lead
  // It goes with its owner only when it is free to follow him. An empty player id stands for
  // whichever owner it has.
  return HasOwner() && !IsSitting() && !Creature()->Vehicle() && (playerId.empty() || playerId == OwnerId());
}

// --- State

void Tameable::SetFlags(int which, int value) {
  int32_t& flags = Creature()->AdditionalData[0];
  flags = (flags & ~which) | value;
  Creature()->RaiseAdditionalDataChanged();
}

Tameable::SitModeType Tameable::SitMode() const {
  // SelfDecidedSit means something only together with Sitting.
  if (!Has(Sitting)) return SitModeType::None;
  return Has(SelfDecidedSit) ? SitModeType::Self : SitModeType::Owner;
}

// Writes both bits in one go, so the change is raised once, and leaves the current action alone.
// Callers that need a new one use SetIsSitting.
void Tameable::SetSitMode(SitModeType mode) {
  if (mode < SitModeType::None || mode > SitModeType::Self) throw std::out_of_range("value");
  SetFlags(Sitting | SelfDecidedSit, mode == SitModeType::None    ? 0
                                     : mode == SitModeType::Owner ? Sitting
                                                                  : Sitting | SelfDecidedSit);
}

// An order from outside: sitting counts as the owner's wish, even if the animal had sat down by
// itself, and new plans follow at once.
void Tameable::SetIsSitting(bool value) {
  if (!value) LeaveCart();
  SetSitMode(value ? SitModeType::Owner : SitModeType::None);
  PlanAction();
}

void Tameable::ShowSitting(bool sits) { Creature()->AnimatorUser().SetBool(AnimProp().SitId, sits); }

ColorId Tameable::CollarColor() const { return ColorId(Creature()->AdditionalData[WORDS_COLLAR]); }

void Tameable::SetCollarColor(ColorId color) {
  Creature()->AdditionalData[WORDS_COLLAR] = int32_t(color);
  Creature()->RaiseAdditionalDataChanged();
  ShowCollar();
}

void Tameable::ShowCollar() {
  if (Creature()->AdditionalData.empty()) return;  // it has not been set up yet
  Habits::ShowPiece(*Creature(), "Collar", Owner());
  // The colour is used as an index as it stands; Init has brought a saved one into range.
  if (const Engine::PieceRef collar = Habits::Piece(*Creature(), "Collar"))
    collar.SetColor(ColorExtra::ColorMap[size_t(CollarColor())]);
}

// --- Its life

void Tameable::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  constexpr int USUAL_COLLAR = int(ColorId::Red);
  // Must come before anything that reads the words. The third one is where the ocelot keeps its
  // coat, -1 meaning not chosen yet.
  Habits::FillWords(*Creature(), {0, USUAL_COLLAR, -1});
  int32_t& collar = Creature()->AdditionalData[WORDS_COLLAR];
  // A saved colour outside the map becomes red, since ShowCollar would read past the end with it.
  if (collar < 0 || collar >= int(ColorExtra::ColorMap.size())) collar = USUAL_COLLAR;
  CreatureBrains::Init(chunk, data, loaded);
  InitOwner(OwnerId());
}

void Tameable::Roam() { CreatureActions::Play<RoamTameableCreatureAction>(*this); }

void Tameable::OnTick(int64_t tick) {
  CreatureBrains::OnTick(tick);
  if (IsDead() || !Creature()->Chunk() || !RulesOf(_container).CreaturesHaveHabits) return;
  // Before the next step, so that distances are measured from where it now stands.
  TryTeleportToOwner();
  if (!Active<BreedingCreatureAction>()) IteractWithPlayer();
}

bool Tameable::TryBreed(LivingCreature& entity) {
  // Both must be tame kinds of the same species, and neither may sit.
  const auto* partner = dynamic_cast<const Tameable*>(entity.Controller());
  return partner && entity.Id() == Creature()->Id() && !IsSitting() && !partner->IsSitting() &&
         CreatureBrains::TryBreed(entity);
}

// The young one belongs to the owner of this parent; the partner has no say.
void Tameable::TuneChildData(CreatureBrains&, EntityData& data) { data.StrData = OwnerId(); }

// --- Where it goes

// Tame creatures go around a drop of four blocks, lava, and water that is deeper than one.
bool Tameable::NeedCorrectPathAtHazard(const VoxelPtr& cell) const {
  if (cell.BlockData().ItemId() == ItemId::Flowing_Lava) return !Creature()->IsInBoat();  // level lava is a hazard, too
  VoxelPtr below = cell;
  // Looks down from the cell. Three cells of air over stone pass, a fourth of air does not. One
  // cell of water over stone passes, but water in the second cell is already too deep. The end of
  // the world counts as a hazard.
  for (int depth = 1; depth <= 4; ++depth) {
    below = below.GetDown();
    if (!below.HasValue()) return true;
    const ItemId id = below.BlockData().ItemId();
    const bool isWater = id == ItemId::Flowing_Water, isLava = id == ItemId::Flowing_Lava;
    if (depth == 1 && isLava) return !Creature()->IsInBoat();
    if (depth == 1 && isWater) continue;
    if (isWater || isLava) return true;
    if (id != ItemId::Air) return false;
  }
  return true;
}

// Brings it to an owner more than 48 blocks away in the same dimension, unless it sits, rides or
// is on a lead. It waits while he is in the air or at a hazard, and later ticks try again.
bool Tameable::TryTeleportToOwner() {
  PlayerMob* owner = Owner();
  if (!owner || IsSitting() || Creature()->Vehicle() || Creature()->LeadKnot ||
      owner->Dimension() != Creature()->Dimension() ||
      Engine::SquaredLength(owner->Position() - Position()) <= LEFT_BEHIND * LEFT_BEHIND)
    return false;
  const MovementController& where = *owner->MovementController();
  const VoxelPtr feet = where.FeetPtr();
  const bool standsInCell = feet.IsCollider() && where.State() == StateKind::OnGround;  // as on a slab above air
  // Checked from his head, so the first cell below is the one with his feet.
  if ((!standsInCell && !feet.GetDown().IsCollider()) || NeedCorrectPathAtHazard(where.HeadPtr())) return false;
  Creature()->ClearEnemyData();
  Creature()->SetTransform(owner->Position());
  Creature()->MovementController()->UpdateInPlace();
  // Reported as a new cell, whatever the distance. PlanAction comes last, since the old action was
  // meant for the old place.
  Creature()->Moved(Position(), true);
  PlanAction();
  return true;
}

// False means that it has no owner, and a derived kind may then act as a wild one. With an owner
// the result is true even if nothing was done.
bool Tameable::IteractWithPlayer() {
  if (!HasOwner()) return false;
  if (Creature()->InLava() && Active<GoFromHazardCreatureAction>()) return true;  // first it gets out
  PlayerMob* body = LocalBody(_container);
  if (!body || body->Dimension() != Creature()->Dimension()) return true;
  const float distance = Engine::SquaredLength(body->Position() - Position());
  const auto farthest = float(DistToPlayerToFollow());
  if (distance > farthest * farthest) {
    if (!IsSitting()) LeaveCart();
    if (!IsSitting() && !Active<FollowOwnerCreatureAction>())
      CreatureActions::PlayFollowOwner(*this, *body, FOLLOWS_TO);
  } else if (!Active<PanicCreatureAction>() && body->ItemInHand && CanEat(body->ItemInHand->ItemId)) {
    // Food in the hand gets it up, even when its owner told it to sit.
    if (IsSitting()) {
      SetIsSitting(false);
      ShowSitting(false);
    }
    if (!Active<FollowItemCreatureAction>()) CreatureActions::Play<FollowItemCreatureAction>(*this, *body, farthest);
  } else if (distance < COMPANY * COMPANY && std::abs(body->Position().y - Position().y) < STOREY &&
             Active<FollowOwnerCreatureAction>()) {
    PlanAction();
  }
  return true;
}

// A rolling cart takes it aboard unasked. Boats let their pets out by themselves.
void Tameable::LeaveCart() {
  if (Creature()->Vehicle() && !Creature()->IsInBoat()) Creature()->SetVehicle(nullptr);
}

void Tameable::RaiseInWaterStateChanged(InLiquidState state) {
  // A tame one on its feet is left out, so water does not change what it is doing.
  if (!HasOwner() || IsSitting()) CreatureBrains::RaiseInWaterStateChanged(state);
}

// True means that it is already on its way out, and the caller must not choose another action.
bool Tameable::LeaveLiquid() {
  const ItemId id = Creature()->MovementController()->FeetPtr().BlockData().ItemId();
  if (Creature()->Vehicle() || (id != ItemId::Flowing_Water && id != ItemId::Flowing_Lava)) return false;
  // Not SetIsSitting: that would make plans, and PlanAction may be what called this.
  SetSitMode(SitModeType::None);
  ShowSitting(false);
  CreatureActions::PlayGoFromHazard(*this, id == ItemId::Flowing_Water ? HazardKind::Water : HazardKind::Lava);
  return true;
}

// --- What players do with it

void Tameable::Feed(const Item& food, IPlayerController& player) {
  LivingCreature& creature = *Creature();
  // Healing comes before the test for love below, so the meal that fills its health can also start
  // love mode.
  creature.RestoreHealth(float(food.ItemProperties.Food.FoodPoints));
  Habits::Spend(food, creature, player);
  // The age of a young one is negative and loses a tenth: -6000 becomes -5400. From -9 up the
  // division gives 0 and nothing changes; the limit of -1 keeps it young.
  if (!IsAdult())  // a young one gets older, but never grows up by food alone
    creature.SetAgeLove(int16_t(std::min(creature.AgeLove() - creature.AgeLove() / 10, -1)));
  else if (CanLove() && creature.CurHealth() >= MaxHealth())
    EnableLoveMode();
}

void Tameable::Dye(const Item& dye, IPlayerController& player) {
  const ColorId color = ColorExtra::DyeDecorToColorId(dye.DecorId);
  // The colour it already wears costs no dye.
  if (color == CollarColor()) return;
  Habits::UseUp(dye, *Creature(), player);
  SetCollarColor(color);
}

void Tameable::Win(const Item& gift, IPlayerController& player, bool success) {
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter())
    statistic->SendMobTame(Creature()->Id(), gift,
                           success ? Analytics::ResultType::Success : Analytics::ResultType::Fail);
  // The gift is gone and the try is reported even on failure; the owner and the quest journal
  // change only on success.
  Habits::UseUp(gift, *Creature(), player);
  if (!success) return;
  SetOwnerId(player.PlayerOfflineId());
  if (QuestsJournal* journal = player.QuestsJournal()) journal->ProcessTameEntity(Creature()->Id());
}

}  // namespace Qel::Quarvo
