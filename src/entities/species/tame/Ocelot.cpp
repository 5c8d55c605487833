/*
 * Runs a cat that is shy while wild and settles down once it has an owner. In IteractWithPlayer a
 * wild one begs, flees or ignores the local player, and only the begging state it leaves behind
 * lets GetUsableActionCore offer taming. Winning it sets the owner, which leads through InitOwner
 * to ShowCoat. From then on PlanAction switches between sitting and strolling around the owner.
 * Flags, collar and coat lie in the creature's AdditionalData, while the begging and sitting times
 * live only in this object.
 */
#include "entities/species/tame/Ocelot.h"

#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/movement/MovementController.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/BodyTextures.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::NextFloat;
using Engine::Vec3;

constexpr int STROLLS_AROUND_OWNER = 5;   // blocks
constexpr float SHYNESS = 10, TRUST = 6;  // blocks: it notices a player; it minds that he moves
constexpr double OFFENDED_FOR = 15;       // s
constexpr float FISH_THAT_WIN = 0.33f;    // share of the fish that tame it
// Far enough back that neither the 15 s of offence nor the 60 s of standing hold up a cat that has
// just been set up.
constexpr int LONG_AGO = -1'000'000;      // s

double Ocelot::Now() const { return _container.VantorEvents()->VantorTime(); }

bool Ocelot::CanEat(ItemId item) const { return item == ItemId::Raw_Fish || item == ItemId::Raw_Salmon; }

// --- Its life

void Ocelot::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // Set before the base Init, so that nothing it sets off can see times left from earlier use.
  _lastBeggingTime = _lastSittingTime = LONG_AGO;
  Tameable::Init(chunk, data, loaded);
  _beggingMode = false;
}

void Ocelot::InitView() {
  Tameable::InitView();
  // The owner may be known before there is a view, so the coat is put on again here.
  ShowCoat();
}

void Ocelot::InitOwner(const std::string& ownerId) {
  Tameable::InitOwner(ownerId);
  ShowCoat();
}

// The coat follows the owner: 0 without one, at least 1 once chosen, and -1 while a choice is
// still due. With no view yet, -1 stays in the word and InitView settles it later; the chosen
// number is written back, so the cat keeps its coat.
void Ocelot::ShowCoat() {
  int32_t& variant = Creature()->AdditionalData[2];
  if (!HasOwner())
    variant = 0;
  else if (variant < 1)
    variant = -1;  // SetCatTexture chooses a random tame coat
  if (Creature()->View()) variant = SetCatTexture(*Creature()->View(), variant);
}

// --- Sitting

void Ocelot::SetIsSitting(bool value) {
  // Only a cat that really gets up restarts the wait; telling a standing one to stand leaves the
  // time alone.
  if (!value && IsSitting()) _lastSittingTime = Now();
  Tameable::SetIsSitting(value);
}

bool Ocelot::CanSitOn(BlockData block) const {
  const ItemId id = block.ItemId();
  return id == ItemId::Chest || id == ItemId::Bed || id == ItemId::Burning_Furnace;
}

bool Ocelot::CanSitDown() const {
  // A cat that rides in something does not sit down by itself, and after getting up it waits
  // MinStandingTime first.
  return !IsSitting() && !Creature()->Vehicle() && Now() - _lastSittingTime > MinStandingTime &&
         CanSitOn(Creature()->MovementController()->GroundPtr().BlockData());
}

