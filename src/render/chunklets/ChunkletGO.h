// One entry of the scene that shows one chunklet. Owned and reused by ChunkletObjects; whoever got it from there gives
// it back with Detach(). Main thread.
//
// It is drawn while it has something to show and is not culled.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/gfx/DrawScene.h"
#include "native/BlockType.h"
#include "shell/ports/IChunkletGo.h"

namespace Qel::Quarvo {

class ChunkletObjects;

enum class CullStateType : uint8_t {
  None,
  TurningOn,  // will be hidden, unless it is seen again before
};

class ChunkletGO final : public IChunkletGo {
 public:
  static constexpr int64_t HIDE_DELAY = 40;  // ticks

  explicit ChunkletGO(ChunkletObjects& owner);
  ~ChunkletGO();
  ChunkletGO(const ChunkletGO&) = delete;

  void Attach() override;
  void Init(Vector3i worldPos, Chunklet& chunklet) override;
  void RenderMesh(const Native::MeshBuffers& mesh, bool empty) override;
  void Detach() override;
  void Forget();  // detaches it from its chunklet

  void RefreshMaterials();  // by its distance to the player
  bool IsCloseToPlayer() const;
  const Engine::MeshPtr& Filter() const { return _mesh; }
  bool RendererEnabled() const { return _rendererEnabled; }
  void SetRendererEnabled(bool value);  // does nothing while the chunklet refuses it

  bool Culled() const { return _culled; }
  CullStateType CullState() const { return _cullState; }
  void Judge(bool isVisible, int64_t tick) override;
  bool Cull(int64_t tick);  // true while a switch is still pending
  void ShowAnyway();        // culling has been switched off

  Vector3i WorldPos() const { return _worldPos; }
  bool IsClose() const { return _isClose; }  // as its materials are now
  void SetFog(std::optional<Engine::Vec4> fog) { Engine::DrawScene::SetProperties(_entry, {.Fog = fog}); }

 private:
  void Show();

  ChunkletObjects& _owner;
  Engine::MeshPtr _mesh;
  Engine::DrawRef _entry;
  Chunklet* _chunklet = nullptr;
  Vector3i _worldPos;
  std::array<Engine::MaterialPtr, Native::MAX_SUBMESH_COUNT> _materials;
  uint32_t _kinds = 0;   // a bit for each submesh that the mesh has
  uint64_t _digest = 0;  // of the mesh that is shown; 0: none, or not known
  bool _isAttached = false, _isClose = false, _hasFaded = false;

  bool _rendererEnabled = true, _culled = false;
  CullStateType _cullState = CullStateType::None;
  int64_t _cullTimer = 0;
};

}  // namespace Qel::Quarvo
