// The drawn rope between a creature and the far end of its lead. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class LineRenderer;
}

namespace Qel::Quarvo {

class LeadKnotHold;

class LeadLine {
 public:
  LeadLine();
  ~LeadLine();
  LeadLine(const LeadLine&) = delete;

  void Draw(Engine::Vec3 creature, Engine::Vec3 knot);  // it sags between the two
  void SetLight(uint8_t light);
  void SetKnot(std::shared_ptr<LeadKnotHold> knot) { _knot = std::move(knot); }  // null: somebody holds the far end
  bool HasKnot() const { return _knot != nullptr; }
  bool IsAloneAtKnot() const { return _knot.use_count() == 1; }

 private:
  Engine::Ref<Engine::LineRenderer> _line;
  std::shared_ptr<LeadKnotHold> _knot;
};

}  // namespace Qel::Quarvo
