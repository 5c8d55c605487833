/*
 * Runs the upkeep of saved worlds on real folders: checking names, listing and mending saves,
 * creating, renaming, measuring, deleting and taking over downloaded ones. The fixture points the
 * paths at a folder of its own, Write lays a level record there, and the scan reads what lies on
 * the disk. Write dates its files an hour back, because a copy that has changed just now is left
 * out of the list. Tests of background work add a game and run its frames before they look at
 * sizes and deletion results.
 */
#include "persistence/worlds/WorldHelper.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <set>
#include <thread>

#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "kitlo/records/PlayerData.h"
#include "native/Terrain.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldsSizeCalc.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"
#include "tests/world/TestSaves.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

class WorldHelperTest : public testing::Test {
 protected:
  // What a broken-off run left behind goes first. Paths::Choose has to come before the first
  // WorldsSavePath, or the tests would work on some other folder than Root.
  WorldHelperTest() {
    fs::remove_all(Root);
    Engine::Paths::Choose("quarvo", Root);
    Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  }
  ~WorldHelperTest() override { fs::remove_all(Root); }

  // The stream is a temporary, closed at the end of its statement. Date must come after that, as
  // writing would renew the times it sets.
  void Write(const std::string& file, const std::string& text) {
    const fs::path path = PathHelper::WorldsSavePath() / file;
    fs::create_directories(path.parent_path());
    std::ofstream(path) << text;
    Date(path, std::chrono::hours(1));
  }
  // Climbs from the path to the worlds folder, which keeps its own time. The path has to lie below
  // that folder, since the climb has no other end. A negative age gives a time in the future.
  void Date(const fs::path& path, std::chrono::seconds age) {  // with the folders around it
    const auto time = fs::file_time_type::clock::now() - age;
    for (fs::path each = path; each != PathHelper::WorldsSavePath(); each = each.parent_path())
      fs::last_write_time(each, time);
  }

  // The process id keeps test processes that run side by side out of each other's folders.
  const fs::path Root = fs::temp_directory_path() / ("quarvo-worlds-" + std::to_string(getpid()));
  TestSaves Saves;
};

TEST_F(WorldHelperTest, NamesThatPlayersType) {
  struct Case {
    std::string Typed;
    bool IsFine;
    std::string Clean;
  };
  // The limit is fifty characters, not bytes: sixty letters lose ten bytes, while sixty accented
  // ones of two bytes each lose twenty and keep a hundred.
  const std::string sixty(60, 'x'), accents = "é";
  std::string manyAccents;
  for (int i = 0; i < 60; ++i) manyAccents += accents;
  const Case cases[] = {
      {"  abc ", true, "abc"},
      {"a.b", false, "a.b"},
      {"AL", false, "AL"},
      {"", false, ""},
      {sixty, true, sixty.substr(10)},
      {"a\"b", false, "a\"b"},
      {"\U0001F600", false, "\U0001F600"},
      {"../x", false, "../x"},
      {manyAccents, true, manyAccents.substr(20)},
  };
  for (const Case& c : cases) {
    std::string name = c.Typed;
    EXPECT_EQ(WorldHelper::CheckName(name), c.IsFine) << c.Typed;
    // CheckName trims and shortens the name in place. The refused names in the table come back as
    // they were typed.
    EXPECT_EQ(name, c.Clean);
  }
}

