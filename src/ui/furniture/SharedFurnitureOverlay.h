// A hint beside the button that leads to furniture packs, shown until it was seen once on this device. Main thread.
#pragma once

#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class SharedFurnitureOverlay {
 public:
  explicit SharedFurnitureOverlay(Engine::ObjectRef root);

  bool Show();  // false: it has been seen, or its button is hidden
  bool Hide();  // false: it was not shown

 private:
  const Engine::ObjectRef _root;
};

}  // namespace Qel::Quarvo
