// The mind of a creature that does nothing by itself: another device drives it, or its kind has no habits. It cannot be
// hurt here. Main thread.
#pragma once

#include "engine/gfx/BodyRenderer.h"
#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

class DummyBrains final : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void UpdateCreature() override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;

 private:
  std::vector<Engine::PieceRef> _toDisable;  // saddles, collars and the like: no message says whether it has them
};

}  // namespace Qel::Quarvo
