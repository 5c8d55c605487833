// Worlds of the oldest builds live on.
#include "benchmarks/OldWorld.h"
#include "world/Chunk.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <random>

#include "blueprints/model/BlueprintWorldExtention.h"
#include "engine/platform/Files.h"
#include "entities/Entity.h"
#include "helpers/paths/PathHelper.h"
#include "items/ItemRecord.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/Furnace.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/legacy/ChunkSerializer.h"
#include "persistence/legacy/LegacyEntities.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/records/LeadData.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

// --- A column in the game: what lies in its blocks, and who lives there

class OldHome : public testing::Test {
 protected:
  // The corner, in blocks, of the column in the file c.160.0.rcs. The tests give their places
  // relative to it.
  static constexpr Vector3i CORNER{160, 0, 0};

  // The order counts: Save comes first so that the world's folder is there, then the old file is
  // put into it, and ComeBack opens the world with that file in place.
  OldHome() {
    Play.Save();
    const fs::path folder = PathHelper::WorldPath({}, Play.Services().GameData()->WorldData.WorldId);
    File = folder / "c.160.0.rcs";
    Store = MakeOldHome({160, 0, DimensionType::Upper}).Store(true);
    Engine::Files::Write(File, std::as_bytes(std::span(Store)));
    Play.ComeBack();
  }

  // The column may take some ticks to appear, so this waits until the block under the player is
  // grass. At and the checks need the column to be there.
  void GoThere() {
    Play.Stand(CORNER + Vector3i(8, 6, 5));
    Play.TickUntil([&] { return Play.Id(CORNER + Vector3i(8, 5, 5)) == ItemId::Grass_Block; });
  }
  template <class T>
  T& At(int x, int z) {
    // All that is looked for stands at height 6. An entity that is missing or is no T ends the
    // test with its place in the message, so callers can use the reference without a check.
    const Vector3i place = CORNER + Vector3i(x, 6, z);
    ITileEntityManager& hub = *Play.Services().TileEntityManager();
    auto* entity = dynamic_cast<T*>(hub.GetTileEntityManager(Play.Id(place))->GetEntity(DimensionType::Upper, place));
    if (!entity) throw std::runtime_error("Nothing is in the block at " + place.ToString());
    return *entity;
  }
  // Runs once on the old file and once on the column after it was saved anew, so both ways must
  // give the same contents.
  void ExpectAllIsThere() {
    auto& chest = At<Quarvo::Chest>(2, 3);
    EXPECT_EQ(chest.TileName, "Treasure");
    EXPECT_EQ(chest.GetByIndex(0)->StackCount(), 5);
    EXPECT_EQ(chest.GetByIndex(1)->ItemName, "Sting");
    EXPECT_FLOAT_EQ(chest.GetByIndex(1)->ItemProperties.Weapon.Durability, 100);
    EXPECT_EQ(chest.GetByIndex(2)->ItemId, ItemId::Lapis_Lazuli);
    auto& furnace = At<Quarvo::Furnace>(4, 3);
    EXPECT_EQ(furnace.Ingredient()->ItemId, ItemId::Iron_Ore);
    // The furnace burns on while the test ticks, so no exact number can be asked for.
    EXPECT_GT(furnace.BurningTicks, 0);
    EXPECT_TRUE(At<BrewingStand>(6, 3).GetBottle(BrewingStand::Left));
    EXPECT_EQ(At<BrewingStand>(6, 3).TileName, "Alchemy");
    EXPECT_EQ(At<Quarvo::Sign>(8, 3).Text(), "Welcome back");
    EXPECT_EQ(At<Quarvo::Sign>(10, 3).Text(), "Welcome back");
    EXPECT_EQ(At<ItemFrame>(12, 3).Item()->ItemId, ItemId::Apple);
    EXPECT_EQ(At<MobSpawner>(2, 7).EntityId(), EntityId::Pig);
    EXPECT_EQ(At<Quarvo::Cauldron>(4, 7).Level(), 2);
    // The holders at x 6, 8 and 10 carry 10, 11 and 12 items, so a mix-up among them shows.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(At<ItemsHolder<Item>>(6 + i * 2, 7).GetFirst()->StackCount(), 10 + i);
    std::map<EntityId, int> there;
    // Counting finds creatures that came twice as well as those that are missing.
    for (const Entity* entity : Play.World().GetChunk(CORNER)->Entities) ++there[entity->Id()];
    for (EntityId id : {EntityId::Wolf, EntityId::Horse, EntityId::Librarian, EntityId::CartChest, EntityId::Sheep})
      EXPECT_EQ(there[id], 1) << KitloCore::ToString(id);
  }

  TestPlay Play;
  fs::path File;
  Bytes Store;
};

