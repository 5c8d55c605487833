/*
 * Checks furniture from the mesh of a single model up to a running game. The FurnitureBox tests
 * call MeshBuilder directly and measure the vertices. The FurnitureInPlay tests drive the manager
 * through TestPlay: they create, remove or exchange models, let ticks pass and reload or crash the
 * game. Blocks and items refer to a model by its number, kept as their DecorId, so several tests
 * follow what happens to them when a number is freed and used again.
 */
#include "furniture/FurnitureManager.h"

#include <gtest/gtest.h>

#include "blocks/Block.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Mesh.h"
#include "helpers/paths/PathHelper.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/ResourceManager.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Native::MeshPosition;

// --- The place of a model in its block

TEST(FurnitureBox, NoCornerLeavesTheBlockAndTheRangesFillIt) {
  for (const Vector3i size : {Vector3i(3, 5, 2), Vector3i(1, 1, 4), Vector3i(6, 1, 6)})
    for (int angle = 0; angle < 4; ++angle)
      for (bool flip : {false, true}) {
        MeshPosition low{9, 9, 9}, high{-9, -9, -9};
        // Offsets of -99 and 99 lie far outside the box, and FitIntoBox must pull them back to the
        // outermost places. low and high gather the vertices of both runs, so together they must
        // reach from 0 to 1 in X and Z.
        for (int far : {-99, 99}) {
          FurnitureInfo info;
          info.Dimensions = size;
          info.BoxSize = 8;
          info.Angle = angle;
          info.Flip = flip;
          info.Offset = {far, far};
          info.FitIntoBox();
          const std::vector<BlockData> blocks(size_t(size.x * size.y * size.z), BlockData(ItemId::Stone, 0));
          const auto mesh = MeshBuilder::CreateMesh(
              {.Blocks = blocks, .Size = size, .Place = {8, info.Offset.x, info.Offset.z, angle, flip}});
          for (const MeshPosition& p : mesh->Mesh.Positions) {
            low = {std::min(low.X, p.X), std::min(low.Y, p.Y), std::min(low.Z, p.Z)};
            high = {std::max(high.X, p.X), std::max(high.Y, p.Y), std::max(high.Z, p.Z)};
          }
        }
        const std::string name = "angle " + std::to_string(angle) + (flip ? ", mirrored" : "");
        EXPECT_NEAR(low.X, 0, 1e-3f) << name;
        EXPECT_NEAR(low.Z, 0, 1e-3f) << name;
        EXPECT_NEAR(low.Y, 0, 1e-3f) << name;
        EXPECT_NEAR(high.X, 1, 1e-3f) << name;
        EXPECT_NEAR(high.Z, 1, 1e-3f) << name;
        // No offset applies to Y: a model of height 5 in a box of 8 ends at 0.625.
        EXPECT_NEAR(high.Y, float(size.y) / 8, 1e-3f) << name;
      }
}

TEST(FurnitureBox, EveryKindThatMayBeFurnitureStaysInItsBlock) {
  constexpr float EDGE = 0.02f;  // parts that lie on a face are drawn a little before it
  for (const ItemId id : KitloCore::ValuesOf<ItemId>()) {
    if (int(id) <= 0 || int(id) > 255 || !Block::MayBeFurniture(id)) continue;
    // A single cell in a box of size 1 has the full size of a block, so a part that sticks out is
    // not shrunk below the tolerance.
    const std::vector<BlockData> blocks{BlockData(id, 0)};
    for (int angle = 0; angle < 4; ++angle)
      for (const bool flip : {false, true}) {
        const auto mesh =
            MeshBuilder::CreateMesh({.Blocks = blocks, .Size = {1, 1, 1}, .Place = {1, 0, 0, angle, flip}});
        for (const MeshPosition& p : mesh->Mesh.Positions)
          for (const float axis : {p.X, p.Y, p.Z}) {
            ASSERT_GE(axis, -EDGE) << ToString(id) << ", angle " << angle << (flip ? ", mirrored" : "");
            ASSERT_LE(axis, 1 + EDGE) << ToString(id) << ", angle " << angle << (flip ? ", mirrored" : "");
          }
      }
  }
}

TEST(FurnitureBox, TheSideThatLookedSouthIsTheFrontOfANewModel) {
  // A model with a low block in the South, and one that is a slab higher in the North.
  const std::vector<BlockData> blocks{BlockData(ItemId::Stone, 0), BlockData(ItemId::Stone, 0), BlockData(),
                                      BlockData(ItemId::Stone, 0)};
  const auto mesh = MeshBuilder::CreateMesh(
      {.Blocks = blocks, .Size = {1, 2, 2}, .Place = {.BoxSize = 2, .Angle = FurnitureInfo().Angle}});
  // Cells are ordered by y, then x, then z, so the empty third one leaves the upper block at z 1.
  // Its top lies at y 1, that of a lower block at 0.5; vertices above 0.6 thus belong to the high
  // half, which must stay beyond z 0.49.
  for (const MeshPosition& p : mesh->Mesh.Positions) EXPECT_GT(p.Z, p.Y > 0.6f ? 0.49f : -0.01f);
}

