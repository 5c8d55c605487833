// What the sources of this folder share. Nobody else includes it.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"

namespace Qel::Engine {

struct SceneLoad::State {
  std::string Name;
  bool IsFound = false, IsHeld = false, IsActivated = false, IsDone = false;
  int Frames = 0;
};

struct SceneSystem::State {
  struct Definition {
    std::string Name;
    std::function<void()> Build;
  };

  std::vector<SceneObject*> Roots;
  std::vector<Component*> Starting, Updating, LateUpdating;  // in order of creation
  std::vector<Component*> Waiting;                           // to be started, during an update
  std::vector<SceneObject*> DeadObjects;
  std::vector<Component*> DeadComponents;  // of objects that live
  std::vector<Definition> Definitions;
  std::vector<std::shared_ptr<SceneLoad::State>> Loads;
  std::string Active;
  uint64_t LastComponent = 0;
};

struct SceneAccess {
  static SceneSystem::State& State();  // throws std::logic_error before there is a scene system

  static SceneObject* NewObject(std::string name, SceneObject* parent);
  static void Attach(SceneObject& object, SceneObject* parent);
  static void Detach(SceneObject& object);

  // Templates put all components in place before the first of them wakes up.
  static void PutComponent(SceneObject& object, std::unique_ptr<Component> component);
  static void WakeTree(SceneObject& object);
  static void Wake(Component& component);
  static void UpdateActive(Component& component);

  static void MarkDead(SceneObject& tree);
  static void MarkDead(Component& component);
  static void RunDestroy(SceneObject& tree);
  static void RunDestroy(Component& component);
  static void FreeDead();
  static void ForgetDead();  // takes dead components out of the lists of what runs
  static void DeleteTree(SceneObject* tree);

  static void Start(Component& component);
  static void SwitchScene();
  static SceneLoad NewLoad(std::string name, bool isFound, bool isHeld);
  static std::vector<ObjectRef> Roots(bool kept);
  static SceneObject* FindPath(const std::vector<SceneObject*>& among, bool newestFirst, std::string_view path,
                               bool isAnywhere);  // isAnywhere: looks at all depths, else only among these
  static Component* FindComponent(const std::vector<SceneObject*>& among, bool (*matches)(Component&));
};

void RegisterTemplateAssets();

template <class F>
void Guarded(const char* doing, F&& run) {
  try {
    run();
  } catch (...) {
    Log::CurrentException(doing);
  }
}

}  // namespace Qel::Engine
