// Guards villages. One can be built of iron and a pumpkin. Main thread.
#pragma once

#include "entities/ai/CreatureBrains.h"
#include "kitlo/enums/DimensionType.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IronGolem final : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  // True: the new block has completed the figure of a golem, which comes to life, and the blocks are gone.
  static bool CheckAndSpawn(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block);

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  bool IsRunAnimationExist() const override { return true; }
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  bool WillAttack(LivingCreature& who) override;
  bool WillHitBack(IPlayerController* player) override;
  void Attack(LivingCreature& target) override;
  bool CheckChunkForPath(const Chunk& chunk, bool need) override;
  void PlayAnimationCore(KitloCore::AnimantionType type) override;
  bool NeedGoFromHazard(HazardKind kind) override;

 private:
  std::string _createdByPlayer;  // whom it never hurts; not saved
};

}  // namespace Qel::Quarvo
