// One of the two ways in which a player's hand and what it holds are seen. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

class Item;
class ShieldController;

class BaseHandController {
 public:
  static constexpr int HandItemRenderQueueTPC = 2000, HandItemRenderQueueFPC = 3100;

  virtual ~BaseHandController() = default;

  virtual int CurItemRenderQueue() const = 0;
  virtual void SetItem(
      const std::shared_ptr<Item>& item) = 0;        // null: an empty hand. The same stack: nothing is made anew
  virtual void SetItemVisibility(bool visible) = 0;  // outlasts SetItem
  virtual void SetLight(uint8_t light) = 0;
  virtual Engine::Vec3 HandItemPos() const = 0;              // in the world, where the main camera seems to see it
  virtual Engine::Vec3 FishingRodPos() const = 0;            // the rod's tip
  virtual Quarvo::ShieldController& ShieldController() = 0;  // both hands share it

  bool IsDummy = false;            // of a player elsewhere
  bool CanShowChargeAnim = false;  // the pose of loading a crossbow may show
};

}  // namespace Qel::Quarvo
