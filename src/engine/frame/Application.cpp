/*
 * Starts the one running program, drives its frames and ends it in order. Each turn of Run() is a
 * RunFrame(), whose Events step reaches State::TakeEvents(): it polls the window and turns a close
 * request, a signal or Quit() into BeginQuit(). The loop then goes on until the KeepAlive holds
 * are gone, and Finish() stops the routines, runs the clean-ups and writes the preferences.
 * Signals and Quit() just set atomic flags, so the quitting itself happens on the main thread.
 */
#include "engine/frame/Application.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <stdexcept>
#include <thread>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/MainThread.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/FolderLock.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/platform/ports/SystemPorts.h"

namespace Qel::Engine {

namespace {

constexpr int MINIMIZED_RATE = 20, UNFOCUSED_RATE = 30;  // frames a second; the latter at most
constexpr double REPORT_HOLDS = 10, CHECK_NETWORK = 5;   // s
constexpr double REST_AFTER = 600;                       // s without a press, until the computer may darken and sleep
constexpr float STICK_DRIFT = 0.5f;                      // of the way: worn sticks move that far by themselves
// Part of a frame after which the loop stops waiting by itself: the display then sets the pace. Two clocks of nearly
// the same length would miss a picture whenever they drift past each other.
constexpr double SHARE_WAITED = 0.95;

Application* current = nullptr;
std::atomic<bool> wasSignalled{false};

extern "C" void OnSignal(int) {
  wasSignalled = true;
  std::signal(SIGINT, SIG_DFL);  // a second signal ends the program at once
  std::signal(SIGTERM, SIG_DFL);
}

// The terminal is closed. The shell and the system may both say so: the second signal must not end what the first
// began.
extern "C" void OnHangUp(int) { wasSignalled = true; }

// Lives as long as Run(): takes over the three signals, then puts the earlier handlers back and
// clears the flag, so that a following application does not quit in its first frame.
class SignalWatch {
 public:
  SignalWatch()
      : _interrupt(std::signal(SIGINT, OnSignal)),
        _terminate(std::signal(SIGTERM, OnSignal)),
        _hangUp(std::signal(SIGHUP, SIG_IGN)) {
    // std::signal() gives back the previous handler, so setting SIG_IGN above was the way to learn
    // whether SIGHUP was ignored before.
    if (_hangUp != SIG_IGN) std::signal(SIGHUP, OnHangUp);  // else "nohup" has started the program
  }
  ~SignalWatch() {
    std::signal(SIGINT, _interrupt);
    std::signal(SIGTERM, _terminate);
    std::signal(SIGHUP, _hangUp);
    wasSignalled = false;
  }

 private:
  void (*_interrupt)(int);
  void (*_terminate)(int);
  void (*_hangUp)(int);
};

std::unique_ptr<IWindow> OpenPicture(const ApplicationOptions& options, const Preferences& settings) {
  PixelSize size{options.Width, options.Height};
  switch (options.Picture) {
    case ApplicationOptions::Output::Window:
      return OpenWindow(options.Title, size, settings.Get(Application::FULL_SCREEN, 0) != 0);
    case ApplicationOptions::Output::Offscreen:
      return OpenOffscreen(size);
    case ApplicationOptions::Output::None:
      break;
  }
  return nullptr;
}

// Keeps a listener's exception from leaving the caller, so that Pause() still flushes the
// preferences and BeginQuit() still raises Quitting.
template <class... A>
void RaiseGuarded(Event<A...>& event, A... a) {
  try {
    event.Raise(a...);
  } catch (...) {
    Log::CurrentException("A listener of the application failed");
  }
}

}  // namespace

struct Application::State {
  explicit State(Application& app) : App(app) {}

  Application& App;
  // Members die in reverse order: the subscriptions and routines before the loop, the ports before
  // the window whose pointer they were given, and the folder lock last, after the preferences.
  std::unique_ptr<FolderLock> DataLock;
  std::unique_ptr<Preferences> Settings;
  std::unique_ptr<IWindow> Window;
  std::unique_ptr<SystemPorts> Ports;
  bool HasPlayer = false;
  FrameLoop Frames;
  Subscription Events = Frames.AddHook(Step::Events, Delegate<>::Bind<&State::TakeEvents>(this));
  RoutineRunner Routines{Frames};
  std::shared_ptr<HoldList> Alive = std::make_shared<HoldList>(), Background = std::make_shared<HoldList>();
  std::vector<std::pair<Cleanup, Delegate<>>> Cleanups;
  Subscription WindowEvents;

  std::atomic<bool> IsQuitWanted{false};
  bool IsQuitting = false, IsMinimized = false, HasFocus = true, IsCleanedUp = false;
  // The negative start lets the first frame check the network: at 0 s the test is 0 + 5 >= 5.
  double HoldsReported = 0, NetworkChecked = -CHECK_NETWORK, LastPress = Time::Real();
  std::chrono::steady_clock::time_point NextFrame;

