// Marks a corner of a shape that is being built: green where it may be, red where not, or where it floats. Main thread.
#pragma once

#include "building/cursor/BaseCursor.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class WorldObjects;

class BuildCursor final : public BaseCursor {
 public:
  static Engine::Ref<BuildCursor> Make(const WorldObjects& objects);  // a copy of the template, hidden

  void Show(Vector3i position, bool canBuild);

 protected:
  void OnCreate() override;

 private:
  Engine::MaterialPtr _material;
};

}  // namespace Qel::Quarvo
