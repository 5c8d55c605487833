// Behaviour of a scene object. Created by SceneObject::Add, destroyed with its object or by Destroy.
// Main thread. Override the hooks you need; the others cost nothing. Don't call the base's version of a hook.
#pragma once
#include <cstdint>
#include <string_view>

#include "engine/frame/Life.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {

class Routine;
class RunRef;
class Transform;
struct TemplateNode;

class Component {
 public:
  Component() = default;
  virtual ~Component();
  Component(const Component&) = delete;
  Component& operator=(const Component&) = delete;

  SceneObject& Object() const { return *_object; }
  Transform& Pose() const;
  LifeId Life() const { return _life; }

  bool IsEnabled() const { return _isEnabled; }
  void SetEnabled(bool on);
  bool IsActive() const { return _isActive; }  // enabled, and its object is active with all parents

  // Runs with the frames, the first step inside the call. Ends when this component is disabled, deactivated with its
  // object or destroyed; an inactive one refuses. Only such a routine may use `this`.
  RunRef StartRoutine(Routine routine);

  // Sets one field from an object template; false when there is no such field. A value that makes no sense throws.
  virtual bool SetField(std::string_view name, std::string_view value);
  // Takes one of the elements inside a component of an object template, for lists; false when it takes none such.
  virtual bool AddItem(const TemplateNode& item);

 protected:
  virtual void OnCreate() {}    // inside Add
  virtual void OnEnable() {}    // IsActive() has become true; follows OnCreate
  virtual void OnStart() {}     // before the first update
  virtual void OnUpdate();      // every frame while active, in order of creation
  virtual void OnLateUpdate();  // after all updates, game ticks and routines
  virtual void OnDisable() {}   // IsActive() has become false; also before OnDestroy
  virtual void OnDestroy() {}   // references to this one read as missing already

 private:
  friend class SceneObject;
  friend class SceneSystem;
  friend struct SceneAccess;

  SceneObject* _object = nullptr;
  LifeId _life;
  uint64_t _number = 0;  // of all components ever made
  Engine::Life _activePeriod{false};
  bool _isEnabled = true, _isActive = false, _isCreated = false, _isStarted = false;
  bool _isDead = false, _isDestroyed = false;     // no reference reaches it; OnDestroy has run
  bool _hasUpdate = true, _hasLateUpdate = true;  // until the empty base version has been called once
};

}  // namespace Qel::Engine
