// A text on a flat surface in the world. It lies around its object's place, and is read when looking North unless the
// object is turned. Texts that are near each other are drawn with one call; of some thousands only the nearest are
// shown. Main thread.
#pragma once
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/text/TextLayout.h"

namespace Qel::Engine {

class FrameLoop;
class TextPage;

class WorldText : public Component {
 public:
  // Sizes in hundredths of a block. A text that does not fit into the box is written smaller.
  void SetText(std::string text, const TextStyle& style, Vec2 box);
  void SetTint(Rgba8 tint);  // its alpha is ignored: texts are always opaque
  // How much light comes there from lamps and from the sky, 0 to 1 each: it makes the text warm or blue.
  void SetLight(Vec2 light);

 protected:
  void OnLateUpdate() override;
  void OnDisable() override;

 private:
  friend class TextPage;
  void Write();
  void Leave();

  std::vector<TextLayout::Quad> _letters;
  std::string _text;
  TextStyle _style;
  Vec2 _box{0};
  Rgba8 _tint{255, 255, 255, 255};
  uint8_t _light = 0;          // as the shader reads it: four bits for lamps, four for the sky
  uint32_t _sheetVersion = 0;  // 0: the text has changed
  uint32_t _poseVersion = 0;
  TextPage* _page = nullptr;
};

// Sends texts that have changed to the graphics device, once a frame. Owned by the modules of the engine.
class WorldTextStage {
 public:
  explicit WorldTextStage(FrameLoop& frames);

 private:
  static void Refresh();
  Subscription _hook;
};

}  // namespace Qel::Engine
