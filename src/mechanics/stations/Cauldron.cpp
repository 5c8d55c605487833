/*
 * Keeps a cauldron's level, colour and potion, and carries out what taps, rain and creatures
 * standing in it do to them. Use picks the action by item, and the actions change the contents
 * through Set, directly or by way of Init. Set also writes the block and tells other devices. It
 * reads the potion fields on the way, so these have to be right before it runs. Liquids that do
 * not match empty the cauldron instead of mixing. Ticks arrive only while it is registered and
 * holds no potion.
 */
#include "mechanics/stations/Cauldron.h"

#include <algorithm>

#include "blocks/Is.h"
#include "entities/DamageableEntity.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/potions/Potion.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Potions with a variant below FIRST_REAL_POTION tip no arrows.
constexpr int FIRST_REAL_POTION = 5, BURNING_TICKS = 100;

// AddPotion refuses these three, and the bottle stays as it is.
bool IsBasePotion(KitloCore::PotionType type) {
  return type == PotionType::Akward || type == PotionType::Thick || type == PotionType::Mundane;
}

}  // namespace

Cauldron::Cauldron(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData,
                   const std::string&)
    : ITileEntity(dimension, worldPos), _container(container) {}

// Level and colour change only here. An unregistered cauldron, such as one being loaded, stops
// after StateChanged and neither sends anything nor touches the world.
void Cauldron::Set(uint8_t level, uint8_t color) {
  _level = std::min(level, MAX_LEVEL);
  _color = color;
  StateChanged.Raise(*this);
  if (!IsRegistered()) return;
  ListenToTicks();
  if (_container.TileEntityManager()->IsRepeating()) return;  // the other device sends the block, too
  SendUpdateCauldron();
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(Dimension(), WorldPos());
  BlockData block = cell.BlockData().WithAdditional(_level);
  block.SetContentData(_color);
  // The block may be something else by now, and an unchanged one is not applied again.
  if (cell.Chunk && block.ItemId() == ItemId::Cauldron && block != cell.BlockData())
    _container.World()->Apply(BlockChangedDataItem(cell, block));
}

// The colour travels as EventType, the level as Count and the potion as a bottle. Repeat takes
// them apart the same way, so both have to change together.
void Cauldron::SendUpdateCauldron() const {
  if (IsHeard(_container))
    Announce(_container,
             {.Kind = TileEntityType::Cauldron, .EventType = _color, .Item = MakeBottle(), .Count = _level});
}

void Cauldron::Init(uint8_t level, uint8_t color, int potionId, uint8_t potionLevel, bool isSplash, bool isLingering) {
  PotionId = potionId;
  PotionLevel = potionLevel;
  IsSplash = isSplash;
  IsLingering = isLingering;
  Set(level, color);
}

bool Cauldron::Repeat(const TileOperation& operation) {
  return operation.Kind == TileEntityType::Cauldron &&
         UpdateCauldron(operation.Count, uint8_t(operation.EventType), operation.Item.get());
}

// No bottle means no contents, so PotionId becomes -1. Water and lava arrive as a bottle of
// variant 0, and a level out of range is brought back to 0..3.
bool Cauldron::UpdateCauldron(int level, uint8_t color, const Item* potion) {
  if (potion && !Is::OneOf<ItemId::Potion, ItemId::Splash_Potion, ItemId::Lingering_Potion>(potion->ItemId))
    return false;
  Init(uint8_t(std::clamp<int>(level, MIN_LEVEL, MAX_LEVEL)), color, potion ? potion->DecorId : -1,
       potion ? uint8_t(potion->ItemProperties.Potion.Lvl) : 0, potion && potion->ItemId == ItemId::Splash_Potion,
       potion && potion->ItemId == ItemId::Lingering_Potion);
  return true;
}

// One portion as a bottle. Null: there is nothing in the cauldron.
ItemPtr Cauldron::MakeBottle() const {
  if (PotionId < 0) return nullptr;
  const ItemId bottle = IsLingering ? ItemId::Lingering_Potion : IsSplash ? ItemId::Splash_Potion : ItemId::Potion;
  return ItemSet::GetItemClone(bottle, PotionId, 1, PotionLevel);
}

