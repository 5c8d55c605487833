/*
 * Takes the player from the menu into the benchmark world and starts the replay there.
 * RunBenchmark asks the online service for the world; the stored copy is then either loaded at
 * once or replaced by a download, which ends in LoadWorld as well. From there on signals carry the
 * control: InjectedGame hooks the new world, its WorldBuilded hands the local player to the
 * recorder, and EjectedGame undoes both. The saved flag IsBenchmark links the two halves: it picks
 * out the stored copy and triggers the replay.
 */
#include "services/benchmark/BenchmarkRunner.h"

#include "core/DebugQel.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

BenchmarkRunner::BenchmarkRunner(IServiceLocator& container) : _container(container), _actionRecorder(container) {
  _subscriptions.Add<&BenchmarkRunner::OnGameEjected>(container.EjectedGame, this);
  _subscriptions.Add<&BenchmarkRunner::OnApplicationClosed>(container.ApplicationClosed, this);
  _subscriptions.Add<&BenchmarkRunner::OnGameInjected>(container.InjectedGame, this);
}

void BenchmarkRunner::OnGameInjected() {
  // Kept apart from _subscriptions, so that OnGameEjected can drop the hook into this world
  // without losing the signals that announce the next one.
  _game.Add<&BenchmarkRunner::OnStartWorldBuilded>(_container.World()->WorldBuilded, this);
}

void BenchmarkRunner::OnGameEjected() {
  _game.Clear();
  _actionRecorder.Release();
  _hasEntered = false;
}

void BenchmarkRunner::OnApplicationClosed() {
  // Closing the program counts as leaving the world, so the recorder is released here too.
  OnGameEjected();
  _subscriptions.Clear();
}

void BenchmarkRunner::OnStartWorldBuilded() {
  auto* player = dynamic_cast<IClientPlayerController*>(_container.Network()->PlayerManager().GetLocalPlayer());
  // The player is tested first: if there is none yet, _hasEntered stays false and a later
  // WorldBuilded tries again.
  if (!player || std::exchange(_hasEntered, true)) return;
  _actionRecorder.Init(*player);
  if (_container.GameData()->WorldData.SharedInfo.IsBenchmark) _actionRecorder.ReplayRecord();
}

void BenchmarkRunner::RunBenchmark() {
  if (!_container.MenuInjected()) return;
  _container.RestApiClient()->RequestBenchmark(
      [this](int64_t, const BenchmarkViewModel& answer) {
        // The menu is checked again because the player may have left it while the request was
        // under way.
        if (!answer.Worlds.empty() && _container.MenuInjected()) OnBenchmarkWorldReceived(answer.Worlds.front());
      },
      {}, false);
}

void BenchmarkRunner::OnBenchmarkWorldReceived(const SharedWorldInfo& worldInfo) {
  const auto stored = _container.DataCache()->GetGameDatas(
      [](const GameData& world) { return world.WorldData.SharedInfo.IsBenchmark; });
  if (stored.empty()) return DownloadWorld(worldInfo, -1);
  const WorldData& world = stored.front()->WorldData;
  // A copy with another UniqeId is out of date. Its WorldId goes along, so that it is deleted once
  // the new one has arrived.
  world.SharedInfo.UniqeId == worldInfo.UniqeId ? LoadWorld(*stored.front()) : DownloadWorld(worldInfo, world.WorldId);
}

void BenchmarkRunner::DownloadWorld(const SharedWorldInfo& worldInfo, int outdated) {
  PregeneratedWorldsController* catalogue = _container.Network()->PregeneratedWorlds();
  std::string name = worldInfo.Name;
  if (!catalogue || !WorldHelper::CheckName(name))
    return _container.UIManager()->ShowNotice(UIElement::NotConnectedMessage);
  auto game = std::make_shared<GameData>();
  WorldData& world = game->WorldData;
  world.GameType = GameType::Creative;
  // Assigns only the SharedWorldInfo part. The flags follow afterwards, so the assignment cannot
  // overwrite them.
  static_cast<SharedWorldInfo&>(world.SharedInfo) = worldInfo;
  world.SharedInfo.IsBenchmark = world.SharedInfo.IsDownloaded = true;
  world.WorldId = WorldHelper::NewWorldId();
  world.WorldName = PathHelper::GetComplexDirName(name, world.WorldId);
  _container.LoadingScreen()->OpenBlocker(
      _container.LocalizationController()->GetDescription(UIElement::DownloadingWorld),
      CancelStrategy::StopDownloadWorld);
  // The callback shares ownership of `game`, because this method returns while the download may
  // still be filling it.
  catalogue->Download(*game,
                      [this, game, outdated](DownloadResult result, const std::shared_ptr<GameData>& downloaded) {
                        _container.LoadingScreen()->Advance(LoadingScreenType::Blocker);
                        const int worldId = game->WorldData.WorldId;
                        _container.DataCache()->Invalidate(worldId);
                        if (result != DownloadResult::Succeeded || !downloaded) {
                          WorldHelper::DeleteNow(worldId);
                          return _container.UIManager()->ShowNotice(UIElement::NotConnectedMessage);
                        }
                        // The old copy goes only after a successful download; a failed one removes
                        // just its own new world.
                        if (outdated >= 0) {
                          WorldHelper::DeleteNow(outdated);
                          _container.DataCache()->Invalidate(outdated);
                        }
                        LoadWorld(*downloaded);
                      });
}

// The try covers the whole body: an exception from reading or entering ends in a log entry and a
// notice, and does not reach the caller.
void BenchmarkRunner::LoadWorld(const GameData& listed) try {
  WorldEntry::Enter(_container, WorldEntry::ReadSaved(_container, listed));
} catch (const std::exception& failure) {
  Core::DebugQel::LogException(failure);
  _container.UIManager()->ShowNotice(UIElement::NotConnectedMessage);
}

}  // namespace Qel::Quarvo
