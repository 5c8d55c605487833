// The far end of a lead that a creature is tied with, as saves keep it.
#pragma once

#include <string>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

struct LeadData {
  std::string PlayerId;  // who holds it; empty: it is tied to a fence at Pos
  Engine::Vec3 Pos;
};

}  // namespace Qel::Quarvo
