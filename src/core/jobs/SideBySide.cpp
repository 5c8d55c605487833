#include "core/jobs/SideBySide.h"

#include <algorithm>
#include <atomic>
#include <memory>

#include "core/jobs/IThreadProcessor.h"

namespace Qel::Core {

namespace {

struct Shares {                             // outlives the call, for workers that come too late
  const std::function<void(size_t)>* Work;  // only touched while pieces are left, thus while the caller waits
  size_t Count;
  std::atomic<size_t> Next = 0, Done = 0;

  void Run() noexcept {
    for (size_t i; (i = Next.fetch_add(1)) < Count;) {
      (*Work)(i);
      if (Done.fetch_add(1) + 1 == Count) Done.notify_all();
    }
  }
};

}  // namespace

void RunSideBySide(IThreadProcessor& jobs, size_t count, const std::function<void(size_t)>& work) {
  constexpr size_t MOST_HELPERS = 7;
  auto shares = std::make_shared<Shares>(&work, count);
  for (size_t helpers = std::min(count, MOST_HELPERS + 1); helpers > 1; --helpers)
    jobs.Compute(
        WorkClass::Edited, [shares] { shares->Run(); }, [] {});
  shares->Run();
  for (size_t done; (done = shares->Done.load()) < count;) shares->Done.wait(done);
}

}  // namespace Qel::Core
