// Comes close and bursts. Lit with flint and steel it bursts wherever everybody is; ocelots scare it off. Main thread.
#pragma once

#include "entities/explosions/ExplosionManager.h"
#include "entities/species/foes/Foe.h"

namespace Qel::Quarvo {

class Creeper final : public Foe {
 public:
  static constexpr int DEFAULT_FUSE_TIME = ExplosionManager::CreeperFuse;  // ticks; all of them left: it is not lit
  static constexpr float EXPLOSION_POWER = 3;
  static constexpr float EASY_DIF_COEF_EXPLOSION = 0.5f, HARD_DIF_COEF_EXPLOSION = 1.33f;  // times that power

  explicit Creeper(IServiceLocator& container);

  bool IsIgnited() const { return Creature()->AdditionalData[1] == 1; }
  void ExplodeCreeper();  // lights it: it bursts when the fuse has burnt down

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnPutToPool() override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void Attack(LivingCreature& target) override;
  void PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) override;
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  void OnVoxelPositionChanged(Vector3i pos) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 protected:
  void Think(int64_t tick) override;

 private:
  int FuseLeft() const { return uint8_t(Creature()->AdditionalData[0]); }  // ticks
  void SetFuse(int ticks);
  void Fuse(int ticks);
  CreatureAction::TickResult FuseActionTick();
  bool IsPlayerNear() const;
  void Explode();
  bool TryRunAwayFromOcelot(LivingCreature* mover);  // null: looks around for an ocelot

  int _divTick = 0;
  bool _isFused = false;  // it has hissed for this attack
};

}  // namespace Qel::Quarvo
