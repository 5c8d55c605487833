// The lines of one side of the box in which a model of furniture stands: a square from 0 to 1, seen when looking along
// the object's forward axis. Main thread.
#pragma once

#include "engine/gfx/Material.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class Grid : public Engine::Component {
 public:
  int CellCount() const { return _cellCount; }
  void SetCellCount(int count);  // along each edge

 protected:
  void OnCreate() override;

 private:
  void UpdateLines();

  int _cellCount = 0;
  Engine::MaterialPtr _material;
};

}  // namespace Qel::Quarvo
