/*
 * Runs a horse from its saved words to its ride, and an elephant with tables of its own. Flags,
 * trust, armour and coat lie in AdditionalData; Init mends them before the base class starts, and
 * later changes are announced to listeners. What a player may do is decided in
 * GetUsableActionCore, and DoUsableActionCore asks it again before it acts. With a rider and a
 * saddle a ride action takes the place of the horse's own plans. Jump starts a charge that grows
 * in UpdateCreature, and JumpRelease turns it into a leap.
 */
#include "entities/species/tame/Horse.h"

#include <algorithm>
#include <cmath>

#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Texture.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/MovementController.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr int COATS = 3, FULL_TRUST = 100, TRUST_PER_TRY = 5;
constexpr float CHARGE = 2.5f, DECAY = 0.5f, KEPT = 0.75f;  // jump charge: gain, loss a second; left if held too long
// The order is the layout of the saved words; another order would misread older saves.
enum Word { Flags, Trust, Armour, Coat, WORDS };            // as saved

}  // namespace

std::span<const Horse::Meal> Horse::Meals() const {
  // The span only points at the table, and FindMeal hands out pointers into it, so it has to be
  // static.
  static constexpr Meal MEALS[] = {
      {ItemId::Apple, 3, 3, 1200},
      {ItemId::Wheat, 2, 3, 400},
      {ItemId::Sugar, 1, 3, 600},
      {ItemId::Golden_Apple, 10, 10, 4800, Meal::Treat},
      {ItemId::Golden_Carrot, 4, 5, 1200, Meal::Treat},
      {ItemId::Hay_Bale, 20, 0, 3600, Meal::Fodder},
  };
  return MEALS;
}

std::span<const Horse::ArmorKind> Horse::ArmorKinds() const {
  static constexpr ArmorKind KINDS[] = {
      {ItemId::HorseArmorLeather, 3, "HorseArmor/Sorvel/Horse_armor_Leather"},
      {ItemId::HorseArmorIron, 5, "HorseArmor/Sorvel/Horse_armor_Iron"},
      {ItemId::HorseArmorGolden, 7, "HorseArmor/Sorvel/Horse_armor_Golden"},
      {ItemId::HorseArmorDiamond, 11, "HorseArmor/Sorvel/Horse_armor_Diamond"},
  };
  return KINDS;
}

// No entry is Fodder, so the rules that reserve such food for the owner do not touch an elephant.
std::span<const Horse::Meal> Elephant::Meals() const {
  static constexpr Meal MEALS[] = {
      {ItemId::Cake_Block, 4, 3, 400},
      {ItemId::Apple, 3, 3, 1200},
      {ItemId::Sugar, 1, 3, 600},
      {ItemId::Melon, 2, 3, 400},
      {ItemId::Golden_Apple, 10, 10, 4800, Meal::Treat},
      {ItemId::Golden_Carrot, 4, 5, 1200, Meal::Treat},
  };
  return MEALS;
}

// The same 3, 5, 7 and 11 points as for a horse, but tied to other items and textures.
std::span<const Horse::ArmorKind> Elephant::ArmorKinds() const {
  static constexpr ArmorKind KINDS[] = {
      {ItemId::ElephantArmorLeather, 3, "ElephantArmor/Sorvel/Elephant_armor_Leather"},
      {ItemId::ElephantArmorIron, 5, "ElephantArmor/Sorvel/Elephant_armor_Iron"},
      {ItemId::ElephantArmorGolden, 7, "ElephantArmor/Sorvel/Elephant_armor_Golden"},
      {ItemId::ElephantArmorDiamond, 11, "ElephantArmor/Sorvel/Elephant_armor_Diamond"},
  };
  return KINDS;
}

// --- State

bool Horse::Has(StateFlags flag) const {
  // Missing words count as no flag set. Set and Tamper index without such a check and need the
  // words to be there.
  return !Creature()->AdditionalData.empty() && Creature()->AdditionalData[Flags] & flag;
}

// Changes one bit and leaves the others. It announces the change even if the bit was already so,
// which is why SetIsSaddled compares first.
void Horse::Set(StateFlags flag, bool value) {
  int32_t& flags = Creature()->AdditionalData[Flags];
  flags = value ? flags | flag : flags & ~flag;
  Creature()->RaiseAdditionalDataChanged();
}

int Horse::Tamper() const { return Creature()->AdditionalData[Trust]; }