// Goes through Init, so PotionId returns to -1 along with the level, and the block and other
// devices learn of it.
void Cauldron::ClearCauldron() { Init(MIN_LEVEL, DEFAULT_WATER_COLOR, -1, 0, false, false); }

// --- Use

bool Cauldron::Use(IPlayerController* player, const ItemPtr& itemInHand) {
  using enum KitloCore::ItemId;
  if (!itemInHand) return false;
  const Item& item = *itemInHand;
  const Engine::Vec3 p = ToV3(WorldPos());
  ISoundManager* sounds = _container.SoundsManager();
  const auto scoop = [&](ItemId id) {
    if (sounds) sounds->PlayScoopWater(p, id);
    return true;
  };
  const auto pour = [&] {
    if (sounds) sounds->PlayPoorWater(p, item.ItemId);
    return true;
  };
  switch (item.ItemId) {
    case Arrow:
    case Glass_Bottle:
      return !FilledWithLava() && TakePortion(player, itemInHand) && scoop(item.ItemId);
    case Bucket: {
      // A bucket needs all three portions and takes no potion. Dyed water passes too, and comes
      // out as plain water.
      if (!IsFull() || PotionId != 0) return false;
      // Chosen before ClearCauldron, which resets the colour that tells lava from water.
      const ItemId full = FilledWithLava() ? Lava_Bucket : Water_Bucket;
      ClearCauldron();
      if (player && _container.GameData()->IsSurvival()) Exchange(*player, item, 1, ItemSet::GetItemClone(full, 0));
      return scoop(Water_Bucket);
    }
    case Water_Bucket:
    case Lava_Bucket: {
      const uint8_t liquid = item.ItemId == Lava_Bucket ? LAVA_COLOR : DEFAULT_WATER_COLOR;
      // Nothing would change, so the tap is used up and the bucket stays full.
      if (IsFull() && PotionId == 0 && _color == liquid) return true;
      // If the contents do not match, both liquids are lost, and the bucket is emptied all the
      // same.
      AddLiquid(liquid, true);
      if (player) Exchange(*player, item, 1, ItemSet::GetItemClone(Bucket, 0));
      return pour();
    }
    case Potion:
    case Splash_Potion:
    case Lingering_Potion:
      // A potion that cancels out also answers true, so its bottle is used up like one that was
      // added.
      if (!AddPotion(item)) return false;
      if (player && _container.GameData()->IsSurvival())
        Exchange(*player, item, 1, ItemSet::GetItemClone(Glass_Bottle, 0));
      return pour();
    case Lapis_Lazuli:
    case Dye:
      return AddColor(player, itemInHand);
    default:
      return false;
  }
}

// The used item is taken first, so that its slot is free for what comes back.
void Cauldron::Exchange(IPlayerController& player, const Item& used, int count, const ItemPtr& given) {
  if (_container.GameData()->IsSurvival() && player.Backpack())
    player.Backpack()->RemoveByIndex(used.BackpackId(), count, true);
  Helper::TakeItemToBackpack(player, given, _container);
}

// Two liquids that do not go together are both lost.
bool Cauldron::CancelOut() {
  ClearCauldron();
  const Engine::Vec3 p = ToV3(WorldPos());
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayExtinguish(p);
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowSnowballHit(p);
  return true;
}

bool Cauldron::AddLiquid(uint8_t liquidColor, bool full) {
  // Tested before IsFull, so a full cauldron can cancel out as well. Dyed water differs in colour
  // from plain water and does not mix with it.
  if (!IsEmpty() && (PotionId != 0 || liquidColor != _color)) return CancelOut();
  if (IsFull()) return false;
  // Set before the call below: ListenToTicks and MakeBottle both read it there.
  PotionId = 0;
  Set(full ? MAX_LEVEL : uint8_t(_level + 1), liquidColor);
  return true;
}

