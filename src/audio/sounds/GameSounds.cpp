// Which sound belongs to which event of the game.
#include <array>
#include <stdexcept>
#include <utility>

#include "audio/sounds/SoundManager.h"
#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "entities/Entity.h"
#include "helpers/game/EntityKinds.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::EntityId;

constexpr float DIG_INTERVAL = 0.3f, SWIM_INTERVAL = 1;  // s
constexpr float STEP_VOLUME = 0.2f, DIG_VOLUME = 0.5f;

// Names of sounds by the number of the block's sound kind. Null: no sound.
using Table = std::array<const char*, 14>;
// The names stand in the order of the kinds' numbers, so moving one changes the sound of other
// blocks. A name may serve several kinds: here 0 and 8 share one.
constexpr Table STEPS = {"LeavesStep", "GrassStep",  "GravelStep", "LadderStep", "SandStep", "SnowStep", "StoneStep",
                         "WoodStep",   "LeavesStep", nullptr,      nullptr,      "WoolStep", nullptr,    "SlimeStep"};
constexpr Table DIGS = {nullptr,   "GrassDig",  "GravelDig", "WoodDig",  "SandDig", "SnowDig", "StoneDig",
                        "WoodDig", "LeavesDig", "IceDig",    "StoneDig", "WoolDig", nullptr,   "SlimeDig"};
// Thirteen names for fourteen places: the last place has no initializer and is null, so kind 13 is
// silent, as is kind 11.
constexpr Table BUILT = {"CommonBuilt", "LilipadBuilt", "WoodBuilt",  "CommonBuilt", "SandBuilt",
                         "SolidBuilt",  "GlassBuilt",   "GrassBuilt", "BarsBuilt",   "SpawnerBuilt",
                         "AnvilBuilt",  nullptr,        "SlimeBuilt"};
// Kinds 9 to 13 have no initializer and are null, silent like kind 7.
constexpr Table DESTROYED = {"CommonDestroyed", "GlassDestroyed", "PumpkingDestroyed",
                             "WoolDestroyed",   "SandDestroyed",  "SolidDestroyed",
                             "GrassDestroyed",  nullptr,          "SlimeDestroyed"};

// A kind outside the table gives null instead of a read past its end. In DIGS kind 3 gives
// "WoodDig" and kind 14 gives null, which PlayRandomSound takes as no sound.
template <class Kind>
const char* Choose(const Table& table, Kind kind) {
  return size_t(kind) < table.size() ? table[size_t(kind)] : nullptr;
}

// The sound of a mount's step. Null: the mount has none of its own.
const char* RidingSound(BlockData ground, const Entity* vehicle, bool fast) {
  if (!vehicle) return nullptr;
  switch (vehicle->Id()) {
    case EntityId::Pig:
      return fast ? "RidingPigFast" : "RidingPig";
    case EntityId::Horse:
      return fast ? "RidingHorseFast" : "RidingHorse";
    case EntityId::Boat:
      // Away from flowing water a boat has no sound of its own, and PlayStep falls back to the
      // step sound of the block.
      return ground.ItemId() == ItemId::Flowing_Water ? "RidingBoat" : nullptr;
    default:
      return nullptr;
  }
}

// Only pistons have different names for on and off. The others share one name, and
// PlayRedstoneMechanismSound tells the states apart by pitch.
const char* MechanismSound(ItemId id, bool isOn) {
  switch (id) {
    case ItemId::Piston:
    case ItemId::Piston_Head:
    case ItemId::Piston_Extension:
      return isOn ? "PistonActivated" : "PistonDeactivated";
    case ItemId::Lever:
    case ItemId::Redstone_Repeater_inactive:
    case ItemId::Redstone_Repeater_active:
    case ItemId::Tripwire_Hook:
    case ItemId::Redstone_Comparator:
      return "LeverClip";
    case ItemId::Stone_Pressure_Plate:
    case ItemId::Wooden_Pressure_Plate:
    case ItemId::Weighted_Pressure_Plate_Light:
    case ItemId::Weighted_Pressure_Plate_Heavy:
      return "PressurePlateClip";
    case ItemId::Stone_Button:
    case ItemId::Wooden_Button:
      return "ButtonClip";
    default:
      return nullptr;
  }
}

}  // namespace

