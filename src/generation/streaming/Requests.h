// The pending work of the streaming scheduler: one request for each place, in the order of filing. Main thread.
#pragma once

#include <deque>
#include <memory>
#include <memory_resource>
#include <unordered_map>
#include <vector>

#include "core/DebugQel.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class ISavedColumn;

struct GeneratorChunkData {  // a column to be brought into the world
  Chunk2i WorldPos;
  bool Saved = false;                          // read it, else make new land
  bool IgnoreRestrictions = false;             // however far away the player is: a peer needs it
  std::shared_ptr<const ISavedColumn> Source;  // of another device; null: the save of this one

  bool operator==(const GeneratorChunkData&) const = default;
};

template <class T>
class RequestRepository {
 public:
  int Count() const { return int(_requests.size()); }
  bool Contains(const Chunk2i& place) const { return _requests.contains(place); }
  bool Remove(const Chunk2i& place) { return _requests.erase(place) > 0; }
  void Clear() {
    _requests.clear();
    _order.clear();
  }
  // Takes the oldest request; there must be one.
  T Dequeue() {
    for (;;) {
      auto node = _requests.extract(_order.front());
      _order.pop_front();
      if (node) return node.mapped();
    }
  }
  void TakeAll(std::vector<T>& to) {  // in no order; replaces what `to` holds
    to.clear();
    for (auto& [place, request] : _requests) to.push_back(request);
    Clear();
  }

 protected:
  bool Add(const Chunk2i& place, const T& request, bool replaces) {
    auto [known, isNew] = _requests.try_emplace(place, request);
    if (isNew) {
      _order.push_back(place);
      return true;
    }
    Core::DebugQel::LogDebugError("Data with same key found");
    if (replaces) known->second = request;
    return false;
  }

 private:
  std::pmr::unsynchronized_pool_resource _memory;  // they come and go many times a second
  std::pmr::unordered_map<Chunk2i, T> _requests{&_memory};
  std::pmr::deque<Chunk2i> _order{&_memory};  // also of places whose request was removed since
};

// The requests to bring columns into the world. The newest one for a place counts.
class BuildDataRepository : public RequestRepository<GeneratorChunkData> {
 public:
  void Enqueue(const GeneratorChunkData& request) { Add(request.WorldPos, request, true); }
};

class DestroyDataRepository : public RequestRepository<Chunk2i> {
 public:
  void Enqueue(const Chunk2i& place) { Add(place, place, false); }
};

}  // namespace Qel::Quarvo
