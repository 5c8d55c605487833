/*
 * Follows generated land to the records that a chunk waits with. Reports of a chest, a dispenser
 * and a witch go through MakePopulation, the column is installed in a world, and the test decodes
 * the waiting records itself to see the items and the creature.
 */
#include "generation/population/NewLand.h"

#include <gtest/gtest.h>

#include "items/Item.h"
#include "native/Terrain.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

TEST(NewLand, ComesWithLootAndCreatures) {
  using enum Native::SpawnCollectorType;
  const Chunk2i place(16, -16, DimensionType::Upper);
  const Vector3i chest(18, 10, -14), dispenser(20, 10, -14), witch(22, 7, -3);
  NewColumn column = TestWorld::MakeColumn(place, [&](Vector3i p) {
    return p == chest       ? BlockData(ItemId::Chest, 0)
           : p == dispenser ? BlockData(ItemId::Dispenser, 0)
                            : TestWorld::FlatLand(p);
  });
  Native::GeneratedColumn land;
  land.Cells = column.Cells;
  // The positions are those of the world and lie inside the column at (16, -16). Data 2 gives the
  // chest the loot of an igloo, Data 1 gives the dispenser its arrows.
  land.Reports = {{.Pos = chest, .Type = Block, .Data = 2},
                  {.Pos = dispenser, .Type = Block, .Data = 1},
                  {.Pos = witch, .Type = Witch}};
  column.Records = MakePopulation(land);

  TestWorld world(-1);
  const Chunk& chunk = *world.World.InstallColumn(place, std::move(column));
  ASSERT_TRUE(chunk.WaitingRecords);
  const ColumnRecords& records = *chunk.WaitingRecords;
  ASSERT_EQ(records.TileEntities.size(), 2u);
  auto contents = [&](int i) {
    ItemsHolder<Item> holder(27);
    ByteReader in(records.TileEntities.at(size_t(i)).Payload);
    // The payload has to be read in order: a head of fixed length, a string that is not needed
    // here, then the items.
    in.Skip(TileEntityRecord::HEAD);
    in.Read<std::string>();
    BackpackSerializerExtensions::Deserialize(in, holder);
    // Index 0 is the chest and 1 the dispenser, in the order of the reports.
    return holder.GetItemsCount(
        [&](const Item& item) { return item.ItemId == (i == 0 ? ItemId::Golden_Apple : ItemId::Arrow); });
  };
  EXPECT_EQ(contents(0), 1) << "igloos have one each";
  EXPECT_EQ(contents(1), 64);
  ByteReader in(records.Entities);
  const std::vector<EntityData> entities =
      EntitySerializerExtensions::DeserializeEntities(in, size_t(records.EntityCount));
  ASSERT_EQ(entities.size(), 1u);
  EXPECT_EQ(entities[0].Id, EntityId::Witch);
  EXPECT_EQ(entities[0].Pos, witch);
}

}  // namespace
}  // namespace Qel::Quarvo
