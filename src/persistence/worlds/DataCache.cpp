#include "persistence/worlds/DataCache.h"

#include "engine/base/MainThread.h"
#include "kitlo/Utils.h"
#include "persistence/worlds/WorldHelper.h"
#include "persistence/worlds/WorldsSizeCalc.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

DataCache::WorldList DataCache::GetGameDatas() {
  return GetGameDatas([](const GameData&) { return true; });
}

DataCache::WorldList DataCache::GetGameDatas(const std::function<bool(const GameData&)>& filter) {
  std::lock_guard guard(_lockGameData);
  if (_invalidGameDataCache && _container.SaveManager() && Engine::IsMainThread()) {
    _gameDatas = WorldHelper::GetSavedWorldsFromFS(*_container.SaveManager());
    _invalidGameDataCache = false;
    if (_container.WorldsSizeCalc()) _container.WorldsSizeCalc()->RecalculateSizes();
  }
  WorldList worlds;
  for (const auto& game : _gameDatas)
    if (!game->IsPeer2PeerClient && filter(*game)) worlds.push_back(game);
  return worlds;
}

DataCache::WorldList DataCache::GetGameDatas(bool survivalFilter, bool creativeFilter, bool /*multiplayerFilter*/,
                                             bool pregenerated) {
  return GetGameDatas([=](const GameData& game) {
    const WorldData& world = game.WorldData;
    const bool isWanted = world.GameType == GameType::Creative ? creativeFilter : survivalFilter;
    return isWanted && !world.SharedInfo.IsBenchmark && world.SharedInfo.IsShared() == pregenerated &&
           !KitloCore::IsMinigameWorld(world.MultiplayerType);
  });
}

void DataCache::Invalidate() {
  std::lock_guard guard(_lockGameData);
  _invalidGameDataCache = true;
}

}  // namespace Qel::Quarvo
