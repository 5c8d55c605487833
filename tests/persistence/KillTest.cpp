// A player's program may be killed at any moment. Here a child process plays: it edits 25 columns and the world's
// record, saves again and again, lets columns go and takes them back, until it is killed. The next child finds out
// whether the world on disk is the whole world as it was at one moment.
//
// Moment n changes one column, chosen by n, and writes n into it. So the world at moment n is known without any list.
#include <gtest/gtest.h>

#include <fcntl.h>
#include <poll.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <random>
#include <set>

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "content/rounds/MapsController.h"
#include "engine/assets/Bitmap.h"
#include "engine/base/Sanitized.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "furniture/FurnitureManager.h"
#include "helpers/paths/PathHelper.h"
#include "items/Item.h"
#include "persistence/ISavedColumn.h"
#include "persistence/SaveManager.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldHelper.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr int REPORT = 3;  // the child's end of the pipe
constexpr int WIDTH = 5;   // columns

// This writes straight to the pipe, past any buffer of the process, so a reported line stays
// readable for the parent even if SIGKILL follows at once.
void Report(const std::string& line) {
  if (write(REPORT, line.data(), line.size()) < 0) _exit(3);
}

class FastDisk : public SaveDisk {  // does not flush files: only a power cut loses unflushed data, not a killed process
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool) override {
    return SaveDisk::Write(file, bytes, false);
  }
  bool Flush(const Path&, std::span<const std::string>) override { return true; }
};

// The moment is kept in the world's record and the stamps in its columns. A save that mixes an old
// record with newer columns, or the reverse, therefore shows in Check.
class PlayedWorld {
 public:
  PlayedWorld() {
    Engine::Time::UseVirtualClock(0);
    auto& services = _world.Services.Set();
    services.SaveManager = &_saves;
    _world.Game.WorldData.WorldId = 1;
    _world.Game.WorldData.WorldName = "Home$1";
    PathHelper::SetLoadedWorld(1);
    if (std::filesystem::exists(PathHelper::WorldPath({}, 1) / "level"))
      _saves.DeserializeWorld("Home$1", 1, _world.Game, false);
    for (int i = 0; i < WIDTH * WIDTH; ++i) Load(i);
  }

  int64_t Moment() const { return _world.Game.WorldData.ChangedBlocksCount; }

  std::string Check() const {
    std::map<int, int64_t> last;
    // Finds the last moment that changed each column. With 25 columns chosen about evenly, 2000
    // moments meet each of them many times. In a young world a column may not have been chosen
    // yet; `last` then gives 0, as a new column does.
    for (int64_t n = std::max<int64_t>(1, Moment() - 2000); n <= Moment(); ++n) last[ColumnOf(n)] = n;
    for (int i = 0; i < WIDTH * WIDTH; ++i) {
      int64_t found = 0;
      // The highest byte comes first. Moment 300 is stored as 44 in byte 0 and 1 in byte 1, so the
      // loop ends with 1 * 256 + 44 = 300. If only some of the eight blocks were saved, another
      // number comes out.
      for (int y = 0; y < 8; ++y) found = found << 8 | _world.World.GetBlock(Stamp(i, 7 - y)).DecorId();
      if (found != last[i])
        return "column " + std::to_string(i) + " holds " + std::to_string(found) + " instead of " +
               std::to_string(last[i]) + " at moment " + std::to_string(Moment());
    }
    return {};
  }

  // The moment and its column change first, and letting go or saving comes after both. So one of
  // them on disk without the other is a fault, not a matter of timing.
  void Step() {
    const int64_t n = ++_world.Game.WorldData.ChangedBlocksCount;
    const int column = ColumnOf(n);
    if (!_world.World.GetChunk(Place(column))) Load(column);
    for (int y = 0; y < 8; ++y)
      _world.World.SetBlock(Stamp(column, y), BlockData(ItemId::Stone, uint8_t(n >> (8 * y))), true);
    // Any column may go, even the one just changed and not saved yet. Its change must survive
    // until Load or the next child reads it back.
    if (_dice() % 4 == 0) _world.World.UnloadColumn(Place(int(_dice() % (WIDTH * WIDTH))));
    // The callback keeps the n of this step, since later steps may go on before it is called. From
    // this line on the parent counts n as being on disk.
    if (_dice() % 8 == 0) _world.World.SaveWorld([n] { Report("saved " + std::to_string(n) + "\n"); });
    _world.Frame();
  }