void Horse::SetIsSaddled(bool value) {
  if (IsSaddled() == value) return;
  Set(Saddled, value);
  // Comes after the flag is set, since it reads IsSaddled.
  ShowPieces();
  IsSaddledChanged.Raise(*this, value);
}

const Horse::ArmorKind* Horse::FindArmor(ItemId id) const {
  const auto kinds = ArmorKinds();
  const auto found = std::ranges::find(kinds, id, &ArmorKind::Id);
  return found == kinds.end() ? nullptr : &*found;
}

// Null takes the armour off and stores 0. Only the id goes into the words, so nothing else about
// the item is saved.
void Horse::SetArmor(ItemPtr armor) {
  _armor = std::move(armor);
  Creature()->AdditionalData[Armour] = _armor ? int32_t(_armor->ItemId) : 0;
  Creature()->RaiseAdditionalDataChanged();
  ShowPieces();
}

int Horse::GetArmor() const {
  const ArmorKind* kind = _armor ? FindArmor(_armor->ItemId) : nullptr;
  return kind ? kind->Points : Mount::GetArmor();
}

void Horse::ShowPieces() {
  const LivingCreature& body = *Creature();
  Habits::ShowPiece(body, SaddleName, IsSaddled());
  // A horse shows no load here, so both pieces are hidden whatever its state.
  for (const char* load : {BagName, "Chest"}) Habits::ShowPiece(body, load, false);
  Habits::ShowPiece(body, ArmorName, _armor != nullptr);
  const Engine::PieceRef armor = _armor ? Habits::Piece(body, ArmorName) : Engine::PieceRef();
  if (!armor) return;
  // If the texture is not found, the piece keeps the one it had.
  if (const auto texture = Engine::Resources::Find<Engine::Texture>(GetPathToArmorTexture(_armor.get())))
    armor.SetTexture(texture);
}

const char* Horse::GetPathToArmorTexture(const Item* armor) const {
  const ArmorKind* kind = armor ? FindArmor(armor->ItemId) : nullptr;
  return kind ? kind->Texture : "";
}

void HorseGo::SetEntity(Quarvo::Entity* entity) {
  EntityGo::SetEntity(entity);
  // The coat is the last word, so a list of three words or fewer has none to show.
  if (!entity || entity->AdditionalData.size() <= Coat || EntityRenderers.empty()) return;
  if (const auto texture = Engine::Resources::Find<Engine::Texture>(GetTextureName(entity->AdditionalData[Coat])))
    EntityRenderers.front().SetTexture(texture);
}

const char* HorseGo::GetTextureName(int coat) const {
  static constexpr const char* TEXTURES[COATS] = {"Horse_texure001", "Horse_texure002", "Horse_texure003"};
  // An elephant has a single texture, whatever its coat word says.
  if (Id() == EntityId::Elephant) return "Elephant_texture";
  return TEXTURES[coat >= 0 && coat < COATS ? coat : 0];  // a friend's game may have sent anything
}

// --- Its life

void Horse::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  std::vector<int32_t>& words = Creature()->AdditionalData;
  // A list that is too short is replaced as a whole. The -1 stands for a coat not chosen yet and
  // makes the next line draw one of 0 to 2.
  if (words.size() < WORDS) words = {0, 0, 0, -1};
  if (words[Coat] < 0 || words[Coat] >= COATS) words[Coat] = Next(COATS);
  words[Trust] = std::clamp(words[Trust], 0, FULL_TRUST);
  if (!IsArmor(ItemId(words[Armour]))) words[Armour] = 0;
  // The item is not saved, so it is made anew from its id.
  _armor = words[Armour] != 0 ? ItemSet::GetItemClone(ItemId(words[Armour]), 0) : nullptr;
  _knock.Stop();
  _charge = JumpChargeState::None;
  _jumpStrength = 0;
  Mount::Init(chunk, data, loaded);
}

void Horse::InitView() { ShowPieces(); }

void Horse::OnPutToPool() {
  Mount::OnPutToPool();
  _knock.Stop();
  _charge = JumpChargeState::None;
  // Set directly and not through SetJumpStrength, so no listener is told.
  _jumpStrength = 0;
  // The object is used again for another horse, and the old listeners would hear of that one.
  JumpStrengthChanged.Clear();
  IsSaddledChanged.Clear();
}

