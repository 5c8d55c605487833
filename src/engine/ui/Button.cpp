#include "engine/ui/Button.h"

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"

namespace Qel::Engine {
namespace {

constexpr Color PRESSED{0.8f, 0.8f, 0.8f}, DISABLED{0.6f, 0.6f, 0.6f, 0.7f};

}  // namespace

void Control::SetInteractable(bool on) {
  if (_isInteractable == on) return;
  _isInteractable = on;
  OnState();
}

bool Control::SetField(std::string_view name, std::string_view value) {
  if (name != "interactable") return false;
  SetInteractable(Fields::Flag(value));
  return true;
}

void Button::OnEnable() { OnState(); }

void Button::OnState() {
  Ref<Image> image = Object().Find<Image>();
  if (!image) return;
  if (_pressed && _isShownPressed != IsPressed()) {
    _isShownPressed = IsPressed();
    if (_isShownPressed) _normal = image->Picture();
    image->SetPicture(_isShownPressed ? _pressed : _normal);
  }
  // Over the colour that the screen has given it.
  Color state = !IsInteractable() ? DISABLED : IsPressed() && !_pressed ? PRESSED : WHITE;
  image->SetStateTint(state);
}

}  // namespace Qel::Engine
