// The hand of a player's body, as others see it. Main thread.
#pragma once

#include "input/hands/BaseHandController.h"

namespace Qel::Quarvo {

class PlayerGo;

class TPHandController final : public BaseHandController {
 public:
  using BaseHandController::BaseHandController;

  void Init(PlayerGo& body);
  int CurItemRenderQueue() const override { return HandItemRenderQueueTPC; }

 private:
  Grip GripOf(const Item& item, MeshType type) const override;
};

}  // namespace Qel::Quarvo
