// Comes for wheat, and gives milk. Main thread.
#pragma once

#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

// Adds milking and feeding to the common creature behaviour: one method names the possible use,
// its partner carries it out, and GiveMilk handles the bucket. It has no fields.
class Cow final : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void GiveMilk(const Item& bucket, IPlayerController& player);
};

}  // namespace Qel::Quarvo
