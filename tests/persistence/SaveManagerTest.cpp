/*
 * Drives a SaveManager against a real folder while TestDisk makes chosen operations fail. Three
 * columns around the origin are installed; a test builds in one, runs a round with Save and then
 * asks OnDisk, which reads through a second manager as the next start of the program would. Files
 * of a round gather in a folder called pending and are renamed into place once it is complete. The
 * tests follow what each kind of failure leaves in the world, in memory and on disk.
 */
#include "persistence/SaveManager.h"

#include <gtest/gtest.h>

#include <climits>
#include <filesystem>
#include <fstream>

#include "attic/world/SaveWorldTask.h"
#include "attic/world/SpawnManagerSerializer.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/ISavedColumn.h"
#include "persistence/records/WorldSerializer.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Lies in the column at x 0, in its second section, since 20 / 16 is 1.
constexpr Vector3i HERE(3, 20, 5);

// Passes everything on to the real disk until a test changes one of its fields. The fields can be
// set at any time through the fixture's Disk pointer.
struct TestDisk : SaveDisk {
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool sync) override {
    if (file.filename() == Broken) throw std::runtime_error(Broken);
    // A refused write takes no room. With 2000 left, a file of 1500 passes and leaves 500, one of
    // 600 is then refused, and one of 500 still fits.
    if (Room < int64_t(bytes.size())) return false;
    Room -= int64_t(bytes.size());
    return SaveDisk::Write(file, bytes, sync);
  }
  // The counter drops on refused calls as well. With 1, the first rename succeeds and the
  // following ones fail until a test sets the field anew.
  bool Move(const Path& from, const Path& to) override { return Moves-- > 0 && SaveDisk::Move(from, to); }
  Engine::Files::Presence Look(const Path& path) override {
    // Unknown is not the same as missing. The manager has to tell them apart, or it would take a
    // world it cannot read for an empty one.
    return IsReadable ? SaveDisk::Look(path) : Engine::Files::Presence::Unknown;
  }
  std::optional<std::vector<std::string>> List(const Path& folder, std::string_view pattern) override {
    return IsReadable ? SaveDisk::List(folder, pattern) : std::nullopt;
  }

  int64_t Room = INT64_MAX;  // bytes
  int Moves = INT_MAX;       // number of renamed files that still succeed
  bool IsReadable = true;
  std::string Broken;  // the file that throws
};

// Members are built in the order they are declared and destroyed in reverse: Saves goes before
// World, whose services and jobs it uses. Paths must be chosen and the loaded world set before
// MakeManager, because the manager looks for worlds when it is made.
class SaveManagerTest : public testing::Test {
 protected:
  SaveManagerTest() {
    Engine::Paths::Choose("quarvo", Root);
    PathHelper::SetLoadedWorld(1);
    World.Game.WorldData.WorldId = 1;
    World.Game.WorldData.WorldName = "Home$1";
    MakeManager();
    for (int x = -1; x <= 1; ++x) {
      NewColumn column = TestWorld::MakeColumn(Place(x));
      column.IsGenerated = true;
      World.World.InstallColumn(Place(x), std::move(column));
    }
  }
  ~SaveManagerTest() override {
    // Runs before the members are destroyed, so the services no longer point to the manager when
    // it goes.
    World.Services.Set().SaveManager = nullptr;
    PathHelper::SetLoadedWorld(-1);
  }

  void MakeManager() {  // as the program does when it starts
    auto disk = std::make_unique<TestDisk>();
    // The manager owns the disk, and this pointer only watches it. Each call gives a new disk with
    // its default fields, so a test sets its failures after MakeManager.
    Disk = disk.get();
    Saves = std::make_unique<SaveManager>(World.Services, World.Jobs, std::move(disk));
    Saves->SavingFailed.Add(Engine::Delegate<bool>::Bind<&SaveManagerTest::OnFailed>(this));
    World.Services.Set().SaveManager = Saves.get();
  }
  void OnFailed(bool) { ++Failures; }

  static Chunk2i Place(int x) { return {x * 16, 0, DimensionType::Upper}; }
  static fs::path Folder() { return PathHelper::WorldPath({}, 1); }
  Chunk& Column() { return *World.World.GetChunk(Place(0)); }

