// Crumbs of blocks: those of one that was dug burst out of it and land on what is below, a few fly while it is struck,
// and a ring of them lies about the foot of one that was placed. They are made of the block's own mesh. Main thread.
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

// On the top object of each template.
class BlockParticlesContainerBase : public Engine::Component {
 public:
  BlockParticleType ParticleType = BlockParticleType::Dig;
  Engine::Ref<Engine::ParticleSystem> MainSystem;
  Engine::MaterialPtr CurrentMaterial;  // its own: the light is in it
  Vector3i WorldPos;                    // for which it played last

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

  // It shrinks first where `withSizeReducerAnimation`, and bursts then. Begins with the next frame, when the block has
  // gone and its light is that of the hole.
  void PlayDig(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation);
  void PlayHit(Vector3i worldPos, BlockData block);
  void StopHit(Vector3i worldPos);
  void PlayPut(Vector3i worldPos, BlockData block);  // once the world has announced it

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