void Ocelot::PlanAction() {
  constexpr float STRETCHES = 0.01f;
  if (TrySetFollowAction()) return;
  if (!HasOwner()) return Roam();
  // SetSitMode only writes the flags. SetIsSitting would mark the owner as the one who decided,
  // and would call PlanAction again from within itself.
  if (CanSitDown()) SetSitMode(SitModeType::Self);
  if (IsSitting()) {
    if (LeaveLiquid()) {
      // LeaveLiquid clears the sitting flags without SetIsSitting, so the time has to be noted
      // here. It has also chosen the next action, hence the return.
      _lastSittingTime = Now();
      return;
    }
    ShowSitting(true);
    Creature()->AnimatorUser().SetBool(AnimProp().SitActionId, NextFloat() < STRETCHES);
    return CreatureActions::PlayIdle(*this);
  }
  ShowSitting(false);
  if (PlayerMob* owner = Owner()) {
    if (!CanSitOn(Creature()->MovementController()->GroundPtr().BlockData()))
      CreatureActions::Play<RoamCreatureActionExt>(*this, owner, STROLLS_AROUND_OWNER);
  } else if (_container.Network()->PlayerManager().GetLocalPlayer()) {  // else wait until the player joins
    BecomeWild();
  }
}

void Ocelot::BecomeWild() {
  // Zeroing the words clears the sitting flags and the coat together. It comes before SetOwnerId,
  // whose InitOwner draws collar and coat from them.
  Creature()->AdditionalData.assign(Creature()->AdditionalData.size(), 0);
  SetOwnerId("");
  if (Creature()->Chunk()) Creature()->Chunk()->MarkAsChanged(true);
}

// A place near by on which the cat likes to sit.
bool Ocelot::ForceMoveTo(Vector3i& pos, bool need) {
  // On failure the caller gets a zero position along with false.
  pos = {};
  if (!HasOwner() || need) return false;
  const IWorld& world = *_container.World();
  // Looks at 8 by 8 columns, offsets -4 to 3, at the cat's own height only. The first match wins,
  // so it need not be the nearest.
  for (int dx = -4; dx < 4; ++dx)
    for (int dz = -4; dz < 4; ++dz) {
      const Vector3i place = Creature()->VoxelPosition() + Vector3i(dx, dz);
      if (!CanSitOn(world.GetBlock(Creature()->Dimension(), place))) continue;
      const VoxelPtr above(*_container.World(), Creature()->Dimension(), place + Vector3i::Up);
      // A seat with something solid on top, such as a chest under a block, is no use.
      if (above.IsCollider()) continue;
      pos = place + Vector3i::Up;
      return true;
    }
  return false;
}

void Ocelot::RaiseNearCactusStateChanged(bool state) {
  if (!IsSitting()) Tameable::RaiseNearCactusStateChanged(state);
}
void Ocelot::RaiseSuffocatingStateChanged(bool state) {
  if (!IsSitting()) Tameable::RaiseSuffocatingStateChanged(state);
}

// --- Players near by

bool Ocelot::WillBeg(const PlayerMob& player, float squaredDistance) const {
  constexpr float STANDS_STILL = 0.02f, LOOKS_QUIETLY = 2;  // in a tick: squared blocks, degrees
  if (Active<PanicCreatureAction>() || !player.ItemInHand || !CanEat(player.ItemInHand->ItemId)) return false;
  if (_container.GameData()->IsCreative()) return true;
  if (Now() - _lastBeggingTime <= OFFENDED_FOR) return false;
  if (squaredDistance > TRUST * TRUST) return true;
  return Engine::SquaredLength(player.Position() - _lastPlayerPos) < STANDS_STILL &&
         Engine::AngleBetween(player.Rotation(), _lastPlayerRot) < LOOKS_QUIETLY;
}