  // Runs one whole round and tells whether it succeeded. The callback refers to a local variable,
  // so the round has to be over within the two frames.
  bool Save() {
    bool isOver = false;
    World.World.SaveWorld([&] { isOver = true; });
    World.Frame(2);
    EXPECT_TRUE(isOver);
    return !Saves->HasFailed();
  }
  void Build(ItemId block) { World.World.SetBlock(HERE, BlockData(block, 0), true); }
  ItemId OnDisk() {  // the block that the next run of the program finds
    // A manager of its own, with an ordinary disk, knows nothing of columns that wait in the
    // memory of Saves. Making it also finishes or drops a round left in pending.
    SaveManager next(World.Services, World.Jobs);
    const auto saved = next.IsChunkSaved(Place(0)) ? Engine::Files::Read(Folder() / "c.0.0.scs") : std::nullopt;
    if (!saved) return ItemId::Void;
    // The world is empty from here on, so a test calls OnDisk after its last use of Column.
    World.World.DestroyAllChunk();
    NewColumn column;
    EXPECT_EQ(next.ReadColumn(Place(0))->Load(column), SerializationResult::Success);
    // Cells are ordered by height, then x, then z. For HERE that is section 1 and index 4 << 8 | 3
    // << 4 | 5, which is 1077.
    return column.Cells[HERE.y / 16][(HERE.y % 16) << 8 | HERE.x << 4 | HERE.z].ItemId();
  }

  const std::string Root = testing::TempDir() + "quarvo_saves";
  // Only the initializer matters: it removes what an earlier run left, before World and the
  // manager are made.
  bool _isClean = fs::remove_all(Root) > 0;
  TestWorld World{-1};
  TestDisk* Disk = nullptr;
  std::unique_ptr<SaveManager> Saves;
  int Failures = 0;
};

// A round that fails leaves the column marked as changed, so the next one tries again. The player
// is told at the first failure and not at the second.
TEST_F(SaveManagerTest, AFullDiskCostsNothingAndIsToldOnce) {
  Build(ItemId::Sand);
  ASSERT_TRUE(Save());
  EXPECT_FALSE(Column().IsChanged());

  Build(ItemId::Stone);
  Disk->Room = 2000;
  EXPECT_FALSE(Save());
  EXPECT_FALSE(Save());
  EXPECT_EQ(Failures, 1);
  EXPECT_TRUE(Column().IsChanged());

  // The change is not lost when the player goes away and comes back.
  World.World.UnloadColumn(Place(0));
  World.Frame();
  NewColumn column;
  // The file still holds sand. Stone can only come from the copy that the manager kept when the
  // column was unloaded.
  ASSERT_EQ(Saves->ReadColumn(Place(0))->Load(column), SerializationResult::Success);
  World.World.InstallColumn(Place(0), std::move(column));
  EXPECT_EQ(World.Id(HERE), ItemId::Stone);
  EXPECT_FALSE(Save());

  Disk->Room = INT64_MAX;
  EXPECT_TRUE(Save());
  EXPECT_EQ(OnDisk(), ItemId::Stone);
}

// Here the round breaks off before it is complete, so the next start ignores it and finds the
// previous save untouched.
TEST_F(SaveManagerTest, AFailedRoundLeavesTheWorldAsItWas) {
  Build(ItemId::Sand);
  ASSERT_TRUE(Save());
  Build(ItemId::Stone);
  Disk->Room = 2000;
  EXPECT_FALSE(Save());
  EXPECT_EQ(OnDisk(), ItemId::Sand);
}

// Once all files of a round are written, it counts even though Save reports a failure. The next
// manager renames the rest, and the folder pending goes away.
TEST_F(SaveManagerTest, ACompleteRoundIsFinishedLater) {
  Build(ItemId::Sand);
  ASSERT_TRUE(Save());
  Build(ItemId::Stone);
  Disk->Moves = 1;  // only one of three files can be renamed
  EXPECT_FALSE(Save());
  EXPECT_TRUE(fs::exists(Folder() / "pending" / "complete"));
  EXPECT_EQ(OnDisk(), ItemId::Stone);
  EXPECT_FALSE(fs::exists(Folder() / "pending"));
}

// The round left in pending holds OLD, while SerializeWorld writes NEW afterwards. Finishing the
// round at the next start must not put the older level file over the newer one.
TEST_F(SaveManagerTest, AnUnfinishedRoundDoesNotReplaceWhatIsWrittenLater) {
  constexpr Vector3i OLD(1, 2, 3), NEW(4, 5, 6);
  World.Game.WorldData.WorldSpawnPosition = OLD;
  Build(ItemId::Sand);
  Disk->Moves = 0;
  EXPECT_FALSE(Save());
  Disk->Moves = INT_MAX;
  World.Game.WorldData.WorldSpawnPosition = NEW;
  Saves->SerializeWorld(World.Game);
  MakeManager();  // ends all rounds
  GameData saved;
  Saves->DeserializeWorld(World.Game.WorldData.WorldName, 1, saved, false);
  EXPECT_EQ(saved.WorldData.WorldSpawnPosition, NEW);
}

