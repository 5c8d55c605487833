// The drawn rope between a creature and the far end of its lead. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class LineRenderer;
}

namespace Qel::Quarvo {

class LeadLine {
 public:
  LeadLine();
  ~LeadLine();
  LeadLine(const LeadLine&) = delete;

  void Draw(Engine::Vec3 creature, Engine::Vec3 knot);   // it sags between the two
  void SetLight(uint8_t light, Engine::Vec2 cellLight);  // light level and cell light, as in EntityGo

 private:
  Engine::Ref<Engine::LineRenderer> _line;
};

}  // namespace Qel::Quarvo