// --- Furniture in the world

class FurnitureInPlay : public ::testing::Test {
 protected:
  IFurnitureManager& All() { return *Play.Services().FurnitureManager(); }
  static FurnitureInfo Model(const std::string& name = "Chair") {
    FurnitureInfo info;
    info.Name = name;
    info.BoxSize = 2;
    info.Dimensions = {1, 1, 1};
    info.BlockDatas = {BlockData(ItemId::Stone, 0)};
    return info;
  }
  ItemPtr Make(const std::string& name = "Chair") { return All().CreateFurniture(ICON, Model(name)); }
  PathHelper::Path Folder() { return PathHelper::GetFurnitureSavePath(-1); }
  std::vector<int> Numbers() {
    std::vector<int> numbers;
    for (const ItemPtr& item : All().FurnitureItems()) numbers.push_back(item->DecorId);
    return numbers;
  }

  static inline const Engine::Bitmap ICON{8, 8, {200, 100, 50, 255}};
  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};
};

TEST_F(FurnitureInPlay, NumbersAreGivenOutAgain) {
  for (int i = 0; i < 6; ++i) EXPECT_EQ(Make()->DecorId, i);
  All().RemoveFurniture(3);
  EXPECT_EQ(Make("Table")->DecorId, 3);
  // The freed number 3 is given out before the unused 6, but its item goes to the end of the list,
  // and a reload must keep that order.
  EXPECT_EQ(Numbers(), (std::vector<int>{0, 1, 2, 4, 5, 3}));
  Play.ComeBack();
  EXPECT_EQ(Numbers(), (std::vector<int>{0, 1, 2, 4, 5, 3}));
  EXPECT_EQ(All().GetFurnitureInfo(3)->Name, "Table");

  while (All().HasFreeId()) Make();
  // HasFreeId says no while one number is still left. Lamp takes this last one, 255, and Clock,
  // made when none is free, replaces Lamp there, so the placed lamp must be cleared.
  EXPECT_EQ(All().GetFreeIdCount(), 1);
  EXPECT_EQ(Make("Lamp")->DecorId, 255);
  EXPECT_EQ(All().GetFreeIdCount(), 0);
  const Vector3i lamp(10, 6, 12);
  Play.Set(lamp, ItemId::Furniture, 255);
  EXPECT_EQ(Make("Clock")->DecorId, 255);
  Play.TickUntil([&] { return Play.Id(lamp) == ItemId::Air; });
  EXPECT_EQ(All().GetFurnitureInfo(255)->Name, "Clock");
  EXPECT_EQ(All().FurnitureItems().size(), 256u);
  All().RemoveAllFurniture();
  EXPECT_EQ(All().GetFreeIdCount(), 256);
}

TEST_F(FurnitureInPlay, BlocksOfTheWorldBecomeAModel) {
  Play.Set({10, 7, 12}, ItemId::Wool, 3);
  Play.Set({12, 6, 11}, ItemId::Stone);
  std::vector<BlockDataPosition> places;
  for (Vector3i p : {Vector3i(10, 7, 12), Vector3i(12, 6, 11)}) places.push_back(Play.World().GetBlockDataPosition(p));
  bool fits = false;
  auto info = All().IsFurnitureCanBeBuilt(places, fits);
  EXPECT_TRUE(fits);
  EXPECT_EQ(info->Dimensions, Vector3i(3, 2, 2));
  EXPECT_EQ(info->BoxSize, 3);
  EXPECT_EQ(info->BlocksCount(), 2);
  // The lowest corner is (10, 6, 11), so (10, 7, 12) becomes x 0, y 1, z 1 in a model of 3 x 2 x
  // 2. Its index is (y * 3 + x) * 2 + z = 7.
  EXPECT_EQ(info->BlockDatas[(1 * 3 + 0) * 2 + 1].DecorId(), 3);

  // x now runs from 10 to 26, which makes 17 cells, one more than a box may have. A model is still
  // returned and fits alone says no; with 301 places there is no model.
  places.push_back(Play.World().GetBlockDataPosition({26, 6, 11}, true));
  EXPECT_TRUE(All().IsFurnitureCanBeBuilt(places, fits));
  EXPECT_FALSE(fits) << "17 long";
  places.resize(301, places[0]);
  EXPECT_FALSE(All().IsFurnitureCanBeBuilt(places, fits));
}

