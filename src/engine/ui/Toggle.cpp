/*
 * Switches a toggle and keeps its group in step. SetOn changes the states of all toggles concerned
 * before it raises an event, so that handlers find the group settled. Press adds the click to
 * that, and StepBy presses a neighbour. SetSilently and fields change the state without a report.
 */
#include "engine/ui/Toggle.h"

#include <algorithm>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {

void Toggle::Show() {
  if (Life() == LifeId()) return;  // fields are read before it belongs to an object
  if (ObjectRef mark = Object().Child("On")) mark->SetActive(_isOn);
  if (ObjectRef mark = Object().Child("Off")) mark->SetActive(!_isOn);
}

void Toggle::Put(bool on) {
  _isOn = on;
  Show();
}

void Toggle::SetOn(bool on) {
  if (_isOn == on) return;
  const Ref<ToggleGroup> group = Object().FindAbove<ToggleGroup>();
  if (!on && group && !group->AllowNone) return;
  std::vector<Ref<Toggle>> gone;
  if (on && group)
    for (const Ref<Toggle>& other : group->Members())
      if (other.Get() != this && other->IsOn()) gone.push_back(other), other->Put(false);
  Put(on);
  const Ref<Toggle> self(this);  // handlers may destroy it
  for (const Ref<Toggle>& other : gone)
    if (other) other->Changed.Raise(false);
  // A handler above may have switched this one again; that call has then reported the newer state
  // itself.
  if (self && _isOn == on) Changed.Raise(on);
}

void Toggle::SetSilently(bool on) {
  // Puts out this toggle too, if it is a member; the Put below lights it again.
  if (const Ref<ToggleGroup> group = on ? Object().FindAbove<ToggleGroup>() : Ref<ToggleGroup>())
    for (const Ref<Toggle>& other : group->Members()) other->Put(false);
  Put(on);
}

void Toggle::Press() {
  const Ref<Toggle> self(this);
  SetOn(!_isOn);
  // Raised even when the group has refused to let its last toggle go off.
  if (self) Clicked.Raise();
}

bool Toggle::SetField(std::string_view name, std::string_view value) {
  if (name != "on") return Button::SetField(name, value);
  Put(Fields::Flag(value));
  return true;
}

std::vector<Ref<Toggle>> ToggleGroup::Members() const {
  std::vector<Ref<Toggle>> members = Object().FindAll<Toggle>(true);
  std::erase_if(members,
                [this](const Ref<Toggle>& toggle) { return toggle->Object().FindAbove<ToggleGroup>().Get() != this; });
  return members;
}

Ref<Toggle> ToggleGroup::ActiveToggle() const {
  for (const Ref<Toggle>& toggle : Members())
    if (toggle->IsOn()) return toggle;
  return {};
}

void ToggleGroup::StepBy(int by) {
  std::vector<Ref<Toggle>> members = Members();
  std::erase_if(members, [](const Ref<Toggle>& toggle) {
    // The one that is on stays in the list even when it cannot be used, because the steps count
    // from it.
    return !toggle->IsActive() || (!toggle->IsInteractable() && !toggle->IsOn());
  });
  const int count = int(members.size());
  if (count == 0) return;
  const auto now =
      std::find_if(members.begin(), members.end(), [](const Ref<Toggle>& toggle) { return toggle->IsOn(); });
  const int index = now == members.end() ? 0 : int(now - members.begin()) + by;
  // Wraps at both ends, though % keeps the sign: from index 0 of 3 one step back gives -1, then 2.
  // With none on, the first is taken whatever the step.
  const Ref<Toggle>& next = members[size_t((index % count + count) % count)];
  if (!next->IsOn()) next->Press();
}

bool ToggleGroup::SetField(std::string_view name, std::string_view value) {
  if (name != "allowNone") return false;
  AllowNone = Fields::Flag(value);
  return true;
}

}  // namespace Qel::Engine