 private:
  // The same n gives the same column in every process. Moment 1 gives 48271 / 7 % 25 = 20, moment
  // 2 gives 96542 / 7 % 25 = 16.
  static int ColumnOf(int64_t n) { return int(std::minstd_rand(uint32_t(n))() / 7 % (WIDTH * WIDTH)); }
  static Chunk2i Place(int i) { return {i % WIDTH * 16, i / WIDTH * 16, DimensionType::Upper}; }
  // The eight bytes stand one above the other, 12 blocks apart, at heights 20 to 104. Column 7
  // lies at 32, 16 and has its stamp at x 39, z 21.
  static Vector3i Stamp(int i, int byte) { return Vector3i(i % 16, 20 + byte * 12, 5) + Place(i).Pos; }

  // Without a saved copy the column is made anew and its stamp reads 0, so Check notices if a
  // changed column was lost. A copy that cannot be loaded becomes a FAULT line.
  void Load(int i) {
    const Chunk2i place = Place(i);
    NewColumn column;
    if (const auto saved = _saves.ReadColumn(place)) {
      if (saved->Load(column) != SerializationResult::Success) throw std::runtime_error("a column is lost");
    } else {
      column = TestWorld::MakeColumn(place);
      column.IsGenerated = true;
    }
    _world.World.InstallColumn(place, std::move(column));
  }

  TestWorld _world{-1};
  SaveManager _saves{_world.Services, _world.Jobs, std::make_unique<FastDisk>()};
  std::minstd_rand _dice{uint32_t(getpid())};
};

TEST(Kill, DISABLED_Child) {
  const char* folder = std::getenv("QUARVO_KILL_FOLDER");
  ASSERT_TRUE(folder);
  try {
    Engine::Paths::Choose("quarvo", folder);
    PlayedWorld world;
    const std::string fault = world.Check();
    Report((fault.empty() ? "sound " + std::to_string(world.Moment()) : "FAULT " + fault) + "\n");
    while (fault.empty()) world.Step();
  } catch (const std::exception& error) {
    Report("FAULT " + std::string(error.what()) + "\n");
  }
}

class Child {
 public:
  explicit Child(const std::string& folder, const char* what = "--gtest_filter=Kill.DISABLED_Child") {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    _process = fork();
    if (_process == 0) {
      if (ends[1] != REPORT) dup2(ends[1], REPORT);
      setenv("QUARVO_KILL_FOLDER", folder.c_str(), 1);
      const int nothing = open("/dev/null", O_WRONLY);
      dup2(nothing, STDOUT_FILENO);
      execl("/proc/self/exe", "test", what, "--gtest_also_run_disabled_tests", nullptr);
      _exit(2);
    }
    // The parent must give up its own writing end. While it is open, read does not report the end
    // of the pipe after the child's death, and NextLine would wait for ever.
    close(ends[1]);
    _pipe = ends[0];
  }
  ~Child() {
    Kill();
    close(_pipe);
  }

  // The wait makes sure that the process is gone before the next child opens the same folder.
  // `_process` becomes 0, so the second call, from the destructor, does nothing.
  void Kill() {
    if (_process <= 0) return;
    kill(_process, SIGKILL);
    waitpid(std::exchange(_process, 0), nullptr, 0);
  }
  // One read may bring several lines or a part of one, so the rest stays in `_text` for the next
  // call. A last line without its line break is dropped. What was written before a kill can still
  // be read after it.
  std::string NextLine() {  // empty: there is none any more
    for (;;) {
      if (const size_t end = _text.find('\n'); end != std::string::npos) {
        std::string line = _text.substr(0, end);
        _text.erase(0, end + 1);
        return line;
      }
      char bytes[256];
      const ssize_t count = read(_pipe, bytes, sizeof bytes);
      if (count <= 0) return {};
      _text.append(bytes, size_t(count));
    }
  }

 private:
  pid_t _process;
  int _pipe;
  std::string _text;
};