TEST_F(OldHome, ComesToLifeAndIsThenSavedInTodaysForm) {
  GoThere();
  ExpectAllIsThere();
  EXPECT_EQ(Play.Id(CORNER + Vector3i(14, 5, 12)), ItemId::Ice) << "thin ice becomes the surface of the water";
  // The changed block gives the column something to save. Found again after ComeBack, it also
  // tells that the new file was read and not the old one.
  Play.Set(CORNER + Vector3i(8, 6, 9), ItemId::Stone);
  Play.ComeBack();
  GoThere();
  Play.Tick(20);  // the dog is his now, and comes after him
  ExpectAllIsThere();
  EXPECT_EQ(Play.Id(CORNER + Vector3i(8, 6, 9)), ItemId::Stone);
  // The new file lies beside the old one, with the same name and another extension. The path is
  // copied first, as replace_extension changes the path it is called on.
  EXPECT_TRUE(fs::exists(fs::path(File).replace_extension(".scs")));
  const auto kept = Engine::Files::Read(File);
  EXPECT_TRUE(kept && std::ranges::equal(*kept, std::as_bytes(std::span(Store)))) << "the old file stays as it was";
}

TEST_F(OldHome, IsSetAsideWhenItMakesNoSense) {
  const Testing::ExpectedLog expected("SCS: Failed");
  // Only the first 100 bytes are written, so the store breaks off in the middle. The file must
  // then leave its place and turn up under the longer name.
  Engine::Files::Write(File, std::as_bytes(std::span(Store).first(100)));
  GoThere();
  EXPECT_FALSE(fs::exists(File));
  EXPECT_TRUE(fs::exists(File.string() + ".bak.error"));
}

TEST_F(OldHome, TakesContentsOfOldBuildingPlansButTheDamagedOnes) {
  const Testing::ExpectedLog expected("old building plan");
  GoThere();
  ByteWriter contents;
  // The record with the empty text promises four bytes that it lacks, so it must be passed over
  // and the sign at x 8 keeps its text. The length in front still leads to the second record,
  // which puts "Mine" on the sign at x 10.
  for (const std::string_view text : {"", "Mine"}) {  // both give a length of four, though one is empty
    contents.WriteLittle(int32_t(TileCfg::SIZE + 4 + text.size()));
    contents(ItemId::Standing_Sign, Vector3i(), int32_t(4), int32_t(0));
    contents.WriteText(text);
  }
  BlueprintWorldExtention::DeserializeTileEntites(Play.Services(), DimensionType::Upper, contents.Bytes(),
                                                  {CORNER + Vector3i(8, 6, 3), CORNER + Vector3i(10, 6, 3)});
  EXPECT_EQ(At<Quarvo::Sign>(8, 3).Text(), "Welcome back");
  EXPECT_EQ(At<Quarvo::Sign>(10, 3).Text(), "Mine");
}

// --- Records

TEST(OldColumn, KeepsAnimalsThatStoodJustBeyondItsBorder) {
  const Chunk2i place(0, 0, DimensionType::Upper);
  OldColumn old(place);
  // The column covers 0 to 15 in x and z, so this cow stands one block outside in both directions.
  // It must still be counted among those who live here.
  old.AddEntity(EntityId::Cow, 1, {16, 5, -1}).WriteLittle(int16_t(0));
  const NewColumn column = ChunkSerializer::Deserialize(old.Store(false), place, "me");
  const auto* living = dynamic_cast<const LivingRecords*>(column.Records.get());
  ASSERT_TRUE(living && living->Records);
  EXPECT_EQ(living->Records->EntityCount, 1);
}

TEST(OldColumn, IsReadOrRefusedWhateverItsBytes) {
  const Testing::ExpectedLog any("");
  const Chunk2i place(16, 32, DimensionType::Nether);
  const Bytes sound = MakeOldHome(place).Store(false);
  // Only RecordError is caught here. Damaged bytes may be read or refused, but another exception
  // or a crash fails the test.
  const auto read = [&](const Bytes& bytes) {
    try {
      const NewColumn column = ChunkSerializer::Deserialize(bytes, place, "me");
      return column.Cells[0][0].ItemId() == ItemId::Bedrock;
    } catch (const RecordError&) {
      return false;
    }
  };
  ASSERT_TRUE(read(sound));
  // The cuts at 0, 37, 74 and so on include the empty store. After them, 300 copies get one byte
  // overwritten each; the fixed seed makes them the same in every run.
  for (size_t length = 0; length < sound.size(); length += 37) read({sound.begin(), sound.begin() + ptrdiff_t(length)});
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    Bytes bad = sound;
    bad[random() % bad.size()] = uint8_t(random());
    read(bad);
  }
}

struct CreatureCase {
  const char* What;
  Bytes Record;  // behind the head
  EntityId Id;
  int Version;
  EntityData Expected;
  // Counts the bytes that must be read. It is 0 for the spider and for the unknown kind although
  // their records have bytes: the reader has to leave those where they are.
  size_t Size;  // of the record behind the head
};

