// The cells that moving blocks hold; see IMovingManager.
#pragma once

#include <unordered_map>

#include "engine/frame/Hold.h"
#include "shell/ports/IMovingManager.h"

namespace Qel::Quarvo {

class IServiceLocator;

class MovingManager final : public IMovingManager {
 public:
  explicit MovingManager(IServiceLocator& container) : _container(container) {}

  bool RegisterPoints(std::span<const Vector3iD> positions, Id id) override;
  void UnRegisterPoints(std::span<const Vector3iD> positions) override;
  void ResetId(Id id) override;
  // True for the holder's own cells, too, as the owner is not asked.
  bool Blocked(const Vector3iD& pos) const override { return _points.contains(pos); }
  bool IsEmpty() const override { return _points.empty(); }

 private:
  // Count is the number of registrations by Owner. An entry is erased when it reaches 0, so
  // presence in the map means held.
  struct Value {
    Id Owner = nullptr;
    int Count = 0;
  };
  struct Hash {
    // The dimension only spreads equal positions; keys whose sums coincide are still told apart by
    // comparison.
    size_t operator()(const Vector3iD& p) const { return std::hash<Vector3i>()(p.Pos) + size_t(p.Dim); }
  };
  void UpdateHold();

  IServiceLocator& _container;
  std::unordered_map<Vector3iD, Value, Hash> _points;
  Engine::Hold _saves;  // delays autosaves while blocks move
};

}  // namespace Qel::Quarvo
