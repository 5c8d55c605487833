// A text on a flat surface in the world. It lies around its object's place, and is read when looking North unless the
// object is turned. Main thread.
#pragma once
#include <string>

#include "engine/gfx/MeshRenderer.h"
#include "engine/text/TextLayout.h"

namespace Qel::Engine {

class WorldText : public Component {
 public:
  // Sizes in hundredths of a block. A text that does not fit into the box is written smaller.
  void SetText(std::string text, const TextStyle& style, Vec2 box);
  void SetTint(Rgba8 tint);

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Write();

  Ref<MeshRenderer> _renderer;
  MeshPtr _mesh;
  MaterialPtr _material;
  std::string _text;
  TextStyle _style;
  Vec2 _box{0};
  uint32_t _sheetVersion = 0;
};

}  // namespace Qel::Engine
