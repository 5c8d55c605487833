// Lays an egg now and then, and flutters down from any height unhurt. Main thread.
#pragma once

#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

class Chicken final : public CreatureBrains {
 public:
  static constexpr int SOONEST_EGG = 6000, LATEST_EGG = 12000;  // ticks after the last one

  using CreatureBrains::CreatureBrains;

  int EggLay() const;  // ticks until the next egg

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnTick(int64_t tick) override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void PlayAnimationCore(KitloCore::AnimantionType type) override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void LayEgg();
};

}  // namespace Qel::Quarvo
