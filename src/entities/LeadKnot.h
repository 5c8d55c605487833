// The knot of a lead on a fence, in the light of its block. There is one for each place, for as long as any lead is
// tied there. Main thread.
#pragma once

#include <memory>

#include "engine/scene/Ref.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class IServiceLocator;

class LeadKnotHold {
 public:
  static std::shared_ptr<LeadKnotHold> At(const KitloCore::Vector3iD& place, IServiceLocator& container);
  explicit LeadKnotHold(Engine::ObjectRef knot) : _knot(knot) {}
  ~LeadKnotHold();
  LeadKnotHold(const LeadKnotHold&) = delete;

 private:
  Engine::ObjectRef _knot;
};

}  // namespace Qel::Quarvo