TEST_F(WorldHelperTest, OldFoldersGetIdsAndStrangersAreLeftAlone) {
  Write("My World/level", "0 My_World 5 0");
  Write("Castle$17/level", "17 Castle 7 0");
  Write("Copy of Castle/level", "17 Castle 5 0");
  Write("$18/level_buff", "");         // unreadable: stays
  Write("$-5/level", "-5 Guest 9 1");  // copy of a host's world
  Write("$19/level", "19 Mine 9 1");   // marked as one, but it is not
  Write("Al/level", "3 Al 1 0");
  Write("_Blueprints/level", "4 House 1 0");
  Write("readme/text", "");
  EXPECT_TRUE(WorldHelper::SavesExist());

  const Testing::ExpectedLog log("World is corrupted");
  const std::vector<std::shared_ptr<GameData>> worlds = WorldHelper::GetSavedWorldsFromFS(Saves);
  // These are My World, Castle$17 and the copy of it. The other folders are not listed, whether
  // they stay on the disk or, like the guest's, are removed.
  ASSERT_EQ(worlds.size(), 3u);
  EXPECT_EQ(std::ranges::count(worlds, "Castle$17", [](const auto& world) { return world->WorldData.WorldName; }), 1);
  std::set<int> ids;
  for (const auto& world : worlds) {
    ids.insert(world->WorldData.WorldId);
    EXPECT_TRUE(PathHelper::IsWorldExist(world->WorldData.WorldName));
  }
  // My World came with id 0 and the copy shared 17 with the castle, so both need a new id for
  // three different ones to come out.
  EXPECT_EQ(ids.size(), 3u);
  EXPECT_FALSE(ids.contains(0));
  for (const char* kept : {"$18", "$19", "Al", "_Blueprints", "readme"})
    EXPECT_TRUE(fs::exists(PathHelper::WorldsSavePath() / kept)) << kept;
  EXPECT_FALSE(fs::exists(PathHelper::WorldsSavePath() / "$-5"));
}

TEST_F(WorldHelperTest, AFolderStaysWhereItIsWhileFilesAreCopiedIntoIt) {
  Write("$17/level", "17 Castle 7 0");
  Write("Copy of Castle/level", "17 Castle 5 0");
  Write("Copy of Castle/screenshots/icon.jpg", "");
  // Dates the changed folder and the copy around it, then scans. The level file inside stays an
  // hour old, so it is the folder times that differ between the calls.
  const auto count = [&](std::chrono::seconds age, const char* changed) {
    Date(PathHelper::WorldsSavePath() / "Copy of Castle" / changed, age);
    return WorldHelper::GetSavedWorldsFromFS(Saves).size();
  };
  EXPECT_EQ(count(std::chrono::seconds(0), "screenshots"), 1u);
  EXPECT_TRUE(fs::exists(PathHelper::WorldsSavePath() / "Copy of Castle"));
  // A time an hour ahead cannot mean a copy in progress. The folder is then taken as finished: it
  // is listed and no longer found under its old name.
  EXPECT_EQ(count(std::chrono::hours(-1), "screenshots"), 2u) << "its clock was wrong";
  EXPECT_FALSE(fs::exists(PathHelper::WorldsSavePath() / "Copy of Castle"));
}

// Root may write everything: then another user does it, to whom the folders are given.
class OtherUser {
 public:
  explicit OtherUser(const fs::path& owned) {
    // Without root's rights the permission bits already hold for this process, and nothing has to
    // be switched.
    if (geteuid() != 0) return;
    // The folders are given away while the process is still root, because afterwards it could not
    // change their owner. Only the effective user changes below, so the real one can still take
    // root's place back.
    Give(owned);
    for (const auto& entry : fs::recursive_directory_iterator(owned)) Give(entry.path());
    fs::permissions(owned.parent_path(), fs::perms::group_exec, fs::perm_options::add);  // his is still that of root
    if (seteuid(NOBODY) != 0) throw std::runtime_error("There is no other user");
  }
  // Runs before the fixture removes Root, as the object is local to the test. If the switch back
  // fails the process aborts, since later tests would otherwise run as the wrong user.
  ~OtherUser() {
    if (getuid() == 0 && seteuid(0) != 0) std::abort();
  }

 private:
  static constexpr uid_t NOBODY = 65534;
  static void Give(const fs::path& path) {
    if (chown(path.c_str(), NOBODY, gid_t(-1)) != 0) throw std::runtime_error(path.string() + " cannot be given");
  }
};

TEST_F(WorldHelperTest, AReadOnlyCopyBecomesWritableWhereItIsThePlayers) {
  const fs::path copy = PathHelper::WorldsSavePath() / "$17";
  Write("$17/level", "17 Castle 7 0");
  Write("$17/screenshots/icon.jpg", "");
  // The empty path stands for the copy itself, so both files and both folders lose their write
  // bits.
  for (const char* path : {"screenshots/icon.jpg", "screenshots", "level", ""})
    fs::permissions(copy / path, fs::perms::owner_write | fs::perms::group_write | fs::perms::others_write,
                    fs::perm_options::remove);
  const OtherUser user(Root);
  // Shows that the folder really refuses a new file before the scan. Otherwise the checks after it
  // would prove nothing.
  EXPECT_FALSE(std::ofstream(copy / "screenshots/icon.png"));
  EXPECT_EQ(WorldHelper::GetSavedWorldsFromFS(Saves).size(), 1u);
  // The picture that failed above can now be created, so the folder has become writable and not
  // just the files in it.
  for (const char* path : {"level", "screenshots/icon.jpg", "screenshots/icon.png"})
    EXPECT_TRUE(std::ofstream(copy / path)) << path;
  EXPECT_TRUE(WorldHelper::DeleteNow(17));
  EXPECT_FALSE(fs::exists(PathHelper::WorldsSavePath() / "_deleted$17"));
}

