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
  static constexpr int PICTURE = 512;  // pixels: height of the picture

  // Makes the controller on a new scene object.
  static Engine::Ref<BlueprintPreviewController> Make();

  // Shows a plan's model, which grows out of the ground and turns. `aspect`: width of the picture by its height.
  Engine::TexturePtr Show(const Blueprint& plan, float aspect = 1);
  void Hide();
  void Reset();  // hides the model, and resets turn and zoom
  bool IsActive() const { return _isActive; }

  // Draws a still picture of the model from above. `turn`: degrees.
  Engine::RenderTargetPtr Draw(const Blueprint& plan, int width, int height, float turn = 35);
  // Saves a part of the present picture in the folder of screenshots. `format`: the file's name with a {0}, which
  // becomes "icon".
  void MakeScreenshot(const std::string& format);
  bool OutputScreenshotFormatIsPng = true;  // else JPEG

  bool ShowEdges() const;  // dark lines along the edges of the model
  void SetShowEdges(bool on);
  void ExtraZoomChanged(float value);      // times the model's size
  void VerticalShiftChanged(float value);  // moves the model upwards

  void OnPointerDown();
  void OnDrag(bool dragging, Engine::Vec2 delta);
  void OnPointerUp() {}
  void Turn(Engine::Vec2 degrees);  // for keys: degrees to the right, and up

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void SetModel(const Blueprint& plan);
  void FinishShow();  // from now on fingers turn the model
  void SetFade(float fade);
  Engine::Routine Appear();
  Engine::Routine SaveScreenshot(std::string format);
  void ConstraintCameraPos();

  Engine::ObjectRef _container, _mesh;  // `_container` tilts the model, `_mesh` turns it
  Engine::Ref<Engine::Camera> _camera;
  Engine::Ref<Engine::MeshRenderer> _renderer;
  std::unique_ptr<SwipeController> _swipes;
  std::vector<Engine::Subscription> _turns;
  std::vector<Engine::MaterialPtr> _materials;
  Engine::RunRef _appearing;
  bool _isActive = false;
};

}  // namespace Qel::Quarvo
