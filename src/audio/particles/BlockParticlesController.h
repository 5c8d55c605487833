// Particles of blocks: crumbs burst out of a dug block and land on what is below, a few fly while a block is hit, and a
// ring of them lies around the foot of a placed one. They are made of the block's own mesh. Main thread.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;

QEL_ENUM(BlockParticleType, uint8_t, Dig = 0, Hit = 1, Put = 2)

// Component of the topmost object of each particle template.
class BlockParticlesContainerBase : public Engine::Component {
 public:
  BlockParticleType ParticleType = BlockParticleType::Dig;
  Engine::Ref<Engine::ParticleSystem> MainSystem;
  Engine::MaterialPtr CurrentMaterial;  // a copy of its own, which holds the light
  Vector3i WorldPos;                    // the block for which it played last

  virtual void SetMesh(const Engine::MeshPtr& mesh) { MainSystem->SetMesh(mesh); }
  void SetMaterial(const Engine::MaterialPtr& material);
  void SetStartColor(Engine::Color color);
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  virtual void UpdateMaterial() { MainSystem->SetMaterial(CurrentMaterial); }
  void OnCreate() override { MainSystem = Object().Find<Engine::ParticleSystem>(); }
};

class BlockParticlesContainerDig final : public BlockParticlesContainerBase {
 public:
  Engine::Ref<Engine::ParticleSystem> DigWithCollision, DigCubeDecreaser;
  void SetMesh(const Engine::MeshPtr& mesh) override;

 protected:
  void UpdateMaterial() override;
  void OnCreate() override;
};

class BlockParticlesController {
 public:
  BlockParticlesController(IServiceLocator& container, Engine::ObjectRef parent);

  // Crumbs burst out of a block that was dug. With `withSizeReducerAnimation` the block shrinks before. Begins in the
  // next frame, when the cell is empty and has its new light.
  void PlayDig(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation);
  void PlayHit(Vector3i worldPos, BlockData block);
  void StopHit(Vector3i worldPos);
  void PlayPut(Vector3i worldPos, BlockData block);  // after the world's event for the placed block

  bool PutAnimRequired(BlockData block, Vector3i worldPos) const;

 private:
  struct Digging {
    Vector3i WorldPos;
    BlockData Block;
    bool Shrinks;
  };
  void OnInjectedGame();
  void OnEjectedGame();
  void OnBlockChanged(const BlockChangedData& changes);
  void OnUpdate();
  void PlayDigNow(const Digging& dig);
  void PlayPutNow(Vector3i worldPos, BlockData block);
  uint8_t LightAround(Vector3i worldPos, bool firstOpening) const;
  Engine::Ref<BlockParticlesContainerBase> InitAndGetBlockParticle(BlockParticleType type, Vector3i worldPos,
                                                                   BlockData block, uint8_t light,
                                                                   bool getAliveIfAvailable);
  Engine::MaterialPtr GetMaterialFromBlockData(BlockData block);

  IServiceLocator& _container;
  Engine::ObjectRef _parent;
  Engine::MaterialPtr _blockMaterial, _transparentBlockMaterial;
  std::vector<Engine::Ref<BlockParticlesContainerBase>> _allBlockParticles;
  std::vector<Digging> _digging, _starting;
  std::optional<std::pair<Vector3i, ItemId>> _waitingForBlock;
  Core::Subscriptions _phases, _subscriptions;
};

}  // namespace Qel::Quarvo
