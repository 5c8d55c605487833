// A stand that wears armour: pieces are put on and taken off by hand. Main thread.
#pragma once

#include <memory>

#include "entities/DamageableEntity.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class IArmor;

class ArmorStand final : public DamageableEntity {
 public:
  static constexpr Vector3i OCCUPIED_BLOCKS[] = {{0, 0, 0}, {0, 1, 0}};  // by its body

  explicit ArmorStand(IServiceLocator& container);
  ~ArmorStand() override;

  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, 0.2f, 0}, {0.5f, 1.7f, 1}); }
  float MaxHealth() const override { return 20; }
  IArmor* Armor() const override { return _armor.get(); }
  int ArmorPoints() const override { return _armorPoints; }

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnPutToPool() override;
  using DamageableEntity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override { StepOnPlates(); }
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void KnockByBobber(Engine::Vec3 pos) override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Entity* who) override;
  // Puts a piece on. Without one, the piece that was touched comes off.
  bool UseEntityPart(const std::shared_ptr<Item>& itemToPut, std::shared_ptr<Item>& removed,
                     Engine::Vec3 hitPoint) override;
  KitloCore::ArmorType GetItemSlot(Engine::Vec3 hitPoint) const;
  std::shared_ptr<Item> EquipItem(const std::shared_ptr<Item>& item);  // what it wore there; null: nothing
  std::shared_ptr<Item> UnEquipItem(KitloCore::ArmorType type);
  void Wear(const std::vector<int32_t>& pieces);  // a replica: what the original wears, as in its AdditionalData

 protected:
  void CheckHazards() override { CheckHazardsOfThings(); }

 private:
  void OnArmorEquiped(const std::shared_ptr<Item>& removed, const std::shared_ptr<Item>& equiped, bool send);
  bool IsForDressing(const std::shared_ptr<Item>& item) const;
  void OnDead();
  void DoDeathDrop(bool isBurning);

  std::unique_ptr<IArmor> _armor;
  Engine::Subscription _armorEvents;
  int _armorPoints = 0;
  int64_t _lastDamageTick = 0;
  DamageType _lastHitType = DamageType::None;
};

}  // namespace Qel::Quarvo