TEST(Kill, TheWorldIsWholeHoweverTheProgramEnds) {
  const std::string folder = testing::TempDir() + "quarvo_kill";
  std::filesystem::remove_all(folder);
  std::minstd_rand dice(1);
  int64_t saved = 0, saves = 0;
  constexpr int RUNS = Engine::IS_SANITIZED ? 20 : 200, LONGEST = Engine::IS_SANITIZED ? 1'000'000 : 50'000;  // µs
  for (int run = 0; run < RUNS; ++run) {
    Child child(folder);
    const std::string start = child.NextLine();
    ASSERT_TRUE(start.starts_with("sound ")) << "run " << run << ": " << start;
    // The world may be newer than `saved`, as a child can be killed after a save and before its
    // report. It may not be older.
    ASSERT_GE(std::stoll(start.substr(6)), saved) << "what was saved is gone, run " << run;
    // Some live until they have saved once, so that a slow machine kills them in the middle of their work too.
    std::string line = run % 4 == 0 ? child.NextLine() : std::string();
    usleep(dice() % LONGEST);
    child.Kill();
    // After the kill the pipe has an end, so this loop gets all that the child still reported,
    // beginning with the line read before the sleep. A line left out could make `saved` too low.
    for (line = line.empty() ? child.NextLine() : line; !line.empty(); line = child.NextLine()) {
      ASSERT_TRUE(line.starts_with("saved ")) << line;
      saved = std::max<int64_t>(saved, std::stoll(line.substr(6)));
      ++saves;
    }
  }
  EXPECT_GT(saves, RUNS / 10) << "it was killed before it did anything";
}

// --- The menu: worlds are made, renamed and deleted

class Menu {
 public:
  static constexpr int KEPT = 3, COLUMNS = 20;  // worlds that are only renamed; files of each world

  Menu() {
    _services.Services.Set().SaveManager = &_saves;
    while (Worlds().size() < KEPT) Make(int(Worlds().size()) + 1);
  }

  std::string Check() {
    std::set<std::string> names;
    int kept = 0;
    for (const auto& game : Worlds()) {
      const WorldData& world = game->WorldData;
      const auto columns = Engine::Files::List(PathHelper::WorldPath({}, world.WorldId), "c.*").size();
      if (columns != COLUMNS) return world.WorldName + " has " + std::to_string(columns) + " columns";
      // Each name ends in the id of its world, so a name that occurs twice means that one world is
      // listed twice.
      if (!names.insert(world.WorldName).second) return "There are two of " + world.WorldName;
      kept += world.WorldId <= KEPT;
    }
    return kept == KEPT ? "" : "Only " + std::to_string(kept) + " are left";
  }

  // With fewer than six worlds one is made. With six, the pick decides: worlds 1 to 3 are renamed,
  // the others deleted. So a deletion makes room for the next new world, and this goes on without
  // end.
  void Step() {
    const auto worlds = Worlds();
    const auto& game = worlds[_dice() % worlds.size()];
    WorldData& world = game->WorldData;
    if (worlds.size() < KEPT + 3) {
      Make(WorldHelper::NewWorldId());
    } else if (world.WorldId <= KEPT) {
      world.WorldName = (world.WorldName.starts_with("Home") ? "House" : "Home") + std::to_string(world.WorldId);
      _saves.SerializeWorld(*game);
    } else {
      bool isDone = false;
      WorldHelper::DeleteData(world.WorldId, _services.Jobs, nullptr, "", [&](bool isGone) {
        if (!isGone) Report("FAULT it is still there\n");
        isDone = true;
      });
      while (!isDone) _services.Frame();
      Report("deleted\n");
    }
  }

 private:
  std::vector<std::shared_ptr<GameData>> Worlds() { return WorldHelper::GetSavedWorldsFromFS(_saves); }

  // The record is written last, after all column files. A kill in between leaves a folder without
  // a record, and the list must not show it, or Check would count too few columns.
  void Make(int id) {
    GameData game;
    game.WorldData.WorldId = id;
    game.WorldData.WorldName = "Home" + std::to_string(id);
    Engine::Files::CreateFolder(PathHelper::WorldPath({}, id));
    for (int i = 0; i < COLUMNS; ++i)
      Engine::Files::WriteText(PathHelper::WorldPath({}, id) / ("c." + std::to_string(i)), "land");
    _saves.SerializeWorld(game);
  }

  TestWorld _services{-1};
  SaveManager _saves{_services.Services, _services.Jobs, std::make_unique<FastDisk>()};
  std::minstd_rand _dice{uint32_t(getpid())};
};

TEST(Kill, DISABLED_Menu) {
  const char* folder = std::getenv("QUARVO_KILL_FOLDER");
  ASSERT_TRUE(folder);
  try {
    Engine::Paths::Choose("quarvo", folder);
    Menu menu;
    const std::string fault = menu.Check();
    Report((fault.empty() ? "sound" : "FAULT " + fault) + "\n");
    while (fault.empty()) menu.Step();
  } catch (const std::exception& error) {
    Report("FAULT " + std::string(error.what()) + "\n");
  }
}

