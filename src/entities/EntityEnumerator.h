// Walks the entities in the nine columns around a place, or one entity alone; for rays against them. Who owns one uses
// it again and again: Reset, Set, then MoveNext until it answers false. Main thread, no allocation.
#pragma once

#include <functional>

#include "entities/Entity.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class EntityEnumerator {
 public:
  explicit EntityEnumerator(IServiceLocator& container) : _container(container) {}

  void Reset();
  void Set(Vector3i pos);  // only the first Set after a Reset counts
  void Set(Quarvo::Entity* entity);
  using Test = std::function<bool(Quarvo::Entity&)>;
  void Skip(Test skips) { _skips = std::move(skips); }  // until the next Reset
  bool MoveNext();
  Quarvo::Entity* Current() const { return _current; }

 private:
  bool FindChunk();
  // Nobody aims at himself, at the dead, nor at those who only watch.
  bool IsForbidden(const Quarvo::Entity& entity) const;

  IServiceLocator& _container;
  bool _inited = false, _isFirstCall = true;
  Quarvo::Entity* _entity = nullptr;
  Quarvo::Entity* _current = nullptr;
  Test _skips;
  Vector3i _center;
  int _place = 0;  // index of the searched column, 0..8: the middle one and its neighbours
  size_t _index = 0;
  Chunk* _chunk = nullptr;
};

}  // namespace Qel::Quarvo
