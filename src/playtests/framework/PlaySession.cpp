/*
 * Sets up the engine in a marked working folder and lets a test drive it frame by frame. RunFrame
 * is the centre: drawing, waiting and pictures go through it, it calls the companions before and
 * after the engine's frame, and during a test it ends by judging the log and the time. BeginTest
 * switches this judging on; EndTest judges a last time and switches it off. One session exists at
 * a time, reached through Current(), which needs a living session.
 */
#include "playtests/framework/PlaySession.h"

#include <unistd.h>
#include <algorithm>

#include <chrono>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/assets/Bitmap.h"
#include "engine/audio/AudioSystem.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"
#include "helpers/paths/PathHelper.h"
#include "playtests/framework/Assert.h"

namespace Qel::Quarvo::PlayTests {

namespace fs = std::filesystem;
using Engine::Time::Now;

namespace {

constexpr std::chrono::milliseconds SHORTEST_FRAME(2);  // of the machine's clock, while other games play too
constexpr const char* MARK = "playtest.profile";        // the name of a file in folders that a session has made

PlaySession* current = nullptr;

Engine::ApplicationOptions Prepared(const PlaySession::Options& options) {
  // A new or empty folder is accepted; any other must already hold the mark, so that a mistyped
  // path does not turn a foreign folder into a profile.
  const bool isNew = !fs::exists(options.Folder) || fs::is_empty(options.Folder);
  if (!isNew && !fs::exists(options.Folder / MARK))
    throw std::runtime_error("The folder " + options.Folder.string() + " holds something else than play tests.");
  fs::create_directories(options.Folder);
  Engine::Files::WriteText(options.Folder / MARK, "");
  // Comes after the mark is written, because a relative Folder would lead elsewhere once the
  // working folder has changed. DataFolder below relies on the change.
  fs::current_path(options.Folder);

  Engine::ApplicationOptions application;
  using Output = Engine::ApplicationOptions::Output;
  application.Picture = options.HasWindow ? Output::Window : Output::Offscreen;
  application.Title = "Quarvo plays itself";
  application.DataFolder = (fs::current_path() / PathHelper::EditorSavePath).string();
  application.VirtualStep = options.HasWindow ? 0 : PlaySession::FRAME;
  return application;
}

}  // namespace

// Collects log lines under a lock, since the log may be written while another thread reads them.
// It keeps 10,000 lines at most; later ones are dropped until Forget.
class PlaySession::Lines {
 public:
  Lines() {
    _token = Engine::Log::OnAny.Subscribe([this](Engine::Log::Level level, std::string_view text) {
      std::lock_guard guard(_lock);
      if (_lines.size() < 10'000) _lines.push_back(std::string(Engine::Log::Name(level)) + ": " + std::string(text));
    });
  }
  void Forget() {
    std::lock_guard guard(_lock);
    _lines.clear();
  }
  std::vector<std::string> All() const {
    std::lock_guard guard(_lock);
    return _lines;
  }

 private:
  mutable std::mutex _lock;
  std::vector<std::string> _lines;
  // Declared last, so that it is destroyed before the lock and the lines that its callback uses.
  Engine::Subscription _token;
};

PlaySession::PlaySession(const Options& options)
    : _options(options), _app(Prepared(options)), _modules(_app), _lines(std::make_unique<Lines>()) {
  Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  if (_options.HasWindow) Engine::AudioSystem::Current()->OpenDevice();
  _focus = _app.Window()->Received.Subscribe(
      [this](const Engine::RawEvent& event) { _hasLostFocus |= event.What == Engine::RawEvent::Kind::FocusLost; });
  current = this;
}

PlaySession::~PlaySession() { current = nullptr; }

PlaySession& PlaySession::Current() { return *current; }

// --- The game

void PlaySession::StartGame(bool withFinger) {
  constexpr int SEED = 42;
  // The first try (Life 0) gets seed 42, the third (Life 2) gets 44.
  Core::RandomManager::SetSeed(SEED + _options.Life);
  using Kind = Engine::RawEvent::Kind;
  for (Kind kind : {Kind::TouchDown, Kind::TouchUp})
    if (withFinger) _app.Window()->Received.Raise({.What = kind, .Id = 1});
  GameOptions options;
  options.Device = DevicePerformance::High;
  options.HasPlayer = true;
  // Called after the defaults are set, so a test can override them.
  if (Prepare) Prepare(options);
  _game = std::make_unique<Game>(_app, std::move(options));
  _game->Start();
}

void PlaySession::Reset() {
  _app.ResetForTest();
  _game.reset();
  _hasEnded = false;
}

void PlaySession::EmptyFolder(const fs::path& folder) {
  // With the working folder /tmp/run, "save" stays "save" and passes, while /tmp/other becomes
  // "../other" and the working folder itself becomes ".". Whatever starts with a dot is refused.
  const fs::path inside = fs::absolute(folder).lexically_relative(fs::current_path());
  if (inside.empty() || inside.native().starts_with("."))
    throw std::runtime_error("The folder " + folder.string() + " is not of these play tests.");
  Engine::Files::CreateFolder(folder);
  for (const std::string& name : Engine::Files::List(folder))  // the folder stays, since the engine may hold it
    if (name != "lock" && !Engine::Files::DeleteTree(folder / name))
      throw std::runtime_error("The folder could not be emptied: " + (folder / name).string());
}

// --- Frames

void PlaySession::RunFrame() {
  // Windows of several games take the focus from each other, and all must be played.
  if (std::exchange(_hasLostFocus, false)) _app.Window()->Received.Raise({.What = Engine::RawEvent::Kind::FocusGained});
  // Goes through a copy, because a call may change the list. A companion added during the frame
  // joins in the next one; a removed one is left out by the check in `tell`.
  const std::vector<FrameCompanion*> companions = _companions;
  const auto tell = [&](void (FrameCompanion::*what)()) {
    for (FrameCompanion* companion : companions)
      if (std::ranges::count(_companions, companion)) (companion->*what)();  // a call may remove other companions
  };
  tell(&FrameCompanion::BeforeFrame);
  const auto start = std::chrono::steady_clock::now();
  // If the frame hangs, SIGALRM ends the process, as is its default. The alarm(0) below calls it
  // off.
  alarm(PATIENCE);
  // Only the full frame reports that the program has closed, so a quitting one takes this way even
  // when nothing is to be drawn.
  if (_options.HasWindow || _isDrawing || _app.IsQuitting()) {
    _hasEnded |= !_app.RunFrame();
  } else {
    _app.Frames().RunFrame(Engine::FrameLoop::Extent::WithoutDrawing);
    _app.Settings().Flush();
  }
  tell(&FrameCompanion::AfterFrame);
  // Counted from the start of the frame: one that took 0.5 ms sleeps for 1.5 ms, one that took 3
  // ms not at all.
  if (!companions.empty() && Engine::Time::IsVirtual()) std::this_thread::sleep_until(start + SHORTEST_FRAME);
  alarm(0);
  if (_isTesting) Judge();
}

void PlaySession::Draw(int frames) {
  _isDrawing = true;
  for (int i = 0; i < frames; ++i) RunFrame();
  _isDrawing = false;
}

void PlaySession::RunUntil(const std::function<bool()>& test, double seconds, const std::string& what) {
  const double end = Now() + seconds;
  while (!test()) {
    // The condition is asked before the clock, so one that comes true in the last frame still
    // counts.
    if (Now() > end) throw AssertionFailed("After " + std::to_string(int(seconds)) + " s still missing: " + what);
    RunFrame();
  }
}

// --- A test

void PlaySession::BeginTest(double timeLimit) {
  _errors.Forget();
  _lines->Forget();
  _testEnd = Now() + timeLimit;
  _isTesting = true;
}

void PlaySession::EndTest() {
  // Switched off before judging, so a failure is thrown once and a second call does nothing.
  if (std::exchange(_isTesting, false)) Judge();
}

void PlaySession::Judge() const {
  if (_errors.Count() > 0) throw AssertionFailed("An error in the log: " + _errors.First());
  if (Now() > _testEnd) throw AssertionFailed("Its time is over");
}

void PlaySession::TakePicture(const fs::path& file) {
  // Without this, a test that has already failed would throw again in Draw and leave no picture.
  const bool wasTesting = std::exchange(_isTesting, false);
  std::vector<FrameCompanion*> companions;
  // With an empty list RunFrame calls nobody and skips its short sleep, so the other programs stay
  // as they are.
  companions.swap(_companions);
  Draw(2);  // the first frame uploads new textures and meshes
  companions.swap(_companions);
  _isTesting = wasTesting;
  Engine::Files::Write(file, Engine::Screen::Capture().EncodePng());
}

std::vector<std::string> PlaySession::Log() const { return _lines->All(); }

}  // namespace Qel::Quarvo::PlayTests