TEST(Kill, NoWorldOfTheMenuIsHalfThereOrDoubled) {
  const std::string folder = testing::TempDir() + "quarvo_kill_menu";
  std::filesystem::remove_all(folder);
  std::minstd_rand dice(1);
  int deleted = 0;
  constexpr int RUNS = Engine::IS_SANITIZED ? 10 : 40, LONGEST = Engine::IS_SANITIZED ? 500'000 : 20'000;  // µs
  for (int run = 0; run < RUNS; ++run) {
    Child child(folder, "--gtest_filter=Kill.DISABLED_Menu");
    ASSERT_EQ(child.NextLine(), "sound") << "run " << run;
    // Every fourth child lives until it has deleted a world, so that a slow machine cannot kill
    // all of them before they come that far.
    if (run % 4 == 0) deleted += child.NextLine() == "deleted";
    usleep(dice() % LONGEST);
    child.Kill();
  }
  EXPECT_GT(deleted, 0);
}

// --- Each change of a file name in turn ends the process, fails, or finds a full disk from then on.

enum class End { Killed, Fails, DiskIsFull };

End fate = End::Killed;
int changesLeft = -1;  // file operations until `fate` happens; below 0: never, or it has happened

// False: this change fails. Deleting also works on a full disk.
bool MayChange(bool isDeleted) {
  // At -1 every change passes. This matters for DiskIsFull too, as `fate` is already set while
  // Work still prepares its folder. Once the disk is full the value is -2, and then only deletions
  // pass.
  if (changesLeft < 0) return isDeleted || fate != End::DiskIsFull || changesLeft == -1;
  // With 2 left, two changes pass and the third one strikes: it finds 0 and leaves -1 behind. For
  // Fails that means a single failure, after which all changes pass again.
  if (changesLeft-- > 0) return true;
  if (fate == End::Killed) std::raise(SIGKILL);
  if (fate == End::DiskIsFull) changesLeft = -2;
  return isDeleted && fate == End::DiskIsFull;
}

template <class Worker>
void WorkToTheEnd() {
  const char *folder = std::getenv("QUARVO_KILL_FOLDER"), *change = std::getenv("QUARVO_KILL_CHANGE");
  ASSERT_TRUE(folder && change);
  try {
    Engine::Paths::Choose("quarvo", folder);
    Worker worker;
    // Check looks at what the child before left when it was struck. `fate` and the count are set
    // later, so neither this nor opening the folder can be struck.
    const std::string fault = worker.Check();
    Report((fault.empty() ? "sound" : "FAULT " + fault) + "\n");
    fate = End(std::atoi(std::getenv("QUARVO_KILL_FATE")));
    worker.Work(std::atoi(change));
  } catch (const std::exception& error) {
    // Once the change has been struck, an error is an expected answer and stays unreported. Before
    // that it is a true fault. An error thrown by Check finds -1 here; the parent then reads `it
    // happened` where it wants `sound`, and fails.
    if (changesLeft >= 0) Report("FAULT " + std::string(error.what()) + "\n");
  }
  // A count of 0 or more means that Work came to its end before the chosen change, so there are no
  // later ones to try.
  Report(changesLeft >= 0 ? "done\n" : "it happened\n");
}

// Strikes at every change, or at one of `step`, and returns how many there were.
int EndAtEachChange(const std::string& worker, End how, int step) {
  // The folder is cleared once and then handed from child to child, as each one checks the state
  // in which the one before it stopped.
  const std::string folder = testing::TempDir() + "quarvo_kill_" + worker;
  std::filesystem::remove_all(folder);
  setenv("QUARVO_KILL_FATE", std::to_string(int(how)).c_str(), 1);
  int change = 0;
  // `step` is added once more after the round that says `done`. With 45 changes and a step of 7,
  // the rounds are 0, 7 and so on up to 49, and 56 is returned.
  for (std::string end; end != "done"; change += step) {
    setenv("QUARVO_KILL_CHANGE", std::to_string(change).c_str(), 1);
    Child child(folder, ("--gtest_filter=Kill.DISABLED_" + worker).c_str());
    const std::string start = child.NextLine();
    EXPECT_EQ(start, "sound") << "after change " << change - step << ", fate " << int(how);
    if (start != "sound") break;
    end = child.NextLine();
    const bool isFault = end.starts_with("FAULT") || (end.empty() && how != End::Killed);  // empty: it broke down
    EXPECT_FALSE(isFault) << end << " at change " << change << ", fate " << int(how);
    if (isFault) break;  // it would come back with every later change
  }
  return change;
}

