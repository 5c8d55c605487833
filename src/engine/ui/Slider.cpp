/*
 * Turns a value into anchors for "Fill" and "Handle", and a finger's place back into a value.
 * Presses, drags and key steps all end in SetValue, which fits the value, shows it and then
 * reports it if it has changed. Fields read from a template are stored without a report, and
 * appear once OnCreate calls Show.
 */
#include "engine/ui/Slider.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Ui.h"

namespace Qel::Engine {

float Slider::Fit(float value) const {
  // The range may run backwards, as from 10 to 0, but std::clamp needs its lower bound first.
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
  // Shows even an unchanged value, because SetRange may have moved its place on the bar.
  if (value == _value) return Show();
  _value = value;
  Show();
  OnValue();
  Changed.Raise(value);
}

void Slider::SetSilently(float value) {
  _value = Fit(value);
  Show();
}

void Slider::SetHandleShare(float share) {
  if (_handleShare == share) return;
  _handleShare = share;
  Show();
}

void Slider::Show() {
  if (Life() == LifeId()) return;  // fields are read before it belongs to an object
  const float share = _max == _min ? 0 : (_value - _min) / (_max - _min);
  // The handle travels only the length it does not cover. Value 5 of 0..10 with a handle share of
  // 0.2 gives low 0.4 and high 0.6. With share 0 both anchors meet, and the node's own size
  // counts.
  const float low = share * (1 - _handleShare), high = low + _handleShare;
  const int axis = IsVertical ? 1 : 0;
  for (const char* part : {"Fill", "Handle"}) {
    const ObjectRef object = FindPart(ObjectRef(&Object()), part);
    const Ref<RectNode> node = object ? object->Find<RectNode>() : Ref<RectNode>();
    if (!node) continue;
    Vec2 min = node->AnchorMin(), max = node->AnchorMax();
    min[axis] = part[0] == 'F' ? 0 : low;
    max[axis] = part[0] == 'F' ? share : high;
    node->SetAnchors(min, max);
  }
}

void Slider::OnPress(int finger, Vec2 pixel) {
  _before = _value;
  if (finger >= 0) Follow(pixel);  // else pressed by a key
}

void Slider::Follow(Vec2 pixel) {
  const ObjectRef handle = FindPart(ObjectRef(&Object()), "Handle");  // which moves along the whole of its parent
  const Ref<RectNode> node = handle ? handle->Parent()->Find<RectNode>() : Object().Find<RectNode>();
  if (!node) return;
  const int axis = IsVertical ? 1 : 0;
  const Rect rect = node->LocalRect();
  const float place = (node->ToLocal(pixel)[axis] - rect.Min()[axis]) / std::max(rect.Size()[axis], 1e-3f);
  // Undoes the sum in Show, with the finger at the handle's middle: place 0.5 and handle share 0.2
  // give 0.4 / 0.8 = 0.5. A handle that fills the bar has no way to go, and would divide by zero.
  const float share = _handleShare < 1 ? (place - _handleShare / 2) / (1 - _handleShare) : 0;
  SetValue(_min + (_max - _min) * std::clamp(share, 0.0f, 1.0f));
}

bool Slider::StepBy(int steps) {
  // Carries the sign of the range, so that positive steps lead towards _max even when that is the
  // smaller end.
  const float step = _isWhole ? std::copysign(1.0f, _max - _min) : (_max - _min) / 20;
  const Ref<Slider> self(this);
  SetValue(_value + step * float(steps));
  if (self) Released.Raise();
  return true;
}

bool Slider::TakesDrags(Vec2 way) const {
  const int axis = IsVertical ? 1 : 0;
  return std::abs(way[axis]) >= std::abs(way[1 - axis]) || !Object().FindAbove<ScrollView>();
}

void Slider::OnDrag(int, Vec2 pixel, Vec2) { Follow(pixel); }

bool Slider::SetField(std::string_view name, std::string_view value) {
  // "value" is fitted to the range known so far, so the range has to come first: 5 read before a
  // max of 10 would become 1.
  if (name == "min")
    _min = Fields::Number(value);
  else if (name == "max")
    _max = Fields::Number(value);
  else if (name == "whole")
    _isWhole = Fields::Flag(value);
  else if (name == "vertical")
    IsVertical = Fields::Flag(value);
  else if (name == "value")
    _value = Fit(Fields::Number(value));
  else
    return Control::SetField(name, value);
  return true;
}

}  // namespace Qel::Engine
