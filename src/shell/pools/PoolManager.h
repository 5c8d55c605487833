// Makes the registered pools when their phase begins and drops them when it ends.
#pragma once

#include <unordered_map>

#include "shell/pools/IPoolManager.h"

namespace Qel::Quarvo {

class IGameSettings;

class PoolManager final : public IPoolManager {
 public:
  explicit PoolManager(const IGameSettings& settings) : _settings(settings) {}

  void InitializeMenu() override { Begin(PoolPhase::Menu); }
  void CleanMenuElements() override { End(PoolPhase::Menu); }
  void InitializeGame() override { Begin(PoolPhase::Game); }
  void CleanGameElements() override { End(PoolPhase::Game); }
  void Resize() override;
  std::vector<PoolCount> Counts() const override;

 private:
  struct Kind {
    PoolPhase Phase;
    PoolLimits Limits;
    MakePool Make;
    std::unique_ptr<AnyPool> Pool;
    bool EndsWithPhase = false;  // removed with its phase, whose services register it anew each time
  };

  void AddKind(std::type_index type, PoolPhase phase, PoolLimits limits, MakePool make) override;
  AnyPool& Find(std::type_index type) override;
  void Begin(PoolPhase phase);
  void End(PoolPhase phase);
  void Open(Kind& kind);
  int MaxCapacityOf(const Kind& kind) const;

  const IGameSettings& _settings;
  std::unordered_map<std::type_index, Kind> _kinds;
  bool _isOpen[3] = {true, false, false};  // by phase
};

}  // namespace Qel::Quarvo