TEST(LegacyEntities, KnowEachFormOfTheirRecords) {
  const CreatureCase cases[] = {
      {"a cow of version 2", {5, 0, 0, 0, 0x20, 0x41}, EntityId::Cow, 2, {.AgeLove = 5, .HealF = 10}, 6},
      {"a horse of version 0, whose numbers began with the high byte",
       {0, 0, 0, 1, 0, 0, 0, 9, 'a', 'b', 0, 0, 0, 0, 0, 0, 0, 0},
       EntityId::Horse,
       0,
       {.AdditionalData = {1, 9, 0, 0}, .StrData = "ab"},
       18},
      {"an ocelot that has no colour yet",
       {0, 0, 0, 3, 'o', 'w', 'n', 'e', 'r', 's', 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
       EntityId::Ocelot,
       1,
       {.AgeLove = 1, .AdditionalData = {3, 0, -1}, .StrData = "owners"},
       24},
      {"a spider of version 1, whose health was never counted",
       {0, 0, 0x80, 0x3F},
       EntityId::Spider,
       1,
       {.HealF = 1},
       0},
      {"a boat with two who sit in it", {0, 1, 'a', 0, 1, 'b'}, EntityId::Boat, 3, {.StrData = "a;b"}, 6},
      {"a trader of version 0", {}, EntityId::Farmer, 0, {}, 0},
      {"a kind that nobody knows", {7, 7}, EntityId(60), 1, {}, 0},
  };
  for (const CreatureCase& one : cases) {
    ByteWriter out;
    WriteOldHead(out, one.Id, one.Version, {1, 2, 3});
    const size_t head = out.Size();
    // SMALLEST is the size of the head alone, as some kinds have nothing behind it.
    EXPECT_EQ(head, LegacyEntities::SMALLEST);
    out.WriteBytes(one.Record);
    ByteReader in(out.Bytes());
    const auto read = LegacyEntities::Read(in, "me");
    ASSERT_TRUE(read) << one.What;
    EXPECT_EQ(read->Pos, Vector3i(1, 2, 3)) << one.What;
    EXPECT_EQ(read->Rotation, 90) << one.What;
    EXPECT_EQ(read->AgeLove, one.Expected.AgeLove) << one.What;
    EXPECT_EQ(read->HealF, one.Expected.HealF) << one.What;
    EXPECT_EQ(read->AdditionalData, one.Expected.AdditionalData) << one.What;
    EXPECT_EQ(read->StrData, one.Expected.StrData) << one.What;
    // The reader must stop right behind the record, or whatever follows it would be read from the
    // wrong place.
    EXPECT_EQ(in.Position() - head, one.Size) << one.What;
  }
}

TEST(LegacyEntities, HaveCommonDataSinceLaterBuilds) {
  const Bytes record = {
      0x81, 4, 0, 0, 0, 1, 0, 0, 0,   2,   0,    0,    0, 3, 0, 0, 0, 0,  // a cow of version 1
      0,    2, 0, 0, 0, 1, 0, 2, 'm', 'e', 0x3F, 0x80, 0, 0, 0, 0, 0, 0,  // a lead that somebody holds
      0,    0, 0, 0, 7, 0, 0, 0, 0,   0};
  ByteReader in(record);
  const auto cow = LegacyEntities::Read(in, "new id");
  ASSERT_TRUE(cow && cow->LeadKnot);
  // The record names "me" as the holder, but the id given to Read must take its place.
  EXPECT_EQ(cow->LeadKnot->PlayerId, "new id");
  EXPECT_EQ(cow->LeadKnot->Pos.x, 1);
  EXPECT_EQ(cow->AgeLove, 7);
  // The list has to be there and be empty, which is not the same as having none.
  EXPECT_TRUE(cow->PotionData && cow->PotionData->empty());
  EXPECT_EQ(in.Left(), 0u);
}

TEST(OldWorld, KeepsItsPlayerAndHisDog) {
  const fs::path worlds = fs::path(testing::TempDir()) / "quarvo_old_world";
  const auto bytes = Engine::Files::Read(WriteOldWorld(worlds) / "level");
  ASSERT_TRUE(bytes);
  GameData game;
  WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, game);
  ASSERT_EQ(game.GetPlayers().size(), 1u);
  const KitloCore::PlayerData& player = *game.GetPlayers()[0];
  ASSERT_EQ(player.InventoryItems.size(), 2u);
  EXPECT_EQ(player.InventoryItems[1].ItemName, "Sting");
  EXPECT_FLOAT_EQ(player.InventoryItems[1].Durability, 33);
  // The dog is kept in the player's record and not in a column, so it has to come out of the level
  // file.
  ASSERT_EQ(player.PlayerMobs.size(), 1u);
  EXPECT_EQ(player.PlayerMobs[0].Id, EntityId::Wolf);
  fs::remove_all(worlds);
}

}  // namespace
}  // namespace Qel::Quarvo