bool Cauldron::AddPotion(const Item& item) {
  const PotionProperties& potion = item.ItemProperties.Potion;
  if (IsBasePotion(potion.PotionType)) return false;
  // Variant and potion level have to match. The kind of bottle is not compared; the last one
  // poured decides whether the contents are splash or lingering.
  if (!IsEmpty() && (item.DecorId != PotionId || potion.Lvl != PotionLevel)) return CancelOut();
  if (IsFull()) return false;
  const int color = int(Quarvo::Potion::GetColor(potion.PotionType));
  // The same colour goes into both halves: 5 gives 5 + 80 = 85. For colours 0 to 15 that is a
  // multiple of 17, so it never reads as lava, which is 64.
  Init(uint8_t(_level + 1), uint8_t(color | color << 4), item.DecorId, uint8_t(potion.Lvl),
       item.ItemId == ItemId::Splash_Potion, item.ItemId == ItemId::Lingering_Potion);
  return true;
}

// Without an item one portion is simply used up, as when a burning creature is put out. An item
// other than arrows or a glass bottle is refused before anything changes.
bool Cauldron::TakePortion(IPlayerController* player, const ItemPtr& item) {
  if (IsEmpty()) return false;
  int portions = 1, used = 1;
  ItemPtr given;
  if (item && item->ItemId == ItemId::Arrow) {
    if (item->DecorId != 0 || PotionId < FIRST_REAL_POTION) return false;
    used = item->StackCount();
    // A full cauldron tips the whole stack, a lower one 16 arrows for each portion: at level 1, 20
    // arrows give 16 tipped ones.
    if (_level < MAX_LEVEL) used = std::min(used, _level * TIPPED_ARROWS_QUANTITY);
    // Rounded up, so a started portion counts whole: 20 arrows in a full cauldron use (20 + 15) /
    // 16 = 2 portions and leave one.
    portions = std::min((used + TIPPED_ARROWS_QUANTITY - 1) / TIPPED_ARROWS_QUANTITY, int(_level));
    // This matters for 32 arrows in a full cauldron, where the line above gives (32 + 15) / 16 = 2
    // and all 3 portions are to go.
    if (used >= 2 * TIPPED_ARROWS_QUANTITY) portions = _level;                  // 32 arrows use up all the potion
    if (!ItemSet::HasItem(ItemId::Arrow, PotionId, PotionLevel)) return false;  // there are no arrows with experience
    given = ItemSet::GetItemClone(ItemId::Arrow, PotionId, used, PotionLevel);
  } else if (item && item->ItemId == ItemId::Glass_Bottle) {
    given = MakeBottle();
  } else if (item) {
    return false;
  }
  // The last portion goes through ClearCauldron, because Set alone would leave PotionId behind.
  // The item to give is made before this, while the potion is still known.
  if (portions == _level)
    ClearCauldron();
  else
    Set(uint8_t(_level - portions), _color);
  if (player && given) Exchange(*player, *item, used, given);
  return true;
}

// The newer of two dyes is in the low half. The pair that would read as lava is stored the other way round.
uint8_t Cauldron::MixColor(int dye) const {
  const bool isNew = _color == DEFAULT_WATER_COLOR || _color >> 4 == dye;
  // Dye 3 in plain water gives 3 + 48 = 51. Dye 5 after it gives 5 + 16 * 3 = 53. Dye 3 again
  // matches the high half, so the colour is back at 51.
  const int color = dye + 16 * (isNew ? dye : _color & 15);
  // Dye 0 after dye 4 gives 0 + 64, the value of lava. It becomes 4, with dye 4 in the low half
  // and 0 in the high one.
  return uint8_t(color == LAVA_COLOR ? LAVA_COLOR >> 4 : color);
}

