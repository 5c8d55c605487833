/*
 * Builds the record of a passing world under a random negative id, and deletes the folders that
 * such worlds leave. Both functions depend on the same range of ids, so a change to one needs the
 * other.
 */
#include "network/session/Peer2PeerGameCreator.h"

#include <charconv>

#include "core/RandomManager.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"

namespace Qel::Quarvo {

std::shared_ptr<GameData> Peer2PeerGameCreator::CreateMockGameData(const std::string& playerId) {
  auto game = std::make_shared<GameData>();
  WorldData& world = game->WorldData;
  // Draws again while the id has a folder, so that leftovers do not mix with this visit.
  do world.WorldId = Core::RandomManager::Next(-1'000'000, -1);
  while (Engine::Files::Exists(PathHelper::WorldPath({}, world.WorldId)));
  world.Time = 600;
  world.DataVersion = 12;
  world.WorldName = "mock";
  world.IsNew = true;
  world.BiomeMapVersion = 3;
  world.LevelDifficulty = KitloCore::LevelDifficulty::Normal;
  world.GameType = KitloCore::GameType::Creative;
  world.WasCreative = true;
  world.WorldType = KitloCore::WorldType::Endless;
  world.RandomSeed = 1234567890;
  world.WorldSpawnPosition = {1024, 126, 1024};
  // Called for its side effect: it makes the record of a player who has none.
  game->GetPlayerData(playerId);
  return game;
}

void Peer2PeerGameCreator::RemoveCopies() {
  for (const std::string& folder : Engine::Files::List(PathHelper::WorldsSavePath())) {
    int id = 0;
    const char* end = folder.data() + folder.size();
    // "$-25" gives -25 and matches. "$-1" is not below -1, "$-25x" is not read to its end, and a
    // number too big for an int leaves id at 0.
    const bool isCopy = folder.starts_with("$-") && std::from_chars(folder.data() + 1, end, id).ptr == end && id < -1;
    const std::filesystem::path path = PathHelper::WorldsSavePath() / folder;
    if (isCopy && !Engine::Files::Exists(path / "level") && !Engine::Files::Exists(path / "level_buff"))
      Engine::Files::DeleteTree(path);
  }
}

}  // namespace Qel::Quarvo
