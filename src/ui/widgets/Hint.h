// The name of a control: whoever points at it for a moment reads that above the quick slots. In a template the
// attribute "hint" of buttons, or <Component type="Hint" text="@Map"/>. Cells that show an item need none.
#pragma once

#include <string>

#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

struct Hint final : Engine::Component {
  std::string Text;  // "@Map": the id of a localised text

  static void Set(Engine::SceneObject& control, std::string text);  // empty: none
  bool SetField(std::string_view name, std::string_view value) override;
};

}  // namespace Qel::Quarvo