bool Cauldron::AddColor(IPlayerController* player, const ItemPtr& item) {
  const bool isLapis = item && item->ItemId == ItemId::Lapis_Lazuli;
  if (IsEmpty() || !item || PotionId != 0 || FilledWithLava() || (!isLapis && item->ItemId != ItemId::Dye))
    return false;
  // Dye items count the other way round: DecorId 15 is dye 0 and DecorId 1 is dye 14. Lapis is
  // always 11.
  const uint8_t mixed = MixColor(isLapis ? 11 : 15 - item->DecorId);
  if (mixed == _color) return false;  // white dye leaves plain water as it is
  Set(_level, mixed);
  if (player && _container.GameData()->IsSurvival() && player->Backpack())
    player->Backpack()->RemoveByIndex(item->BackpackId(), 1, true);
  return true;
}

// --- Rain, and creatures that stand in it

void Cauldron::FillUnderRain() {
  if (IsFull() || !_container.WeatherController()) return;
  if (!_container.WeatherController()->IsBlockUnderRain(Dimension(), WorldPos())) return;
  // The count is kept when the rain stops, so the 500 ticks may be spread over several showers.
  if (++_fillingTicks < FILL_UNDER_RAIN_TICKS) return;
  _fillingTicks = 0;
  AddLiquid(DEFAULT_WATER_COLOR, false);
}

void Cauldron::OnTick(int64_t) {
  FillUnderRain();
  if (IsEmpty()) return;
  const auto feel = [&](DamageableEntity& body) {
    // Repeated on each tick in lava, so the burning time is set anew until the creature leaves.
    if (FilledWithLava()) return body.SetFire(BURNING_TICKS);
    if (!FilledWithWater() || body.InFire() == FireState::None) return;
    // Each burning body costs a portion. At level 1 the first is put out and leaves the cauldron
    // empty, so a second one in the same tick burns on.
    if (RulesOf(_container).DecidesForCreatures) TakePortion(nullptr, nullptr);  // else the host does so
    body.StopBurning(true);
  };
  for (PlayerMob* player : PlayerBodies(_container))
    if (player->PlayerController().CurrentPosWorld() == WorldPos()) feel(*player);
  if (const Chunk* chunk = _container.World()->GetChunk(Dimension(), WorldPos()))
    for (Entity* entity : chunk->Entities)
      if (entity->VoxelPosition() == WorldPos())
        if (auto* creature = dynamic_cast<LivingCreature*>(entity)) feel(*creature);
}

// A potion takes no rain and does nothing to creatures here, so ticks are needed only for PotionId
// -1 and 0.
void Cauldron::ListenToTicks() {
  const bool listen = IsRegistered() && PotionId <= 0;
  if (listen == !_ticks.IsEmpty()) return;
  if (listen)
    _ticks.Add<&Cauldron::OnTick>(_container.VantorEvents()->OnTick, this);
  else
    _ticks.Clear();
}

// The base call comes first, as ListenToTicks asks IsRegistered(); the same holds for
// OnUnregistered.
void Cauldron::OnRegistered() {
  ITileEntity::OnRegistered();
  ListenToTicks();
}

void Cauldron::OnUnregistered() {
  ITileEntity::OnUnregistered();
  ListenToTicks();
}

// Read takes the fields in this order and with these widths, so both have to change together.
void Cauldron::Write(ByteWriter& payload) const {
  payload(Level(), CustomColor(), int32_t(PotionId), PotionLevel, IsSplash, IsLingering);
}

void Cauldron::Read(uint8_t, ByteReader& payload) {
  const auto level = payload.Read<uint8_t>(), color = payload.Read<uint8_t>();
  const int potionId = payload.Read<int32_t>();
  const auto potionLevel = payload.Read<uint8_t>();
  const bool isSplash = payload.Read<bool>(), isLingering = payload.Read<bool>();
  const bool isKnown = potionId >= 0 && !NameOf(PotionType(potionId)).empty() && potionId < int(PotionType::None);
  // An empty record or an unknown variant leaves a plain empty cauldron. All fields have been read
  // by then, so the payload is used up either way.
  if (level == 0 || !isKnown) return ClearCauldron();
  // The potion level is cut to 2 here, the fill level to 3 in Set.
  Init(level, color, potionId, std::min<uint8_t>(potionLevel, 2), isSplash, isLingering);
}

}  // namespace Qel::Quarvo
