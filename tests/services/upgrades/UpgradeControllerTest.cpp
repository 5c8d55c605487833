/*
 * Saves small worlds of several sorts into a temporary folder, lets
 * UpgradeController::UpgradeWorlds go over them and checks which folders are left and what became
 * of one that was played. Save writes the record of a world and, for Spectator worlds, the column
 * files whose times tell whether the player built there. A second test compares versions read from
 * text.
 */
#include "services/upgrades/UpgradeController.h"

#include <gtest/gtest.h>

#include <chrono>

#include "engine/platform/Files.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;

class UpgradeControllerTest : public testing::Test {
 protected:
  // Worlds is initialised before this body runs, although it is declared further down. Clearing
  // the folder here removes what an aborted run left behind.
  UpgradeControllerTest() { fs::remove_all(Worlds); }
  ~UpgradeControllerTest() override { fs::remove_all(Worlds); }

  // Saves a world with a column that came with the game, and one of the player that is younger or older by a minute, if
  // any.
  void Save(int id, const char* sharedId, MultiplayerType type, int playedMinutesLater) {
    const fs::path folder = Worlds / ("$" + std::to_string(id));
    GameData game;
    game.WorldData.WorldId = id;
    game.WorldData.MultiplayerType = type;
    game.WorldData.SharedInfo.UniqeId = sharedId;
    game.WorldData.SharedInfo.IsDownloaded = *sharedId != 0;
    const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
    Files::CreateFolder(folder);
    Files::Write(folder / "level", std::as_bytes(std::span(bytes)));
    if (type != MultiplayerType::Spectator) return;
    Files::WriteText(folder / "c.0.0.mult.scs", "came with the game");
    if (playedMinutesLater == 0) return;
    Files::WriteText(folder / "c.0.0.scs", "the player's");
    // The time is set from that of the other file, so the order does not depend on how fast the
    // two were written.
    fs::last_write_time(folder / "c.0.0.scs", fs::last_write_time(folder / "c.0.0.mult.scs") +
                                                  std::chrono::minutes(playedMinutesLater));
  }

  const fs::path Worlds = fs::path(testing::TempDir()) / "upgraded";
};

TEST_F(UpgradeControllerTest, WorldsThatWerePlayedStay) {
  struct Case {
    const char* SharedId;
    MultiplayerType Type;
    int PlayedMinutesLater;
    bool Stays;
  };
  // A Spectator world with the shared id 12 stays only if the player's column is younger, while
  // 1200 and an id that is no number stay unplayed. An EggWars world goes even with 1200.
  const Case cases[] = {
      {"12", MultiplayerType::Spectator, 0, false},   {"12", MultiplayerType::Spectator, -1, false},
      {"12", MultiplayerType::Spectator, 1, true},    {"1200", MultiplayerType::Spectator, 0, true},
      {"legacy", MultiplayerType::Spectator, 0, true}, {"1200", MultiplayerType::EggWars, 0, false},
      {"", MultiplayerType::None, 0, true},
  };
  int id = 0;
  // Ids start at 1, so the case at index i lies in the folder "$" + (i + 1), which the check below
  // relies on.
  for (const Case& c : cases) Save(++id, c.SharedId, c.Type, c.PlayedMinutesLater);
  Save(50, "1200", MultiplayerType::EggWars, 0);
  fs::rename(Worlds / "$50", Worlds / "Islands");
  Files::CreateFolder(Worlds / "$99");
  Files::WriteText(Worlds / "$99" / "level", "no record of a world");
  const Testing::ExpectedLog log("is not brought up to date");
  EXPECT_TRUE(UpgradeController::UpgradeWorlds(Worlds)) << "what cannot be read is not tried again";
  for (int i = 0; i < int(std::size(cases)); ++i)
    EXPECT_EQ(fs::exists(Worlds / ("$" + std::to_string(i + 1))), cases[i].Stays) << i + 1;
  EXPECT_TRUE(fs::exists(Worlds / "$99" / "level"));
  EXPECT_FALSE(fs::exists(Worlds / "Islands")) << "folders of the oldest worlds have no id";

  // $3 is the third case, with the player's column a minute younger: the world stays but loses the
  // column that came with the game.
  EXPECT_FALSE(fs::exists(Worlds / "$3" / "c.0.0.mult.scs"));
  const auto bytes = Files::Read(Worlds / "$3" / "level");
  GameData own;
  WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, own);
  EXPECT_EQ(own.WorldData.MultiplayerType, MultiplayerType::None) << "it is the player's own now";
}

TEST_F(UpgradeControllerTest, VersionsAreComparedByTheirNumbers) {
  const auto read = UpgradeController::ReadVersion;
  // Compared as text, "5.1.10" would come before "5.1.3".
  EXPECT_LT(read("5.1.3"), read("5.1.10"));
  EXPECT_EQ(read("5.1"), read("5.1.0"));
  EXPECT_EQ(read("new"), read("0.0.0"));
}

}  // namespace
}  // namespace Qel::Quarvo
