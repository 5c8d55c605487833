#include "engine/ui/Slider.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"

namespace Qel::Engine {

float Slider::Fit(float value) const {
  value = std::clamp(value, std::min(_min, _max), std::max(_min, _max));
  return _isWhole ? std::nearbyint(value) : value;
}

void Slider::SetRange(float min, float max, bool whole) {
  _min = min;
  _max = max;
  _isWhole = whole;
  SetValue(_value);
}

void Slider::SetValue(float value) {
  value = Fit(value);
  if (value == _value) return Show();
  _value = value;
  Show();
  Changed.Raise(value);
}

void Slider::SetSilently(float value) {
  _value = Fit(value);
  Show();
}

void Slider::Show() {
  float share = _max == _min ? 0 : (_value - _min) / (_max - _min);
  for (const char* part : {"Fill", "Handle"}) {
    ObjectRef object = Life() == LifeId() ? ObjectRef() : Object().Child(part);
    Ref<RectNode> node = object ? object->Find<RectNode>() : Ref<RectNode>();
    if (!node) continue;
    bool isFill = part[0] == 'F';
    node->SetAnchors({isFill ? 0 : share, node->AnchorMin().y}, {share, node->AnchorMax().y});
  }
}

void Slider::OnPress(int, Vec2 pixel) {
  Ref<RectNode> node = Object().Find<RectNode>();
  if (!node) return;
  Rect rect = node->LocalRect();
  float share = (node->ToLocal(pixel).x - rect.X) / std::max(rect.Width, 1e-3f);
  SetValue(_min + (_max - _min) * std::clamp(share, 0.0f, 1.0f));
}

void Slider::OnDrag(int finger, Vec2 pixel, Vec2) { OnPress(finger, pixel); }

bool Slider::SetField(std::string_view name, std::string_view value) {
  if (name == "min")
    _min = Fields::Number(value);
  else if (name == "max")
    _max = Fields::Number(value);
  else if (name == "whole")
    _isWhole = Fields::Flag(value);
  else if (name == "value")
    _value = Fit(Fields::Number(value));
  else
    return Control::SetField(name, value);
  return true;
}

}  // namespace Qel::Engine
