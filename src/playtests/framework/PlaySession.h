// The program that play tests drive: engine, window and profile stay, and games come and go in it. The test runs the
// frames itself, so whatever takes time has happened when the call returns. Main thread.
//
// Everything lies in one working folder that the session has made, and its folder "save" is the profile: nobody's own
// worlds and settings are ever touched. Without a window the clock is virtual, and a frame is drawn only for a picture.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/Game.h"
#include "engine/Modules.h"
#include "engine/base/ErrorWatch.h"
#include "engine/frame/Application.h"

namespace Qel::Quarvo::PlayTests {

// What goes along with the frames of a session: other programs, connections that a test slows down. It leaves the
// session before it ends. Messages need the machine's time, so a frame of the virtual clock then takes a little of it.
class FrameCompanion {
 public:
  virtual ~FrameCompanion() = default;
  virtual void BeforeFrame() {}
  virtual void AfterFrame() {}
  virtual void KeepEvidence() {}  // the test has failed: a picture and a log, if it has any
};

class PlaySession {
 public:
  struct Options {
    std::filesystem::path Folder;  // becomes the working folder; an existing one must be of such a session
    bool HasWindow = false;
    int64_t Seed = 21;  // of what is played by chance, and of worlds for it
    int Minutes = 5;    // of the game's clock, for runs without an end
    int Life = 0;       // how often the same was tried before: chance then falls otherwise
  };
  static constexpr float FRAME = 0.02f;  // s
  static constexpr int PATIENCE = 120;   // s of the machine's clock for one frame; then the process is ended

  explicit PlaySession(const Options& options);  // throws std::runtime_error with a sentence
  ~PlaySession();
  PlaySession(const PlaySession&) = delete;
  static PlaySession& Current();

  Engine::Application& App() { return _app; }
  const Options& Wishes() const { return _options; }

  // --- The game
  std::function<void(GameOptions&)> Prepare;  // stand-ins
  // As if the program started with this profile. Without a finger the buttons over the world stay hidden.
  void StartGame(bool withFinger = true);
  void Reset();                                           // nothing of it is left: services, objects, routines, workers
  void EmptyFolder(const std::filesystem::path& folder);  // one of this session, as the profile without a game

  // --- Frames
  // Throws when the test has failed meanwhile: an error in the log, or its time is over.
  void RunFrame();
  void Draw(int frames);  // and run them; the others are not drawn off the screen
  void RunUntil(const std::function<bool()>& test, double seconds, const std::string& what);
  void Add(FrameCompanion& companion) { _companions.push_back(&companion); }
  void Remove(FrameCompanion& companion) { std::erase(_companions, &companion); }
  const std::vector<FrameCompanion*>& Companions() const { return _companions; }
  bool HasEnded() const { return _hasEnded; }  // the program has been closed
  bool DiesAtEnd = false;                      // of the test, as if the machine had died

  // --- A test
  void BeginTest(double timeLimit);                                    // s of the game's clock
  void EndTest();                                                      // throws when it has failed meanwhile
  void ExpectError(const std::string& text) { _errors.Expect(text); }  // errors with this in them are right
  void StopJudging() { _isTesting = false; }
  // Others who go along with the frames stand still meanwhile.
  void TakePicture(const std::filesystem::path& file);
  std::vector<std::string> Log() const;  // since BeginTest

 private:
  class Lines;
  void Judge() const;

  const Options _options;
  Engine::Application _app;
  Engine::Modules _modules;
  std::unique_ptr<Game> _game;
  Engine::ErrorWatch _errors;
  std::unique_ptr<Lines> _lines;
  std::vector<FrameCompanion*> _companions;
  double _testEnd = 0;
  Engine::Subscription _focus;
  bool _isTesting = false, _hasEnded = false, _isDrawing = false, _hasLostFocus = false;
};

}  // namespace Qel::Quarvo::PlayTests
