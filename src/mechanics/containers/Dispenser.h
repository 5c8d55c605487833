// A dropper that uses what it throws out: it shoots arrows, pours buckets, lights TNT, sets down boats, hatches eggs
// and dresses whoever stands in front.
#pragma once

#include "engine/base/Vec.h"
#include "mechanics/containers/Dropper.h"

namespace Qel::Quarvo {

class Dispenser final : public Dropper {
 public:
  using Dropper::Dropper;

  static constexpr int BowMaxDamage = 2, BowCritDamage = 3;

  UIElement DefaultUIElement() const override { return UIElement::DispenserHeader; }
  void Eject() override;

 private:
  void ShootProjectile(const ItemPtr& item);
  Engine::Vec3 GetRotation() const;  // degrees
};

class DispenserManager final : public DropperManager {
 public:
  using DropperManager::DropperManager;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
};

}  // namespace Qel::Quarvo