  void TakeEvents() {
    if (wasSignalled) IsQuitWanted = true;
    if (Window) {
      Window->PollEvents();
      Window->SetMayRest(Time::Real() - LastPress >= REST_AFTER && Background->IsEmpty());
    }
    if (Time::Real() - NetworkChecked >= CHECK_NETWORK) {
      NetworkChecked = Time::Real();
      Device::CheckOnline();
    }
    if (IsQuitWanted && !IsQuitting) BeginQuit();
    if (IsQuitting) ReportHolds();
  }

  void OnWindowEvent(const RawEvent& event) {
    switch (event.What) {
      case RawEvent::Kind::Minimized:
        // std::exchange() records the state even while quitting, but nothing is raised then:
        // BeginQuit() has already reported the pause, and a restored window must not take it back.
        // Repeated events of one kind change nothing.
        if (!std::exchange(IsMinimized, true) && !IsQuitting) Pause(true);
        break;
      case RawEvent::Kind::Restored:
        if (std::exchange(IsMinimized, false) && !IsQuitting) Pause(false);
        break;
      case RawEvent::Kind::FocusGained:
        HasFocus = true;
        RaiseGuarded(App.FocusChanged, true);
        break;
      case RawEvent::Kind::FocusLost:
        HasFocus = false;
        RaiseGuarded(App.FocusChanged, false);
        break;
      case RawEvent::Kind::Resized:
        Screen::Follow(Window.get());
        break;
      case RawEvent::Kind::CloseRequested:
        IsQuitWanted = true;
        break;
      case RawEvent::Kind::LowMemory:
        RaiseGuarded(App.LowMemory);
        break;
      case RawEvent::Kind::PadMove:
        if (std::abs(event.Value) < STICK_DRIFT) break;
        [[fallthrough]];
      case RawEvent::Kind::KeyDown:
      case RawEvent::Kind::PointerDown:
      case RawEvent::Kind::TouchDown:
      case RawEvent::Kind::PadDown:
        LastPress = Time::Real();
        break;
      default:
        break;
    }
  }

  void Pause(bool isPaused) {
    RaiseGuarded(App.PauseChanged, isPaused);
    if (isPaused) Settings->Flush(true);
  }

  void BeginQuit() {
    // Set first, so listeners of both events find IsQuitting() true. A minimised window has
    // already raised PauseChanged(true), so listeners can get it twice.
    IsQuitting = true;
    HoldsReported = Time::Real();
    Pause(true);
    RaiseGuarded(App.Quitting);
  }

  void ReportHolds() {
    // The first report comes 10 s after the quit began. A hold taken 4 s into it is 6 s old by
    // then and is left out until the next report.
    if (Time::Real() - HoldsReported < REPORT_HOLDS) return;
    HoldsReported = Time::Real();
    for (const std::string& why : Alive->Reasons(REPORT_HOLDS)) Log::Warning("The program still waits for: " + why);
  }

  void SleepToTargetRate() {
    using namespace std::chrono;
    int rate = IsMinimized ? MINIMIZED_RATE : Time::TargetRate();
    if (rate == 0 || Time::IsVirtual()) return;
    if (!HasFocus) rate = std::min(rate, UNFOCUSED_RATE);
    // At 60 frames a second with a window this is 0.95 / 60, about 15.8 ms. Minimised or without a
    // window it is the whole 1 / 60, as no picture is shown that could set the pace.
    const double seconds = (Window && !IsMinimized ? SHARE_WAITED : 1) / rate;
    // Counted from the previous deadline, so short frames keep an even pace. After a frame that
    // ran over, counting starts anew from now, without a burst of frames to catch up.
    NextFrame = std::max(NextFrame + nanoseconds(static_cast<int64_t>(seconds * 1e9)), steady_clock::now());
    std::this_thread::sleep_until(NextFrame);
  }

