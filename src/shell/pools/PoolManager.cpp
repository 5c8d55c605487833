/*
 * Keeps one record for each registered kind of object and gives it a pool only while its phase is
 * open. Begin() makes the pools of a phase, Find() hands them out, and End() drops them. The limit
 * is worked out when a pool is made, and again in Resize().
 */
#include "shell/pools/PoolManager.h"

#include <stdexcept>
#include <string>

#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

int PoolManager::MaxCapacityOf(const Kind& kind) const {
  int distance = _settings.RenderDistance();
  // With 2 per area and a render distance of 8, the limit is 2 * 8 * 8 = 128.
  return kind.Limits.PerRenderArea ? kind.Limits.PerRenderArea * distance * distance : kind.Limits.MaxCapacity;
}

void PoolManager::Open(Kind& kind) {
  int maxCapacity = MaxCapacityOf(kind);
  kind.Pool = kind.Make({.MaxCapacity = maxCapacity,
                         .OverflowEnabled = maxCapacity == 0,
                         .IsForMainThreadOnly = kind.Limits.IsForMainThreadOnly});
}

void PoolManager::AddKind(std::type_index type, PoolPhase phase, PoolLimits limits, MakePool make) {
  // A kind registered while its phase is open gets EndsWithPhase, so End() forgets it and the next
  // registration does not throw. One registered earlier stays, and Begin() makes its pool again.
  auto [kind, isNew] = _kinds.try_emplace(type, Kind{phase, limits, std::move(make), nullptr, _isOpen[int(phase)]});
  if (!isNew) throw std::logic_error(std::string("Registered twice: ") + type.name());
  if (_isOpen[static_cast<int>(phase)]) Open(kind->second);
}

IPoolManager::AnyPool& PoolManager::Find(std::type_index type) {
  auto kind = _kinds.find(type);
  // A kind outside its phase is still listed, but without a pool.
  if (kind == _kinds.end() || !kind->second.Pool) throw std::logic_error(std::string("No pool now for ") + type.name());
  return *kind->second.Pool;
}

void PoolManager::Begin(PoolPhase phase) {
  _isOpen[static_cast<int>(phase)] = true;
  for (auto& [type, kind] : _kinds)
    if (kind.Phase == phase) Open(kind);
}

void PoolManager::End(PoolPhase phase) {
  _isOpen[static_cast<int>(phase)] = false;
  std::erase_if(_kinds,
                [phase](const auto& entry) { return entry.second.Phase == phase && entry.second.EndsWithPhase; });
  for (auto& [type, kind] : _kinds)
    if (kind.Phase == phase) kind.Pool = nullptr;
}

std::vector<IPoolManager::PoolCount> PoolManager::Counts() const {
  std::vector<PoolCount> counts;
  for (const auto& [type, kind] : _kinds)
    if (kind.Pool) counts.push_back({type, kind.Pool->Count(), kind.Pool->Size()});
  return counts;
}

void PoolManager::Resize() {
  for (auto& [type, kind] : _kinds)
    if (kind.Pool) kind.Pool->Resize(MaxCapacityOf(kind));
}

}  // namespace Qel::Quarvo
