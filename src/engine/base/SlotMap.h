// Owns values that are referred to by Handle. A T* stays valid until that very value is removed, but must not be kept:
// keep the handle. Not synchronised.
#pragma once
#include <deque>
#include <optional>
#include <utility>
#include <vector>

#include "engine/base/Handle.h"

namespace Qel::Engine {

template <class T>
class SlotMap {
 public:
  Handle<T> Add(T value) {
    uint32_t index;
    if (_free.empty()) {
      index = static_cast<uint32_t>(_slots.size());
      _slots.emplace_back();
    } else {
      index = _free.back();
      _free.pop_back();
    }
    _slots[index].Value.emplace(std::move(value));
    return {index, _slots[index].Generation};
  }

  // An unknown or dead handle does nothing. The handle reads as dead before the value's destructor runs.
  void Remove(Handle<T> handle) {
    if (!Find(handle)) return;
    Slot& slot = _slots[handle.Index];
    if (++slot.Generation == 0) slot.Generation = 1;
    [[maybe_unused]] const std::optional<T> dying = std::move(slot.Value);
    slot.Value.reset();
    _free.push_back(handle.Index);
  }

  T* Find(Handle<T> handle) { return const_cast<T*>(std::as_const(*this).Find(handle)); }
  const T* Find(Handle<T> handle) const {
    if (handle.Index >= _slots.size()) return nullptr;
    const Slot& slot = _slots[handle.Index];
    return slot.Generation == handle.Generation && slot.Value ? &*slot.Value : nullptr;
  }

  // Calls visit(handle, value) in order of place. The visitor may remove values; added ones may or may not be visited.
  template <class F>
  void ForEach(F&& visit) {
    for (uint32_t i = 0; i < _slots.size(); ++i)
      if (_slots[i].Value) visit(Handle<T>{i, _slots[i].Generation}, *_slots[i].Value);
  }

  size_t Count() const { return _slots.size() - _free.size(); }
  void Clear() {
    for (uint32_t i = 0; i < _slots.size(); ++i)
      if (_slots[i].Value) Remove({i, _slots[i].Generation});
  }

 private:
  struct Slot {
    std::optional<T> Value;
    uint32_t Generation = 1;
  };
  std::deque<Slot> _slots;
  std::vector<uint32_t> _free;
};

}  // namespace Qel::Engine
