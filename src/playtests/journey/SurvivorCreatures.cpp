/*
 * Deals with the creatures around the player: finds, fights, burns, feeds, breeds and tames them,
 * and trades with villagers. FindCreatures filters and sorts the living entities, SeekCreature
 * wanders until one stands where he can deal with it, and GoBeside, LookAt and a click or key do
 * the rest. Creatures walk, die and vanish while he waits, so Kill, UseOn and others hold them by
 * EntityRef and test that again after each wait. Whether something has worked is read from the
 * game: from items, owners or the number of young.
 */
#include "playtests/journey/Survivor.h"

#include <algorithm>

#include "engine/ui/RectNode.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "entities/species/tame/Tameable.h"
#include "entities/trade/Bargain.h"
#include "entities/trade/Trader.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using std::string;
using Utils = PlayTestUtils;

std::vector<Entity*> Survivor::FindCreatures(std::initializer_list<EntityId> kinds) const {
  return FindCreatures([&](const Entity& one) { return std::ranges::count(kinds, one.Id()) > 0; });
}
// Endermen are no foes: they do nothing to those who leave them alone. A wolf that he has hit by mistake is one.
std::vector<Entity*> Survivor::FindFoes() const {
  // An angry creature counts only while nobody owns it, so he never takes an angry pet for a foe.
  return FindCreatures([](const Entity& one) {
    const auto* living = dynamic_cast<const LivingCreature*>(&one);
    return (one.Id() != EntityId::Enderman && SpawnManagerExtentions::IsHostileMob(one.Id())) ||
           (living && !living->HasOwner() && IsAngry(one));
  });
}

// The other searches by kind and for foes rest on this one. The nearest comes first, and callers
// rely on that when they take the front. These are bare pointers, so a list grows stale once time
// passes.
std::vector<Entity*> Survivor::FindCreatures(const std::function<bool(const Entity&)>& isWanted) const {
  std::vector<Entity*> found;
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (isWanted(*entity)) found.push_back(entity);
  std::ranges::sort(found, {}, [&](const Entity* entity) { return SquaredDistance(entity->VoxelPosition(), Feet()); });
  return found;
}

namespace {

// Where a straight way ends that a creature can walk: the ground has no high steps there, and no water.
std::optional<Vector3i> EndOfWay(const Entity& creature, Vector3i side) {
  // All 12 steps must succeed; a shorter way counts as none.
  constexpr int LENGTH = 12;
  // Room for feet and head, something solid below, and no water.
  const auto isFloor = [](Vector3i feet) {
    return IsFree(feet) && IsFree(feet + UP) && !IsFree(feet - UP) && !IsWet(feet);
  };
  Vector3i feet = creature.VoxelPosition();
  // Each step goes level, one up or one down. Going up needs room above the head where the
  // creature stands; going down needs room for the head before it drops. From height 64 a ledge of
  // one block leads to 65, while one of two blocks ends the search.
  for (int step = 0; step < LENGTH; ++step) {
    const Vector3i next = feet + side;
    if (isFloor(next))
      feet = next;
    else if (isFloor(next + UP) && IsFree(feet + UP * 2))
      feet = next + UP;
    else if (isFloor(next - UP) && IsFree(next + UP))
      feet = next - UP;
    else
      return {};
  }
  return feet;
}

// One open side out of the four is enough.
bool HasWay(const Entity& creature) {
  return std::ranges::any_of(SIDES, [&](Vector3i side) { return EndOfWay(creature, side).has_value(); });
}

}  // namespace

