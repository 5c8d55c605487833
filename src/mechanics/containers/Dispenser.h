// A dropper that uses what it throws out: it shoots arrows, pours buckets, lights TNT, sets down boats, hatches eggs
// and dresses whoever stands in front.
#pragma once

#include "kitlo/enums/EntityId.h"
#include "mechanics/containers/Dropper.h"

namespace Qel::Quarvo {

class Dispenser final : public Dropper {
 public:
  using Dropper::Dropper;

  static constexpr int BowMaxDamage = 2, BowCritDamage = 3;  // of its arrows

  UIElement DefaultUIElement() const override { return UIElement::DispenserHeader; }
  void Eject() override;  // not while a player looks into it

 private:
  bool Use(const ItemPtr& item);  // false: it is only thrown out
  bool ShootProjectile(const ItemPtr& item);
  bool Spawn(EntityId id, const ItemPtr& item);
  bool Explode(const ItemPtr& tnt);
  bool Ignite(const ItemPtr& flint);
  bool Shear(const ItemPtr& shears);
  void Worn(const ItemPtr& tool);  // the tool has been used: breaks it when it is worn out
  bool Scoop(const ItemPtr& item);
  bool Pour(const ItemPtr& item);
  bool Dress(const ItemPtr& item);
  void TakeOne(const ItemPtr& item) { RemoveByIndex(item->BackpackId(), 1, true); }
  void Keep(const ItemPtr& item);  // drops what finds no slot
};

class DispenserManager final : public DropperManager {
 public:
  using DropperManager::DropperManager;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
};

}  // namespace Qel::Quarvo
