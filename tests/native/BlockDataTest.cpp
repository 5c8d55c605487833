/*
 * Pins down how a block is packed into eight bytes and what its accessors make of them. Bytes
 * spells a block out through ReadToNetwork, both to compare it with the expected text and to label
 * failures of equality. Further tests check that a setter touches only its own bits, that air and
 * blueprints compare in their own way, and that liquid heights and turned directions come out
 * right. Each test builds its own values, so their order does not matter.
 */
#include "native/BlockData.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <stdexcept>

#include "native/BlockDatas.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

std::string Bytes(BlockData b) {
  // Each byte takes three characters, and the closing zero is overwritten by the next: 8 * 3 + 1 =
  // 25. Keeping 23 drops the last space.
  char text[25];
  for (int i = 0; i < 8; ++i) std::snprintf(text + i * 3, 4, "%02X ", b.ReadToNetwork(i));
  return std::string(text, 23);
}

// Works on a copy, so the shared constants in BlockDatas stay as they are.
BlockData Falling(BlockData b) {
  b.SetIsFalling(true);
  return b;
}

BlockData Blueprint(BlockData b) {
  b.SetIsBlueprint(true);
  return b;
}

// The bytes of a block, as files and peers hold them.
TEST(BlockDataTest, Bytes) {
  struct Case {
    BlockData Block;
    const char* Bytes;
  };
  const Case cases[] = {
      {BlockData(), "00 00 00 00 00 00 00 00"},
      {BlockDatas::AirBlock, "00 00 00 FF 38 00 00 00"},
      {BlockDatas::VoidBlock, "E8 00 00 FF 38 00 00 00"},
      {BlockDatas::IceBlockThin, "4F 00 00 0F 38 00 00 00"},
      {BlockDatas::SnowBlockThin, "4E 00 00 2F 38 00 00 00"},
      {BlockDatas::TallGrassWarmBlock, "1F 00 04 8F 38 00 00 00"},
      {BlockDatas::VinesNorth, "6A 00 00 F2 10 00 00 00"},
      {BlockDatas::LadderWest, "41 00 00 F2 18 00 00 00"},
      {BlockDatas::VinesSouth, "6A 00 00 F2 00 00 00 00"},
      {BlockDatas::LadderEast, "41 00 00 F2 08 00 00 00"},
      {BlockDatas::CakeBlock, "5C 00 00 7E 36 00 00 00"},
      {BlockDatas::BlockLilyPad, "6F 00 00 0F 38 0F 00 00"},
      {BlockData(ItemId::Furnace, 0).WithFace(Direction::East).WithAdditional(7), "3D 00 00 FF 39 07 00 00"},
      {Falling(BlockDatas::SandBlock), "0C 00 00 FF 78 00 00 00"},
  };
  for (const Case& c : cases) EXPECT_EQ(Bytes(c.Block), c.Bytes) << c.Block.ToString();
}

TEST(BlockDataTest, SettersLeaveTheRestAlone) {
  // Starts with every bit set, so that a cleared bit shows. South is 0: as face it clears 0x07, as
  // overlay 0x38, and not falling clears 0x40. The unused 0x80 goes each time, which gives 0x78,
  // 0x47 and 0x3F.
  BlockData b = BlockData::FromBits(~uint64_t(0));
  b.SetFaceDirection(Direction::South);
  EXPECT_EQ(b.DirectionsFalling(), 0x78);  // the setter clears the unused bit
  b.SetDirectionsFalling(0xFF);
  b.SetOverlayDirection(Direction::South);
  EXPECT_EQ(b.DirectionsFalling(), 0x47);
  b.SetDirectionsFalling(0xFF);
  b.SetIsFalling(false);
  EXPECT_EQ(b.DirectionsFalling(), 0x3F);

  BlockData wire(ItemId::Redstone, 0);
  wire.SetRedstonePower(15);
  wire.SetRedstoneActive(true);
  EXPECT_THROW(wire.SetRedstonePower(16), std::out_of_range);
  // Power 15 is 0x0F and the active flag adds 0x10. The refused 16 has left both untouched.
  EXPECT_EQ(wire.ExtraData(), 0x1F);

  BlockData guide = Blueprint(Falling(BlockDatas::SandBlock));
  guide.Clear(ItemId::Gravel, 3);
  EXPECT_TRUE(guide.IsFalling() && guide.IsBlueprint());
  EXPECT_EQ(guide.InnerItemId(), ItemId::Gravel);
  // Clear changes the item but keeps both flags. A blueprint answers Air to ItemId, and only
  // InnerItemId tells what is planned.
  EXPECT_EQ(guide.ItemId(), ItemId::Air);

  EXPECT_THROW(wire.ReadToNetwork(8), std::invalid_argument);
  EXPECT_THROW(wire.ReadToNetwork(-1), std::invalid_argument);
  // Reading outside bytes 0 to 7 throws, but writing there is silently ignored, which the copy
  // proves.
  BlockData same = wire;
  wire.WriteFromNetwork(8, 1);
  EXPECT_TRUE(wire.SameBytes(same));
  wire.WriteFromNetwork(7, 0xAB);
  EXPECT_EQ(wire.ContentData(), 0xAB);
}

