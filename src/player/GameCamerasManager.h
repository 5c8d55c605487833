// The cameras that look into the loaded world: what none of them can see is not drawn. Main thread.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IServiceLocator;

class GameCamerasManager {
 public:
  explicit GameCamerasManager(IServiceLocator& container);
  GameCamerasManager(const GameCamerasManager&) = delete;

  void RegisterCamera(Engine::Ref<Engine::Camera> camera) { _cameras.push_back(camera); }
  void UnRegisterCamera(Engine::Ref<Engine::Camera> camera) { std::erase(_cameras, camera); }
  const std::vector<Engine::Ref<Engine::Camera>>& RegisteredCameras() const { return _cameras; }

 private:
  void OnLateUpdate();

  IServiceLocator& _container;
  std::vector<Engine::Ref<Engine::Camera>> _cameras;
  std::vector<Engine::Vec3> _positions;  // of the cameras; a member so that its memory is used again
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
