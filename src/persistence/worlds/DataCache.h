// What the player has on this device: his saved worlds. They are read when the main thread first asks for them, and
// those that have changed once more; workers get what was read last. Screens call Prepare first, so that a worker does
// the reading. Lists are the caller's to keep, the worlds in them are shared.
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "persistence/worlds/WorldHelper.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class DataCache {
 public:
  using WorldList = std::vector<std::shared_ptr<GameData>>;

  explicit DataCache(IServiceLocator& container) : _container(container) {}

  WorldList GetGameDatas();  // never those of other devices
  WorldList GetGameDatas(const std::function<bool(const GameData&)>& filter);
  // `pregenerated`: downloaded worlds instead of the player's own. No worlds of mini-games and measurements.
  WorldList GetGameDatas(bool survivalFilter, bool creativeFilter, bool multiplayerFilter, bool pregenerated);

  // Reads on a worker what has changed, then calls back on the main thread; at once when nothing has.
  void Prepare(std::function<void()> done = {});

  // Gives a listed world another name. Workers read names in the filter of GetGameDatas, where they cannot change.
  void Rename(GameData& listed, const std::string& worldName);

  void WaitFor(std::shared_future<void> work) { _work = std::move(work); }  // nothing is listed before it is done

  // To be called when the worlds have changed on disk, or this one. Any thread.
  void Invalidate(int worldId = -1);
  void InvalidateCached(bool /*cached*/, int worldId = -1) { Invalidate(worldId); }  // downloaded worlds, too
  void InvalidateAllCache() { Invalidate(); }

 private:
  void Take(WorldList worlds, uint32_t change);

  IServiceLocator& _container;
  std::recursive_mutex _lockGameData;  // reading a world announces a change
  std::shared_ptr<WorldHelper::KnownRecords> _records = std::make_shared<WorldHelper::KnownRecords>();
  WorldList _gameDatas;
  uint32_t _changes = 1, _read = 0;  // _read: the change up to which _gameDatas is current
  std::shared_future<void> _work;    // main thread only
};

}  // namespace Qel::Quarvo