TEST_F(WorldHelperTest, NewWorldsHaveAnIdAPlaceAndARecordForEverybody) {
  GameData game;
  WorldHelper::CreateRandomWorld({.Name = " Home ", .GameType = GameType::Creative, .Seed = 42}, game);
  const WorldData& world = game.WorldData;
  // The spaces around the typed name are gone, and the id follows it after a dollar sign.
  EXPECT_EQ(world.WorldName, "Home$" + std::to_string(world.WorldId));
  EXPECT_TRUE(world.WorldId >= 1 && world.WorldId <= 9'999'999);
  EXPECT_EQ(world.RandomSeed, 42);
  EXPECT_TRUE(world.IsNew && world.WasCreative && world.GeneratorData.UseVillages);
  EXPECT_EQ(world.WorldSpawnPosition.y, 126);
  ASSERT_EQ(game.GetPlayers().size(), 1u);
  EXPECT_EQ(game.GetPlayers()[0]->SpawnPosition, world.WorldSpawnPosition);

  // Nothing usable is left of this name, so the fallback takes its place. The same game is filled
  // again, which also changes what the reference world shows.
  WorldHelper::CreateRandomWorld({.Name = "$7", .FallbackName = "My world_3"}, game);
  EXPECT_TRUE(game.WorldData.WorldName.starts_with("My world_3$"));

  WorldData old;  // its record has no choices: everything is on
  EXPECT_TRUE(WorldHelper::StartGenerator(old)->Options().UseVillages);
}

TEST_F(WorldHelperTest, TheMostRecentlyPlayedWorldComesFirst) {
  GameData older, newer;
  newer.WorldData.LastTimePlayed = 1;
  // Less means nearer the top here: the world with the later time compares as less, so an
  // ascending sort puts it first.
  EXPECT_TRUE(newer.CheckIfLessThen(older));
  EXPECT_FALSE(older.CheckIfLessThen(newer));
}

TEST_F(WorldHelperTest, NoWorldIsRenamedWhileAWorkerReadsItsName) {
  TestWorld game(-1);
  Write("$5/level", "5 Old$5 1 0");
  game.Services.Set().SaveManager = &Saves;
  DataCache worlds(game.Services);
  const auto listed = worlds.GetGameDatas().at(0);
  std::promise<void> reading;
  std::string seen;
  // The worker says that it is inside the callback, waits, and only then reads the name. Rename
  // starts during that pause and has to wait for the callback to end; otherwise seen would be the
  // new name. The promise can be set once, which is enough for the one world there is.
  auto worker = std::async(std::launch::async, [&] {
    worlds.GetGameDatas([&](const GameData& world) {
      reading.set_value();
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      seen = world.WorldData.WorldName;
      return false;
    });
  });
  reading.get_future().wait();
  worlds.Rename(*listed, "New$5");
  worker.wait();
  EXPECT_EQ(seen, "Old$5");
  EXPECT_EQ(listed->WorldData.WorldName, "New$5");
}

