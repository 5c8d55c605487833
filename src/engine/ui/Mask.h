// Shows what lies below its object in the tree only where the picture of its Image is. One mask counts at a time, the
// innermost; pictures with a material of their own are not cut. Touches follow the rectangle.
#pragma once
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class RectNode;

class Mask : public Component {
 public:
  bool ShowsPicture = true;  // draws the Image itself, too

  MaterialPtr Look(const RectNode& node);  // material that cuts the children to the picture; null without a picture
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  MaterialPtr _look;
};

}  // namespace Qel::Engine
