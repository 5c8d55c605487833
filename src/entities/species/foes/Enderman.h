// Tall and shy: it carries blocks about, hates water, and is gone when somebody shoots at it. Whoever looks it in the
// face has an enemy. Main thread.
#pragma once

#include "core/pools/Pooled.h"
#include "entities/species/foes/AngryFoe.h"
#include "native/BlockDatas.h"

namespace Qel::Quarvo {

class ItemGO;

class Enderman final : public ShyFoe {
 public:
  static constexpr Vector3i OCCUPIED_BLOCKS[] = {{0, 0, 0}, {0, 1, 0}, {0, 2, 0}};  // by its body, from its feet up
  static constexpr Vector3i HEAD_POSITION = OCCUPIED_BLOCKS[2];
  static constexpr int MaxTryTeleportIterations = 25;
  static constexpr int DesperateModeTeleportIterations = 3;  // the last tries of a hurt one, as far away as it can

  explicit Enderman(IServiceLocator& container);
  ~Enderman() override;

  static bool IsSuitableBlock(KitloCore::ItemId id);  // that it may carry
  bool IsCarrying() const { return _catchedBlock.ItemId() != KitloCore::ItemId::Void; }

  Engine::Bounds BoundBoxHead() const override;
  bool NeedGoFromHazard(HazardKind) override { return false; }
  bool WillAttack(LivingCreature& who) override;
  bool CheckPosition(Vector3i pos) const override;
  void ChaseTick(LivingCreature& target) override;
  void AttackTick(LivingCreature& target) override { ChaseTick(target); }
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void Dispose() override;
  void OnDead() override;
  void DoDeathDrop(bool isBurning) override;
  void OnViewTransformUpdated() override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;

 protected:
  void Think(int64_t tick) override;

 private:
  void TryTeleport(bool damaged);
  void TryTeleportBehindPlayer(const LivingCreature& target);
  void Appear(Vector3i place);
  bool IsUnderRain() const;
  void CheckWaterOrRain(int64_t tick);

  void TryGetBlock();
  void TryPutBlock();
  void Reach(const char* clip, int inHand, int level);
  Engine::Routine UpdateBlock(Vector3i place, BlockData seen);  // takes what it saw there, or puts its own into air
  void UpdateHandItem();

  BlockData _catchedBlock = BlockDatas::VoidBlock;  // Void: nothing
  Core::Pooled<ItemGO> _item;                       // that block, as it is seen
  int64_t _startWaterTime = -1;                     // tick; -1: it is dry
  bool _prevWater = false;
  TickRoutine _updateBlock;
};

}  // namespace Qel::Quarvo
