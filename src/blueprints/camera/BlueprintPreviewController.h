// Shows a building plan as a model that turns: it stands on a stage of its own, far from the world and in daylight, and
// a camera draws it into a picture. Fingers turn it, bring it nearer and move it. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "blueprints/model/Blueprint.h"
#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Component.h"
#include "input/camera/SwipeController.h"

namespace Qel::Engine {
class Camera;
class MeshRenderer;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class BlueprintPreviewController final : public Engine::Component {
 public:
  static constexpr int PICTURE = 512;  // pixels from top to bottom

  // On an object of its own.
  static Engine::Ref<BlueprintPreviewController> Make();

  // It grows out of the ground, and turns. `aspect`: how much wider than high the picture is.
  Engine::TexturePtr Show(const Blueprint& plan, float aspect = 1);
  void Hide();
  void Reset();  // also neither turns nor zooms
  bool IsActive() const { return _isActive; }

  // A still picture, seen from above; turned by so many degrees.
  Engine::RenderTargetPtr Draw(const Blueprint& plan, int width, int height, float turn = 35);
  // A part of what is seen, into the folder of screenshots. `format` has a {0} for "icon".
  void MakeScreenshot(const std::string& format);

  bool ShowEdges() const { return false; }  // no camera here draws them
  void SetShowEdges(bool /*on*/) {}
  void ExtraZoomChanged(float value);      // times its size
  void VerticalShiftChanged(float value);  // upwards

  void OnPointerDown();
  void OnDrag(bool dragging, Engine::Vec2 delta);
  void OnPointerUp() {}
  void Turn(Engine::Vec2 degrees);  // by keys: to the right, up

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void SetModel(const Blueprint& plan);
  void SetFade(float fade);
  Engine::Routine Appear();
  Engine::Routine SaveScreenshot(std::string format);
  void ConstrainCamera();

  Engine::ObjectRef _container, _mesh;  // tilts; turns
  Engine::Ref<Engine::Camera> _camera;
  Engine::Ref<Engine::MeshRenderer> _renderer;
  std::unique_ptr<SwipeController> _swipes;
  std::vector<Engine::Subscription> _turns;
  std::vector<Engine::MaterialPtr> _materials;
  Engine::RunRef _appearing;
  bool _isActive = false;
};

}  // namespace Qel::Quarvo