// --- Furniture and its packs

// Makes and changes models of furniture. All models of a pack have the same age, which their names and pictures tell.
class Workshop {
 public:
  Workshop() {
    PathHelper::DropUnfinishedWork();
    _services.Services.Set().FurnitureManager = &_all;
  }

  std::string Check() {
    for (const auto& [folder, path] : Furniture::FurnitureHelper::GetFurniturePathes()) {
      const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle(folder);
      if (!pack || pack->Furniture.size() != SIZE) return "A pack is not whole";
      for (size_t i = 0; i < SIZE; ++i)
        if (pack->Furniture[i].Name != pack->Furniture[0].Name || AgeOf(pack->IconsBytes[i]) != pack->Furniture[0].Name)
          return "A pack has models of two ages";
    }
    const auto& items = _all.FurnitureItems();
    if (!items.empty() && items.size() != SIZE && items.size() != 2 * SIZE)
      return "There are " + std::to_string(items.size()) + " models";
    for (size_t i = 0; i < items.size(); ++i) {
      // Models are compared with the first of their set of three: for i = 4 that is 4 / 3 * 3 = 3.
      // Two sets may differ in age, the models of one set may not.
      if (items[i]->ItemName != items[i / SIZE * SIZE]->ItemName) return "Models of two ages are installed";
      const auto icon = Engine::Files::Read(_all.GetIconPath(items[i]->DecorId));
      const auto* bytes = reinterpret_cast<const uint8_t*>(icon ? icon->data() : nullptr);
      if (!icon || AgeOf({bytes, bytes + icon->size()}) != items[i]->ItemName)
        return "A model has the picture of another one";
    }
    return {};
  }

  // The clearing runs while `changesLeft` is still -1, so nothing strikes there. Each child then
  // starts from the same empty state and makes the same changes in the same order, so a change has
  // the same number in each round.
  void Work(int change) {
    for (const auto& [token, pack] : Furniture::FurnitureHelper::GetFurniture(true))
      FurnitureBundleManager::DeleteBundle(*pack);
    _all.RemoveAllFurniture();
    changesLeft = change;
    _all.ExchangeFurniture({}, {Piece(1), Piece(1), Piece(1)});
    const FurnitureBundlePtr pack = _packs.CreateBundle({0, 1, 2}, "House");
    FurnitureBundleManager::SaveBundle(*pack);
    _packs.ExtractBundle(*pack);
    // The same pack goes from age 1 to age 2 and is saved and extracted again, so that strikes
    // also fall on the replacing of what is there.
    for (size_t i = 0; i < SIZE; ++i) {
      pack->Furniture[i].Name = Piece(2).Info.Name;
      pack->IconsBytes[i] = Piece(2).Icon;
    }
    FurnitureBundleManager::SaveBundle(*pack);
    _packs.ExtractBundle(*pack);
    FurnitureBundleManager::DeleteBundle(*pack);
    _all.RemoveAllFurniture();
  }

 private:
  static constexpr size_t SIZE = 3;  // models in a pack

  // The age goes into the name and into the red of the picture's single pixel. PNG loses nothing,
  // so AgeOf gives back "2" for age 2, which can be compared with the name.
  static NewFurniture Piece(int age) {
    FurnitureInfo model;
    model.Name = std::to_string(age);
    model.BoxSize = 1;
    model.Dimensions = {1, 1, 1};
    model.BlockDatas = {BlockData(ItemId::Stone, 0)};
    const auto png = Engine::Bitmap(1, 1, {uint8_t(age), 0, 0, 255}).EncodePng();
    const auto* bytes = reinterpret_cast<const uint8_t*>(png.data());
    return {model, {bytes, bytes + png.size()}};
  }
  static std::string AgeOf(const std::vector<uint8_t>& icon) {
    const auto picture = Engine::Bitmap::Decode(std::as_bytes(std::span(icon)));
    return picture ? std::to_string(picture->At(0, 0).R) : "nothing";
  }

