// Handles messages one after the other on a worker lane. Any thread may tell it something. Must outlive its messages.
#pragma once

#include <atomic>
#include <functional>
#include <utility>

#include "core/jobs/ThreadProcessorExtentions.h"

namespace Qel::Core {

// A message whose IsPoisonPill is set stops the actor; what comes after it is dropped.
template <class T>
class Actor {
 public:
  Actor(Priority priority, std::function<void(T&)> handler) : _priority(priority), _handler(std::move(handler)) {}

  void Tell(T message) {
    if (_isStopped) return;
    if (message.IsPoisonPill) return Kill();
    Schedule([this, message = std::move(message)]() mutable { _handler(message); }, _priority);
  }
  void Kill() { _isStopped = true; }

 private:
  const Priority _priority;
  const std::function<void(T&)> _handler;
  std::atomic<bool> _isStopped = false;
};

}  // namespace Qel::Core
