// The box around the block that is aimed at, and the cracks that spread over it while the block is dug. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "blocks/BlockBox.h"
#include "building/cursor/BaseCursor.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {

class IGameSettings;
class WorldObjects;

class CubeCursor final : public BaseCursor {
 public:
  static constexpr float NormalOffset = 0.01f, NormalSize = 1 + NormalOffset;  // larger than the block, to be visible
  static constexpr int SpriteCount = 9, X = 16, Y = 26;  // cracks, and the first one's tile in the atlas

  // Makes a hidden cursor from its template. The caller destroys the scene object. `settings`: those of the player who
  // digs with it, because the ring at his crosshair may take the place of cracks. Null: somebody else digs.
  static Engine::Ref<CubeCursor> Make(const WorldObjects& objects, const IGameSettings* settings);

  void Show(Vector3i pos, BlockData blockData);
  void Hide();  // stops a dig: its `onDig` is never called
  // Shows cracks, and calls `onDig`, if there is one, after `breakTime` seconds. If the block is not destroyable, it is
  // never called.
  void Dig(bool isDestroyable, float breakTime, std::function<void()> onDig);

  Vector3i LastShowPos = Vector3i::Undefined;  // Undefined while hidden

  // The box around a block, measured from the middle of its cell. None: the block has an impossible direction, and the
  // cursor keeps its last box.
  static std::optional<BlockBox> BoxOf(BlockData block);

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void ShowCracks(int step);

  const IGameSettings* _settings = nullptr;
  Engine::Ref<Engine::MeshRenderer> _meshRenderer;
  Engine::MaterialPtr _cubeCursorMaterial, _breakCursorMaterial;
  bool _isDigging = false;
  std::function<void()> _onDig;  // may be null
  double _digStart = 0;
  float _breakTime = 0;  // s
};

}  // namespace Qel::Quarvo