// --- The player

void SoundManager::PlayJump(Engine::Vec3 p) { PlayRandomSound("JumpStart", p, {}); }

void SoundManager::PlayPain(Engine::Vec3 p) {
  PlayAudioClip(_container.GameSettings()->Gender() == 1 ? "ManPain" : "WomanPain", p, {});
}

AudioSourceDataHandler SoundManager::PlayEat(Engine::Vec3 p, FoodType foodType) {
  constexpr float PAUSE = 0.2f;
  if (foodType != FoodType::Eatable && foodType != FoodType::Drinkable) throw std::out_of_range("foodType");
  // The loop has no end of its own, so the caller needs the returned handler to get at the sound
  // and stop it.
  return PlayAudioClip(foodType == FoodType::Eatable ? "Eat" : "DrinkPotion", p, {.IsLoop = true, .LoopDelay = PAUSE});
}

void SoundManager::PlayStep(BlockData ground, Engine::Vec3 p, Entity* vehicle, bool fast) {
  // Passed on as the variant's index, so steps go through the variants in turn instead of drawing
  // one. PlaySwimming uses the same counter, and riding steps advance it too.
  ++_stepIndex;
  // A mount's own sound replaces that of the ground.
  if (const char* riding = RidingSound(ground, vehicle, fast)) {
    PlayAudioClip(riding, p, {.PitchSpread = 0.1f});
    return;
  }
  const char* type = nullptr;
  // On foot, or in a boat without a sound of its own, the ground decides. Carts roll on any block.
  // For other vehicles the type stays null and nothing is heard.
  if (!vehicle || vehicle->Id() == EntityId::Boat)
    type = Choose(STEPS, ground.Block().SoundStepBlock());
  else if (IsCart(vehicle->Id()))
    type = "CartRolling";
  PlayRandomSound(type, p, {.Index = _stepIndex, .Volume = STEP_VOLUME});
}

float SoundManager::GetStepCycleLength(BlockData ground, Entity* vehicle, bool fast) {
  // Find loads the bundle too, but is not reached on foot, so loading is started here for that
  // case.
  _bundle.Load();
  // A riding sound sets the pace by the length of its clip, so that the next step can begin as
  // this one ends. If the clip is not there yet, the fixed lengths below apply.
  if (const char* riding = RidingSound(ground, vehicle, fast))
    if (SoundMapValue* sound = Find(riding); sound && sound->AudioClip()) return sound->AudioClip()->Length;
  return vehicle && vehicle->Id() == EntityId::Boat ? 1 : 0.4f;
}

void SoundManager::PlaySwimming(Engine::Vec3 p) {
  // After a sound at 12.0 a call at 12.7 is dropped, and one at 13.0 plays.
  if (Time - _lastSwimSoundTime < SWIM_INTERVAL) return;
  // Set before the sound is asked for, so a sound that is refused also uses up its interval.
  _lastSwimSoundTime = Time;
  PlayRandomSound("Swimming", p, {.Index = ++_stepIndex, .Volume = STEP_VOLUME});
}

// --- Blocks

void SoundManager::PlaySingleDig(const Block& block, Engine::Vec3 p) {
  PlayRandomSound(Choose(DIGS, block.SoundWhenBlockIsDug()), p, {.Volume = DIG_VOLUME});
}

void SoundManager::PlayDig(const Block& block, Engine::Vec3 p) { _digTask.Start(&block, p); }

// The loop has no exit: it sounds at once, then every 0.3 s, until its task is stopped or disposed
// of. The block is held by pointer and must outlive the digging.
Engine::Routine SoundManager::Dig(const Block* block, Engine::Vec3 p) {
  for (;;) {
    PlaySingleDig(*block, p);
    co_await Engine::Seconds(DIG_INTERVAL);
  }
}

