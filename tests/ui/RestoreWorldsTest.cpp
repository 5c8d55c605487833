// Worlds of an older installation are offered until the player has answered, and each comes along once.
#include <gtest/gtest.h>

#include <chrono>
#include <set>

#include "engine/platform/Files.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/TestGame.h"
#include "ui/menu/RestoreWorldsWindow.h"

namespace Qel::Quarvo {
namespace {

TEST(RestoreWorlds, EachComesAlongOnce) {
  TestGame game;
  game.Run();
  PrefsManager::I().RestoredWorlds.Delete();
  const auto world = TestGame::NewWorld();
  game.Locator().SaveManager()->SerializeWorld(*world);
  const std::filesystem::path old = std::filesystem::path(testing::TempDir()) / "old-worlds";
  std::filesystem::remove_all(old);
  Engine::Files::CreateFolder(old);
  const Engine::ObjectRef menu = Engine::FindByPath("GameModePanel");
  RestoreWorldsWindow& window = *Engine::FindPart(menu, "RestoreWorlds")->Find<RestoreWorldsWindow>();
  window.LegacyFolder = old;
  window.Show();
  EXPECT_FALSE(window.IsOpen()) << "there is nothing to restore";

  Engine::Files::Copy(PathHelper::WorldPath({}, 1), old / "$1", true);
  Engine::Files::CreateFolder(old / "$1" / "screenshots");
  Engine::Files::WriteText(old / "$1" / "screenshots" / "icon", "a picture");
  // An earlier copying ended when the copy was whole, and another one when it was in its place.
  Engine::Files::Copy(old / "$1", old / "_restored$7", true);
  Engine::Files::Copy(old / "$1", PathHelper::WorldsSavePath() / "_restored$7", true);
  Engine::Files::Copy(old / "$1", old / "_restored$8", true);
  window.Show();
  ASSERT_TRUE(window.IsOpen());
  std::string heard;
  const Engine::Subscription listener =
      window.WorldsRestored.Subscribe([&](bool done) { heard += done ? "all " : "failed "; });
  window.Restore();
  window.Restore();
  game.RunUntil([&] { return !heard.empty(); });
  game.Run(5);
  EXPECT_EQ(heard, "all ");
  EXPECT_FALSE(window.IsOpen());
  EXPECT_TRUE(Engine::Files::List(old).empty());
  // A little later: until then a list takes them for folders into which files are still being copied.
  const auto before = std::filesystem::file_time_type::clock::now() - std::chrono::minutes(1);
  for (const auto& entry : std::filesystem::recursive_directory_iterator(PathHelper::WorldsSavePath()))
    std::filesystem::last_write_time(entry, before);
  const DataCache::WorldList worlds = game.Locator().DataCache()->GetGameDatas();
  std::set<int> ids;
  for (const auto& listed : worlds) ids.insert(listed->WorldData.WorldId);
  EXPECT_EQ(worlds.size(), 3u) << "the world that was here, the old one and the one of the earlier try";
  EXPECT_EQ(ids.size(), 3u);

  Engine::Files::Copy(PathHelper::WorldPath({}, 1), old / "$1", true);
  window.Show();
  EXPECT_FALSE(window.IsOpen()) << "it was answered";
}

}  // namespace
}  // namespace Qel::Quarvo
