/*
 * Turns the state of a control into its look. The setters of Control store a flag and call
 * OnState() when it has really changed; Button works out picture, tint, shift and text colour
 * there from all flags together, so the order in which they change does not matter. Attributes go
 * to Button first and then to Control.
 */
#include "engine/ui/Button.h"

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {
namespace {

constexpr Color PRESSED{0.8f, 0.8f, 0.8f}, DISABLED{0.6f, 0.6f, 0.6f, 0.7f};

}  // namespace

void Control::SetInteractable(bool on) {
  if (_isInteractable == on) return;
  _isInteractable = on;
  OnState();
}

void Control::SetPressed(bool on) {
  if (_isPressed == on) return;
  _isPressed = on;
  OnState();
}

void Control::SetPointed(bool on) {
  if (_isPointed == on) return;
  _isPointed = on;
  OnState();
}

bool Control::SetField(std::string_view name, std::string_view value) {
  if (name == "interactable")
    SetInteractable(Fields::Flag(value));
  else if (name == "mark")
    MarkOrder = Fields::Whole(value);
  else if (name == "yields")
    Yields = Fields::Flag(value);
  else if (name == "exact")
    IsExact = Fields::Flag(value);
  else if (name == "quick")
    IsQuick = Fields::Flag(value);
  else
    return false;
  return true;
}

bool Button::SetField(std::string_view name, std::string_view value) {
  // An empty value takes the colour away again, while one that cannot be read throws.
  auto color = [&] {
    const std::optional<Rgba8> read = ReadColor(value);
    if (!read && !value.empty()) throw std::runtime_error("\"" + std::string(value) + "\" is no colour");
    return read ? std::optional(Color(*read)) : std::nullopt;
  };
  if (name == "pointedSprite")
    _pointed = Resources::Load<Sprite>(value);
  else if (name == "pressedSprite")
    _pressed = Resources::Load<Sprite>(value);
  else if (name == "offSprite")
    _off = Resources::Load<Sprite>(value);
  else if (name == "textColor")
    _text = color();
  else if (name == "offTextColor")
    _offText = color();
  else if (name == "sink")
    _sink = Fields::Number(value);
  else
    return Control::SetField(name, value);
  // Before it is active there is nothing to refresh: OnEnable() applies the fields then.
  if (IsActive()) OnState();
  return true;
}

void Button::OnState() {
  const bool isOff = !IsInteractable(), isPressed = IsPressed() && !isOff;
  // Off goes before pressed, and pressed before pointed. The choice yields a copy, which this
  // reference keeps alive to the end of the method.
  const SpritePtr& look = isOff ? _off : isPressed ? _pressed : IsPointed() ? _pointed : SpritePtr();
  if (Ref<Image> image = Object().Find<Image>()) {
    // Null gives the image its own picture back, and then the tint alone shows the state.
    image->SetStatePicture(look);
    // The tint is multiplied with the colour that the screen has given the image.
    image->SetStateTint(look ? WHITE : isOff ? DISABLED : isPressed ? PRESSED : WHITE);
  }
  if (Ref<RectNode> node = Object().Find<RectNode>()) UiAccess::SetShift(*node, {0, isPressed ? -_sink : 0});
  // Without a colour of its own for the off state, the text keeps the usual one. With neither, the
  // children are left as they are.
  const std::optional<Color>& tint = isOff && _offText ? _offText : _text;
  if (!tint) return;
  for (const char* name : {"Text", "Icon"})
    if (ObjectRef child = Object().Child(name))
      if (Ref<Visual> visual = child->Find<Visual>()) visual->SetTint(*tint);
}

}  // namespace Qel::Engine