// Returns the nearest fitting creature and never null: when he finds none he throws. The pointer
// is good only until time passes, so callers use it at once or put it into an EntityRef.
Entity* Survivor::SeekCreature(std::initializer_list<EntityId> kinds, const string& what, bool isToTame) {
  constexpr int WAYS = 40;
  constexpr int SAFE = 14 * 14, ALONE = 5 * 5;
  // The time of day at the start is kept for the whole search, even if other needs change it
  // meanwhile.
  const bool isNight = Services().DayNightTime()->IsNight();
  const int looks = isNight ? 4 : 2;
  bool isImpatient = false, isDesperate = false;  // later he accepts a creature beside foes, then one in a hole
  const auto isSafe = [&](const Entity* creature) {
    const auto isWith = [&](const Entity* foe) {
      // The prey may be a foe itself and must not rule itself out.
      return foe != creature && SquaredDistance(foe->VoxelPosition(), creature->VoxelPosition()) < ALONE;
    };
    const ItemId floor = BlockAt(creature->VoxelPosition() - UP).ItemId();
    // Foes within 5 blocks count only until he is impatient. One to tame must also be calm, have a
    // way to walk and stand on natural ground, and he gives up the last two in time. The 14 blocks
    // from the strong ones are never given up.
    return (isImpatient || std::ranges::none_of(FindFoes(), isWith)) &&
           (!isToTame || (!IsAngry(*creature) && (isDesperate || HasWay(*creature)) &&
                          (isImpatient || std::ranges::count(GROUND, floor) > 0))) &&
           std::ranges::none_of(FindCreatures(TOO_STRONG), [&](const Entity* strong) {
             return SquaredDistance(strong->VoxelPosition(), creature->VoxelPosition()) < SAFE;
           });
  };
  // They come little by little, so he looks several times where they live.
  for (int i = 0; i < WAYS; ++i, Wander())
    for (int look = 0; look == 0 || (look < looks && IsHomeOf(kinds)); ++look) {
      // With 40 ways he grows impatient from the 12th on (i = 11) and desperate from the 22nd (i =
      // 21).
      isImpatient = i > WAYS / 4;
      isDesperate = i > WAYS / 2;
      WaitForNight(isNight);  // he may have looked for food by day
      // The first look is at once; each later one comes after four seconds, in which new creatures
      // may appear.
      for (int second = 0; look > 0 && second < 4; ++second) {
        Wait(1);
        LookAfterHimself();
      }
      for (Entity* creature : FindCreatures(kinds))
        if (isSafe(creature)) return creature;
    }
  throw AssertionFailed("He has no luck: he has met no " + what);
}

// Whether one of these kinds comes by itself to the land around him.
bool Survivor::IsHomeOf(std::initializer_list<EntityId> kinds) const {
  // Samples 7 x 7 places, 16 blocks apart, from 48 blocks on one side to 48 on the other. Where no
  // chunk is given, the place is passed over.
  constexpr int AROUND = 48;
  const auto& life = dynamic_cast<const EntityLifeCycleSystem&>(*Services().EntityLifeCycleSystem());
  for (int x = -AROUND; x <= AROUND; x += 16)
    for (int z = -AROUND; z <= AROUND; z += 16)
      if (const Chunk* chunk = Services().World()->GetChunk(Feet() + Vector3i(x, 0, z)))
        for (EntityId kind : kinds)
          if (const EntityModel* model = life.Model().Find(kind); model && model->GetTotalWeight(*chunk) > 0)
            return true;
  return false;
}

// The distance is squared: (2, 1, 1) gives 6 and is near, three blocks straight ahead give 9 and
// are not.
bool Survivor::IsNear(const Entity& creature) const { return SquaredDistance(creature.VoxelPosition(), Feet()) <= 6; }

// Strikes until the prey is dead or gone, he has to flee, or 150 rounds are over. It does not say
// which, so callers look at what they have gained.
void Survivor::Kill(Entity& creature) {
  constexpr int BLOWS = 150;
  constexpr int AT_HIM = 4 * 4;
  const EntityRef<Entity> prey(&creature);
  for (int i = 0; i < BLOWS && prey && !Flee(); ++i) {
    Rest();
    // A foe that attacks him comes first.
    const std::vector<Entity*> foes = FindFoes();
    // The foes are sorted, so the front one is the nearest; within 4 blocks it takes the place of
    // the prey for this round.
    const bool isAttacked = !foes.empty() && SquaredDistance(foes.front()->VoxelPosition(), Feet()) < AT_HIM;
    auto* body = dynamic_cast<DamageableEntity*>(isAttacked ? foes.front() : prey.Get());
    // A dead attacker only ends the round, the dead prey ends the fight.
    if (!body || body->IsDead()) {
      if (body != prey.Get()) continue;
      break;
    }
    // Taking up a weapon may take time, in which the creature can vanish; hence a second
    // reference, for it may be another than the prey.
    const EntityRef<Entity> target(body);
    HoldWeapon();  // again, since he may have eaten
    if (!target) continue;
    // Asked before the blow, because afterwards the body may no longer exist.
    const bool isFoe = SpawnManagerExtentions::IsHostileMob(body->Id());
    if (!IsNear(*body)) GoBeside(*body);
    const Engine::Bounds box = body->RealBoundBox();
    LookAt((box.Min + box.Max) * 0.5f);
    // A short press is one blow. From a hostile mob he then steps back, and the next round brings
    // him near again.
    _hands.SetDigging(true);
    Wait(0.04);
    _hands.SetDigging(false);
    if (isFoe && target) StepBack(*target.Get());
    Wait(0.4);
  }
  Wait(1.5);
}

