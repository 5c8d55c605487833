/*
 * Holds what potions, worn armour and the held item do to one creature, so that the getters can
 * answer at once. AddPotion applies a potion and lists it, OnTick runs the listed ones and takes
 * out those that ended, and the values they report through the Update methods are filed under the
 * potion they came from. Armour and held item arrive by events, and each such change rebuilds
 * _worn or _hand from nothing, so nothing of the former item lingers there. Both feed one list of
 * items with Mending. Dispose undoes everything while the owner is still known.
 */
#include "entities/effects/EffectManager.h"

#include <algorithm>
#include <unordered_set>

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using ItemPtr = std::shared_ptr<Item>;

namespace {

// The water that the fields around a place live on: for each piece of farmland the nearest, and what feeds that. Under
// ice they would dry up, and lose what grows on them.
std::unordered_set<Vector3i> WaterOfFields(const IWorld& world, DimensionType dimension, Vector3i center, int radius) {
  constexpr int REACH = FarmlandUpdating::REACH;
  std::unordered_set<Vector3i> kept;
  // The set may rehash while it grows, so the search upstream walks this list by index instead.
  std::vector<Vector3i> found;  // the same, in the order in which it was found
  const auto keep = [&](Vector3i place) {
    // The result tells whether water is there, not whether it is new: a second field that meets
    // water already kept must end its search there too.
    if (world.GetBlock(dimension, place).ItemId() != ItemId::Flowing_Water) return false;
    if (kept.insert(place).second) found.push_back(place);
    return true;
  };
  const auto keepNearest = [&](Vector3i field) {
    bool isFound = false;
    // Looks at square rings, the nearest first. Where x is on the edge z runs through all values,
    // otherwise it jumps from -ring to ring, so ring 2 has 5 + 3 * 2 + 5 = 16 columns. A ring is
    // finished even after a find, so all water at the nearest distance is kept.
    for (int ring = 1; ring <= REACH && !isFound; ++ring)
      for (int x = -ring; x <= ring; ++x)
        for (int z = -ring; z <= ring; z += std::abs(x) == ring ? 1 : 2 * ring)
          for (int y = -1; y <= 1; ++y) isFound |= keep(field + Vector3i(x, y, z));
  };
  // Water at the rim of the frozen square can serve a field up to REACH further out, so fields are
  // sought that much beyond it.
  const int far = radius + REACH;
  for (int x = -far; x <= far; ++x)
    for (int z = -far; z <= far; ++z)
      for (int y = -1; y <= 1; ++y)
        if (const Vector3i place = center + Vector3i(x, y, z);
            world.GetBlock(dimension, place).ItemId() == ItemId::Farmland)
          keepNearest(place);
  // The list grows during the loop, as keep appends what it finds. It still ends, because a place
  // enters the set only once. The place is copied out first, since an append may move the vector's
  // storage.
  for (size_t i = 0; i < found.size(); ++i) {  // streams come from where the water stands higher
    const Vector3i place = found[i];
    const int height = world.GetBlock(dimension, place).GetHeight();
    keep(place + Vector3i::Up);
    for (const Vector3i side : {Vector3i(1, 0, 0), Vector3i(-1, 0, 0), Vector3i(0, 0, 1), Vector3i(0, 0, -1)})
      if (world.GetBlock(dimension, place + side).GetHeight() > height) keep(place + side);
  }
  return kept;
}

}  // namespace

// --- Life