bool Ocelot::IteractWithPlayer() {
  // The base returns false only for a cat without owner, so everything below is about wild ones.
  if (Tameable::IteractWithPlayer()) return true;
  PlayerMob* body = LocalBody(_container);
  if (!body || body->Dimension() != Creature()->Dimension()) return true;
  const Vec3 way = body->Position() - Position();
  // Squared, like the limits it is compared with.
  const float distance = Engine::SquaredLength(way);
  if (distance >= SHYNESS * SHYNESS) {
    _beggingMode = false;
  } else if (WillBeg(*body, distance)) {
    _beggingMode = true;
    if (!Active<FollowItemCreatureAction>()) CreatureActions::Play<FollowItemCreatureAction>(*this, *body, SHYNESS);
  } else {
    // Only a cat that was begging takes offence. One whose player merely walked out of range
    // forgets him without the 15 s wait.
    if (_beggingMode) _lastBeggingTime = Now();
    _beggingMode = false;
    const bool isSurvival = _container.GameData()->IsSurvival();
    if (isSurvival && !Active<RunAwayCreatureAction>())
      CreatureActions::Play<RunAwayCreatureAction>(*this, -Engine::Normalize(way), SHYNESS);
  }
  // Stored last, since WillBeg compares the player with where he was in the tick before.
  _lastPlayerPos = body->Position();
  _lastPlayerRot = body->Rotation();
  return true;
}

bool Ocelot::WillAttack(LivingCreature& who) { return !HasOwner() && who.Id() == EntityId::Chicken; }
// Without a player behind the blow it hits back; only its owner is spared.
bool Ocelot::WillHitBack(IPlayerController* player) { return !(player && IsOwner(*player)); }

void Ocelot::Attack(LivingCreature& target) {
  Tameable::Attack(target);
  Habits::Strike(*this, target, DamageType::Ocelot);
}

void Ocelot::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  // These do not drive a sitting cat from its place, though the damage still reaches the base
  // below.
  const bool isMinor = type == DamageType::Cactus || type == DamageType::Suffocation || type == DamageType::Anvil ||
                       type == DamageType::Magma || type == DamageType::RocketBlast;
  if (!IsSitting() || !isMinor) {
    // SetIsSitting makes new plans, so the panic has to start after it or it would be replaced.
    if (IsSitting()) SetIsSitting(false);
    ShowSitting(false);
    CreatureActions::PlayPanic(*this, direction);
  }
  Tameable::OnHit(damage, type, direction, attacker);
}

// --- What players do with it

UIElement Ocelot::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (!player || !RulesOf(_container).CreaturesServe || Active<PanicCreatureAction>()) return UIElement::None;
  if (item && CanEat(item->ItemId)) {
    // Whoever has the fish may feed a tame cat or a young one, but a wild adult can be tamed only
    // while it begs.
    if (HasOwner() || !IsAdult()) return UIElement::UseMobFeed;
    if (_beggingMode) return UIElement::UseMobTame;
  }
  if (item && item->ItemId == ItemId::Dye && HasOwner()) return UIElement::UsePaint;
  if (!IsOwner(*player)) return UIElement::None;
  return IsSitting() ? UIElement::UseMobFollow : UIElement::UseMobSit;
}

void Ocelot::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // The action is worked out anew, so what no longer applies does nothing. Taming, feeding and
  // dyeing come back only with an item, so it can be dereferenced.
  switch (GetUsableActionCore(item, player)) {
    case UIElement::UseMobTame:
      return TryTame(*item, *player);
    case UIElement::UseMobFeed:
      return Feed(*item, *player);
    case UIElement::UsePaint:
      return Dye(*item, *player);
    case UIElement::UseMobSit:
    case UIElement::UseMobFollow:
      SetIsSitting(!IsSitting());
      if (ISoundManager* sounds = _container.SoundsManager(); sounds && IsSitting()) sounds->PlayOcelotSit(Position());
      return;
    default:
      return;
  }
}

void Ocelot::TryTame(const Item& fish, IPlayerController& player) {
  // A draw of 0.2 wins the cat, one of 0.5 does not; Win uses up the fish either way.
  const bool success = NextFloat() < FISH_THAT_WIN;
  Win(fish, player, success);
  if (!success) return;
  SetCatColor(Core::RandomManager::Next(1, 4));
  if (player.PlayerMob()) CreatureActions::Play<RoamCreatureActionExt>(*this, player.PlayerMob(), STROLLS_AROUND_OWNER);
}

}  // namespace Qel::Quarvo