// Both folders look like a complete round, but neither belongs to a world. The manager must leave
// both files in them alone when it starts.
TEST_F(SaveManagerTest, OnlyWorldsHaveRounds) {
  for (const char* name : {"Orders/pending", "$ales/pending"}) {
    Engine::Files::CreateFolder(Root + "/" + name);
    for (const char* file : {"complete", "bread"}) Engine::Files::WriteText(fs::path(Root) / name / file, "two");
    MakeManager();
    EXPECT_EQ(Engine::Files::List(fs::path(Root) / name).size(), 2u) << name;
  }
}

// Columns taken for missing would be made anew and saved over what the player has built.
TEST_F(SaveManagerTest, AWorldThatCannotBeReadIsRefused) {
  Build(ItemId::Sand);
  ASSERT_TRUE(Save());
  MakeManager();
  Disk->IsReadable = false;
  // Failing to read the folder must throw. An answer of false from IsChunkSaved would mean that
  // the column has to be generated.
  EXPECT_ANY_THROW(Saves->PrepareWorld(1));
  EXPECT_ANY_THROW(Saves->IsChunkSaved(Place(0)));
  Disk->IsReadable = true;
  Saves->PrepareWorld(1);
  ASSERT_TRUE(Saves->IsChunkSaved(Place(0)));

  World.World.DestroyAllChunk();
  Disk->IsReadable = false;
  NewColumn column;
  // The manager knows by now that the column exists, but reading it fails. That again has to be an
  // exception and not the result for a missing column.
  EXPECT_ANY_THROW(Saves->ReadColumn(Place(0))->Load(column)) << "not: it is not there";
}

// After one rename the folder holds files of two different saves. PrepareWorld refuses such a
// world as long as the rest cannot be moved, and a later call tries again.
TEST_F(SaveManagerTest, AHalfFinishedWorldIsFinishedBeforeItIsEntered) {
  Build(ItemId::Sand);
  ASSERT_TRUE(Save());
  Build(ItemId::Stone);
  Disk->Moves = 1;
  EXPECT_FALSE(Save());
  World.World.DestroyAllChunk();
  // The old manager has to go first, as at the end of the program, so that the new one finds the
  // round only on disk.
  Saves = nullptr;
  auto disk = std::make_unique<TestDisk>();
  Disk = disk.get();
  Disk->Moves = 0;  // renaming also fails when the program starts
  Saves = std::make_unique<SaveManager>(World.Services, World.Jobs, std::move(disk));
  EXPECT_ANY_THROW(Saves->PrepareWorld(1));
  Disk->Moves = INT_MAX;
  Saves->PrepareWorld(1);
  EXPECT_EQ(OnDisk(), ItemId::Stone);
}

// The round takes the column as it was when SaveWorld was called. The block set after that is not
// in it, so the column must remain changed although the round succeeds.
TEST_F(SaveManagerTest, AnEditDuringARoundIsInTheNext) {
  Build(ItemId::Sand);
  World.World.SaveWorld({});
  Build(ItemId::Stone);
  World.Frame(2);
  EXPECT_TRUE(Column().IsChanged());
  EXPECT_TRUE(Save());
  EXPECT_FALSE(Column().IsChanged());
  EXPECT_EQ(OnDisk(), ItemId::Stone);
}

// Unloaded columns wait in memory for the next round. When many gather, they are written without a
// call of Save, and on a full disk those without changes are dropped.
TEST_F(SaveManagerTest, AFastFlightDoesNotFillTheMemory) {
  auto fly = [&](int from) {
    for (int x = from; x < from + 300; ++x) {
      NewColumn column = TestWorld::MakeColumn(Place(x));
      column.IsGenerated = true;
      World.World.InstallColumn(Place(x), std::move(column));
      // Only the first of the 300 columns is changed, so it is the one that must not be lost; for
      // 10 its file is c.160.0.scs.
      if (x == from) World.World.SetBlock({x * 16, 9, 0}, BlockDatas::SandBlock, true);
      World.World.UnloadColumn(Place(x));
    }
    World.Frame(4);
  };
  fly(10);
  EXPECT_TRUE(fs::exists(Folder() / "c.160.0.scs")) << "long before the clock says so";

  Disk->Room = 0;
  EXPECT_FALSE(Save());
  fly(1000);
  // Nothing can have been written with no room left. A column that waits in memory counts as saved
  // too, and so it is not generated anew.
  EXPECT_TRUE(Saves->IsChunkSaved(Place(1000)));
  EXPECT_FALSE(Saves->IsChunkSaved(Place(1001))) << "land that can be made again";
}