  TestWorld _services{-1};
  FurnitureManager _all{_services.Services, _services.Jobs,
                        std::make_shared<FurnitureSerializer>(PathHelper::GetFurnitureSavePath(1)), false};
  FurnitureBundleManager _packs{_services.Services};
};

TEST(Kill, DISABLED_Workshop) { WorkToTheEnd<Workshop>(); }

TEST(Kill, NoFurnitureIsHalfThere) {
  // If file changes did not pass through MayChange, the first round would say `done` and the
  // result would be 1. The bound of 40 rules that out.
  EXPECT_GT(EndAtEachChange("Workshop", End::Killed, Engine::IS_SANITIZED ? 7 : 1), 40);
  for (const End how : {End::Fails, End::DiskIsFull}) EXPECT_GT(EndAtEachChange("Workshop", how, 7), 40);
}

// --- Maps for games on a server, of which a newer one replaces the older

class MapFolder {
 public:
  MapFolder() {
    PathHelper::DropUnfinishedWork();
    _services.Services.Set().SaveManager = &_saves;
    _services.Services.Set().DataCache = &_worlds;
  }

  std::string Check() {
    if (!Engine::Files::List(PathHelper::WorldsSavePath(), "_map*").empty()) return "A piece of a map is left";
    for (const auto& game : _worlds.GetGameDatas()) {
      const WorldData& world = game->WorldData;
      const size_t columns = Engine::Files::List(PathHelper::WorldPath({}, world.WorldId), "c.*").size();
      if (columns != (world.WorldId == OLD ? COLUMNS : 0)) return "A map has " + std::to_string(columns) + " columns";
    }
    return {};
  }

  void Work(int change) {
    for (const int id : {OLD, NEW}) WorldHelper::DeleteNow(id);
    Make(OLD);
    for (size_t i = 0; i < COLUMNS; ++i)
      Engine::Files::WriteText(PathHelper::WorldPath({}, OLD) / ("c." + std::to_string(i)), "land");
    changesLeft = change;
    Make(NEW);
    // Without a strike the older map must be gone by now, and this error is reported as a fault.
    // If a change was struck before, WorkToTheEnd keeps it to itself.
    if (PathHelper::IsWorldExist("$" + std::to_string(OLD))) throw std::runtime_error("The older map is still there");
  }

 private:
  static constexpr int OLD = 1, NEW = 2;
  static constexpr size_t COLUMNS = 10;

  void Make(int id) {
    GameData map;
    map.WorldData = MakeMapRecords(*std::ranges::find(RoundMaps(), "meadow", &RoundMap::Key));
    map.WorldData.WorldId = id;
    map.WorldData.WorldName = "Meadow$" + std::to_string(id);
    map.WorldData.SharedInfo.UniqeId = std::to_string(id);  // of each version
    std::optional<DownloadResult> made;
    _maps.Download(map, [&](DownloadResult result, const auto&) { made = result; });
    while (!made) _services.Frame();
    if (made != DownloadResult::Succeeded) throw std::runtime_error("The map could not be made");
  }

  TestWorld _services{-1};
  SaveManager _saves{_services.Services, _services.Jobs, std::make_unique<FastDisk>()};
  DataCache _worlds{_services.Services};
  MapsController _maps{_services.Services};
};

TEST(Kill, DISABLED_MapFolder) { WorkToTheEnd<MapFolder>(); }

TEST(Kill, NoMapIsHalfThere) {
  for (const End how : {End::Killed, End::Fails, End::DiskIsFull}) EXPECT_GT(EndAtEachChange("MapFolder", how, 1), 3);
}

}  // namespace
}  // namespace Qel::Quarvo

// These take the place of the C library's functions in the whole program.
extern "C" int rename(const char* from, const char* to) noexcept {
  // The comma sets errno and then returns -1, as the C library does on failure. In the parent
  // `changesLeft` stays at -1, so its own renames pass.
  if (!Qel::Quarvo::MayChange(false)) return errno = ENOSPC, -1;
  // This calls the kernel directly, since the library's own function is replaced by this one. With
  // flags of 0, renameat2 does what rename does.
  return int(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}
extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
  if (!Qel::Quarvo::MayChange(false)) return errno = ENOSPC, -1;
  return int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}
extern "C" int unlinkat(int folder, const char* name, int flags) noexcept {
  // Deletions report EIO, as a full disk does not stop them.
  if (!Qel::Quarvo::MayChange(true)) return errno = EIO, -1;
  return int(syscall(SYS_unlinkat, folder, name, flags));
}
