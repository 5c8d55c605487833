// First in, first out, for any number of threads. Drain it with TryDequeue; Count is only a snapshot.
#pragma once

#include <deque>
#include <mutex>
#include <utility>

namespace Qel::KitloCore {

template <class T>
class ThreadSafeQueue {
 public:
  size_t Count() const {
    std::lock_guard lock(_lock);
    return _queue.size();
  }

  void Enqueue(T item) {
    std::lock_guard lock(_lock);
    _queue.push_back(std::move(item));
  }

  bool TryDequeue(T& item) {  // an empty queue gives false and T()
    std::lock_guard lock(_lock);
    if (_queue.empty()) {
      item = T();
      return false;
    }
    item = std::move(_queue.front());
    _queue.pop_front();
    return true;
  }

  void Clear() {
    std::deque<T> dropped;  // destroyed outside the lock
    std::lock_guard lock(_lock);
    _queue.swap(dropped);
  }

 private:
  mutable std::mutex _lock;
  std::deque<T> _queue;
};

}  // namespace Qel::KitloCore
