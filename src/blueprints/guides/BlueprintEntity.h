// The mark of a guide: a frame around the ghost that the player should build next, and an arrow above it that turns to
// him. It looks at the blocks of the world, not at the guide's counts. When nothing is left to build, it finishes the
// building. A mark whose guide was deleted removes itself and the ghosts. Main thread.
#pragma once

#include <string>
#include <vector>

#include "blueprints/guides/BlueprintData.h"
#include "engine/base/Geometry.h"
#include "entities/Entity.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

class BlueprintArrowComponent;

class BlueprintEntity final : public Entity {
 public:
  explicit BlueprintEntity(IServiceLocator& container);
  ~BlueprintEntity() override;

  static const std::vector<BlueprintEntity*>& ActiveEntities() { return _activeEntities; }

  std::string Uid;  // of the plan
  Vector3i WorldSelectionPos() const { return VoxelPosition() + _selectionPos; }
  bool HasSelection() const { return _hasSelection; }
  bool CheckSelectionEnabled() const { return _checkSelectionEnabled; }  // it looks for the next ghost
  void SetCheckSelectionState(bool on) { _checkSelectionEnabled = on; }

  Engine::Bounds BoundBox() const override { return {}; }
  bool IsAlwaysVisible() const override { return true; }

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void InitView() override;
  void OnUpdate() override;
  void OnPutToPool() override;
  using Entity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void SetLight(uint8_t) override {}
  void GroundedChanged() override {}
  void Moved(Engine::Vec3, bool) override {}

 private:
  void CheckSelectionPosition(BlueprintData& guide);
  void FindNextBlock(BlueprintData& guide);
  void SetSelectionPos(Vector3i worldPos);
  void HideSelection();
  Engine::ObjectRef Frame() const;  // null: the mark has no view
  void DoOnFinishActions(BlueprintData& guide);
  void Destroy();  // also removes ghosts that belong to no guide
  void Go();

  static inline std::vector<BlueprintEntity*> _activeEntities;

  BlueprintArrowComponent* _arrow = nullptr;  // one of the components
  Vector3i _size, _selectionPos;
  bool _hasSelection = false, _checkSelectionEnabled = false;
  uint32_t _seen = 0;  // the guide's Version when this looked at it last
};

// The marked ghost that the ray hits in the player's dimension, as a whole block. None: no mark within `distance`.
AABBRaycastResult AABBGetFirstBlueprintSelectionHit(const Engine::Ray& ray, float distance);
// The guide of such a mark, the one that was set up first. Null: none.
BlueprintEntity* AABBGetFirstBlueprintSelectionHitEntity(const Engine::Ray& ray, float distance);

}  // namespace Qel::Quarvo