// Tries the four cells beside the creature, at its own height, beginning with firstSide: 1 gives
// the order 1, 2, 3, 0. If none has room, a floor and no lava, he stays where he is.
void Survivor::GoBeside(const Entity& creature, int firstSide) {
  const Vector3i there = creature.VoxelPosition();
  for (size_t i = 0; i < std::size(SIDES); ++i) {
    const Vector3i feet = there + SIDES[(size_t(firstSide) + i) % std::size(SIDES)];
    if (IsFree(feet) && IsFree(feet + UP) && !IsFree(feet - UP) && BlockAt(feet).ItemId() != ItemId::Flowing_Lava &&
        Body().Teleportation()->TryTeleportTo(feet, true, false))
      break;
  }
  Wait(0.1);
}

// Steps back so far that a creature does not strike, and forgets to explode.
void Survivor::StepBack(const Entity& creature, int blocks, int firstSide) {
  for (bool isGround : {true, false})  // on natural ground, else on anything, such as a roof
    for (size_t i = 0; i < std::size(SIDES); ++i) {
      const Vector3i side = SIDES[(size_t(firstSide) + i) % std::size(SIDES)];
      // StepTo finds the height. If no side will do, he stays, so a caller that needs the distance
      // measures it again.
      if (StepTo(creature.VoxelPosition() + side * blocks, isGround)) return;
    }
}

// He goes to the far end of a way that the pet can walk itself, 12 steps off, so that it has to
// come after him.
bool Survivor::LeadOn(const Entity& pet, int firstSide) {
  for (size_t i = 0; i < std::size(SIDES); ++i)
    if (const std::optional<Vector3i> end = EndOfWay(pet, SIDES[(size_t(firstSide) + i) % std::size(SIDES)]);
        end && Body().Teleportation()->TryTeleportTo(*end, true, false))
      return true;
  return false;
}

// Goes to the highest free place over or under that one.
bool Survivor::StepTo(Vector3i place, bool isGround) {
  constexpr int HILL = 8;
  // Looks from 8 above to 8 below, so the first fit is the highest. With isGround only natural
  // soil carries him, which leaves out roofs and treetops.
  for (int up = HILL; up >= -HILL; --up) {
    const Vector3i feet = place + UP * up, floor = feet - UP;
    const bool carries = isGround ? std::ranges::count(GROUND, BlockAt(floor).ItemId()) > 0 : !IsFree(floor);
    if (carries && IsFree(feet) && IsFree(feet + UP) && !IsWet(feet) && !IsWet(floor) &&
        Body().Teleportation()->TryTeleportTo(feet, true, false))
      return true;
  }
  return false;
}

// Uses what he holds on a creature. It moves, so he waits until the game offers him an action.
void Survivor::UseOn(Entity& creature) {
  constexpr int LOOKS = 8;
  const EntityRef<Entity> friendly(&creature);
  for (int i = 0; i < LOOKS && friendly; ++i) {
    // The number of the try chooses the side, so eight tries go twice around the creature.
    if (i > 0 || !IsNear(*friendly.Get())) GoBeside(*friendly.Get(), i);  // another creature may stand between them
    if (!friendly) return;
    const Engine::Bounds box = friendly.Get()->RealBoundBox();
    LookAt((box.Min + box.Max) * 0.5f);
    Wait(0.1);
    // The key acts on what is selected. He presses it only when the action is offered and belongs
    // to this creature, not to one in between.
    if (!Utils::IsActive(Paths::ACTION) || Body().EntitySelected() != friendly.Get()) continue;
    _hands.Press(Key::F);
    return Wait(0.5);
  }
}

// Lets a creature of the night burn in the sun, and waits where it does not reach him.
void Survivor::LetBurn(Entity& creature) {
  // He steps 22 blocks away but only once it is closer than 14, so he need not move at each look.
  constexpr int AWAY = 22, CLOSE = 14 * 14;
  const EntityRef<Entity> prey(&creature);
  // Kept up to date while it lives, since its place can no longer be asked for once it has burnt.
  Vector3i last = creature.VoxelPosition();
  SetTime("day");
  for (int i = 0; i < 120 && prey; ++i) {
    last = prey.Get()->VoxelPosition();
    if (SquaredDistance(last, Feet()) < CLOSE) StepBack(*prey.Get(), AWAY);
    // Stepping back has not helped, so he leaves the loop and fights.
    if (SquaredDistance(last, Feet()) < CLOSE) break;  // he cannot get away from it
    Wait(0.5);
    LookAfterHimself();
  }
  if (prey) return Kill(*prey.Get());  // it did not burn, perhaps in the shade
  // Goes to where it was last, so that what it dropped is near enough to be picked up.
  Body().Teleportation()->TryTeleportTo(last, true, false);
  Wait(0.3);
}

