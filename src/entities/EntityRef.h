// Refers to an entity that may go while somebody remembers it. Whoever keeps an entity beyond the frame holds one of
// these: it reads as null from the moment the entity returns to its pool, also when the same object lives again as
// another creature. A plain value; main thread.
//
//   EntityRef<LivingCreature> _target;
//   if (LivingCreature* target = _target.Get()) ...
#pragma once

#include "engine/base/Handle.h"

namespace Qel::Quarvo {

class Entity;

Engine::Handle<Entity> HandleOf(const Entity& entity);
Entity* FindEntity(Engine::Handle<Entity> handle);  // null: it has gone

template <class T = Entity>
class EntityRef {
 public:
  EntityRef() = default;
  EntityRef(std::nullptr_t) {}
  EntityRef(T* entity) {
    if (entity) _handle = HandleOf(*entity);
  }

  T* Get() const { return static_cast<T*>(FindEntity(_handle)); }
  explicit operator bool() const { return FindEntity(_handle); }
  Engine::Handle<Entity> Handle() const { return _handle; }
  void Clear() { _handle = {}; }
  bool operator==(const EntityRef&) const = default;  // references to removed entities compare, too

 private:
  Engine::Handle<Entity> _handle;
};

}  // namespace Qel::Quarvo
