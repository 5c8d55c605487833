// The scene: which objects exist, and how one set of them follows another. Main thread.
// A switch destroys everything that is not kept, then runs the builder of the new scene, both at the end of the frame;
// OnStart of what it made follows in the next one.
#pragma once
#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "engine/frame/Routine.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

class FrameLoop;

class SceneLoad {  // `co_await load` goes on when the scene stands
 public:
  float Progress() const;  // stops at 0.9 until Activate() when held, 1 when the scene stands
  bool IsDone() const;
  void Activate();
  bool WasFound() const;  // false: no such scene; it is done, and nothing changes

  bool await_ready() const { return IsDone(); }
  void await_suspend(std::coroutine_handle<Routine::promise_type> waiter) const;
  void await_resume() const {}

  struct State;

 private:
  friend struct SceneAccess;
  std::shared_ptr<State> _state;
};

namespace Scenes {

void Define(std::string name, std::function<void()> build);  // a second definition replaces the first
SceneLoad Load(std::string_view name);
SceneLoad Load(int index);  // in order of definition
SceneLoad LoadAsync(std::string_view name, bool hold);
const std::string& Active();  // empty before the first
std::vector<ObjectRef> Roots();
std::vector<ObjectRef> KeptRoots();
extern Event<const std::string&> Changed;  // after the builder has run

}  // namespace Scenes

// Layers 0..31 are named by the game; a camera draws those in its mask.
namespace Layers {
void Define(int layer, std::string name);
int Find(std::string_view name);  // -1 when unknown
const std::string& Name(int layer);
}  // namespace Layers

// "A/B/C": the first active object named A anywhere, then direct children. Sees only objects that are active with all
// parents; depth first, what was made last first.
ObjectRef FindByPath(std::string_view path);

namespace Detail {
Ref<Component> FindComponent(bool (*matches)(Component&));
}

// The first active component of that type.
template <class C>
Ref<C> FindInScene() {
  Ref<Component> found = Detail::FindComponent([](Component& c) { return dynamic_cast<C*>(&c) != nullptr; });
  return found ? Ref<C>(dynamic_cast<C*>(found.Get()), found.Life()) : Ref<C>();
}

// Owns all objects and runs them with the frames. One at a time.
class SceneSystem {
 public:
  explicit SceneSystem(FrameLoop& frames);
  ~SceneSystem();  // destroys every object, kept ones too
  SceneSystem(const SceneSystem&) = delete;

  void Clear();  // destroys every object now, kept ones too; not from within a hook

  struct State;

 private:
  void Update();
  void LateUpdate();
  void Sweep();

  std::unique_ptr<State> _state;
  std::array<Subscription, 3> _hooks;
};

}  // namespace Qel::Engine
