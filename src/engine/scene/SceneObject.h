// A named node of the scene with a pose, children and components. For dozens and hundreds of things; what exists in
// thousands is a draw entry (gfx/DrawScene.h). Owned by its parent, or by the scene. Main thread.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/Component.h"
#include "engine/scene/Ref.h"
#include "engine/scene/Transform.h"

namespace Qel::Engine {

class SceneObject {
 public:
  static ObjectRef Create(std::string name, ObjectRef parent = {});
  ~SceneObject();
  SceneObject(const SceneObject&) = delete;
  SceneObject& operator=(const SceneObject&) = delete;

  template <class C, class... A>
  Ref<C> Add(A&&... arguments) {
    auto component = std::make_unique<C>(std::forward<A>(arguments)...);
    C* added = component.get();
    AddComponent(std::move(component));
    return Ref<C>(added);
  }
  void AddComponent(std::unique_ptr<Component> component);

  // Finds a component by type or interface, in order of adding, then of children.
  template <class C>
  Ref<C> Find(bool inChildren = false) const {
    Ref<C> found;
    Visit(inChildren, true, [&](Component& component) {
      if (C* match = dynamic_cast<C*>(&component)) found = Ref<C>(match, component.Life());
      return !found;
    });
    return found;
  }
  template <class C>
  std::vector<Ref<C>> FindAll(bool withInactive) const {  // in this object and everything below
    std::vector<Ref<C>> found;
    Visit(true, withInactive, [&](Component& component) {
      if (C* match = dynamic_cast<C*>(&component)) found.emplace_back(match, component.Life());
      return true;
    });
    return found;
  }
  template <class C>
  Ref<C> FindAbove() const {  // in this object or the nearest parent that has one
    for (const SceneObject* object = this; object; object = object->_parent)
      if (Ref<C> found = object->Find<C>()) return found;
    return {};
  }

  void SetActive(bool active);
  bool IsActive() const { return _isActive; }              // itself
  bool IsActiveInTree() const { return _isActiveInTree; }  // with all parents

  ObjectRef Parent() const { return ObjectRef(_parent); }
  void SetParent(ObjectRef parent, bool keepWorldPose = true);  // none: the scene; a child of its own is refused
  bool IsInside(const SceneObject& tree) const;                 // or is the same object
  int SiblingIndex() const;
  void SetSiblingIndex(int index);  // clamped
  int ChildCount() const { return static_cast<int>(_children.size()); }
  ObjectRef ChildAt(int index) const;            // none when there is no such child
  ObjectRef Child(std::string_view path) const;  // "A/B" from here; inactive ones too

  void KeepAcrossScenes();  // moves to the top of the tree first
  bool IsKept() const { return _isKept; }
  LifeId Life() const { return _life; }

  std::string Name;
  uint8_t Layer = 0;
  bool IsListed = true;        // off: FindByPath passes over it and everything below
  bool IsNewestOnTop = false;  // a pile of screens: FindByPath looks into its last child first
  Transform Pose;

 private:
  friend class SceneSystem;
  friend class Transform;
  friend struct SceneAccess;
  explicit SceneObject(std::string name);

  // Calls visit for every living component until it answers false.
  template <class F>
  bool Visit(bool inChildren, bool withInactive, F&& visit) const {
    if (!withInactive && !_isActiveInTree) return true;
    for (const auto& component : _components)
      if (!component->_isDead && !visit(*component)) return false;
    if (inChildren)
      for (const SceneObject* child : _children)
        if (!child->Visit(true, withInactive, visit)) return false;
    return true;
  }
  void UpdateActive();

  LifeId _life;
  SceneObject* _parent = nullptr;
  std::vector<SceneObject*> _children;
  std::vector<std::unique_ptr<Component>> _components;
  bool _isActive = true, _isActiveInTree = false, _isKept = false, _isDead = false;
};

// Deactivates at once, and references read as missing from then on; OnDestroy runs and memory goes at the end of the
// frame. DestroyNow runs OnDestroy inside the call. Both may be called from the object's own hooks, twice, or with a
// missing reference.
void Destroy(ObjectRef object);
void Destroy(Ref<Component> component);
void DestroyNow(ObjectRef object);

// Sets the layer of an object and of everything below it.
void SetLayer(ObjectRef tree, uint8_t layer, bool withInactive = true);

}  // namespace Qel::Engine