void EffectManager::Init() {
  // The exchange sets the flag and tells its former value, so a second call subscribes nothing
  // twice. Without an owner the flag stays unset.
  if (!_owner || std::exchange(_isInited, true)) return;
  if (auto* player = dynamic_cast<PlayerMob*>(_owner))
    _subscriptions.Add<&EffectManager::OnItemInHandChanged>(player->PlayerController().OnItemInHandChange, this);
  if (IArmor* armor = _owner->Armor()) _subscriptions.Add<&EffectManager::OnArmorChange>(armor->OnArmorEquip, this);
  // Held apart from _subscriptions, because OnWorldBuilded drops this one alone after its first
  // call.
  _untilBuilt.Add<&EffectManager::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

// The order matters: the effects are taken back first, since that still needs _owner, for instance
// to detach the frost walker's handler. _owner is cleared last, and marks the manager as disposed,
// so a second call, as from the destructor, returns at once.
void EffectManager::Dispose() {
  if (!_owner) return;
  ResetAllEffects();
  _isInited = false;
  _subscriptions.Clear();
  _untilBuilt.Clear();
  _owner = nullptr;
}

void EffectManager::OnWorldBuilded() {  // a player who was saved while he burnt burns on
  _untilBuilt.Clear();
  if (auto* player = dynamic_cast<PlayerMob*>(_owner))
    if (const int duration = player->PlayerController().PlayerData().FireDuration; duration > 0)
      _owner->SetFire(duration);
}

// A potion that has ended is announced in the tick after. One may kill its bearer, and so end all others in the middle.
void EffectManager::OnTick(int64_t tick) {
  // The index moves on only when nothing was erased, as the next potion slides into the freed
  // place. The pointer is copied, for the erase would otherwise take away what the event below
  // still passes on.
  for (size_t i = 0; i < _potions.size();) {
    const PotionPtr potion = _potions[i];
    if (!potion->Disposed()) {
      ++i;
      continue;
    }
    _potions.erase(_potions.begin() + ptrdiff_t(i));
    PotionEffectChanged.Raise(*potion, false, int(_potions.size()));
    // A weaker potion that was pushed aside comes back with the time it has left. It goes through
    // AddPotion like a new one, so it may be refused, and its values are reported afresh.
    if (const PotionPtr& rest = potion->Interrupted; rest && rest->Duration > 0)
      AddPotion(PotionSet::GetPotion(rest->PotionType, rest->Lvl, false, rest->Duration, rest->FullDuration,
                                     rest->IsStatusEffect));
  }
  // The size is read anew at each step, since a tick can empty the list. The copied pointer keeps
  // the potion alive until its own tick has returned.
  for (size_t i = 0; i < _potions.size(); ++i) {
    const PotionPtr potion = _potions[i];
    if (potion->Disposed()) continue;
    potion->Tick(tick);
    // A potion pushed aside does not tick, but its time runs on. With 900 ticks left when a
    // stronger one of 300 begins, it returns with about 600.
    if (potion->Interrupted) --potion->Interrupted->Duration;
  }
}

void EffectManager::ResetAllEffects() {
  ResetArmorEffects();
  ResetWeaponEffects();
  ResetPotionEffects(true);
  ResetMendingItems();
}

void EffectManager::ResetArmorEffects() {
  // Emptying _worn alone would leave the position handler attached, because _isFrostWaking, not
  // the radius, records that.
  SetFrostWalker(0);
  _worn = {};
}

void EffectManager::ResetPotionEffects(bool isDestroyPotions) {
  // The list is emptied before any potion ends, so whatever DestroyPotion or a listener does to
  // _potions cannot disturb the loop. The local copy also keeps the potions alive until the sets
  // below, which hold bare pointers to them, are cleared.
  const std::vector<PotionPtr> potions = std::exchange(_potions, {});
  if (isDestroyPotions) {
    // Listeners hear how many remain: with three potions the events carry 2, 1 and 0.
    int left = int(potions.size());
    for (const PotionPtr& potion : potions) {
      potion->DestroyPotion();
      PotionEffectChanged.Raise(*potion, false, --left);
    }
  }
  for (Values* values : {&_percentSpeedBoostSet, &_percentSpeedReducingSet, &_jumpBoostSet,
                         &_percentFallDamageReducingSet, &_hasteFactors})
    values->clear();
  for (Flags* flags : {&_fireResistances, &_invisibles, &_oxygenConsumptionStops, &_nightVisions}) flags->clear();
}

// --- Potions

// Potions of the plain (0) and the longer (1) level are equally strong.
static int StrengthOf(const Potion& potion) { return potion.Lvl == 1 ? 0 : potion.Lvl; }

// One potion of each type works: the strongest, and of equal ones that which lasts longest.
bool EffectManager::AddPotion(PotionPtr potion) {
  auto* owner = dynamic_cast<LivingCreature*>(_owner);
  if (!potion || !owner || !RulesOf(_container).EffectsWork) return false;
  // At most one potion of a type is listed, so the first match is the only one. It may have ended
  // already and just wait for the next OnTick.
  const auto same = std::ranges::find(_potions, potion->PotionType, [](const PotionPtr& p) { return p->PotionType; });
  if (same != _potions.end()) {
    const PotionPtr old = *same;
    const int more = StrengthOf(*potion) - StrengthOf(*old);
    // Levels 0 and 1 count as equal, so between them the time decides, and with equal time the new
    // one wins. Level 0 against a lasting level 2 gives more = -2 and is refused. An ended potion
    // refuses nothing.
    if (!old->Disposed() && (more < 0 || (more == 0 && potion->Duration < old->Duration))) return false;
    // A stronger newcomer sets the old potion itself aside. An equal one outlasts the old, so only
    // what the old had set aside is handed on, and the same holds if the old has ended. It is
    // worth keeping only if it lasts longer than the newcomer.
    const PotionPtr& rest = more == 0 || old->Disposed() ? old->Interrupted : old;
    if (rest && rest->Duration > potion->Duration) potion->Interrupted = rest;
    _potions.erase(same);
    // The old potion takes back its values before the new one reports its own. Its end is
    // announced here, since OnTick will not find it in the list any more.
    if (!old->Disposed()) old->DestroyPotion();
    PotionEffectChanged.Raise(*old, false, int(_potions.size()));
  }
  potion->Apply(*owner);
  // An instant potion has done its work in Apply, and Apply may also have ended the potion at
  // once. Either counts as accepted, but is never listed and raises no event of a beginning.
  if (potion->Disposed() || potion->IsInstant) return true;
  _potions.push_back(potion);
  PotionEffectChanged.Raise(*potion, true, int(_potions.size()));
  return true;
}

void EffectManager::AddFood(const Item& item) {
  // Each effect stands on its own: if one is refused because a stronger one lasts, the others are
  // still tried.
  for (const PotionPtr& effect : PotionSet::GetFood(item.ItemId)) AddPotion(effect);
}

float EffectManager::Largest(const Values& values) {
  // The first value replaces the 0, so a set with only negative values yields the largest of them.
  // An empty set yields 0.
  float largest = 0;
  bool isFirst = true;
  for (const auto& [potion, value] : values) largest = std::exchange(isFirst, false) ? value : std::max(largest, value);
  return largest;
}

// Called with +20 when a potion begins and -20 when it ends, the sum returns to 0 and the entry
// goes. That must happen, because the key is a bare pointer that would outlive its potion.
void EffectManager::Add(Values& values, const Potion& potion, float value) {
  const auto found = std::ranges::find(values, &potion, &Values::value_type::first);
  if (found == values.end())
    values.emplace_back(&potion, value);
  else if ((found->second += value) <= 0)
    values.erase(found);
}

void EffectManager::Set(Flags& flags, const Potion& potion, bool isOn) {
  // Erased first in either case, so a potion that reports twice is still listed once and a single
  // call turns it off.
  std::erase(flags, &potion);
  if (isOn) flags.push_back(&potion);
}

float EffectManager::HasteFactor() const {
  // Smaller means faster digging, so the best factor wins. The first value replaces the 1, so that
  // a lone 1.5 slows digging; 1.5 together with 0.8 gives 0.8.
  float smallest = 1;
  bool isFirst = true;
  for (const auto& [potion, value] : _hasteFactors)
    smallest = std::exchange(isFirst, false) ? value : std::min(smallest, value);
  return smallest;
}

void EffectManager::UpdateMeleeDamageBoost(float boost) {
  // A plain sum over potions, unlike the sets where the largest counts. The floor of 0 catches
  // rounding when the parts are subtracted again.
  _meleeDamageBoost = std::max(0.0f, _meleeDamageBoost + boost);
}

void EffectManager::UpdateMeleeDamageRedusing(float decrease) {
  _meleeDamageReducing = std::max(0.0f, _meleeDamageReducing + decrease);
}

void EffectManager::UpdateLeaping(const Potion& potion, float jumpBoost, float fallDamageReducing) {
  Add(_jumpBoostSet, potion, jumpBoost);
  Add(_percentFallDamageReducingSet, potion, fallDamageReducing);
}

void EffectManager::UpdateInvisibility(const Potion& potion, bool isInvisible) {
  auto* owner = dynamic_cast<LivingCreature*>(_owner);
  if (!owner) return;
  // The owner is told only when the answer changes as a whole: if one of two invisibility potions
  // ends, the other still hides it and no call is made.
  const bool was = IsInvisible();
  Set(_invisibles, potion, isInvisible);
  if (was != IsInvisible()) owner->InvisiblityChanged();
}

void EffectManager::UpdateWaterBreathing(const Potion& potion, float visibilityBoost, bool isStopOxygenConsumption) {
  _underwaterVisibilityBoost = std::max(0.0f, _underwaterVisibilityBoost + visibilityBoost);
  Set(_oxygenConsumptionStops, potion, isStopOxygenConsumption);
}

// --- Worn armour

void EffectManager::OnArmorChange(const ItemPtr& old, const ItemPtr& current, bool, bool) {
  UpdateArmor(old, current, {});
}

void EffectManager::UpdateArmor(const ItemPtr& old, const ItemPtr& current,
                                std::span<const EnchantmentType> enchantments) {
  if (!_owner) return;
  // Rebuilt from what the armour holds at this moment, so the change must already be in place when
  // this is called. A list of enchantments limits the rebuild too: what is not in it counts as
  // absent from all pieces.
  _worn = {};
  if (const IArmor* armor = _owner->Armor())
    for (const ItemPtr& item : armor->ArmorItems())
      if (item) AddWorn(*item, enchantments);
  SetFrostWalker(_worn.FrostWalkerRadius);
  RemoveMending(old);  // else it would eat experience wherever it lies
  if (!current) return;
  for (const auto& enchantment : current->ItemProperties.Enchantment.Enchantments) {
    if (!enchantments.empty() && !std::ranges::count(enchantments, enchantment.EnchantmentType)) continue;
    // Level 1 gives 1 - (20 + 60) / 100 = 0.2, level 3 gives 0.3. The chance is stored in the item
    // itself, so only the new piece needs it.
    if (enchantment.EnchantmentType == EnchantmentType::Unbreaking)
      current->ItemProperties.Armor.UnbreakingChance =
          1 - (40.0f / float(enchantment.Level + 1) + 60) / 100;  // chance that a hit costs no durability
    if (enchantment.EnchantmentType == EnchantmentType::Mending) AddMending(current);
  }
}

// Protections add up over the pieces, while for burning time, respiration, depth strider and frost
// walker the best piece counts alone. Thorns keeps one chance for each piece, so that each can be
// drawn by itself.
void EffectManager::AddWorn(const Item& item, std::span<const EnchantmentType> enchantments) {
  for (const auto& enchantment : item.ItemProperties.Enchantment.Enchantments) {
    if (!enchantments.empty() && !std::ranges::count(enchantments, enchantment.EnchantmentType)) continue;
    const int level = enchantment.Level;
    switch (enchantment.EnchantmentType) {
      case EnchantmentType::Protection:
        _worn.AllProtection += level;
        break;
      case EnchantmentType::FireProtection:
        _worn.FireProtection += 2 * level;
        _worn.BurningTimeReduction = std::max(_worn.BurningTimeReduction, 15 * level);
        break;
      case EnchantmentType::FeatherFalling:
        _worn.FallingProtection += 3 * level;
        break;
      case EnchantmentType::BlastProtection:
        _worn.BlastProtection += 2 * level;
        break;
      case EnchantmentType::ProjectileProtection:
        _worn.ProjectileProtection += 2 * level;
        break;
      case EnchantmentType::Respiration:
        _worn.Respiration = std::max(_worn.Respiration, std::clamp(level, 0, 3));
        break;
      case EnchantmentType::AquaAffinity:
        _worn.AquaAffinity = true;
        break;
      case EnchantmentType::Thorns:
        _worn.ThornsChances.push_back(0.15f * float(level));
        break;
      case EnchantmentType::DepthStrider:
        _worn.DepthStrider = std::max(_worn.DepthStrider, std::clamp(level, 0, 3));
        break;
      case EnchantmentType::FrostWalker:
        // Level 1 gives 3 blocks to each side, level 2 gives 4.
        _worn.FrostWalkerRadius = std::max(_worn.FrostWalkerRadius, level + 2);
        break;
      default:
        break;
    }
  }
}

// General protection counts against every type, the special one only against its own. Four pieces
// with Protection 4 give 16; FeatherFalling 4 adds 12 against a fall, and the 28 is cut to MaxEpf.
int EffectManager::GetEnchantmentProtectionFactor(DamageType type) const {
  int factor = _worn.AllProtection;
  switch (type) {
    case DamageType::Fire:
    case DamageType::Lava:
    case DamageType::AfterBurning:
      factor += _worn.FireProtection;
      break;
    case DamageType::Blast:
    case DamageType::RocketBlast:
      factor += _worn.BlastProtection;
      break;
    case DamageType::Skeleton:
    case DamageType::PlayerProjectile:
      factor += _worn.ProjectileProtection;
      break;
    case DamageType::Falling:
      factor += _worn.FallingProtection;
      break;
    default:
      break;
  }
  return std::clamp(factor, 0, MaxEpf);
}

void EffectManager::SetFrostWalker(int radius) {
  // Stored before the early return, so a change from 3 to 4 takes effect although the handler
  // stays attached.
  _worn.FrostWalkerRadius = radius;
  if (!_owner || _isFrostWaking == (radius != 0)) return;
  _isFrostWaking = radius != 0;
  // Bound from the same method and object for both cases, so that Remove can find what Add put in.
  const auto handler = Delegate<Vector3i>::Bind<&EffectManager::OnEntityPositionChanged>(this);
  _isFrostWaking ? _owner->OnEntityWorldPosChange.Add(handler) : _owner->OnEntityWorldPosChange.Remove(handler);
}

void EffectManager::OnEntityPositionChanged(Vector3i) {
  const int radius = _worn.FrostWalkerRadius;
  if (!_owner || radius <= 0 || _owner->InSoarState()) return;
  // A rider freezes the water under the vehicle, whose position counts instead of his own.
  const Vector3i center = _owner->Vehicle() ? _owner->Vehicle()->Entity().VoxelPosition() : _owner->VoxelPosition();
  const DimensionType dimension = _owner->Dimension();
  IWorld& world = *_container.World();
  std::vector<BlockDataPosition> water;
  for (int x = -radius; x <= radius; ++x)
    for (int z = -radius; z <= radius; ++z) {
      // One layer below the feet, over the full square: radius 3 looks at 49 places. Places
      // without a chunk are skipped.
      const BlockDataPosition place = world.GetBlockDataPosition(dimension, center + Vector3i(x, -1, z));
      if (place.Chunk && place.BlockData().ItemId() == ItemId::Flowing_Water) water.push_back(place);
    }
  // Leaves before the search for fields, which reads far more blocks than the square itself.
  if (water.empty()) return;
  const auto kept = WaterOfFields(world, dimension, center + Vector3i::Down, radius);
  std::erase_if(water, [&](const BlockDataPosition& place) { return kept.contains(place.WorldPos); });
  EvolvedBlocks frozen;
  for (const BlockDataPosition& place : water)
    IWorld::AddUpdatedBlock(frozen, BlockChangedData(BlockChangedDataItem(place, BlockData(ItemId::Ice, 0))));
  if (!water.empty()) world.UpdateBlockWithRender(frozen, true, true);
}

// --- The held item

void EffectManager::OnItemInHandChanged(const ItemPtr& old, const ItemPtr& current) {
  // The old item leaves the Mending list here, as UpdateItemInHand knows only the new one.
  RemoveMending(old);
  UpdateItemInHand(current);
}

void EffectManager::UpdateItemInHand(const ItemPtr& item) {
  _hand = {};
  // A book carries its enchantments for another item and gains nothing from them in the hand.
  if (!item || item->ItemId == ItemId::Enchanted_Book) return;
  ItemProperties& properties = item->ItemProperties;
  for (const auto& enchantment : std::vector(properties.Enchantment.Enchantments)) {
    const int level = enchantment.Level;
    const auto l = float(level);
    switch (enchantment.EnchantmentType) {
      case EnchantmentType::Sharpness:
        // Level 1 gives 1, level 5 gives 3.
        _hand.PureDamage = 1 + (l - 1) * 0.5f;
        break;
      case EnchantmentType::Smite:
        _hand.UndeadDamage = 2.5f * l;
        break;
      case EnchantmentType::BaneOfArthropods:
        _hand.ArthropodsDamage = 2.5f * l;
        break;
      case EnchantmentType::Knockback:
        _hand.KnockBack = 3 * level;
        break;
      case EnchantmentType::Punch:
        // Shares its field with Knockback, so if an item had both, the later in its list would
        // win.
        _hand.KnockBack = 4 * level;
        break;
      case EnchantmentType::FireAspect:
        _hand.FireTicks = 80 * level;
        break;
      case EnchantmentType::Flame:
        _hand.FireArrowTicks = 100 * level;
        break;
      case EnchantmentType::Looting:
        _hand.CommonDrop = level;
        // Level 3 gives 3 / 4 = 0.75 here, and 0.03 for the two rare chances below.
        _hand.UncommonDrop = l / (l + 1);
        _hand.RareDrop = _hand.EquipmentDrop = 0.01f * l;
        break;
      case EnchantmentType::Efficiency:
        _hand.DigMultiplayer = level * level + 1;
        break;
      case EnchantmentType::SilkTouch:
        _hand.SilkTouchEnabled = true;
        break;
      case EnchantmentType::Fortune:
        _hand.FortuneLvl = level;
        break;
      case EnchantmentType::Power:
        _hand.BowDamage = (l + 1) * 0.25f;
        break;
      case EnchantmentType::Infinity:
        _hand.InfinityEnabled = true;
        break;
      case EnchantmentType::Impaler:
        _hand.ImpalerDamage = 0.15f * l;
        break;
      case EnchantmentType::Mending:
        AddMending(item);
        break;
      case EnchantmentType::Unbreaking: {
        // Level 1 gives 0.5, level 3 gives 0.75. It is written to the first matching kind only, so
        // what counts as a tool does not get it as a weapon.
        const float chance = 1 - 1 / (l + 1);  // chance that a use costs no durability
        if (properties.Tool.ToolType != ToolType::None)
          properties.Tool.UnbreakingChance = chance;
        else if (properties.Weapon.WeaponType != WeaponType::None)
          properties.Weapon.UnbreakingChance = chance;
        else if (properties.Armor.ArmorType == ArmorType::Shield)
          properties.Armor.UnbreakingChance = chance;
        break;
      }
      default:
        break;
    }
  }
}

int EffectManager::FortuneMultiplyer() const {
  // One draw decides between all outcomes, so the limits are cumulative. Level 3 gives 4, 3 and 2
  // with a chance of a fifth each and 1 otherwise, on average 2.2.
  const float draw = Core::RandomManager::NextFloat();
  switch (_hand.FortuneLvl) {
    case 1:
      return draw <= 0.33f ? 2 : 1;
    case 2:
      return draw <= 0.25f ? 3 : draw <= 0.5f ? 2 : 1;
    case 3:
      return draw <= 0.2f ? 4 : draw <= 0.4f ? 3 : draw <= 0.6f ? 2 : 1;
    default:
      return 1;
  }
}

// --- Mending

// Of two items of one kind the worn one is mended. One that is only held gives way to the piece that follows it.
void EffectManager::AddMending(const ItemPtr& item) {
  if (!item) return;
  const auto same = std::ranges::find(_mendingItems, item->ItemId, [](const ItemPtr& i) { return i->ItemId; });
  if (same == _mendingItems.end()) return _mendingItems.push_back(item);
  const IArmor* armor = _owner->Armor();
  if (!armor || !std::ranges::count(armor->ArmorItems(), *same)) *same = item;
}

// Null removes nothing, since AddMending lets no null into the list.
void EffectManager::RemoveMending(const ItemPtr& item) { std::erase(_mendingItems, item); }

bool EffectManager::ApplyMending(int expCount) {
  if (_mendingItems.empty()) return false;
  // One item is drawn, and if it is whole the experience is refused without a second draw.
  const ItemPtr item = _mendingItems[size_t(Core::RandomManager::Next(int(_mendingItems.size())))];
  const float left = item->ItemProperties.Durability(), whole = item->ItemProperties.MaxDurability();
  if (left >= whole) return false;
  // Two points of durability for each point of experience: 100 of 250 and 5 experience give 110.
  // What exceeds the whole is lost.
  item->SetDurability(std::min(left + 2 * float(expCount), whole));
  return true;
}

bool EffectManager::CanDrop(const Item& item) const {
  return !item.ItemProperties.Enchantment.Contains(EnchantmentType::VanishingCurse);
}

}  // namespace Qel::Quarvo
