#include "benchmarks/OnlineScene.h"

#include <time.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/TemporaryFolder.h"
#include "engine/frame/Application.h"
#include "engine/frame/Routine.h"
#include "engine/platform/Files.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IRestApiClient.h"
#include "tools/standin/OnlineService.h"

namespace Qel::Quarvo {

namespace {

constexpr int WORLDS = 100;        // in each answer
constexpr double PAUSE = 0.05;     // s from one call to the next
constexpr double MOST_TIME = 0.2;  // ms of a frame, on average

double Now() {  // ms of this thread
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// Calls, and what the main thread has to do for them: answers come among the first actions of a frame. What others do
// there is known from the frames that have neither call nor answer.
class Traffic {
 public:
  void Begin() {
    Engine::Application& app = Engine::Application::Current();
    _events = app.Frames().AddHook(Engine::Step::Events, Engine::Delegate<>::Bind<&Traffic::OnEvents>(this));
    app.Routines().Start(Ask());
  }

  void Print() {
    if (_others.Count == 0 || _worlds == 0) throw std::runtime_error("No answers came.");
    const double others = _others.Time / _others.Count;
    double all = 0;
    for (double& frame : _frames) all += frame = std::max(frame - others, 0.0);
    const double mean = all / (double(_frames.size()) + _others.Count);
    std::ranges::sort(_frames);
    std::printf(
        "%lld shared worlds came. Main thread, ms a frame: mean %.3f; of frames with some: 99%% %.3f  longest %.3f\n",
        static_cast<long long>(_worlds), mean, _frames[_frames.size() * 99 / 100], _frames.back());
    if (mean > MOST_TIME) throw std::runtime_error("Answers take too much time.");
  }

 private:
  Engine::Routine Ask() {
    while (IServiceLocator::Instance && IServiceLocator::Instance->GameInjected()) {
      const double begin = Now();
      IServiceLocator::Instance->RestApiClient()->RequestWorlds(
          {"TopLikes", "", 1, WORLDS},
          [this](int64_t, const SharedViewModel<SharedWorldInfo>& page) { _worlds += int64_t(page.Infos.size()); }, {},
          true);
      _asking += Now() - begin;
      co_await Engine::RealSeconds(PAUSE);
    }
  }

  void OnEvents() {
    Engine::Application::Current().Frames().Post([this, begin = Now(), known = _worlds] {
      const double time = Now() - begin;
      if (_asking > 0 || _worlds != known) return _frames.push_back(time + std::exchange(_asking, 0));
      _others.Time += time;
      _others.Count++;
    });
  }

  std::vector<double> _frames;  // with calls or answers; ms
  struct {
    double Time = 0;  // ms
    int Count = 0;
  } _others;
  double _asking = 0;
  int64_t _worlds = 0;
  Engine::Subscription _events;
};

}  // namespace

int RunOnline(const CommandLine& line) {
  const TemporaryFolder folder;
  Tools::OnlineService service;
  service.SetPageSize(WORLDS);
  CommandLine flight = line;
  flight.Server = service.Address();
  if (flight.Application.DataFolder.empty()) {
    flight.Application.DataFolder = folder.Path();
    Engine::Files::CreateFolder(folder.Path());
    Engine::Files::WriteText(folder.Path() / "online.json", R"({"AnalyticsFile": "events.jsonl"})");
  }
  Traffic traffic;
  const int code = RunFlight(flight, {.OnBegin = [&traffic] { traffic.Begin(); }});
  traffic.Print();
  return code;
}

}  // namespace Qel::Quarvo