void Survivor::Hunt(std::initializer_list<EntityId> kinds, Ids products, int count, const string& what, bool atNight) {
  constexpr int MOST = 40;
  constexpr float READY = 15;  // health for a fight at night
  Note("hunts " + what);
  for (int i = 0; i < MOST && HasAny(products) < count; ++i) {
    // The night begins only with enough health; below 15 he rests by day first.
    if (atNight && Body().PlayerStats()->Health() < READY) {
      WaitForDay();
      Rest(READY);
    }
    WaitForNight(atNight);
    LookAfterHimself();
    Entity& prey = *SeekCreature(kinds, what);
    // LetBurn makes it day, so the next round has to bring the night back before he seeks again.
    atNight ? LetBurn(prey) : Kill(prey);
    PickUp();
  }
  Assert::IsTrue(HasAny(products) >= count, "The hunt for " + what + " gave too little");
}

// Ends with the first birth among the kinds. One try is to find two ready adults close together,
// feed both and wait for the number of young to grow.
void Survivor::Breed(std::initializer_list<std::pair<EntityId, ItemId>> kinds) {
  constexpr int WAYS = 24, LOOKS = 8, NEAR = 12 * 12;  // animals come little by little
  constexpr int MEALS = 6;
  const auto isReady = [](const Entity* creature) {
    const auto* living = dynamic_cast<const LivingCreature*>(creature);
    return living && living->IsAdult() && !living->IsInLove();
  };
  Note("breeds animals");
  // 24 places with 8 looks at each, so he walks on after every eighth.
  for (int i = 0; i < WAYS * LOOKS; ++i) {
    // A pair eats two meals. When no kind has that many left, he gathers seeds until he has 6,
    // enough for three pairs.
    if (std::ranges::none_of(kinds, [&](const auto& kind) { return Has(kind.second) >= 2; }))
      Gather({ItemId::Shrub}, {ItemId::Seeds}, MEALS, "seeds", 400);  // the food is gone, but no young was born
    if (i > 0 && i % LOOKS == 0) Wander();
    Wait(2);
    LookAfterHimself();
    for (auto [kind, food] : kinds) {
      const std::vector<Entity*> all = FindCreatures({kind});
      const auto children = [&, kind = kind] {
        return std::ranges::count_if(FindCreatures({kind}), [](const Entity* creature) {
          const auto* living = dynamic_cast<const LivingCreature*>(creature);
          return living && !living->IsAdult();
        });
      };
      for (size_t first = 0; first < all.size() && Has(food) >= 2; ++first) {
        // The partner is sought only behind the first one in the list, so that no pair is tested
        // twice and none is paired with itself.
        const auto mate = std::ranges::find_if(all.begin() + std::ptrdiff_t(first) + 1, all.end(), [&](Entity* other) {
          return isReady(all[first]) && isReady(other) &&
                 SquaredDistance(other->VoxelPosition(), all[first]->VoxelPosition()) < NEAR;
        });
        if (mate == all.end()) continue;
        const auto before = children();
        // Both references are made before the first meal, because feeding takes time and the
        // second animal may vanish meanwhile.
        for (const EntityRef<Entity>& one : {EntityRef<Entity>(all[first]), EntityRef<Entity>(*mate)}) {
          if (!one || Has(food) == 0) continue;
          Note("feeds a " + ToString(kind));
          Hold(food);
          UseOn(*one.Get());
        }
        for (int wait = 0; wait < 30 && children() == before; ++wait) {
          Wait(1);
          LookAfterHimself();  // something may attack him while he waits
        }
        if (children() > before) return;
        // After so long a wait the list is out of date, so the next round makes a new one.
        break;  // the animals have gone elsewhere
      }
    }
  }
  throw AssertionFailed("He has no luck: they have no young");
}

// Gives food until the creature has an owner. Null means that the food is gone or that 30 gifts
// were in vain.
Entity* Survivor::Tame(EntityId kind, ItemId food) {
  constexpr int GIFTS = 30;
  Note("tames " + ToString(kind));
  EntityRef<Entity> friendly;
  const auto isTame = [&] {
    const auto* living = dynamic_cast<const LivingCreature*>(friendly.Get());
    return living && living->HasOwner();
  };
  for (int i = 0; i < GIFTS && Has(food) > 0; ++i) {
    // A creature on a roof can hardly follow him, and one that has been hurt takes nothing.
    if (!friendly || IsAngry(*friendly.Get())) friendly = SeekCreature({kind}, ToString(kind), true);
    Hold(food);
    UseOn(*friendly.Get());
    if (isTame()) return friendly.Get();
  }
  return nullptr;
}