void Horse::OnTick(int64_t tick) {
  constexpr int HEALS_EVERY = 20;  // ticks
  if (IsDead()) return;
  if (Has(Rided) && !Rider()) SeatAgain();
  Mount::OnTick(tick);
  // A tenth of a point every 20 ticks makes one point in 200 ticks.
  if (tick % HEALS_EVERY == 0) Creature()->RestoreHealth(0.1f);
}

// Puts the player back on a horse that he rode when it was saved.
void Horse::SeatAgain() {
  PlayerMob* body = LocalBody(_container);
  // Without a body the flag stays set, and OnTick tries again. Once there is a body, the attempt
  // is made or the flag is cleared.
  if (!body) return;
  if (HasOwner() && !body->IsDead() && !body->Vehicle() && SeatsAgain(*body))
    SetRider(*body);
  else
    Set(Rided, false);
}

void Horse::DoDeathDrop(bool isBurning) {
  if (IsSaddled()) Drop(ItemSet::GetItemClone(ItemId::Saddle, 0));
  if (_armor) Drop(ItemSet::GetItemClone(_armor->ItemId, 0));
  Mount::DoDeathDrop(isBurning);
}

// Each parent's coat is passed on with a chance of 4 in 9. The list has to hold all four words,
// because Init throws a shorter one away.
void Horse::TuneChildData(CreatureBrains& partner, EntityData& data) {
  if (Next(9) == 0) return;  // a random coat, not inherited from a parent
  const LivingCreature& parent = Next(2) == 0 ? *Creature() : *partner.Creature();
  data.AdditionalData = {0, 0, 0, parent.AdditionalData[Coat]};
}

// --- The ride

void Horse::OnMounted() {
  Set(Rided, true);
  // Without a saddle the rider merely sits there, and the horse goes on with its own plans.
  if (!IsSaddled()) return;
  Creature()->AnimatorUser().SetBool(AnimProp().SaddledId, true);
  PlayRideAction();
}

void Horse::OnDismounted() {
  Set(Rided, false);
  // A charge that the rider began must not outlast his ride.
  CancelJump();
  Creature()->AnimatorUser().SetBool(AnimProp().SaddledId, false);
}

void Horse::PlanAction() {
  if (Rider() && IsSaddled() && !Creature()->Vehicle())
    PlayRideAction();
  else
    Mount::PlanAction();
}

// RideTick decides whether the action goes on, and RideUpdate steers. Both look the rider up each
// time, as he may be gone between two calls.
void Horse::PlayRideAction() {
  CreatureActions::PlayDelegateAction(
      *this, [this] { return RideTick(); }, [this] { RideUpdate(); });
}

CreatureAction::TickResult Horse::RideTick() {
  const LivingCreature* rider = Rider();
  if (!rider) return CreatureAction::TickResult::Break;
  // The action still yields after this; the next call ends it if there is no rider any more.
  if (rider->IsDead() || IsHeadInLiquid()) ResetRider();
  return CreatureAction::TickResult::Yield;
}

void Horse::RideUpdate() {
  constexpr float AHEAD = 5;  // blocks
  const LivingCreature* rider = Rider();
  if (!rider) return;
  const Vec3 input = Creature()->Input;
  // Kept for RunSpeedUp, which picks the slower or faster pace from it.
  _goesBack = input.y < 0;
  // The point lies ahead of the horse in the direction of the rider's look, so it turns the way he
  // looks and not towards him.
  LookAtTarget(Position() + rider->Forward() * AHEAD);
  Move({input.x, input.y}, true);
}

void Horse::Move(Vec2 input) {
  if (!IsSaddled()) return;
  // Only the direction of the input counts, not its strength: (0.3, 0.4) becomes (0.6, 0.8).
  const Vec3 way = Engine::Normalize(Vec3(input.x, input.y, 0));
  Creature()->Input = way;
}

float Horse::RunSpeedUp() const {
  if (!Rider() || !IsSaddled()) return Mount::RunSpeedUp();
  return HasPlayerDriver() && _goesBack ? SADDLED_BACKWARDS_RUN_SPEED : SADDLED_RUN_SPEED;
}

// A saddled horse with a rider does not bolt because of fire, so he keeps control of it. With its
// head in liquid it loses the rider first, and then the second test lets the panic through.
void Horse::StartPanic(Vec3 direction) {
  if (Rider() && IsHeadInLiquid()) ResetRider();
  if (!Rider() || !IsSaddled() || Creature()->InFire() == FireState::None) Mount::StartPanic(direction);
}

// --- Jumps