TEST_F(SaveManagerTest, AColumnThatHasLeftWaitsPacked) {
  Build(ItemId::Stone);
  // This copy shares the cells with the column by a count. When the count has dropped to 1, the
  // manager holds the column in packed form and not as cells.
  const Native::SectionCells cells = Column().Sections().Cells[1];
  World.World.UnloadColumn(Place(0));
  World.Frame(4);
  EXPECT_EQ(cells.Head()->Count, 1) << "nobody else holds its cells";
  EXPECT_FALSE(fs::exists(Folder() / "c.0.0.scs"));
  NewColumn column;
  ASSERT_EQ(Saves->ReadColumn(Place(0))->Load(column), SerializationResult::Success);
  EXPECT_EQ(column.Cells[1][Native::CellIndex(HERE.x, HERE.y % 16, HERE.z)].ItemId(), ItemId::Stone);

  World.Jobs.AddTask(std::make_shared<SaveWorldTask>(World.Services));
  World.Frame(4);
  EXPECT_EQ(OnDisk(), ItemId::Stone);
}

// The column is in two places: an older file on disk and a changed copy in memory. SafeDelete must
// remove both, or the next round would write the file again.
TEST_F(SaveManagerTest, ADeletedColumnDoesNotComeBackFromMemory) {
  ASSERT_TRUE(Save());
  Build(ItemId::Stone);
  World.World.UnloadColumn(Place(0));
  World.Frame();
  Saves->SafeDelete(Place(0));
  EXPECT_FALSE(Saves->IsChunkSaved(Place(0)));
  ASSERT_TRUE(Save());
  EXPECT_FALSE(fs::exists(Folder() / "c.0.0.scs"));
}

// A file with bad content gives Failed and no exception, unlike one that cannot be read.
// SafeDelete then renames it instead of removing it, and the neighbours stay saved.
TEST_F(SaveManagerTest, DamagedColumnsAreMovedAside) {
  ASSERT_TRUE(Save());
  World.World.DestroyAllChunk();
  std::ofstream(Folder() / "c.0.0.scs") << "no column";
  MakeManager();
  NewColumn column;
  {
    Testing::ExpectedLog log("SCS: Failed");
    EXPECT_EQ(Saves->ReadColumn(Place(0))->Load(column), SerializationResult::Failed);
  }
  Saves->SafeDelete(Place(0));
  EXPECT_FALSE(Saves->IsChunkSaved(Place(0)));
  EXPECT_TRUE(Saves->IsChunkSaved(Place(1)));
  EXPECT_TRUE(fs::exists(Folder() / "c.0.0.scs.bak.error"));
}

// The world record is kept in level and level_buff. Each step damages or removes one of them and
// checks that the other still gives the latest seed.
TEST_F(SaveManagerTest, OfTwoWorldFilesTheSoundOneCounts) {
  GameData& game = World.Game;
  game.WorldData.RandomSeed = 1;
  Saves->SerializeWorld(game);
  EXPECT_FALSE(fs::exists(Folder() / "level_buff"));
  game.WorldData.RandomSeed = 2;
  Saves->SerializeWorld(game);

  const auto read = [&] {
    GameData found;
    Saves->DeserializeWorld("Home$1", 1, found, false);
    return found.WorldData.RandomSeed;
  };
  EXPECT_EQ(read(), 2);
  game.WorldData.RandomSeed = 3;
  fs::remove(Folder() / "level");
  Saves->SerializeWorld(game);
  EXPECT_EQ(read(), 3) << "the second file is never the older one";
  fs::remove(Folder() / "level");
  {
    // With level removed, level_buff is the only good record left. The failed write must not have
    // touched it.
    const Testing::ExpectedLog full("Cant save");
    Disk->Room = 0;
    Saves->SerializeWorld(game);
    Disk->Room = INT64_MAX;
  }
  EXPECT_EQ(read(), 3) << "a full disk does not cost the only file";
  Saves->SerializeWorld(game);
  fs::resize_file(Folder() / "level_buff", 60);
  Testing::ExpectedLog log("cannot be read");
  EXPECT_EQ(read(), 3);
  fs::resize_file(Folder() / "level", 60);
  // With both files cut short there is nothing to fall back on. Reading throws and leaves the
  // file, so that no new world takes its place.
  EXPECT_ANY_THROW(read());
  EXPECT_TRUE(fs::exists(Folder() / "level"));
}