// The mood belongs to the controller, not to the body. A creature without a tameable one counts as
// calm.
bool Survivor::IsAngry(const Entity& creature) {
  const auto* living = dynamic_cast<const LivingCreature*>(&creature);
  const auto* brain = living ? dynamic_cast<const Tameable*>(living->Controller()) : nullptr;
  return brain && brain->IsAngry();
}

// False also for creatures that cannot sit at all.
bool Survivor::IsSitting(const Entity& pet) {
  const auto* living = dynamic_cast<const LivingCreature*>(&pet);
  const auto* brain = living ? dynamic_cast<const Tameable*>(living->Controller()) : nullptr;
  return brain && brain->IsSitting();
}

// Reads the state before each use and stops once it is the wanted one, for one use too many could
// undo it.
void Survivor::TellToSit(Entity& pet, bool sits) {
  const EntityRef<Entity> friendly(&pet);
  for (int i = 0; i < 4 && friendly && IsSitting(*friendly.Get()) != sits; ++i) UseOn(*friendly.Get());
  const bool listens = friendly && IsSitting(*friendly.Get()) == sits;
  // UseOn says nothing when it does not get at the pet, so this tells two failures apart:
  // something in the way, or a pet that was reached and did not obey.
  const bool isReached = Utils::IsActive(Paths::ACTION) && friendly && Body().EntitySelected() == friendly.Get();
  Assert::IsTrue(listens || isReached, "He has no luck: something stands between him and his friend");
  Assert::IsTrue(listens, "His friend does not listen to him");
}

// Asks only whether it has an owner, not who that is, within 16 blocks. The order is that of the
// entity list.
std::vector<Entity*> Survivor::Pets() const {
  constexpr int NEAR = 16 * 16;
  std::vector<Entity*> pets;
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (const auto* living = dynamic_cast<const LivingCreature*>(entity);
        living && living->HasOwner() && SquaredDistance(entity->VoxelPosition(), Feet()) < NEAR)
      pets.push_back(entity);
  return pets;
}

// Trades with somebody; false when he has walked on, or does not give it.
bool Survivor::TradeWith(Entity& trader, int bargain, ItemId goods) {
  Note("trades with a " + ToString(trader.Id()));
  UseOn(trader);
  Wait(0.3);
  const Panel* screen = UIManager::Instance().ActivePanel();
  // No trade screen means that the villager was not reached or did not open it; the caller then
  // goes on to the next.
  if (!screen || screen->Type() != PanelType::TradePanel) return false;
  const Engine::ObjectRef offer = Utils::GetObjectByIndexInParent("TradePanel/List/Content", bargain);
  _hands.Click(Engine::RectNode::Of(*offer).PixelRect().Center());
  if (!Utils::IsActive("TradePanel/Trade")) return false;  // a villager who goes home closes it
  // Counted just before the click, so that only what the trade brings makes it a success.
  const int before = Has(goods);                           // a finished task may have paid some
  ClickPart("TradePanel/Trade");
  Wait(0.3);
  const bool hasTraded = Has(goods) > before;
  CloseScreens();
  return hasTraded;
}

void Survivor::Trade(ItemId price, ItemId goods) {
  constexpr int VILLAGES = 8;
  std::vector<Vector3i> known;
  for (int i = 0; i < VILLAGES; ++i) {
    // Each village joins the known ones, so that the next round leads to another.
    known.push_back(GoToVillage(known));
    Wait(3);  // until villagers are there
    for (Entity* entity : FindCreatures({EntityId::Farmer, EntityId::Fisherman, EntityId::Shepherd, EntityId::Armorer,
                                         EntityId::WeaponSmith, EntityId::ToolSmith, EntityId::Butcher})) {
      const auto* living = dynamic_cast<const LivingCreature*>(entity);
      const auto* trader = living ? dynamic_cast<const Trader*>(living->Controller()) : nullptr;
      if (!trader) continue;
      const auto bargains = trader->GetBargains();
      const auto fitting = std::ranges::find_if(bargains, [&](const Bargain* bargain) {
        return bargain->IsContributeItem(*ItemSet::GetItemClone(price, 0)) &&
               bargain->GeneratedObtain()->ItemId == goods;
      });
      // The place of the bargain in the trader's list is also its row on the screen, so the index
      // is handed on. If the trade fails, he asks the next villager.
      if (fitting != bargains.end() && TradeWith(*entity, int(fitting - bargains.begin()), goods)) return;
    }
  }
  throw AssertionFailed("Nobody gives him " + ToString(goods) + " for " + ToString(price));
}

}  // namespace Qel::Quarvo::PlayTests
