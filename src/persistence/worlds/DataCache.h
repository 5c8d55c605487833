// What the player has on this device: his saved worlds. They are read when the main thread first asks for them, and
// again after something about them has changed; workers get what was read last. Lists are the caller's to keep, the
// worlds in them are shared.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class DataCache {
 public:
  using WorldList = std::vector<std::shared_ptr<GameData>>;

  explicit DataCache(IServiceLocator& container) : _container(container) {}

  WorldList GetGameDatas();  // never those of other devices
  WorldList GetGameDatas(const std::function<bool(const GameData&)>& filter);
  // `pregenerated`: downloaded ones instead of the player's own. No worlds of mini-games and measurements.
  WorldList GetGameDatas(bool survivalFilter, bool creativeFilter, bool multiplayerFilter, bool pregenerated);

  // The worlds have changed on disk. Any thread.
  void Invalidate();
  void InvalidateAllCache() { Invalidate(); }

 private:
  IServiceLocator& _container;
  std::recursive_mutex _lockGameData;  // reading a world announces a change
  WorldList _gameDatas;
  bool _invalidGameDataCache = true;
};

}  // namespace Qel::Quarvo