  void CleanUp(std::initializer_list<Cleanup> order) {
    for (Cleanup kind : order) {
      // A fresh copy for each kind: a clean-up may add or remove entries while it runs, and what
      // it registers for a later kind still gets its turn. An entry removed during the pass of its
      // own kind still runs in that pass.
      std::vector<std::pair<Cleanup, Delegate<>>> cleanups = Cleanups;
      for (size_t i = cleanups.size(); i-- > 0;) {
        if (cleanups[i].first != kind) continue;
        try {
          cleanups[i].second();
        } catch (...) {
          Log::CurrentException("Cleaning up failed");
        }
      }
    }
  }
};

Application::Application(const ApplicationOptions& options) {
  assert(!current && "one application at a time");
  ClaimMainThread();
  // Before the state is made, since its members read Time::Real().
  Time::Reset();
  if (options.VirtualStep > 0) Time::UseVirtualClock(options.VirtualStep);
  Device::Detect();
  Device::SetNetworkUse(options.UseNetwork);
  Paths::Choose(options.Name, options.DataFolder);

  _state = std::make_unique<State>(*this);
  _state->DataLock = std::make_unique<FolderLock>(Paths::Data());
  if (_state->DataLock->IsTaken())
    throw std::runtime_error("The game is already running with the folder " + Paths::Data().string() +
                             ". Choose another with --data-dir.");
  _state->Settings = std::make_unique<Preferences>(Paths::Data() / "preferences.txt");
  _state->Window = OpenPicture(options, *_state->Settings);
  _state->HasPlayer = options.Picture == ApplicationOptions::Output::Window;
  _state->Ports = std::make_unique<SystemPorts>(_state->Window.get(), _state->HasPlayer);
  Screen::Follow(_state->Window.get());
  Screen::SetVSync(1);
  if (_state->Window)
    _state->WindowEvents =
        _state->Window->Received.Subscribe([this](const RawEvent& event) { _state->OnWindowEvent(event); });
  // Last, so that a constructor that throws leaves `current` null and another application can be
  // made.
  current = this;
}

Application::~Application() {
  // While `current` is still set, so clean-ups can call Application::Current(). The screen then
  // lets go of the window before the state destroys it.
  Finish();
  Screen::Follow(nullptr);
  current = nullptr;
}

Application& Application::Current() {
  assert(current);
  return *current;
}
bool Application::Exists() { return current != nullptr; }

void Application::Quit() { _state->IsQuitWanted = true; }
bool Application::IsQuitting() const { return _state->IsQuitting; }
Hold Application::KeepAlive(std::string why) { return _state->Alive->Take(std::move(why)); }
Hold Application::RunInBackground(std::string why) { return _state->Background->Take(std::move(why)); }
FrameLoop& Application::Frames() { return _state->Frames; }
RoutineRunner& Application::Routines() { return _state->Routines; }
Preferences& Application::Settings() { return *_state->Settings; }
SystemPorts& Application::Ports() { return *_state->Ports; }
IWindow* Application::Window() { return _state->Window.get(); }

void Application::Run() {
  const SignalWatch signals;  // programs that run single frames, as tests do, are ended by a signal at once
  try {
    while (RunFrame()) {
    }
  } catch (const std::exception& exception) {
    // Only work that hangs throws up to here, and no destructor could join its thread.
    Log::Error(exception.what());
    // Skips Finish() and all destructors, so no clean-up runs on this path.
    std::_Exit(EXIT_FAILURE);
  }
  Finish();
}

bool Application::RunFrame() {
  State& s = *_state;
  auto extent = FrameLoop::Extent::Full;
  if (s.IsMinimized) {
    bool isBusy = s.IsQuitting || !s.Background->IsEmpty();
    extent = isBusy ? FrameLoop::Extent::WithoutDrawing : FrameLoop::Extent::KeepAlive;
  }
  s.Frames.RunFrame(extent);
  s.Settings->Flush();
  if (s.Window && extent == FrameLoop::Extent::Full) s.Window->Present();
  s.SleepToTargetRate();
  // Asked at the end of the frame, so listeners of Quitting have had the chance to take holds
  // since the quit began in its Events step.
  return !s.IsQuitting || !s.Alive->IsEmpty();
}

void Application::Finish() {
  // Run() and the destructor both come here; the second call does nothing.
  if (std::exchange(_state->IsCleanedUp, true)) return;
  _state->Routines.StopAll();
  _state->CleanUp({Cleanup::Objects, Cleanup::Services, Cleanup::Workers, Cleanup::Calls});
  _state->Settings->Flush(true);
}

void Application::AddCleanup(Cleanup kind, Delegate<> run) { _state->Cleanups.emplace_back(kind, run); }
void Application::RemoveCleanup(Cleanup kind, Delegate<> run) {
  auto& all = _state->Cleanups;
  // Of equal entries the one added last goes. base() of a reverse iterator points one element
  // further on, hence the std::next() below.
  auto found = std::find(all.rbegin(), all.rend(), std::pair(kind, run));
  if (found != all.rend()) all.erase(std::next(found).base());
}

// Runs the clean-ups without taking them off the list, so they run again at the next reset or at
// the end unless their owners remove them.
void Application::ResetForTest() {
  _state->CleanUp({Cleanup::Workers, Cleanup::Calls});
  _state->Routines.StopAll();
  _state->CleanUp({Cleanup::Objects});
  PauseChanged.Clear();
  FocusChanged.Clear();
  LowMemory.Clear();
  Quitting.Clear();
  Screen::Resized.Clear();
  Device::OnlineChanged.Clear();
  _state->CleanUp({Cleanup::Services});
  *_state->Ports = SystemPorts(_state->Window.get(), _state->HasPlayer);
  _state->IsQuitWanted = _state->IsQuitting = false;
}

}  // namespace Qel::Engine
