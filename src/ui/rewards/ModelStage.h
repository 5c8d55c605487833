// Shows bodies inside a screen: add it to an object with a RawImage. What is put into its container stands on a stage
// of its own, outside the world, before a camera that looks at it from the front, or as a kind of its own says.
#pragma once

#include <string_view>

#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class ModelStage : public Engine::Component {
 public:
  ~ModelStage() override;
  static Engine::Ref<ModelStage> Of(Engine::SceneObject& picture);  // added to the picture if it has none yet
  Engine::ObjectRef Container() const { return _container; }        // bodies stand on its origin
  Engine::ObjectRef AddBody(std::string_view path) const;           // from that template; null: it is missing

  // The height of the picture, in blocks.
  float Height = 2.3f;
  int Detail = 1;  // pixels of its picture for each of the screen, along both axes

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnLateUpdate() override;
  void OnDestroy() override;

  // The camera's view: the middle of what it shows, and how it is turned.
  virtual Engine::Vec3 Middle() const { return {0, Height / 2, 0}; }
  virtual Engine::Quat Sight() const { return Engine::FromEuler({0, 180, 0}); }

 private:
  Engine::ObjectRef _stage, _container;
  Engine::RenderTargetPtr _target;
};

}  // namespace Qel::Quarvo