void Horse::SetJumpStrength(float value) {
  value = std::clamp(value, 0.0f, 1.0f);
  // Spares the listeners repeated news, for instance while a failed charge is set to 0.75 again
  // and again.
  if (std::abs(value - _jumpStrength) < 1e-6f) return;
  _jumpStrength = value;
  JumpStrengthChanged.Raise(*this, value);
}

void Horse::Jump() {
  // A second press during a charge does not start it anew.
  if (IsSaddled() && _charge == JumpChargeState::None) _charge = JumpChargeState::Charging;
}

void Horse::UpdateCreature() {
  ChargeJump();
  Mount::UpdateCreature();
}

// From 0 the charge is full after 1 / 2.5 = 0.4 s. Then it loses half of itself a second and falls
// to 0.75 in about 0.6 s, where it stays until CancelJump. With steps of 0.02 s it gains 0.05 a
// step and later shrinks by a factor of 0.99.
void Horse::ChargeJump() {
  const float delta = Engine::Time::Delta();
  switch (_charge) {
    case JumpChargeState::None:
      return;
    case JumpChargeState::Charging:
      SetJumpStrength(_jumpStrength + CHARGE * delta);
      if (_jumpStrength >= 1) _charge = JumpChargeState::Discharging;
      return;
    case JumpChargeState::Discharging:
      SetJumpStrength(_jumpStrength * (1 - DECAY * delta));
      if (_jumpStrength <= KEPT) _charge = JumpChargeState::FailedCharge;
      return;
    case JumpChargeState::FailedCharge:
      // The last step may have gone a little below 0.75; this brings it back up.
      return SetJumpStrength(KEPT);
  }
}

void Horse::JumpRelease() {
  if (IsSaddled()) {
    if (Creature()->Vehicle()) Creature()->SetVehicle(nullptr);
    // The strength of 0 to 1 becomes 1 to 2: a full charge gives 2, one held too long 1.75. It has
    // to be read before CancelJump sets it to 0.
    Creature()->MovementController()->Jump(JumpStrength() + 1);
  }
  CancelJump();
}

void Horse::CancelJump() {
  Creature()->JumpRelease();
  _charge = JumpChargeState::None;
  SetJumpStrength(0);
}

// --- Food

const Horse::Meal* Horse::FindMeal(const Item* item, IPlayerController& player) const {
  // Returns a meal only if it would do something now. A healthy adult with a trust of 100 refuses
  // an apple, but takes a golden one if it has an owner and can love. Fodder is for the young, or
  // for a hurt horse fed by its owner.
  const auto meals = Meals();
  const auto meal = item ? std::ranges::find(meals, item->ItemId, &Meal::Id) : meals.end();
  if (meal == meals.end()) return nullptr;
  const bool isHurt = Creature()->CurHealth() < MaxHealth();
  const bool isWanted = meal->For == Meal::Fodder ? !IsAdult() || (isHurt && IsOwner(player))
                                                  : isHurt || !IsAdult() || Tamper() < FULL_TRUST ||
                                                        (meal->For == Meal::Treat && HasOwner() && CanLove());
  return isWanted ? &*meal : nullptr;
}

UIElement Horse::CheckFeedAction(const Item* item, IPlayerController& player) const {
  return FindMeal(item, player) ? UIElement::UseMobFeed : UIElement::None;
}

void Horse::Feed(const Item& item, const Meal& meal, IPlayerController& player) {
  LivingCreature& body = *Creature();
  body.RestoreHealth(float(meal.Health));
  // Trust stops at 100: 98 and a meal worth 3 make 100, not 101.
  body.AdditionalData[Trust] = std::min(Tamper() + meal.Trust, FULL_TRUST);
  body.RaiseAdditionalDataChanged();
  Habits::Spend(item, body, player);
  // A treat that starts love mode ends the method here, so the meal does not also count towards
  // growth.
  if (meal.For == Meal::Treat && HasOwner() && CanLove()) return EnableLoveMode();
  if (!IsAdult()) Habits::Grow(*this, meal.Growth);
}

// Need plays no part here, unlike in FindMeal: a horse that is neither hurt nor hungry for trust
// still follows the food.
bool Horse::IsItemAttracted(PlayerMob& player, ItemId item) {
  const auto meals = Meals();
  const auto meal = std::ranges::find(meals, item, &Meal::Id);
  return meal != meals.end() && (meal->For != Meal::Fodder || IsOwner(player.PlayerController()));
}

// --- What players do with it