TEST(BlockDataTest, Equality) {
  struct Case {
    BlockData A, B;
    bool Equal;
  };
  const BlockData stone(ItemId::Stone, 0), dirt(ItemId::Dirt, 0);
  const Case cases[] = {
      {BlockData(), BlockDatas::AirBlock, true},  // air is air, whatever else it holds
      {stone, stone, true},
      {stone, stone.WithAdditional(1), false},
      {Blueprint(stone), Blueprint(dirt), true},  // plans read as air
      {Blueprint(stone), stone, false},
      {Blueprint(BlockDatas::AirBlock), Blueprint(stone), true},
      {stone, dirt, false},
  };
  // Compared both ways round, since the special cases for air and blueprints must hold on either
  // side.
  for (const Case& c : cases) {
    EXPECT_EQ(c.A == c.B, c.Equal) << Bytes(c.A) << " / " << Bytes(c.B);
    EXPECT_EQ(c.B == c.A, c.Equal) << Bytes(c.B) << " / " << Bytes(c.A);
  }
}

TEST(BlockDataTest, LiquidDepth) {
  for (int depth = 0; depth < 8; ++depth)
    EXPECT_EQ(BlockDatas::WaterBlock.WithHeight(BlockData::GetWaterHeightFromDepth(depth)).Depth(), depth);
  for (int depth = 0; depth < 4; ++depth)
    EXPECT_EQ(BlockDatas::LavaBlock.WithHeight(BlockData::GetLavaHeightFromDepth(depth)).Depth(), depth);
  // A block that is no liquid has depth 0 whatever its height.
  EXPECT_EQ(BlockDatas::SandBlock.WithHeight(3).Depth(), 0);
}

TEST(BlockDataTest, DirectionsTurnWithTheFace) {
  using enum Direction;
  struct Case {
    // The columns must keep the order of the enum, because the index is cast to a Direction.
    // Facing East, for example, column 0 turns South into West.
    Direction Face, Turned[8];  // for South, East, North, West, Up, Down, Default, None
  };
  constexpr Case CASES[] = {
      {South, {South, East, North, West, Up, Down, Default, None}},
      {East, {West, South, East, North, Up, Down, None, None}},
      {North, {North, West, South, East, Up, Down, None, None}},
      {West, {East, North, West, South, Up, Down, None, None}},
      {Up, {Down, East, Up, West, South, North, None, None}},
      {Down, {Up, East, Down, West, North, South, None, None}},
  };
  for (const Case& c : CASES)
    for (int i = 0; i < 8; ++i)
      EXPECT_EQ(BlockData::GetDirection(Direction(i), c.Face), c.Turned[i]) << NameOf(c.Face) << " " << i;
  EXPECT_EQ(BlockData::GetInverseDirection(East), West);
  // Up has no opposite here and gives Default, not Down.
  EXPECT_EQ(BlockData::GetInverseDirection(Up), Default);
}

TEST(LightDataTest, Nibbles) {
  // The high half of 0x5A is sky light 5, the low half block light 10. ToString prints the high
  // half unshifted, 5 * 16 = 80.
  LightData light(uint8_t(0x5A));
  EXPECT_EQ(light.SkyLight(), 5);
  EXPECT_EQ(light.BlockLight(), 10);
  EXPECT_EQ(light.ToString(), "10-80");
  EXPECT_EQ(LightData::ResetLight.ToString(), "0-240");
}

}  // namespace
}  // namespace Qel::Native
