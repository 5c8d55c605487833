/*
 * Finds how much processor time each class of tick handlers takes. The constructor reads the
 * handlers out of the signal, looks up their class names with addr2line, and subscribes them again
 * in the same order with marks between them. On a tick, each mark charges the time since the mark
 * before it to that one's class; the nameless last mark closes the tick and counts it.
 */
#include "benchmarks/TickShares.h"

#include <dlfcn.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <map>

namespace Qel::Quarvo {

namespace {

using Handler = Core::Signal<int64_t>::Delegate;

int64_t ThreadTime() {  // ns of this thread
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

struct Handlers : Core::Signal<int64_t> {
  static std::vector<Quarvo::Handler> Of(Core::SignalBase& signal) {
    std::vector<Quarvo::Handler> all;
    auto add = [&](Handler handler) { all.push_back(std::bit_cast<Quarvo::Handler>(handler)); };
    // Named through the derived class, the visitor can be reached even where the base protects it;
    // the pointer still has the base's type, and so fits a signal that is no Handlers.
    void (Core::SignalBase::*visit)(decltype(add)) = &Handlers::VisitHandlers<decltype(add)>;
    (signal.*visit)(add);
    return all;
  }
};

// Class names from the program's own symbols: "... Bind<&Qel::Quarvo::World::OnTick, Qel::Quarvo::World>(...".
std::map<void*, std::string> ClassesOf(const std::vector<Handler>& handlers) {
  std::map<void*, std::string> classes;
  for (const Handler& handler : handlers) classes[reinterpret_cast<void*>(handler.Function())] = "?";
  Dl_info program{};
  if (classes.empty() || !dladdr(classes.begin()->first, &program)) return classes;
  // With "self" in the path addr2line would open its own program, hence the process id.
  std::string command = "addr2line -Cfe /proc/" + std::to_string(getpid()) + "/exe";
  for (const auto& [function, name] : classes) {
    char offset[32];
    std::snprintf(offset, sizeof offset, " 0x%tx",
                  static_cast<char*>(function) - static_cast<char*>(program.dli_fbase));
    command += offset;
  }
  std::FILE* symbols = popen((command + " 2>/dev/null").c_str(), "r");
  if (!symbols) return classes;
  char line[2000];
  // The answers come in the order of the offsets, which is the order of this map, two lines for
  // each. Where the lookup fails, the name stays "?".
  for (auto& [function, name] : classes) {
    if (!std::fgets(line, sizeof line, symbols)) break;
    const std::string text = line;
    // In "Bind<&Qel::Quarvo::World::OnTick, Qel::Quarvo::World>(" the text between the last "::"
    // and ">(" is "World".
    const size_t end = text.find(">("), start = text.rfind("::", end);
    if (end != std::string::npos && start != std::string::npos) name = text.substr(start + 2, end - start - 2);
    if (!std::fgets(line, sizeof line, symbols)) break;  // the line with the source file
  }
  pclose(symbols);
  return classes;
}

}  // namespace

TickShares::TickShares(Core::Signal<int64_t>& ticks) : _ticks(ticks) {
  const std::vector<Handler> handlers = Handlers::Of(ticks);
  const std::map<void*, std::string> classes = ClassesOf(handlers);
  const auto mark = [&](const std::string& name) {
    // The subscription holds the mark's address, so each mark has its own allocation, which stays
    // put when the vector grows.
    _marks.push_back(std::make_unique<Mark>(*this, name));
    _ticks.Subscribe(Handler::Bind<&Mark::Begin>(_marks.back().get()));
  };
  _ticks.Clear();
  void* last = nullptr;
  for (const Handler& handler : handlers) {
    void* function = reinterpret_cast<void*>(handler.Function());
    // Neighbours with the same function share a mark: A, A, B becomes mark, A, A, mark, B, end
    // mark.
    if (std::exchange(last, function) != function) mark(classes.at(function));
    _ticks.Subscribe(handler);
  }
  mark("");
}

TickShares::~TickShares() {
  for (const auto& mark : _marks) _ticks.Unsubscribe(Handler::Bind<&Mark::Begin>(mark.get()));
}

void TickShares::Mark::Begin(int64_t) {
  const int64_t now = ThreadTime();
  if (Owner._running) Owner._running->Nanoseconds += now - Owner._since;
  // After the end mark nothing is running, so the time until the next tick is charged to no class.
  Owner._running = Class.empty() ? nullptr : this;
  Owner._since = now;
  Owner._count += Class.empty();
}

void TickShares::Print(std::FILE* to) const {
  std::map<std::string, int64_t> sums;
  // A class can have several marks, when its handlers are not neighbours or have different
  // functions.
  for (const auto& mark : _marks)
    if (!mark->Class.empty()) sums[mark->Class] += mark->Nanoseconds;
  std::vector<std::pair<int64_t, std::string>> sorted;
  for (const auto& [name, sum] : sums) sorted.emplace_back(sum, name);
  std::ranges::sort(sorted, std::greater());
  std::fprintf(to, "Of each tick, in the mean of %d:\n", _count);
  // 3,000,000 ns over 2 ticks print as 1.5 ms; a class below 0.001 ms is left out.
  for (const auto& [sum, name] : sorted)
    if (const double mean = double(sum) * 1e-6 / std::max(_count, 1); mean >= 0.001)
      std::fprintf(to, "  %-28s %6.3f ms\n", name.c_str(), mean);
}

}  // namespace Qel::Quarvo
