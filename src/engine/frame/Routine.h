// The one coroutine type for everything that takes several frames.
//
// A function that returns Routine and uses co_await is one; its parameters go by value or checked reference, never by
// plain reference. Nothing runs until the first Step(). RoutineRunner steps routines on the main thread and honours
// their waits; a worker may call Step() itself: then every wait lasts until the next call. One thread at a time.
//
// Trap: GCC 12 destroys closures and brace-made structs twice when they are temporaries of an expression with co_await.
// Give those that own something a name first: `auto test = [text] { ... }; co_await Until(test);` ./check finds the
// others.
#pragma once
#include <atomic>
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <type_traits>
#include <utility>

namespace Qel::Engine {

struct Wait;

// A shared handle: copies mean the same run at the same position. An empty one is done.
class Routine {
 public:
  struct promise_type;

  Routine() = default;
  Routine(const Routine& other);
  Routine(Routine&& other) noexcept : _promise(std::exchange(other._promise, nullptr)) {}
  Routine& operator=(Routine other) noexcept {
    std::swap(_promise, other._promise);
    return *this;
  }
  ~Routine();

  // Runs to the next wait and returns true, or to the end and returns false. While it waits for another routine, that
  // one is stepped instead, and the call after its end resumes this one. An exception leaves through Step() once and
  // ends the routine. A routine must not step itself.
  bool Step();
  bool IsDone() const;
  // What the routine waits for since its last step. Awaiting a copy waits for the same thing, on behalf of the routine.
  const Wait& Current() const;

  // For runners. The wait that lies before the next step, possibly that of a routine it waits for; null when the next
  // step follows at once, because another routine begins or has ended.
  const Wait* PendingWait() const;
  void SetDriven(bool isDriven);  // while somebody runs it, others who wait for it only watch for its end

  explicit operator bool() const { return _promise != nullptr; }
  bool operator==(const Routine&) const = default;

 private:
  explicit Routine(promise_type* promise) : _promise(promise) {}
  void ThrowIfFailed() const;
  friend struct RoutineAwaiter;

  promise_type* _promise = nullptr;
};

struct Wait {
  enum class Kind : uint8_t { Frames, Seconds, RealSeconds, Until, FixedStep, EndOfFrame, Routine };

  Kind For = Kind::Frames;
  double Amount = 1;                                                         // frames or seconds
  std::function<bool()> Test;                                                // Until
  Routine Other;                                                             // Routine
  enum class Role : uint8_t { New, Stepping, Watching } Waiter = Role::New;  // how it waits for Other
  mutable std::exception_ptr Failure;  // of the test, set by the runner: thrown where the routine waits
  Routine::promise_type* Promise = nullptr;

  bool await_ready() const noexcept { return false; }
  void await_suspend(std::coroutine_handle<Routine::promise_type> waiter);
  void await_resume() const;
};

Wait NextFrame();
Wait Frames(int count);
Wait Seconds(double seconds);      // of game time; at least one frame
Wait RealSeconds(double seconds);  // goes on while minimised; at least one frame
template <class F>
Wait Until(F&& test);  // tested once per frame, from the next frame on; exceptions of the test are thrown here
Wait NextFixedStep();  // at most one in 0.02 s, at the start of a frame
Wait EndOfFrame();     // the picture is finished and can be read

template <class F>
Wait Until(F&& test) {
  static_assert(
      std::is_lvalue_reference_v<F> || std::is_trivially_destructible_v<F> || std::is_same_v<F, std::function<bool()>>,
      "name the closure before the co_await (see the trap above)");
  return {.For = Wait::Kind::Until, .Test = std::function<bool()>(std::forward<F>(test))};
}

// `co_await routine` runs it to its end; its exception passes to the waiter.
struct RoutineAwaiter {
  Routine Other;

  bool await_ready() const { return Other.IsDone(); }
  void await_suspend(std::coroutine_handle<Routine::promise_type> waiter);
  void await_resume() const { Other.ThrowIfFailed(); }
};
inline RoutineAwaiter operator co_await(Routine routine) { return {std::move(routine)}; }

struct Routine::promise_type {
  Wait Current;
  std::exception_ptr Failure, WaitFailure;
  std::atomic<uint32_t> Users{0};
  uint32_t Drivers = 0;
  bool IsRunning = false;

  Routine get_return_object() {
    Users = 1;
    return Routine(this);
  }
  std::suspend_always initial_suspend() const noexcept { return {}; }
  std::suspend_always final_suspend() const noexcept { return {}; }
  void return_void() const noexcept {}
  void unhandled_exception() noexcept { Failure = std::current_exception(); }
};

}  // namespace Qel::Engine