TEST_F(FurnitureInPlay, DeletingAModelClearsItsPieces) {
  const uint8_t chair = Make()->DecorId, table = Make()->DecorId, lamp = Make()->DecorId;
  const Vector3i near(10, 6, 12), other(11, 6, 12), third(12, 6, 12), away(40, 6, 8);
  Play.Set(near, ItemId::Furniture, chair);
  Play.Set(other, ItemId::Furniture, table);
  Play.Set(third, ItemId::Furniture, lamp);
  Play.Set(away, ItemId::Furniture, chair);
  Play.Tick();
  // This piece is not loaded when its model goes, so it has to be cleared once its land is loaded
  // again.
  Play.Unload(away);
  All().RemoveFurniture(chair);
  All().RemoveFurniture(lamp);
  Play.TickUntil([&] { return Play.Id(near) == ItemId::Air && Play.Id(third) == ItemId::Air; });
  EXPECT_EQ(Play.Id(other), ItemId::Furniture);
  Play.Load();
  EXPECT_EQ(Play.Id(away), ItemId::Air);
}

TEST_F(FurnitureInPlay, PiecesOfADeletedModelDoNotComeBackAsANewerOneWhenTheProgramIsKilled) {
  const Vector3i place(10, 6, 12);
  Play.Set(place, ItemId::Furniture, uint8_t(Make()->DecorId));
  Play.Save();
  All().RemoveFurniture(0);
  Play.TickUntil([&] { return Play.Id(place) == ItemId::Air; });
  Play.Tick();
  // The cleared block has to be saved before Crash ends the game. Number 0 belongs to Table by
  // then, so a saved piece with that number would come back as a table.
  Play.WaitFor([&] { return !Play.Services().SaveManager()->IsSaving(); });
  ASSERT_EQ(Make("Table")->DecorId, 0);
  Play.Crash();
  EXPECT_EQ(Play.Id(place), ItemId::Air);
}

TEST_F(FurnitureInPlay, PiecesStayWhenTheirModelIsReplaced) {
  const uint8_t chair = uint8_t(Make()->DecorId);
  const Vector3i place(10, 6, 12);
  Play.Set(place, ItemId::Furniture, chair);
  FurnitureInfo throne = Model("Throne");
  throne.Id = chair;
  // The new model brings an Id that is in use, so it replaces Chair under the same number: one
  // item remains, and the placed piece stays valid.
  All().ExchangeFurniture({}, {{throne, {}}});
  EXPECT_EQ(All().GetFurnitureInfo(chair)->Name, "Throne");
  EXPECT_EQ(All().FurnitureItems().size(), 1u);
  Play.ComeBack();
  EXPECT_EQ(Play.Id(place), ItemId::Furniture);
  EXPECT_EQ(All().GetFurnitureInfo(chair)->Name, "Throne");
}

TEST_F(FurnitureInPlay, WhatCannotBeReadStaysAsACrate) {
  const uint8_t chair = Make()->DecorId;
  const Vector3i place(10, 6, 12);
  Play.Set(place, ItemId::Furniture, chair);
  Play.Give(ItemId::Furniture, 3, chair);
  Play.Tick();
  // 20 bytes are just the beginning of a record, so the model cannot be read. Its number must stay
  // taken: if it were free, the next model would get it, and the placed block and the three
  // carried items would turn into that one.
  std::filesystem::resize_file(Folder() / "0.fi", 20);
  Play.ComeBack();
  EXPECT_TRUE(All().IsKnown(chair));
  EXPECT_EQ(All().GetFurnitureInfo(chair), nullptr);
  EXPECT_EQ(Play.Id(place), ItemId::Furniture);
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 3);
  EXPECT_GT((*MeshBuilder::AllFurniture())[chair]->Mesh.Positions.size(), 100u);
}

TEST_F(FurnitureInPlay, ItsItemShowsTheModelThatHasTheNumberNow) {
  const ItemPtr chair = Make();
  auto corner = [&] { return Play.Services().ItemMeshBuilder()->GetMesh(chair.get()).Mesh->LocalBounds().Max; };
  // The mesh lies around the middle of its block. Half a block high, it ends at 0.5 - 0.5 = 0; the
  // later model with a box of 1 ends at 1 - 0.5 = 0.5.
  EXPECT_NEAR(corner().y, 0, 1e-3f);
  EXPECT_TRUE(Play.Services().ResourceManager()->GetItemIcon(ItemId::Furniture, 0));
  All().RemoveFurniture(*chair);
  FurnitureInfo whole = Model();
  whole.BoxSize = 1;
  All().CreateFurniture(ICON, whole);
  // The same old item object is asked again and shows the new model, since that one was given
  // number 0 too.
  EXPECT_NEAR(corner().y, 0.5f, 1e-3f);
}

}  // namespace
}  // namespace Qel::Quarvo