// Opening an old world copies the shared furniture into the folder it was read from. The record
// still carries the id 1, but the folder of that id must not get the copy.
TEST_F(SaveManagerTest, AnOldWorldGetsTheSharedFurnitureOnceWhereverItLies) {
  const fs::path shared = PathHelper::GetSharedFurnitureSavePath(), old = PathHelper::WorldsSavePath() / "Old home";
  fs::create_directories(shared);
  std::ofstream(shared / "chair") << "1";
  Saves->SerializeWorld(World.Game);
  fs::create_directories(old);
  fs::rename(Folder() / "level", old / "level");
  const auto read = [&](char version) {
    // The byte at offset 3 carries the version. Opening for both reading and writing keeps the
    // rest of the file, so the same record passes for an older one.
    std::fstream(old / "level", std::ios::in | std::ios::out | std::ios::binary).seekp(3).put(version);
    GameData found;
    Saves->DeserializeWorld("Old home", -1, found, true);
  };
  read(WorldSerializer::DATA_VERSION);
  EXPECT_FALSE(fs::exists(old / "furniture")) << "a world of today has its own";
  read(3);
  EXPECT_TRUE(fs::exists(old / "furniture/chair"));
  EXPECT_FALSE(fs::exists(Folder() / "furniture")) << "another world may have this id by now";
  std::ofstream(shared / "table") << "1";
  read(3);
  EXPECT_FALSE(fs::exists(old / "furniture/table"));
}

// Saving that is switched off counts as success, because nothing was meant to be written. A
// benchmark writes no columns even with the settings on, and its changes stay marked.
TEST_F(SaveManagerTest, NothingIsWrittenWhereNothingMayBe) {
  Saves->SetSaveSettings(false, false, false);
  EXPECT_TRUE(Save());
  Saves->SerializeWorld(World.Game);
  EXPECT_FALSE(fs::exists(Folder() / "level"));
  World.Game.GetPlayerData("somebody");
  Saves->SerializeMinigameWorld(World.Game);  // maps for rounds are saved all the same, but without players
  GameData found;
  Saves->DeserializeWorld("Home$1", 1, found, false);
  EXPECT_TRUE(found.GetPlayers().empty());

  Saves->SetSaveSettings(true, true, true);
  World.Game.WorldData.SharedInfo.IsBenchmark = true;
  EXPECT_TRUE(Save());
  EXPECT_FALSE(fs::exists(Folder() / "c.0.0.scs"));
  EXPECT_TRUE(Column().IsChanged());
}

// The results follow the columns from left to right. One that throws spoils the round for the
// others: the middle column gets Error although its own file caused no trouble, and both are still
// changed for the next round.
TEST_F(SaveManagerTest, EachColumnTellsHowItsSavingHasEnded) {
  using enum SaveResult;
  using Results = std::vector<SaveResult>;
  ASSERT_TRUE(Save());
  EXPECT_EQ(Saves->ColumnResults(), Results(3, Success));
  Build(ItemId::Sand);  // in the middle column
  World.World.SetBlock(HERE + Vector3i(16, 0, 0), BlockDatas::SandBlock, true);
  {
    const Testing::ExpectedLog expected("c.16.0.scs");
    Disk->Broken = "c.16.0.scs";
    EXPECT_FALSE(Save());
  }
  EXPECT_EQ(Saves->ColumnResults(), (Results{NotChanged, Error, Exception}));
  Disk->Broken.clear();
  EXPECT_TRUE(Save());
  EXPECT_EQ(Saves->ColumnResults(), (Results{NotChanged, Success, Success}));
  World.Game.WorldData.SharedInfo.IsBenchmark = true;
  EXPECT_TRUE(Save());
  EXPECT_EQ(Saves->ColumnResults(), Results(3, WrongGameMode));
  // With columns switched off the list is empty, whereas a benchmark gives one WrongGameMode for
  // each column.
  Saves->SetSaveSettings(true, true, false);
  EXPECT_TRUE(Save());
  EXPECT_TRUE(Saves->ColumnResults().empty());
}

// The name passed in does not matter: the path lies in the folder of the loaded world, which is
// created if it is gone.
TEST_F(SaveManagerTest, OldSpawnsLieInTheWorldBeingPlayed) {
  fs::remove_all(Folder());
  EXPECT_EQ(SpawnManagerSerializer(World.Services).RCSSpawnPath("another"), Folder() / "spwn.dat.rcs");
  EXPECT_TRUE(fs::exists(Folder()));
}

}  // namespace
}  // namespace Qel::Quarvo
