// Keeps pooled objects that came back on a strange thread, until the thread that had taken them collects them. For
// objects that only their own thread may clean up; T tells which that is with its field PoolThread, a std::thread::id
// that is empty while the object belongs to none. Any thread.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <thread>
#include <utility>
#include <vector>

#include "core/pools/Pooled.h"

namespace Qel::Core {

template <class T>
class PoolBuffer {
 public:
  using Extractor = std::function<void(Pooled<T>)>;  // called by the thread that collects

  explicit PoolBuffer(Extractor extractor) : _extractor(std::move(extractor)) {}
  ~PoolBuffer() { Dispose(); }
  PoolBuffer(const PoolBuffer&) = delete;

  // Takes the object if it belongs to another thread than `currentPoolId`; else it stays where it is. What an extractor
  // returns is never taken again.
  bool InsertToBuffer(std::thread::id currentPoolId, Pooled<T>& object) {
    const std::thread::id owner = object->PoolThread;
    {
      std::lock_guard lock(_lock);
      if (owner == std::thread::id() || owner == currentPoolId || _extracting.contains(std::this_thread::get_id()))
        return false;
      _buffer[owner].push_back(std::move(object));
    }
    Detail::TellOfPool(typeid(T), "An object will be moved to another thread");
    return true;
  }

  // Hands the extractor all that waits for that thread. When it throws, the rest goes back to the pool from here.
  void ExtractFromBuffer(std::thread::id id) {
    std::vector<Pooled<T>> objects;
    {
      std::lock_guard lock(_lock);
      const auto found = _buffer.find(id);
      if (found == _buffer.end() || !_extracting.insert(std::this_thread::get_id()).second) return;
      objects = std::move(found->second);
      _buffer.erase(found);
    }
    const Extracting mark{*this};
    Detail::TellOfPool(typeid(T), "Add {0} objects from the buffer", int(objects.size()));
    for (Pooled<T>& object : objects) _extractor(std::move(object));
  }

  void Dispose() {  // what nobody has collected goes back to the pool from here
    std::map<std::thread::id, std::vector<Pooled<T>>> left;
    {
      std::lock_guard lock(_lock);
      left.swap(_buffer);
    }
    if (!left.empty()) Detail::TellOfPool(typeid(T), "The buffer still has objects of {0} threads", int(left.size()));
  }

 private:
  struct Extracting {
    ~Extracting() {
      std::lock_guard lock(Buffer._lock);
      Buffer._extracting.erase(std::this_thread::get_id());
    }
    PoolBuffer& Buffer;
  };

  const Extractor _extractor;
  std::mutex _lock;
  std::map<std::thread::id, std::vector<Pooled<T>>> _buffer;
  std::set<std::thread::id> _extracting;  // threads inside ExtractFromBuffer
};

}  // namespace Qel::Core
