/*
 * Checks small value helpers with fixed inputs: block indices, directions, light, tiers, ids,
 * positions, easing, colours, sorting and images. The tests share no state; they call functions
 * and compare results, often from a table of cases. Many cases sit on an edge: halves when
 * rounding, ties between axes, the first value out of range.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <stdexcept>

#include "attic/drawing/SpriteCreator.h"
#include "attic/drawing/TGALoader.h"
#include "attic/tools/EaseHelper.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "helpers/game/BlockIds.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/game/Positions.h"
#include "helpers/scene/TextureScale.h"
#include "helpers/values/ColorExtensions.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/LightTests.h"
#include "helpers/values/ShellSort.h"
#include "helpers/values/VectorExtension.h"
#include "shell/ILocalizationController.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using enum Direction;

TEST(Conversions, FindBlocksInTheirColumn) {
  // The index is y * 256 + x * 16 + z: 127 * 256 + 15 * 16 + 15 = 32767.
  static_assert(ToIndex({15, 127, 15}) == 32767 && ToIndex({0, 1, 0}) == 256 && XzToIndex(1, 0) == 16);
  static_assert(ToXz(255) == Vector2i(15, 15));
  for (int index = 0; index < 32768; index++) ASSERT_EQ(ToIndex(ToV3i(index)), index);
  // Halves go to the even neighbour here, 0.5 to 0 and 1.5 to 2, while ToV2i cuts the fraction and
  // leaves out y.
  EXPECT_EQ(ToV3i(Vec3(0.5f, 1.5f, 2.5f)), Vector3i(0, 2, 2));
  EXPECT_EQ(ToV2i(Vec3(-1.7f, 5, 2.9f)), Vector2i(-1, 2));
  EXPECT_EQ(ToLightTileDir({0, 1, 0}), Down);
  EXPECT_EQ(ToLightTileDir({1, 1, 0}), None);
}

TEST(Directions, MultiplyAsTheTableSays) {
  // The row is the left operand and the column the right, by the numbers of the enum. Swapping
  // them reverses the result, and parallel directions give None, as do the numbers 6 and 7.
  constexpr Direction CROSS[6][6] = {{None, Up, None, Down, West, East},     {Down, None, Up, None, South, North},
                                     {None, Down, None, Up, East, West},     {Up, None, Down, None, North, South},
                                     {East, North, West, South, None, None}, {West, South, East, North, None, None}};
  for (int a = 0; a < 8; a++)
    for (int b = 0; b < 8; b++)
      EXPECT_EQ(Cross(Direction(a), Direction(b)), a < 6 && b < 6 ? CROSS[a][b] : None) << a << " x " << b;
  EXPECT_EQ(Dot(Up, Up), 1);
  EXPECT_EQ(Dot(Up, Down) + Dot(None, None), 0);
  EXPECT_EQ(Anti(Default), None);
  EXPECT_EQ(Abs(West), East);
  for (Direction d : All6) EXPECT_EQ(ToV3i(Anti(d)), -ToV3i(d));
}

TEST(Directions, FollowTheLongestAxis) {
  struct Case {
    Vec3 Forward;
    Direction Of4, Of6;
  };
  // On a tie ToDirection4 prefers z to x, and ToDirection6 prefers x, then z, then y. Without a
  // horizontal part the first gives South, and the zero vector gives South and West.
  for (const Case& c : {Case{{1, 0, 1}, North, East}, Case{{0, 5, 0}, South, Up}, Case{{-2, 0, 1}, West, West},
                        Case{{1, 1, 0}, East, East}, Case{{0, 1, 1}, North, North}, Case{{0, -2, 1}, North, Down},
                        Case{{0, 0, 0}, South, West}}) {
    EXPECT_EQ(ToDirection4(c.Forward), c.Of4) << c.Forward.x << c.Forward.y << c.Forward.z;
    EXPECT_EQ(ToDirection6(c.Forward), c.Of6) << c.Forward.x << c.Forward.y << c.Forward.z;
  }
  EXPECT_EQ(RoundToV3i(Vec3(0.5f, 1.5f, -2.5f)), Vector3i(0, 2, -2));
  // The second vector pulls the rounding its way: 0.2 becomes 1 towards 1 and 0 towards -1.
  EXPECT_EQ(RoundToV3i(Vec3(0.2f, 0.2f, -0.2f), Vec3(1, -1, 1)), Vector3i(1, 0, 0));
  EXPECT_EQ(GetIntermediateWithYValue(Vec3(0), Vec3(0, 10, 10), 5), Vec3(0, 5, 5));
  EXPECT_FALSE(GetIntermediateWithYValue(Vec3(0), Vec3(0, 10, 10), 11));
  EXPECT_FALSE(GetIntermediateWithYValue(Vec3(0), Vec3(5, 0, 0), 0));
}

TEST(LightTests, CountTheSkyAsItIsNow) {
  LightData bright(15, 15), open(15, 0);
  EXPECT_TRUE(LessOrEqual(bright, 15, 1));
  EXPECT_FALSE(LessThen(bright, 15, 1));
  EXPECT_FALSE(LessThen(open, 8, 0.5f));  // 7.5 rounds to 8
  EXPECT_TRUE(LessOrEqual(open, 8, 0.5f));
  EXPECT_TRUE(MoreThen(open, 7, 0.5f));
}

TEST(Tiers, RankAndName) {
  EXPECT_TRUE(CompareWith(ItemMaterial::Iron, ItemMaterial::Golden));
  EXPECT_FALSE(CompareWith(ItemMaterial::Golden, ItemMaterial::Iron));
  EXPECT_TRUE(CompareWith(ItemMaterial::Wooden, ItemMaterial::Leather));
  EXPECT_TRUE(CompareWith(ItemMaterial::Bow, ItemMaterial::None));
  EXPECT_FALSE(CompareWith(ItemMaterial::Dimond, ItemMaterial::Hammer));
  EXPECT_EQ(ToColorText("Ann", Team::Team_2), "<color=#FF0000>Ann</color>");
  EXPECT_EQ(ToColorText("Ann", Team::Team_5), "<color=#00FF00>Ann</color>");
  EXPECT_EQ(ToDecorColor(Team::Team_8), 0);
  EXPECT_EQ(ToTeamName(Team::Team_4, ILocalizationController()), "YellowTeam");
  EXPECT_EQ(ToTeamName(Team::Team_5, ILocalizationController()), "");
  EXPECT_EQ(ToColorId(16), ColorId::None);
  EXPECT_THROW(ToColorId(17), std::out_of_range);
  // The upper bound belongs to its range, so 0.75 is still "51-75" and 0 falls under "<0".
  EXPECT_EQ(AsString(To100_25(0.75f)), "51-75");
  EXPECT_EQ(AsString(To100_25(0)), "<0");
}

TEST(Slopes, AreMadeOfTheirBlock) {
  struct Case {
    ItemId Slope;
    int Decor;
    ItemId Block;
    int NewDecor;
  };
  // For SlopeSpecial the decor chooses the block and is then rewritten to the decor of that block:
  // 12 gives Stone_Bricks with 1. A number without a block, such as 40, and a block that is no
  // slope come back unchanged.
  for (const Case& c :
       {Case{ItemId::SlopeWool, 9, ItemId::Wool, 9}, Case{ItemId::SlopeSpecial, 2, ItemId::Dirt, 2},
        Case{ItemId::SlopeSpecial, 12, ItemId::Stone_Bricks, 1}, Case{ItemId::SlopeSpecial, 21, ItemId::Clay, 0},
        Case{ItemId::SlopeSpecial, 29, ItemId::Block_of_Quartz, 1},
        Case{ItemId::SlopeSpecial, 34, ItemId::Hardened_Clay, 0},
        Case{ItemId::SlopeSpecial, 40, ItemId::SlopeSpecial, 40}, Case{ItemId::Stone, 3, ItemId::Stone, 3}}) {
    auto decor = uint8_t(c.Decor);
    EXPECT_EQ(ConvertSlopeIdToDefaultId(c.Slope, decor), c.Block) << c.Decor;
    EXPECT_EQ(decor, c.NewDecor) << c.Decor;
  }
}

TEST(PlayerCodes, AreReadAsWritten) {
  struct Case {
    int64_t Id;
    const char* Code;
  };
  // Base 36 with the lowest digit first, a for 0 and 9 for 35, filled up with a to six characters:
  // 36 is 0 + 1 * 36, so "ab" and four more a. 36^6 - 1 = 2176782335 is the last that fits six.
  for (const Case& c :
       {Case{0, "aaaaaa"}, Case{36, "abaaaa"}, Case{2176782335, "999999"}, Case{2176782336, "aaaaaab"}, Case{-1, ""}}) {
    EXPECT_EQ(DecodePlayerId(c.Id), c.Code);
    EXPECT_EQ(CodePlayerId(c.Code), std::max<int64_t>(c.Id, 0));
  }
  EXPECT_EQ(CodePlayerId("b"), 1);
  EXPECT_FALSE(CodePlayerId("ABAAAA"));
  EXPECT_EQ(CodePlayerId(DecodePlayerId(INT64_MAX)), INT64_MAX);
}

TEST(EntityKinds, GrowUpAndAreChildren) {
  EXPECT_EQ(GetChildFromAdultID(EntityId::Cartographer), EntityId::TraderBaby);
  EXPECT_EQ(GetAdultFromChildID(EntityId::Zombie), EntityId::Zombie);
  for (int i = 0; i < 200; i++) {
    EntityId trader = GetAdultFromChildID(EntityId::TraderBaby);
    EXPECT_TRUE(IsTrader(trader) && trader != EntityId::Cartographer);
  }
  EXPECT_EQ(CartItemIdToEntityId(ItemId(407)), EntityId(44));
  EXPECT_EQ(CartItemIdToEntityId(ItemId(408)), EntityId(43));
  EXPECT_TRUE(DamageDespiteImmunity(DamageType(27)));
  EXPECT_FALSE(DamageDespiteImmunity(DamageType::Magma));
}

TEST(Positions, FormBoxesAndDiscs) {
  EXPECT_EQ(WorldToMapPos(Vec3(-0.6f, 0.49f, 0.5f)), Vector3i(-1, 0, 1));
  EXPECT_EQ(GetPlayerWorldPosition(Vec3(2.5f, 3.9f, -2.5f)), Vector3i(2, 3, -2));
  // The block given is the upper end along x: 3 blocks from 10 are 8, 9 and 10, not 9 to 11.
  EXPECT_EQ(GetBox({10, 10, 10}, {3, 1, 1}), (std::vector<Vector3i>{{8, 10, 10}, {9, 10, 10}, {10, 10, 10}}));
  EXPECT_EQ(CirclePointsEnumerator(2), (std::vector<Vector2i>{{-16, 0}, {0, -16}, {0, 0}, {0, 16}, {16, 0}}));
  std::vector<Vector3i> touched;
  for (Vector3i block : GetBox({6, 65, 8}, {7, 7, 7}))
    if (IsBuildingOnPlayer(Vec3(5.5f, 64, 7.2f), block)) touched.push_back(block);
  // Blocks are centred on whole coordinates, so at x = 5.5 he touches both 5 and 6, over two
  // blocks of height.
  EXPECT_EQ(touched, (std::vector<Vector3i>{{5, 64, 7}, {5, 65, 7}, {6, 64, 7}, {6, 65, 7}}))
      << "he does not reach into the cells at z = 8";
}

TEST(EaseHelper, FollowsItsCurves) {
  using enum EaseHelper::EaseType;
  struct Case {
    EaseHelper::EaseType Type;
    float At, Value;
  };
  // The names do not tell the curves: Quad is 1 - 0.5^4 = 0.9375, SqrInSqrOut at a quarter is 2 *
  // 0.25^2 = 0.125, and LinearInverse gives 0.3 for 0.3.
  for (const Case& c :
       {Case{QubicInQubicOut, 0.5f, 0.5f}, Case{SqrInSqrOut, 0.25f, 0.125f}, Case{Sqr, 1, 1}, Case{Sqr, 0, 0},
        Case{Quad, 0.5f, 0.9375f}, Case{LinearInverse, 0.3f, 0.3f}, Case{NormalDistribution5, 0.5f, 0.3989f}})
    EXPECT_NEAR(EaseHelper::EaseFunc(c.At, c.Type), c.Value, 1e-4) << int(c.Type);
}

TEST(ColorExtensions, StepThroughAllValues) {
  Engine::Color color(0, 1, 0.5f, 0.5f);
  // R is already 0 and G already 1, so neither moves any further.
  EXPECT_EQ(DecrementR(color), Engine::Color(0, 1, 0.5f));
  EXPECT_EQ(IncrementG(color), Engine::Color(0, 1, 0.5f));
  for (int i = 1; i <= 255; i++) {
    // 255 steps have to hit each byte value once, without drift from the float sums.
    color = IncrementR(color);
    ASSERT_EQ(color.ToRgba8().R, i);
  }
  EXPECT_EQ(ConvertToByteScale(0.5f), 127);
}

TEST(ColorExtra, KnowsDyedBlocks) {
  using ColorExtra::ToColorId;
  // Plain glass takes decor 0, so its colours start at 1, while those of wool and carpet start at
  // 0.
  const struct {
    ItemId Block;
    uint8_t Decor;
    ColorId Color;
  } cases[] = {{ItemId::Glass, 0, ColorId::None},
               {ItemId::Glass, 1, ColorId::White},
               {ItemId::Wool, 0, ColorId::White},
               {ItemId::Carpet, 15, ColorId::Black},
               {ItemId::Stone, 3, ColorId::None}};
  for (const auto& c : cases)
    EXPECT_EQ(ToColorId(Native::BlockData(c.Block, c.Decor)), c.Color) << int(c.Block) << " " << int(c.Decor);
  EXPECT_EQ(ColorExtra::ToColor32(ColorId::Red).R, 176);
  EXPECT_EQ(ColorExtra::ToColor32(ColorId::None).A, 0);
}

TEST(ShellSort, Sorts) {
  // The fixed seed repeats the same lists in each run; generate takes a copy of the engine, so
  // each size starts from the same numbers.
  std::mt19937 random(1);
  for (int size : {0, 1, 2, 30, 1000}) {
    std::vector<int> list(size);
    std::ranges::generate(list, random);
    EXPECT_TRUE(std::ranges::is_sorted(ShellSort(list, std::less()))) << size;
  }
}

TEST(TextureScale, CutsAndHardens) {
  Engine::Bitmap picture(100, 50, {10, 20, 30, 1});
  picture.Set(5, 5, {255, 255, 255, 255});  // cut off
  // The cut is taken from both sides: 100 - 2 * 10 = 80 pixels are halved to 40, and a cut of 50
  // would leave none. The last argument raises the alpha of 1 to 255.
  Engine::Bitmap small = TextureScale::Bilinear(picture, 40, 25, {10, 0}, true);
  EXPECT_EQ(small.Width(), 40);
  for (int x = 0; x < 40; x++) ASSERT_EQ(small.At(x, 3), (Engine::Rgba8{10, 20, 30, 255}));
  EXPECT_THROW(TextureScale::Bilinear(picture, 40, 25, {50, 0}), std::invalid_argument);

  Engine::Bitmap row(3, 1);
  for (int x = 0; x < 3; x++) row.Set(x, 0, {uint8_t(x), 0, 0, 255});
  const Engine::Bitmap wide = TextureScale::Point(row, 7, 2);
  std::string colours;
  // Column x reads from x * 3 / 7, rounded down: 2 gives 0, 3 gives 1 and 5 gives 2.
  for (int x = 0; x < 7; x++) colours += std::to_string(wide.At(x, 1).R);
  EXPECT_EQ(colours, "0001122") << "none is mixed";
}

TEST(TGALoader, ReadsBothDepths) {
  std::vector<std::byte> file(18 + 8);
  // Low bytes of the width, 1, and the height, 2; byte 16 holds the bits per pixel and the pixels
  // start at 18.
  file[12] = std::byte(1), file[14] = std::byte(2);
  for (int i = 0; i < 8; i++) file[18 + size_t(i)] = std::byte(i + 1);
  file[16] = std::byte(32);
  Engine::Bitmap picture = TGALoader::LoadTGA(file);
  // Pixels are stored blue first, so the bytes 1, 2, 3, 4 become red 3, green 2, blue 1, alpha 4.
  EXPECT_EQ(picture.At(0, 0), (Engine::Rgba8{3, 2, 1, 4}));
  EXPECT_EQ(picture.At(0, 1), (Engine::Rgba8{7, 6, 5, 8}));
  file[16] = std::byte(24);
  EXPECT_EQ(TGALoader::LoadTGA(file).At(0, 1), (Engine::Rgba8{6, 5, 4, 255}));
  file[16] = std::byte(16);
  EXPECT_THROW(TGALoader::LoadTGA(file), std::runtime_error);
  file[16] = std::byte(32);
  file.pop_back();
  EXPECT_THROW(TGALoader::LoadTGA(file), std::runtime_error);
}

TEST(SpriteCreator, KeepsPicturesApart) {
  std::vector<std::pair<std::string, Engine::Bitmap>> pictures;
  // Each picture has its own shape and red value, so an overlap in the atlas would show as wrong
  // pixels below.
  for (int i = 1; i <= 40; i++)
    pictures.emplace_back(std::to_string(i), Engine::Bitmap(i, 41 - i, {uint8_t(i), 0, 0, 255}));
  const auto atlas = SpriteCreator::PackSprites(pictures);
  ASSERT_EQ(atlas->All().size(), 40u);
  EXPECT_EQ(atlas->Picture()->Width(), 256);
  for (size_t i = 0; i < 40; i++) {
    const Engine::Sprite& sprite = *atlas->All()[i];
    EXPECT_EQ(sprite.Name(), pictures[i].first);
    EXPECT_TRUE(std::ranges::equal(sprite.Pixels().Pixels(), pictures[i].second.Pixels())) << "nothing lies over it";
  }
  pictures.emplace_back("wide", Engine::Bitmap(2049, 1));
  EXPECT_THROW(SpriteCreator::PackSprites(pictures), std::invalid_argument);
  EXPECT_TRUE(SpriteCreator::PackSprites({})->All().empty());
}

}  // namespace
}  // namespace Qel::Quarvo
