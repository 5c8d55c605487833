/*
 * Runs components with the frame loop, frees what was destroyed and switches scenes. The one
 * SceneSystem owns the State that SceneAccess::State() hands out. Update starts waiting components
 * before it updates the running ones, LateUpdate follows in its own step, and Sweep frees the dead
 * and then makes at most one scene switch. Loading merely queues a request, whose state is shared
 * with the caller's SceneLoad. The lookups at the end walk the tree from the roots and skip
 * inactive branches.
 */
#include "engine/scene/Scenes.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "engine/frame/FrameLoop.h"
#include "engine/scene/Internal.h"

namespace Qel::Engine {
namespace {

SceneSystem::State* current = nullptr;
std::array<std::string, 32> layerNames;

// Runs the components of a list. Those added meanwhile wait for the next frame.
template <class F>
void RunThrough(std::vector<Component*>& list, F&& run) {
  // An index outlives the reallocation that adding to the list may cause; an iterator would not.
  for (size_t i = 0, count = list.size(); i < count; ++i) run(*list[i]);
}

}  // namespace

SceneSystem::State& SceneAccess::State() {
  if (!current) throw std::logic_error("There are no scenes: nobody has made a SceneSystem");
  return *current;
}

SceneSystem::SceneSystem(FrameLoop& frames) : _state(std::make_unique<State>()) {
  if (current) throw std::logic_error("There is a SceneSystem already");
  current = _state.get();
  RegisterTemplateAssets();
  _hooks = {frames.AddHook(Step::Update, Delegate<>::Bind<&SceneSystem::Update>(this)),
            frames.AddHook(Step::Late, Delegate<>::Bind<&SceneSystem::LateUpdate>(this)),
            frames.AddHook(Step::Sweep, Delegate<>::Bind<&SceneSystem::Sweep>(this))};
}

SceneSystem::~SceneSystem() {
  Clear();
  layerNames = {};
  // Reset last, because Clear frees objects through State(), which throws without it.
  current = nullptr;
}

// Pending loads go first, so that none can build a scene afterwards. Destroy takes each root out
// of Roots, which is what ends the loop, and roots made by hooks meanwhile are caught by it too.
void SceneSystem::Clear() {
  _state->Loads.clear();
  _state->Active.clear();
  Scenes::Changed.Clear();
  while (!_state->Roots.empty()) Destroy(ObjectRef(_state->Roots.back()));
  SceneAccess::FreeDead();
}

void SceneSystem::Update() {
  std::vector<Component*>& waiting = _state->Waiting;  // starting may add more
  // The swap leaves Starting free to take new components while this batch is being walked.
  waiting.swap(_state->Starting);
  std::erase_if(waiting, [](Component* component) {
    if (!component->_isDead && component->_isActive) SceneAccess::Start(*component);
    return component->_isDead || component->_isStarted;
  });
  // Inactive components that could not start go back ahead of the newcomers. If A starts and adds
  // C while B is inactive, Starting becomes B, C.
  _state->Starting.insert(_state->Starting.begin(), waiting.begin(), waiting.end());
  waiting.clear();

  RunThrough(_state->Updating, [](Component& component) {
    if (component._isActive && component._hasUpdate) Guarded("updating a component", [&] { component.OnUpdate(); });
  });
  // Thinned after the run, since removing entries during it would shift the indexes.
  std::erase_if(_state->Updating, [](Component* c) { return !c->_hasUpdate; });
}

void SceneSystem::LateUpdate() {
  RunThrough(_state->LateUpdating, [](Component& component) {
    if (component._isActive && component._hasLateUpdate)
      Guarded("updating a component late", [&] { component.OnLateUpdate(); });
  });
  std::erase_if(_state->LateUpdating, [](Component* c) { return !c->_hasLateUpdate; });
}

void SceneSystem::Sweep() {
  SceneAccess::FreeDead();
  SceneAccess::SwitchScene();
}

void SceneAccess::ForgetDead() {
  for (auto* list : {&State().Starting, &State().Updating, &State().LateUpdating})
    std::erase_if(*list, [](Component* c) { return c->_isDead; });
}

void SceneAccess::FreeDead() {
  SceneSystem::State& state = State();
  while (!state.DeadComponents.empty() || !state.DeadObjects.empty()) {  // OnDestroy may destroy more
    // The batch is moved out because hooks may queue more while it is walked; those are handled in
    // the next round.
    std::vector<Component*> components = std::move(state.DeadComponents);
    std::vector<SceneObject*> objects = std::move(state.DeadObjects);
    state.DeadComponents.clear();
    state.DeadObjects.clear();
    // The hooks of the whole batch run before any of its memory goes, so they can still reach one
    // another's objects.
    for (Component* component : components) RunDestroy(*component);
    for (SceneObject* object : objects) RunDestroy(*object);
    // The frame lists hold raw pointers and must drop the dead before these are deleted.
    ForgetDead();
    // Single components go before the objects, as this reads their _object, which may be in the
    // same batch.
    for (Component* component : components)
      std::erase_if(component->_object->_components, [&](auto& owned) { return owned.get() == component; });
    for (SceneObject* object : objects) DeleteTree(object);
  }
}

void SceneAccess::SwitchScene() {
  SceneSystem::State& state = State();
  std::shared_ptr<SceneLoad::State> next;
  // The last load that is free to go wins. With A held, then B and C, A stays queued, B is marked
  // done without being built, and C becomes the scene.
  for (auto& load : state.Loads) {
    ++load->Frames;
    if (load->IsHeld && !load->IsActivated) continue;
    if (next) next->IsDone = true;  // a later load has overtaken this one
    next = load;
  }
  if (!next) return;
  std::erase_if(state.Loads, [&](auto& load) { return load->IsDone || load == next; });

  // Collected first, because Destroy changes Roots. References, because the hooks of one root may
  // destroy another.
  std::vector<ObjectRef> old;
  for (SceneObject* root : state.Roots)
    if (!root->_isKept) old.emplace_back(root);
  for (const ObjectRef& root : old) Destroy(root);
  // The old objects are gone before the builder runs, so it meets kept ones but none of the scene
  // it replaces.
  FreeDead();
  state.Active = next->Name;
  for (auto& definition : state.Definitions)
    if (definition.Name == next->Name) {
      // A copy, since the builder may call Define, which can replace this function or move the
      // whole list.
      std::function<void()> build = definition.Build;
      Guarded("building a scene", [&] { build(); });
      break;
    }
  // Done before the event, so that subscribers who ask the load find it finished.
  next->IsDone = true;
  Scenes::Changed.Raise(state.Active);
}

SceneLoad SceneAccess::NewLoad(std::string name, bool isFound, bool isHeld) {
  SceneLoad load;
  load._state = std::make_shared<SceneLoad::State>();
  load._state->Name = std::move(name);
  load._state->IsFound = isFound;
  load._state->IsHeld = isHeld;
  // An unknown scene counts as done from the start and isn't queued, so waiting for it ends at
  // once.
  load._state->IsDone = !isFound;
  if (isFound) State().Loads.push_back(load._state);
  return load;
}

float SceneLoad::Progress() const { return !_state ? 0.0f : _state->IsDone ? 1.0f : _state->Frames > 0 ? 0.9f : 0.0f; }
bool SceneLoad::IsDone() const { return !_state || _state->IsDone; }
bool SceneLoad::WasFound() const { return _state && _state->IsFound; }
void SceneLoad::Activate() {
  if (_state) _state->IsActivated = true;
}
void SceneLoad::await_suspend(std::coroutine_handle<Routine::promise_type> waiter) const {
  // The test holds its own copy of the load, which keeps the shared state alive when the caller
  // drops theirs.
  waiter.promise().Current = {.For = Wait::Kind::Until, .Test = [load = *this] { return load.IsDone(); }};
}

namespace Scenes {

Event<const std::string&> Changed;

void Define(std::string name, std::function<void()> build) {
  auto& all = SceneAccess::State().Definitions;
  for (auto& definition : all)
    if (definition.Name == name) {
      // Replaced in place, so that the numbers used by Load(int) stay the same.
      definition.Build = std::move(build);
      return;
    }
  all.push_back({std::move(name), std::move(build)});
}

SceneLoad LoadAsync(std::string_view name, bool hold) {
  const auto& all = SceneAccess::State().Definitions;
  bool isFound = std::any_of(all.begin(), all.end(), [&](auto& definition) { return definition.Name == name; });
  if (!isFound) Log::Error("There is no scene \"" + std::string(name) + "\"");
  return SceneAccess::NewLoad(std::string(name), isFound, hold);
}

SceneLoad Load(std::string_view name) { return LoadAsync(name, false); }

SceneLoad Load(int index) {
  const auto& all = SceneAccess::State().Definitions;
  bool isFound = index >= 0 && index < static_cast<int>(all.size());
  // A wrong index becomes a name such as "number 7", so that LoadAsync reports it like any other
  // unknown scene.
  return LoadAsync(isFound ? all[index].Name : "number " + std::to_string(index), false);
}

const std::string& Active() { return SceneAccess::State().Active; }

std::vector<ObjectRef> Roots() { return SceneAccess::Roots(false); }
std::vector<ObjectRef> KeptRoots() { return SceneAccess::Roots(true); }

}  // namespace Scenes

std::vector<ObjectRef> SceneAccess::Roots(bool kept) {
  std::vector<ObjectRef> roots;
  for (SceneObject* root : State().Roots)
    if (root->_isKept == kept) roots.emplace_back(root);
  return roots;
}

namespace Layers {

// Numbers outside 0..31 throw std::out_of_range, negative ones too.
void Define(int layer, std::string name) { layerNames.at(layer) = std::move(name); }

// An empty name gives -1 instead of matching the first layer without a name.
int Find(std::string_view name) {
  for (size_t i = 0; i < layerNames.size(); ++i)
    if (!name.empty() && layerNames[i] == name) return static_cast<int>(i);
  return -1;
}

const std::string& Name(int layer) { return layerNames.at(layer); }

}  // namespace Layers

// Matches the first part of the path against each object in turn and the rest against its
// children. isAnywhere holds until a first part has matched; from there each part must be a direct
// child. newestFirst reads the list from its end: of three objects, index 2 comes first.
SceneObject* SceneAccess::FindPath(const std::vector<SceneObject*>& among, bool newestFirst, std::string_view path,
                                   bool isAnywhere) {
  size_t slash = std::min(path.find('/'), path.size());
  for (size_t i = 0; i < among.size(); ++i) {
    SceneObject* object = among[newestFirst ? among.size() - 1 - i : i];
    // An inactive or unlisted object hides everything below it as well.
    if (!object->_isActiveInTree || !object->IsListed) continue;
    const std::vector<SceneObject*>& children = object->_children;
    if (object->Name == path.substr(0, slash)) {
      if (slash == path.size()) return object;
      if (auto* found = FindPath(children, object->IsNewestOnTop, path.substr(slash + 1), false)) return found;
    }
    if (!isAnywhere) continue;
    // The whole path goes down here, so that a deeper object can still match its first part, even
    // below a namesake whose children didn't fit.
    if (auto* found = FindPath(children, object->IsNewestOnTop, path, true)) return found;
  }
  return nullptr;
}

ObjectRef FindByPath(std::string_view path) {
  return ObjectRef(SceneAccess::FindPath(SceneAccess::State().Roots, true, path, true));
}

// Goes depth first in list order, oldest first, unlike the search by path, which starts with the
// newest root.
Component* SceneAccess::FindComponent(const std::vector<SceneObject*>& among, bool (*matches)(Component&)) {
  for (const SceneObject* object : among) {
    if (!object->_isActiveInTree) continue;
    for (const auto& component : object->_components)
      if (component->_isActive && matches(*component)) return component.get();
    if (Component* found = FindComponent(object->_children, matches)) return found;
  }
  return nullptr;
}

Ref<Component> Detail::FindComponent(bool (*matches)(Component&)) {
  return Ref<Component>(SceneAccess::FindComponent(SceneAccess::State().Roots, matches));
}

}  // namespace Qel::Engine
