// Ties routines and other work to one active period of their owner. Main thread only.
#pragma once
#include <memory>

namespace Qel::Engine {

class LifeRef {
 public:
  LifeRef() = default;  // without an owner it is never over
  bool IsOver() const { return _isActive && !*_isActive; }

 private:
  friend class Life;
  explicit LifeRef(std::shared_ptr<const bool> isActive) : _isActive(std::move(isActive)) {}

  std::shared_ptr<const bool> _isActive;
};

// Held by the owner. Costs nothing until somebody asks for a reference.
class Life {
 public:
  explicit Life(bool isActive = true) : _isActive(isActive) {}
  Life(const Life&) = delete;
  ~Life() { End(); }

  void Begin() { _isActive = true; }
  void End() {  // references given out so far are over for good
    _isActive = false;
    if (_period) *_period = false;
    _period.reset();
  }
  bool IsActive() const { return _isActive; }
  LifeRef Ref() {  // over from the start while the owner is inactive
    if (!_isActive) return LifeRef(std::make_shared<const bool>(false));
    if (!_period) _period = std::make_shared<bool>(true);
    return LifeRef(_period);
  }

 private:
  bool _isActive;
  std::shared_ptr<bool> _period;
};

}  // namespace Qel::Engine