void SoundManager::PlayBlockBuilt(const Block& block, Engine::Vec3 p) {
  PlayRandomSound(Choose(BUILT, block.SoundWhenBlockIsBuilt()), p, {});
}

void SoundManager::PlayBlockBuilt(Engine::Vec3 p, ItemId itemId, uint8_t decorId) {
  PlayBlockBuilt(BlockSet::GetBlock(itemId, decorId), p);
}

void SoundManager::PlayBlockDestroyed(const Block& block, Engine::Vec3 p) {
  const SoundDestroyBlockType kind = block.SoundWhenBlockIsDestroyed();
  const bool isPlain = kind == SoundDestroyBlockType::Default;  // the default sound plays an octave higher
  // GetRndPitch gives 0.7 to 1.3 here, so the sum lies between 1.7 and 2.3, around double speed.
  // For other kinds -1 tells PlayRandomSound to draw the pitch itself.
  PlayRandomSound(Choose(DESTROYED, kind), p, {.Pitch = isPlain ? GetRndPitch(0.6f, 1) + 1 : -1});
}

void SoundManager::PlayRedstoneMechanismSound(ItemId itemId, Engine::Vec3 p, bool state) {
  // The spread reaches 0.1 to either side: switching on gives a pitch of 0.9 to 1.1, switching off
  // a lower one of 0.6 to 0.8. An item without a name in MechanismSound is silent.
  if (const char* type = MechanismSound(itemId, state))
    PlayAudioClip(type, p, {.Pitch = state ? 1 : 0.7f, .PitchSpread = 0.2f});
}

// --- Liquids and projectiles

void SoundManager::PlayPoorWater(Engine::Vec3 p, ItemId itemId) {
  // Two items count as lava. Potions are poured as water, and an item outside both groups makes no
  // sound.
  const bool isLava = itemId == ItemId::Flowing_Lava || itemId == ItemId::Lava_Bucket;
  if (isLava || itemId == ItemId::Flowing_Water || itemId == ItemId::Water_Bucket || itemId == ItemId::Potion ||
      itemId == ItemId::Splash_Potion)
    PlayAudioClip(isLava ? "PoorLava" : "PoorWater", p, {.PitchSpread = 0.3f});
}

void SoundManager::PlayScoopWater(Engine::Vec3 p, ItemId itemId) {
  const bool isLava = itemId == ItemId::Flowing_Lava || itemId == ItemId::Lava_Bucket;
  // Differs from pouring in its containers: a glass bottle can scoop water, while potions are not
  // in this list.
  if (isLava || itemId == ItemId::Flowing_Water || itemId == ItemId::Water_Bucket || itemId == ItemId::Glass_Bottle)
    PlayAudioClip(isLava ? "ScoopLava" : "ScoopWater", p, {.PitchSpread = 0.3f});
}

void SoundManager::PlayProjectileShoot(Engine::Vec3 p, ItemId projectile) {
  constexpr std::pair<ItemId, const char*> SOUNDS[] = {
      {ItemId::Arrow, "BowShoot"}, {ItemId::Snowball, "SnowballShoot"},    {ItemId::Ender_Pearl, "SnowballShoot"},
      {ItemId::Egg, "EggShoot"},   {ItemId::Splash_Potion, "PotionShoot"}, {ItemId::Bobber, "CastABait"}};
  // The items in the list are distinct, so at most one sound plays, and none for an item that is
  // not listed.
  for (const auto& [id, type] : SOUNDS)
    if (id == projectile) PlayAudioClip(type, p, {.PitchSpread = 0.3f});
}

void SoundManager::PlayProjectileHit(Engine::Vec3 p, ItemId projectile) {
  if (projectile == ItemId::Arrow || projectile == ItemId::Ender_Pearl)
    PlayAudioClip(projectile == ItemId::Arrow ? "Arrow" : "EndermanTp", p, {.PitchSpread = 0.15f});
}

}  // namespace Qel::Quarvo
