// The result of something that is still under way: a scene, an asset, an answer from the network.
// AsyncSource belongs to the one who works, Async to those who wait. Both are shared handles, for any thread.
#pragma once
#include <atomic>
#include <exception>
#include <memory>
#include <optional>
#include <stdexcept>
#include <utility>

#include "engine/frame/Routine.h"

namespace Qel::Engine {

namespace Detail {

template <class T>
struct AsyncState {
  std::atomic<bool> IsDone{false};
  std::optional<T> Value;
  std::exception_ptr Failure;
};

}  // namespace Detail

// In a routine: `T result = co_await async;`, which goes on in step 6 of the frame in which the result is there.
template <class T>
class Async {
 public:
  Async() = default;
  explicit Async(std::shared_ptr<Detail::AsyncState<T>> state) : _state(std::move(state)) {}

  bool IsDone() const { return _state && _state->IsDone.load(std::memory_order_acquire); }
  const T& Result() const {  // rethrows the failure; std::logic_error before the end
    if (!IsDone()) throw std::logic_error("The result of an unfinished operation was read");
    if (_state->Failure) std::rethrow_exception(_state->Failure);
    return *_state->Value;
  }

  bool await_ready() const { return IsDone(); }
  void await_suspend(std::coroutine_handle<Routine::promise_type> waiter) const {
    waiter.promise().Current = {.For = Wait::Kind::Until, .Test = [async = *this] { return async.IsDone(); }};
  }
  T await_resume() const { return Result(); }

 private:
  std::shared_ptr<Detail::AsyncState<T>> _state;
};

template <class T>
class AsyncSource {
 public:
  Async<T> Get() const { return Async<T>(_state); }
  void Finish(T value) {  // once
    _state->Value.emplace(std::move(value));
    _state->IsDone.store(true, std::memory_order_release);
  }
  void Fail(std::exception_ptr failure) {
    _state->Failure = std::move(failure);
    _state->IsDone.store(true, std::memory_order_release);
  }

 private:
  std::shared_ptr<Detail::AsyncState<T>> _state = std::make_shared<Detail::AsyncState<T>>();
};

}  // namespace Qel::Engine
