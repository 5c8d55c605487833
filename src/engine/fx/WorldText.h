// A text on a flat surface in the world. It lies around its object's place, and is read when looking North unless the
// object is turned. Texts that are near each other are drawn with one call. Main thread.
#pragma once
#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/text/TextLayout.h"

namespace Qel::Engine {

class TextPage;

class WorldText : public Component {
 public:
  // Sizes in hundredths of a block. A text that does not fit into the box is written smaller.
  void SetText(std::string text, const TextStyle& style, Vec2 box);
  void SetTint(Rgba8 tint);  // texts are never clear, whatever its alpha
  // How much light comes there from lamps and from the sky, 0 to 1 each: it makes the text warm or blue.
  void SetLight(Vec2 light);

 protected:
  void OnLateUpdate() override;
  void OnDisable() override;

 private:
  friend class TextPage;
  void Write();
  void Leave();

  struct Corner {
    Vec3 Place;  // relative to its object
    Rgba8 Tint;
    Vec2 Uv;
  };
  std::vector<Corner> _corners;  // four to a letter
  std::string _text;
  TextStyle _style;
  Vec2 _box{0};
  Rgba8 _tint{255, 255, 255, 255};
  uint8_t _light = 0;  // as the shader reads it: four bits for lamps, four for the sky
  uint32_t _sheetVersion = 0, _poseVersion = 0;
  TextPage* _page = nullptr;
};

}  // namespace Qel::Engine
