// Comes in three sizes; whoever kills a large one has to do with several smaller ones. Main thread.
#pragma once

#include "entities/species/foes/Foe.h"
#include "entities/views/EntityGo.h"

namespace Qel::Quarvo {

class Slime final : public Foe {
 public:
  explicit Slime(IServiceLocator& container);

  int Size() const { return _size; }  // 1, 2 or 4

  KitloCore::EntityId SettingsId(const EntityData& data) override;
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  float MaxHealth() const override { return float(_size * _size); }
  void Attack(LivingCreature& target) override;
  void UpdateCreature() override;
  void DoDeathDrop(bool isBurning) override;

 private:
  int _size = 1;
};

class SlimeGo final : public EntityGo {
 public:
  void SetEntity(Quarvo::Entity* entity) override;  // takes over the size of the slime
};

}  // namespace Qel::Quarvo
