// Measures the game in the world that the online service names: fetches it, or takes the copy that is there, enters it
// and replays its record. Any other world has the recorder, too. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "services/benchmark/ActionRecorder.h"
#include "shell/ports/BenchmarkController.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;
struct SharedWorldInfo;

class BenchmarkRunner final : public BenchmarkController {
 public:
  explicit BenchmarkRunner(IServiceLocator& container);

  Quarvo::ActionRecorder& ActionRecorder() override { return _actionRecorder; }
  void RunBenchmark() override;

 private:
  void OnGameInjected();
  void OnGameEjected();
  void OnApplicationClosed();
  void OnStartWorldBuilded();
  void OnBenchmarkWorldReceived(const SharedWorldInfo& worldInfo);
  void DownloadWorld(const SharedWorldInfo& worldInfo, int outdated);  // `outdated`: a copy that is deleted; -1: none
  void LoadWorld(const GameData& listed);

  IServiceLocator& _container;
  Quarvo::ActionRecorder _actionRecorder;
  bool _hasEntered = false;  // true until the player leaves, even if the world is rebuilt
  Core::Subscriptions _subscriptions, _game;
};

}  // namespace Qel::Quarvo
