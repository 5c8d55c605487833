// Base class of cursors, which mark blocks in the world for the player.
#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class BaseCursor : public Engine::Component {
 public:
  bool Enabled() const { return Object().IsActive(); }
  void SetEnabled(bool on) { Object().SetActive(on); }
};

}  // namespace Qel::Quarvo
