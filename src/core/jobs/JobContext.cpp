#include "core/jobs/JobContext.h"

#include <atomic>

#include "core/RandomManager.h"
#include "engine/frame/Time.h"
#include "kitlo/math/Hash.h"

namespace Qel::Core::JobContext {

namespace {

// An order is a root number, then the number of a child, of its child and of that one's child.
struct Level {
  int Shift, Bits;
};
constexpr int ROOT_SHIFT = 33;
constexpr Level LEVELS[] = {{21, 12}, {10, 11}, {0, 10}};

std::atomic<uint64_t> roots = 0;
thread_local Priority threadPriority = Priority::MainThread;
thread_local uint64_t current = 0, children = 0;

}  // namespace

Priority ThreadPriority() { return threadPriority; }

uint64_t NextOrder() {
  if (!current) return (roots.fetch_add(1, std::memory_order_relaxed) + 1) << ROOT_SHIFT;
  for (Level level : LEVELS) {
    uint64_t below = (uint64_t{1} << (level.Shift + level.Bits)) - 1;
    if (!(current & below)) return current | (++children & ((uint64_t{1} << level.Bits) - 1)) << level.Shift;
  }
  return current;
}

void Enter(Priority priority, uint64_t order) {
  threadPriority = priority;
  current = order;
  children = 0;
  if (Engine::Time::IsVirtual()) RandomManager::SetSeed(static_cast<int32_t>(KitloCore::MixHash(order)));
}

void Reset() { roots = 0; }

}  // namespace Qel::Core::JobContext