UIElement Horse::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (!player || !player->PlayerMob() || player->PlayerMob()->IsSneaking() || !RulesOf(_container).CreaturesServe)
    return UIElement::None;
  // The order of the tests decides. Gear goes before food, and food before taming and riding, so
  // an owner with an apple in hand feeds a horse that wants it and boards one that does not.
  if (item && IsAdult() && IsOwner(*player)) {
    if (item->ItemId == ItemId::Saddle && !IsSaddled()) return UIElement::UseMobSaddle;
    if (IsArmor(item->ItemId)) return UIElement::UseMobArmor;
  }
  if (const UIElement feed = CheckFeedAction(item.get(), *player); feed != UIElement::None) return feed;
  // A foal can be fed but neither tamed nor ridden.
  if (!IsAdult()) return UIElement::None;
  // Taming needs an empty hand.
  if (!HasOwner()) return item ? UIElement::None : UIElement::UseMobTame;
  return Rider() == player->PlayerMob() ? UIElement::UseVehicleLeave : UIElement::UseVehicleBoard;
}

void Horse::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // The cases rely on the checks behind the answer: each has a player with a body, and saddle,
  // armour and feed also have an item.
  switch (GetUsableActionCore(item, player)) {
    case UIElement::UseMobSaddle:
      SetIsSaddled(true);
      Habits::UseUp(*item, *Creature(), *player);
      // The rider sat down before there was a saddle; this starts the ride action that was left
      // out then.
      if (Rider()) OnMounted();
      return;
    case UIElement::UseMobArmor:
      return PutOn(*item, *player);
    case UIElement::UseMobFeed:
      return Feed(*item, *FindMeal(item.get(), *player), *player);
    case UIElement::UseMobTame:
      return TryTame(*player);
    case UIElement::UseVehicleBoard:
      return SetRider(*player->PlayerMob());
    case UIElement::UseVehicleLeave:
      return ResetRider();
    default:
      return;
  }
}

void Horse::PutOn(const Item& armor, IPlayerController& player) {
  // The copy is made before UseUp takes the item that armor refers to. Emptying the field keeps
  // the old armour in worn until it can be given back.
  const ItemPtr worn = std::exchange(_armor, nullptr), next = ItemSet::GetItemClone(armor.ItemId, 0);
  Habits::UseUp(armor, *Creature(), player);
  SetArmor(next);
  // Outside survival the old armour is not returned.
  if (worn && _container.GameData()->IsSurvival())
    Helper::TakeItemToBackpack(player, ItemSet::GetItemClone(worn->ItemId, 0), _container);
}

void Horse::TryTame(IPlayerController& player) {
  // The trust is the chance in percent: at 0 it never succeeds, at 35 in 35 of 100 tries, at 100
  // always. Each failure adds 5, so after 20 failures from 0 the next try is certain.
  const bool success = Next(FULL_TRUST) < Tamper();
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter()) {
    const Item emptyHand;
    statistic->SendMobTame(Creature()->Id(), emptyHand,
                           success ? Analytics::ResultType::Success : Analytics::ResultType::Fail);
  }
  if (success) {
    Creature()->OwnerId = player.PlayerOfflineId();
    if (QuestsJournal* journal = player.QuestsJournal()) journal->ProcessTameEntity(Creature()->Id());
    Creature()->SetCurHealth(MaxHealth());
    return AddCreature(*player.PlayerMob());
  }
  Creature()->AdditionalData[Trust] = std::min(Tamper() + TRUST_PER_TRY, FULL_TRUST);
  Creature()->RaiseAdditionalDataChanged();
  Creature()->AnimatorUser().SetTrigger(AnimProp().AttackId);  // it rears
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayHorseTameAttempt(Position());
  // A reference is handed over and not a plain pointer, since the player may be gone when the wait
  // is over.
  _knock.Start(_container, ImpactPlayer(player.PlayerMob()));
}

Engine::Routine Horse::ImpactPlayer(EntityRef<PlayerMob> player) {
  // The push comes half a second after the horse rears. Init and OnPutToPool stop the routine, so
  // a horse that is used again does not push anybody for the earlier one.
  co_await Engine::Seconds(0.5f);
  PlayerMob* body = player.Get();
  // Nobody counts as the attacker: his wolves would kill the horse that he wants to tame.
  if (body && !body->InSoarState())
    body->ProduceImpact(0, body->Position() - Position(), nullptr, DamageType::None, nullptr);
}

}  // namespace Qel::Quarvo
