// Where worker threads wait for jobs: one ticket for each job that can start.
//
// An idle worker looks around for a short while before it sleeps, because waking a thread costs more than most jobs
// take to queue. A ticket wakes a sleeper only when there are more tickets than workers looking, and only one at a
// time: that one calls the next, so that many jobs cost whoever adds them no more than one.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace Qel::Core {

class TicketGate {
 public:
  void Add(int tickets = 1);  // any thread

  // Workers: Look, then Take, which ends the looking. Whoever looks already may Add without waking others for the work
  // that it is about to take itself.
  void Look() { _state.fetch_add(LOOKER); }
  bool Take();  // false: the gate is closed and no ticket is left

  void Open();   // resets tickets and counters, before the workers start
  void Close();  // wakes all workers; they end when no ticket is left

 private:
  static constexpr uint64_t LOOKER = uint64_t{1} << 32;

  void CallHelp(uint64_t state);
  bool TryTake(uint64_t state);
  void Sleep();

  alignas(64) std::atomic<uint64_t> _state = 0;  // workers that look for tickets in the high half, tickets in the low
  alignas(64) std::atomic<int> _sleepers = 0;    // changed under the lock
  std::atomic<bool> _isClosed = false;
  std::atomic<int> _wakes = 0;  // workers woken that have not run yet; changed under the lock
  std::mutex _lock;
  std::condition_variable _bell;
};

}  // namespace Qel::Core