TEST_F(WorldHelperTest, DeletingAlwaysReports) {
  TestWorld game(-1);
  Write("$5/level", "5 Old 1 0");
  Write("$5/c.0.0.scs", std::string(1000, 'x'));
  Write("$5/furniture/a", std::string(24, 'x'));
  WorldsSizeCalc sizes(game.Jobs, [] {
    return std::vector<WorldsSizeCalc::SavedWorld>{{"Deleted$4", 4}, {"Old$5", 5}};
  });
  uint64_t size = 0;
  game.Frame(3);
  ASSERT_TRUE(sizes.TryGetSize("Old$5", size));
  // Nine bytes of level, 1000 of the chunk file and 24 from the subfolder make 1033. Deleted$4 is
  // on the list without a folder and must not spoil the rest.
  EXPECT_EQ(size, 1033u);
  EXPECT_FALSE(sizes.TryGetSize("New$6", size));

  std::string results;
  // The second 5 is asked for before any frame has run since the first, and 6 has no folder at
  // all. Each request still gets its own report, and a world that is not there counts as gone.
  for (int id : {5, 5, 6})
    WorldHelper::DeleteData(id, game.Jobs, nullptr, "", [&](bool isGone) { results += isGone ? "gone " : "there "; });
  game.Frame(5);
  EXPECT_EQ(results, "gone gone gone ");
  EXPECT_FALSE(fs::exists(PathHelper::WorldsSavePath() / "$5"));
}

TEST_F(WorldHelperTest, ADownloadedWorldBelongsToThePlayer) {
  GameData::LocalPlayerId = "me";
  GameData data;
  data.WorldData.WorldId = 8;
  data.WorldData.WorldName = "Far$8";
  data.WorldData.SharedInfo.UniqeId = "abc";
  data.WorldData.SharedInfo.OwnerPublicKey = "her";
  // Its id, its empty name and both flags differ from what the player should end up with, so a
  // field wrongly taken from the sender shows below.
  GameData sent;  // with fields that only the sender's game knows
  sent.WorldData.WorldId = 3;
  sent.IsPeer2PeerClient = sent.WorldData.SharedInfo.IsBenchmark = true;
  const std::vector<uint8_t> record = WorldSerializer::Serialize(sent);
  Write("new/level", std::string(record.begin(), record.end()));
  Write("new/level_buff", "damaged");
  SharedWorldInfo info;
  info.Likes = 3;
  const fs::path folder = PathHelper::WorldsSavePath() / "new";
  const Testing::ExpectedLog damaged("level_buff cannot be read");
  const std::shared_ptr<GameData> mine = WorldHelper::UpdateDownloadedGameData(data, info, true, folder);
  // Writes both files, so the damaged level_buff is replaced by a readable record as well.
  WorldHelper::SerializeWorld(*mine, folder);
  for (const char* name : {"level", "level_buff"}) {
    GameData kept;
    const auto bytes = *Engine::Files::Read(folder / name);
    WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, kept);
    EXPECT_EQ(kept.WorldData.WorldName, "Far$8") << name;
    EXPECT_FALSE(kept.IsPeer2PeerClient || kept.WorldData.SharedInfo.IsBenchmark) << name;
  }
  EXPECT_TRUE(mine->WorldData.SharedInfo.IsDownloaded && mine->WorldData.SharedInfo.IsReviewed);
  EXPECT_EQ(mine->WorldData.SharedInfo.Likes, 3);
  ASSERT_EQ(mine->GetPlayers().size(), 1u);
  EXPECT_EQ(mine->GetPlayers()[0]->PlayerId, "me");
  // LocalPlayerId is static and would otherwise carry over into the next test.
  GameData::LocalPlayerId.clear();
}

TEST_F(WorldHelperTest, WhoDownloadsAWorldBeginsWhereItsOwnerStoodAlsoWhenFriendsPlayedThere) {
  GameData::LocalPlayerId = "me";
  GameData data, sent;
  data.WorldData.SharedInfo.OwnerPublicKey = "her";
  // The owner and the friend stand in different places, so taking the wrong player's position
  // would be noticed. GetPlayerData makes the record of a player who has none yet.
  sent.GetPlayerData("her")->SpawnPosition = {500, 70, 9};
  sent.GetPlayerData("friend")->SpawnPosition = {1, 70, 1};
  const std::vector<uint8_t> record = WorldSerializer::Serialize(sent);
  Write("new/level", std::string(record.begin(), record.end()));
  const auto mine = WorldHelper::UpdateDownloadedGameData(data, {}, false, PathHelper::WorldsSavePath() / "new");
  EXPECT_EQ(mine->GetPlayerData("me")->SpawnPosition, Vector3i(500, 70, 9));
  // The owner and the friend keep their records, and the player's own is added.
  EXPECT_EQ(mine->GetPlayers().size(), 3u);
  GameData::LocalPlayerId.clear();
}

}  // namespace
}  // namespace Qel::Quarvo
