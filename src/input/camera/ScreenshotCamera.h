// Pictures of the world for the list of worlds and for those who share one: what the player's camera sees, without
// hand, body, cursor and screens. On the object of his camera. Main thread; scaling and writing are a worker's.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "core/tasks/DataHandler.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Routine.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IServiceLocator;

class ScreenshotCamera final : public Engine::Component {
 public:
  struct ScreenshotData {
    int Width = 0, Height = 0;
    bool EnableDay = false, Manual = false;
    Engine::Bitmap Texture;  // empty: it could not be taken
    bool HasTexture() const { return !Texture.IsEmpty(); }
  };
  using Done = std::function<void(const ScreenshotData&)>;
  using ScreeshotDataHandler = std::shared_ptr<Core::DataHandler<ScreenshotData>>;

  explicit ScreenshotCamera(IServiceLocator& container) : _container(container) {}

  // The picture of the loaded world. Calls back in any case, except while a picture is being taken by hand, which has
  // the precedence.
  void TakeAutoScreenshot(const Done& onComplete = {});
  // Takes a picture that is kept until Disable(true): a second one is the same picture.
  ScreeshotDataHandler TakeManualScreenshot(bool enableDay);
  void SaveScreenshotWorld(bool manual);  // the kept picture, or a new one
  // `done`: the picture is written, or could not be.
  void SaveScreenshotBlueprint(const std::string& blueprint, Engine::Camera& camera, const std::function<void()>& done);
  void Disable(bool manual);

 private:
  static ScreenshotData GetResolution();
  Engine::Routine TakeManually(ScreeshotDataHandler handler);
  Engine::Bitmap Grab(int width, int height, Engine::Camera* camera = nullptr);

  IServiceLocator& _container;
  ScreenshotData _kept;
  bool _manual = false;
};

}  // namespace Qel::Quarvo
