// Runs from players and wolves, unless the player holds something that it likes. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

class Rabbit final : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void Dispose() override;
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  bool IsLured(float squaredDistance);
  void OnItemInHandChange(const std::shared_ptr<Item>&, const std::shared_ptr<Item>&);  // of the local player

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
