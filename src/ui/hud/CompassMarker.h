// One sign on the strip of the compass, and the one of another player with his name. Changes too small to be seen are
// left out, so that a strip that is laid out every frame costs nothing while one stands still. Main thread.
#pragma once

#include <string>

#include "engine/scene/Component.h"

namespace Qel::Engine {
class Image;
}

namespace Qel::Quarvo {

class CompassMarker : public Engine::Component {
 public:
  void UpdatePosition(float position, float max);  // units from the middle of a strip that is `max` wide
  void UpdateAppearance(float scale, float alpha);
  void Show() { SetShown(true); }
  virtual void Hide() { SetShown(false); }

 protected:
  void OnCreate() override;
  float Position() const { return _prevPos; }

 private:
  void SetShown(bool on);

  Engine::Ref<Engine::Image> _icon;
  float _prevPos = 0, _prevScale = 0, _prevAlpha = 0;
};

class CompassPlayerViewer final : public CompassMarker {
 public:
  void UpdatePosition(float position, float max);  // the name stays below the strip, beside which there are buttons
  void UpdateNick(const std::string& nick);
  void DisplayNick(bool show);
  void Hide() override;
};

}  // namespace Qel::Quarvo
