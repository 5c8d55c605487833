// A block on its way, as it is seen: the mesh that it has in the hand, lit like its surroundings. Without graphics
// nothing. Main thread.
#pragma once

#include <utility>

#include "engine/gfx/DrawScene.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IServiceLocator;

class MovingGO {
 public:
  MovingGO() = default;
  MovingGO(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block);
  MovingGO(MovingGO&& other) noexcept : _entry(std::exchange(other._entry, {})) {}
  MovingGO& operator=(MovingGO&& other) noexcept {
    std::swap(_entry, other._entry);
    return *this;
  }
  ~MovingGO() { Engine::DrawScene::Remove(_entry); }

  void SetPosition(Engine::Vec3 position);
  void UpdateLight(const IServiceLocator& container, DimensionType dimension, Vector3i cell);
  void Arrive(Engine::Vec3 position);  // stays there until the block itself can be seen

 private:
  Engine::DrawRef _entry;
};

}  // namespace Qel::Quarvo
