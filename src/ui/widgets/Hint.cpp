/*
 * Gives a control its hint from code or a template field; Set reuses a Hint component that is
 * already there.
 */
#include "ui/widgets/Hint.h"

#include <utility>

namespace Qel::Quarvo {

void Hint::Set(Engine::SceneObject& control, std::string text) {
  Engine::Ref<Hint> hint = control.Find<Hint>();
  if (!hint) hint = control.Add<Hint>();
  hint->Text = std::move(text);
}

bool Hint::SetField(std::string_view name, std::string_view value) {
  if (name != "text") return false;
  Text = value;
  return true;
}

}  // namespace Qel::Quarvo
