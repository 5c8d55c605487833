// A villager who was killed by a zombie. Weakened and fed a golden apple, he becomes what he was, after some minutes.
// Main thread.
#pragma once

#include "entities/species/foes/Zombie.h"

namespace Qel::Quarvo {

class ZombieTrader final : public Zombie {
 public:
  explicit ZombieTrader(IServiceLocator& container);

  float TimeToCure() const;  // s; 0: nobody cures him
  void SetTimeToCure(float seconds);
  KitloCore::EntityId Profession() const { return KitloCore::EntityId(Creature()->AdditionalData[1]); }

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void OnDead() override;
  void Dispose() override;
  bool MustStay() const override { return TimeToCure() > 0; }
  bool WillAttack(LivingCreature& who) override { return !_cure.IsRunning() && Zombie::WillAttack(who); }
  bool WillHitBack(IPlayerController* player) override { return !_cure.IsRunning() && Zombie::WillHitBack(player); }
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 protected:
  void Think(int64_t tick) override;
  bool IsBusy() const override { return _cure.IsRunning() || Zombie::IsBusy(); }

 private:
  void UpdateSkin();  // shows the clothes of its profession
  Engine::Routine Cure();
  bool TryBecomeVillager();

  TickRoutine _cure;  // he shakes, and then becomes a villager
};

}  // namespace Qel::Quarvo
