/*
 * Turns a foreign block number and its four state bits into one of our blocks. A table pairs
 * builder functions with the numbers they serve; the constructor spreads it into a vector indexed
 * by number, so that Create needs a single lookup. Builders keep no state: they split the bits
 * with masks and shifts and pick faces, overlays and sizes from small arrays. A number without a
 * row goes to Plain, which drops the bits.
 */
#include "tools/import/BlockFactory.h"

#include <stdexcept>

#include "core/DebugQel.h"
#include "helpers/values/DirectionExtension.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo::Converter {

using enum KitloCore::ItemId;
using KitloCore::Direction;
using enum KitloCore::Direction;

namespace {

// The lookup table has MOST + 1 slots, so a foreign number above this makes `at` throw
// std::out_of_range.
constexpr int MOST = int(QuadCopter);  // the highest ItemId of the game

BlockData Size(BlockData block, int height, int width) { return block.WithHeight(height).WithWidth(width); }

// --- Builders of blocks. `d`: the four bits.

BlockData Plain(ItemId item, uint8_t) { return BlockData(item, 0); }
BlockData StraightDecorated(ItemId item, uint8_t d) { return BlockData(item, d); }
// Moves the variants up by four: bits 1 give variant 5 of Wood.
BlockData AditionalWood(ItemId, uint8_t d) { return BlockData(Wood, uint8_t(d + 4)); }
BlockData AditionalPodzol(ItemId, uint8_t) { return BlockData(Dirt, 2); }
BlockData PumpkinOff(ItemId, uint8_t) { return BlockData(Pumpkin, 1); }
BlockData PumpkinLit(ItemId, uint8_t) { return BlockData(Pumpkin, 0); }
BlockData CarpetOf(ItemId item, uint8_t d) { return BlockData(item, d).WithHeight(1); }
// The low three bits are the variant and the top one goes to Additional: bits 11 (1011) give
// variant 3 and Additional 1.
BlockData SlabOf(ItemId item, uint8_t d) { return BlockData(item, d & 7).WithHeight(7).WithAdditional(d >> 3); }

// Bits 3 give height 6 and Additional 3; from 8 on the layer becomes a whole snow block.
BlockData SnowLayerOf(ItemId, uint8_t d) {
  return d > 7 ? BlockData(Snow_Block, 0) : BlockData(Snow, 0).WithHeight(2 * d).WithAdditional(d);
}

// Bits 0 and 1 become the variants 4 and 1 with height 8, bits 2 variant 2 with its height
// untouched, and higher ones air.
BlockData TallGrassOf(ItemId, uint8_t d) {
  if (d > 2) return BlockData(Air, 0);
  return d == 2 ? BlockData(Shrub, 2) : BlockData(Shrub, d == 0 ? 4 : 1).WithHeight(8);
}

// The low two bits choose the face, and from 4 on Additional is 5 instead of 1. Bits 6 give North
// and 5.
BlockData StairsOf(ItemId item, uint8_t d) {
  constexpr Direction FACES[] = {West, East, North, South};
  return BlockData(item, 0).WithFace(FACES[d & 3]).WithAdditional(d > 3 ? 5 : 1);
}

// Half a door cannot be finished alone, so the bits are only stored. Bits 9 are kept as 64 + 9 =
// 73.
BlockData DoorOf(ItemId item, uint8_t d) {
  BlockData door(item, 0);
  door.SetExtraData(uint8_t(BlockFactory::DOOR_MARK + d));
  return door;
}

// Bits 0 and 1 choose the side, bit 2 takes 2 off Additional, and bit 3 means open. Bits 1 give a
// closed one on East, 2 high and 15 wide, with Additional 2; bits 13 an open one on East, 15 high
// and 2 wide, with Additional 1.
BlockData TrapdoorOf(ItemId item, uint8_t d) {
  constexpr Direction OVERLAYS[] = {West, East, North, South};
  const Direction overlay = OVERLAYS[d & 3];
  const int isOpen = d >> 3;
  const BlockData block = BlockData(item, uint8_t(isOpen)).WithFace(Anti(overlay)).WithOverlay(overlay);
  return Size(block, isOpen ? 15 : 2, isOpen ? 2 : 15).WithAdditional(uint8_t(isOpen + (d & 4 ? 0 : 2)));
}

// The face is the numeric Direction with its second bit flipped: bits 5 give (5 ^ 2) & 3 = 3, and
// bit 2 sets Additional to 1.
BlockData FenceGateOf(ItemId item, uint8_t d) {
  return Size(BlockData(item, 0).WithFace(Direction((d ^ 2) & 3)), 15, 1).WithAdditional(d >> 2 & 1);
}

// Bit 3 is masked away, so 9 builds the same as 1. The last two entries only keep the index inside
// the array.
BlockData ButtonOf(ItemId item, uint8_t d) {
  constexpr Direction SIDES[] = {Up, Down, South, North, East, West, Up, Up};
  return Size(BlockData(item, 0).WithFace(Anti(SIDES[d & 7])).WithOverlay(SIDES[d & 7]), 2, 6);
}

// Only 3, 4 and 5 differ from South; the remaining values fall back to it.
BlockData LadderOf(ItemId item, uint8_t d) {
  constexpr Direction SIDES[] = {South, South, South, North, East, West, South, South};
  return Size(BlockData(item, 0).WithOverlay(SIDES[d & 7]), 15, 1);
}

// Both arrays are read at the same index and must stay in step. Bits 11 give index 3, thus face Up
// and overlay North, and the top bit sets Additional to 1.
BlockData LeverOf(ItemId item, uint8_t d) {
  constexpr Direction FACES[] = {East, Up, Up, Up, Up, South, East, South},
                      OVERLAYS[] = {Up, West, East, North, South, Down, Down, Up};
  return Size(BlockData(item, 0).WithFace(FACES[d & 7]).WithOverlay(OVERLAYS[d & 7]), 3, 7).WithAdditional(d > 7);
}

BlockData PressurePlateOf(ItemId item, uint8_t) {
  return BlockData(item, 0).WithFace(Down).WithOverlay(Down).WithHeight(2);
}

// A wall sign knows just 2 to 5; other values are logged and look South. A standing sign has
// sixteen turns, rounded to quarters: 15, 0, 1 and 2 give South, 3 to 6 West, 7 to 10 North, 11 to
// 14 East.
BlockData SignOf(ItemId item, uint8_t d) {
  const bool isOnWall = item == Wall_Sign;
  Direction side = South;
  if (isOnWall) {
    constexpr Direction SIDES[] = {None, None, North, South, West, East, None, None};
    side = SIDES[d & 7];
    if (side == None) {
      Core::DebugQel::LogError("Sign byte " + std::to_string(d));
      side = South;
    }
  } else {
    constexpr Direction SIDES[] = {South, West, North, East};
    side = SIDES[(d + 1) / 4 & 3];
  }
  return Size(BlockData(item, 0).WithFace(side).WithOverlay(Anti(side)), 15, isOnWall ? 1 : 15)
      .WithAdditional(uint8_t(BlockHelper::AddDirectionToByte(0, side)));
}

// Bits 5 mean a torch without an overlay, in variant 0; the others get variant 1. Values above 5
// are treated like 0, as the array ends there.
BlockData TorchOf(ItemId item, uint8_t d) {
  constexpr Direction SIDES[] = {South, West, East, North, South, None};
  return Size(BlockData(item, d != 5).WithOverlay(SIDES[d < 6 ? d : 0]), 15, 1);
}

BlockData DecorIsOrientationBlock(ItemId, uint8_t) { return {}; }  // the format does not say which way the block looks

// --- Foreign numbers, and their builders

const std::vector<BlockFactory::Items>& Registered() {
  // Built at the first call. A third value replaces the item that the builder receives; without it
  // the foreign number itself is taken as ItemId. No number may occur twice, or the constructor
  // throws.
  static const std::vector<BlockFactory::Items> ALL = {
      {StraightDecorated, {1, 5, 6, 12, 17, 18, 35, 59, 98, 104, 105, 115, 155, 159, 351}},
      {StraightDecorated, {157}, int(Wooden_Planks)},
      {AditionalWood, {162}},
      {AditionalPodzol, {243}},
      {PumpkinOff, {86}},
      {PumpkinLit, {91}},
      {CarpetOf, {171}},
      {SlabOf, {44, 158, 190}},
      {SnowLayerOf, {78}},
      {TallGrassOf, {31}},
      {StairsOf, {53, 67, 108, 109, 114, 128, 134, 135, 136, 156, 163, 164}},
      {StairsOf, {180}, int(Sandstone_Stairs)},
      {DoorOf, {64, 71}},
      {DoorOf, {193, 194, 195, 196, 197, 324, 427, 428, 429, 430, 431}, int(Wooden_door)},
      {DoorOf, {330}, int(Iron_Door)},
      {TrapdoorOf, {96, 167}},
      {FenceGateOf, {107, 183, 184, 185, 186, 187}},
      {ButtonOf, {77, 143}},
      {LadderOf, {65}},
      {LeverOf, {69}},
      {PressurePlateOf, {70, 72, 147, 148}},
      {SignOf, {63, 68, 323}},
      {TorchOf, {50, 75, 76}},
      {DecorIsOrientationBlock, {125}},
      {Plain, {9}, int(Flowing_Water)},
      {Plain, {11}, int(Flowing_Lava)},
      {Plain,
       {19, 218, 219, 220, 221, 222, 223, 224, 225, 226, 227, 228, 229, 230, 231, 232, 233, 234, 237},
       int(Wool)},
      {Plain, {26, 43, 97, 99, 100, 123, 131, 161, 169, 178, 182, 201, 203, 208, 245}, int(Stone)},
      {Plain, {27, 28}, int(Rail)},
      {Plain, {52, 106, 126, 199}, int(Air)},
      {Plain, {120, 235}, int(Block_of_Quartz)},
      {Plain, {121}, int(Sandstone)},
      {Plain, {138, 198}, int(Glowstone)},
      {Plain, {144}, int(Pumpkin)},
      {Plain, {168}, int(Diamond_Ore)},
      {Plain, {206}, int(Sand)},
      {Plain, {236}, int(Iron_Ore)},
      {Plain, {240}, int(Obsidian)},
  };
  return ALL;
}

}  // namespace

BlockFactory::BlockFactory() : BlockFactory(Registered()) {}

BlockFactory::BlockFactory(std::span<const Items> builders) : _factories(size_t(MOST) + 1) {
  for (const Items& items : builders)
    for (const int number : items.Numbers) {
      // A negative number turns into a huge size_t here, so `at` refuses it as well.
      BuilderInfo& info = _factories.at(size_t(number));
      // A set Builder marks the slot as taken, which also catches a number repeated within one
      // row.
      if (info.Builder) throw std::logic_error("More than one builder for " + KitloCore::ToString(ItemId(number)));
      info = {items.Build, items.NewItem};
    }
}

// Create(193, 2) calls DoorOf with Wooden_door and bits 2, giving extra data 66. Create(9, 3)
// calls Plain with Flowing_Water and loses the 3.
BlockData BlockFactory::Create(int item, uint8_t aditionalByte) const {
  const BuilderInfo& info = _factories.at(size_t(item));
  return (info.Builder ? info.Builder : Plain)(ItemId(info.NewId < 0 ? item : info.NewId), aditionalByte);
}

}  // namespace Qel::Quarvo::Converter
