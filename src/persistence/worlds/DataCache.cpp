/*
 * Keeps one list of the saved worlds and hands out filtered copies of it. Two counters steer the
 * reading: Invalidate raises _changes, and while _read differs from it the list is out of date.
 * Then either GetGameDatas reads on the main thread while it holds the lock, or Prepare lets a
 * worker read without it and takes the result over on the main thread. Both ways end in Take.
 */
#include "persistence/worlds/DataCache.h"

#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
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
  // Waits before the lock is taken, so that work which calls Invalidate can still finish. The
  // exchange empties _work, so it is waited for once.
  if (Engine::IsMainThread() && _work.valid()) std::exchange(_work, {}).wait();
  std::lock_guard guard(_lockGameData);
  if (_read != _changes && _container.SaveManager() && Engine::IsMainThread()) {
    WorldList worlds = WorldHelper::GetSavedWorldsFromFS(*_container.SaveManager(), _records.get());
    // _changes is looked at after the reading, so a change that the reading itself announced
    // counts as read: 5 before and 6 after give _read = 6.
    Take(std::move(worlds), _changes);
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

// The caller must hold _lockGameData.
void DataCache::Take(WorldList worlds, uint32_t change) {
  _gameDatas = std::move(worlds);
  _read = change;
  if (_container.WorldsSizeCalc()) _container.WorldsSizeCalc()->RecalculateSizes();
}

void DataCache::Prepare(std::function<void()> done) {
  std::unique_lock guard(_lockGameData);
  if (_read == _changes || !_container.SaveManager()) {
    guard.unlock();
    if (done) done();
    return;
  }
  auto take = [this, change = _changes, done = std::move(done)](std::optional<WorldList> worlds) {
    {
      std::lock_guard lock(_lockGameData);
      // The result is dropped when Invalidate came in the meantime (read for change 5, now at 6),
      // or when GetGameDatas was quicker.
      if (worlds && change == _changes && _read != change) Take(std::move(*worlds), change);
    }
    if (done) done();  // what is still missing is read when somebody asks for it
  };
  // The worlds are read in the lane of the work that has to be waited for.
  Core::ThreadProcessor::Instance().AddTask(
      [saves = _container.SaveManager(), records = _records, take = std::move(take)] {
        auto worlds = WorldHelper::ReadSavedWorlds(*saves, *records);
        Core::ScheduleToMainThread([take, worlds = std::move(worlds)] { take(worlds); });
      },
      Core::Priority::High);
}

void DataCache::Rename(GameData& listed, const std::string& worldName) {
  std::lock_guard guard(_lockGameData);
  listed.WorldData.WorldName = worldName;
}

void DataCache::Invalidate(int worldId) {
  std::lock_guard guard(_lockGameData);
  ++_changes;
  // Without an id above 0 the list is out of date all the same, but no record is forgotten; their
  // stamps decide.
  if (worldId > 0) _records->Forget(worldId);
}

}  // namespace Qel::Quarvo
