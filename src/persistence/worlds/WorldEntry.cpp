/*
 * Makes, finds or reads the record of a world and hands it to the container to be played. MakeNew
 * and ReadSaved return a fresh record that no list shares, and Enter takes such a record over.
 * FindSaved returns one of DataCache's shared records, which can serve ReadSaved as `listed`.
 */
#include "persistence/worlds/WorldEntry.h"

#include "engine/base/Words.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo::WorldEntry {

namespace {

constexpr float FIRST_PITCH = 10;  // degrees down: a new player sees the land, not only the sky

}  // namespace

std::shared_ptr<GameData> MakeNew(IServiceLocator& container, WorldHelper::NewWorld wish) {
  WorldHelper::PrepareLoadWorld(container);
  ILocalizationController& texts = *container.LocalizationController();
  if (wish.Name.empty()) wish.Name = texts.GetRandomWorldName();
  // CreateRandomWorld needs the fallback when nothing is left of the wished name, so a numbered
  // one is made only for a blank wish.
  if (Engine::IsBlank(PathHelper::GetPureName(wish.Name))) wish.FallbackName = texts.GetNumberedWorldName();
  wish.Difficulty = container.GameSettings()->Difficulty();
  auto world = std::make_shared<GameData>();
  WorldHelper::CreateRandomWorld(wish, *world);
  for (const auto& player : world->GetPlayers()) player->PlayerRotation = {0, FIRST_PITCH, 0};
  return world;
}

std::shared_ptr<GameData> ReadSaved(IServiceLocator& container, const GameData& listed) {
  WorldHelper::PrepareLoadWorld(container);
  auto world = std::make_shared<GameData>();
  container.SaveManager()->PrepareWorld(listed.WorldData.WorldId);
  container.SaveManager()->DeserializeWorld(listed.WorldData.WorldName, listed.WorldData.WorldId, *world, false);
  return world;
}

std::shared_ptr<GameData> FindSaved(IServiceLocator& container, std::string_view name) {
  DataCache::WorldList worlds = container.DataCache()->GetGameDatas([&](const GameData& world) {
    return name.empty() || PureWorldNameHelper::GetPureWorldName(world.WorldData) == name;
  });
  // The sorting also puts the world of LastPlayedId in front, whatever its time says, so the first
  // one is the answer.
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  return worlds.empty() ? nullptr : worlds.front();
}

void Enter(IServiceLocator& container, std::shared_ptr<GameData> world) {
  // Without the menu, or while a switch is under way, nothing happens and the record is let go.
  if (!container.MenuInjected() || container.IsSwitching()) return;
  container.LoadingScreen()->OpenBlocker();
  // Taken before the pointer is moved away, which leaves `world` empty.
  GameData& game = *world;
  container.SetGameData(std::move(world));
  game.WorldData.IsNew ? container.Network()->CreateWorld(game) : container.LoadGame();
}

}  // namespace Qel::Quarvo::WorldEntry
