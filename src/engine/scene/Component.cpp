/*
 * Takes components through their life: Wake creates, Start enters them in the update lists,
 * UpdateActive enables and disables, MarkDead and RunDestroy end them. Flags keep a repeated call
 * from running a hook twice, and Guarded logs what a hook throws, so the steps after it still run.
 */
#include "engine/scene/Component.h"

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/scene/Internal.h"

namespace Qel::Engine {

// Does nothing after MarkDead, since EndLife ignores an id that has already ended.
Component::~Component() { Detail::EndLife(_life); }

Transform& Component::Pose() const { return _object->Pose; }

void Component::SetEnabled(bool on) {
  if (_isEnabled == on) return;
  _isEnabled = on;
  SceneAccess::UpdateActive(*this);
}

RunRef Component::StartRoutine(Routine routine) {
  return Application::Current().Routines().Start(std::move(routine), _activePeriod.Ref());
}

bool Component::SetField(std::string_view, std::string_view) { return false; }
bool Component::AddItem(const TemplateNode&) { return false; }

// Reached only without an override, or when one calls it and so clears its own flag.
void Component::OnUpdate() { _hasUpdate = false; }
void Component::OnLateUpdate() { _hasLateUpdate = false; }

void SceneAccess::UpdateActive(Component& component) {
  bool active =
      component._isEnabled && component._isCreated && !component._isDead && component._object->_isActiveInTree;
  if (component._isActive == active) return;
  component._isActive = active;
  if (active) {
    // The period begins before OnEnable, so that the hook can start routines, and ends before
    // OnDisable, so that routines started there are refused.
    component._activePeriod.Begin();
    Guarded("enabling a component", [&] { component.OnEnable(); });
  } else {
    component._activePeriod.End();
    Guarded("disabling a component", [&] { component.OnDisable(); });
  }
}

void SceneAccess::Wake(Component& component) {
  if (component._isDead || component._isCreated) return;
  component._isCreated = true;
  State().Starting.push_back(&component);
  Guarded("creating a component", [&] { component.OnCreate(); });
  UpdateActive(component);
}

void SceneAccess::Start(Component& component) {
  component._isStarted = true;
  for (auto* list : {&State().Updating, &State().LateUpdating}) {
    auto isOlder = [](const Component* a, const Component* b) { return a->_number < b->_number; };
    // Keeps the list sorted by number: 5 goes between 3 and 7, even if it starts after 7.
    list->insert(std::upper_bound(list->begin(), list->end(), &component, isOlder), &component);
  }
  Guarded("starting a component", [&] { component.OnStart(); });
}

void SceneAccess::MarkDead(Component& component) {
  if (component._isDead) return;
  component._isEnabled = false;
  // OnDisable runs while references still reach the component; only then does its life end.
  UpdateActive(component);
  component._isDead = true;
  Detail::EndLife(component._life);
}

void SceneAccess::RunDestroy(Component& component) {
  // A component that never woke up gets no OnDestroy.
  if (component._isDestroyed || !component._isCreated) return;
  component._isDestroyed = true;
  Guarded("destroying a component", [&] { component.OnDestroy(); });
}

}  // namespace Qel::Engine
