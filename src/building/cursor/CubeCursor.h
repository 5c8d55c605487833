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
  // A copy of the template, hidden. Its owner destroys the object.
  static Engine::Ref<CubeCursor> Make(const WorldObjects& objects, const IGameSettings& settings);

  void Show(Vector3i pos, BlockData blockData);
  void Hide();  // ends a dig, which then never completes
  // Calls `onDig` after `breakTime` seconds, however long the frames are. What can't be broken never completes.
  void Dig(bool isDestroyable, float breakTime, std::function<void()> onDig);

  Vector3i LastShowPos = Vector3i::Undefined;  // Undefined while hidden

  // Around the middle of the cell. Nothing: the block faces where it cannot, and the last box stays.
  static std::optional<BlockBox> BoxOf(BlockData block);

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void ShowCracks(int step);

  const IGameSettings* _settings = nullptr;
  Engine::Ref<Engine::MeshRenderer> _meshRenderer;
  Engine::MaterialPtr _cubeCursorMaterial, _breakCursorMaterial;
  std::function<void()> _onDig;  // null: nothing is being dug
  double _digStart = 0;
  float _breakTime = 0;  // s
};

}  // namespace Qel::Quarvo
