// Shows the inside of the block in which the player's head is stuck, instead of the world behind it. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class CameraController;
class IServiceLocator;

class SuffocationVisualizer {
 public:
  explicit SuffocationVisualizer(IServiceLocator& container) : _container(container) {}
  ~SuffocationVisualizer();
  SuffocationVisualizer(const SuffocationVisualizer&) = delete;

  // While the block is shown the camera is in first person, whatever the setting says.
  void ShowBlock(BlockData block, Vector3i position, CameraController& camera);
  void HideBlock(CameraController& camera);

 private:
  IServiceLocator& _container;
  Engine::ObjectRef _object;  // the shown block; made when first needed
  Vector3i _position;
};

}  // namespace Qel::Quarvo
