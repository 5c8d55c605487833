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

// Another program, or a connection that a test slows down, which goes along with the frames of a session. It leaves the
// session before it ends. Messages need the machine's time, so a frame of the virtual clock then takes a little of it.
class FrameCompanion {
 public:
  virtual ~FrameCompanion() = default;
  virtual void BeforeFrame() {}
  virtual void AfterFrame() {}
  virtual void KeepEvidence() {}  // called when the test has failed: keeps a picture and a log
};

class PlaySession {
 public:
  struct Options {
    std::filesystem::path Folder;  // becomes the working folder; an existing one must be of such a session
    bool HasWindow = false;
    int64_t Seed = 21;  // random seed of the game, the tests and their worlds
    int Minutes = 5;    // of the game's clock, for tests that could go on for ever
    int Life = 0;       // number of this try of a test: each try has other random numbers
  };
  static constexpr float FRAME = 0.02f;  // s
  static constexpr int PATIENCE = 120;   // s of the machine's clock for one frame; then the process is ended

  explicit PlaySession(const Options& options);  // throws std::runtime_error with a sentence
  ~PlaySession();
  PlaySession(const PlaySession&) = delete;
  static PlaySession& Current();

  Engine::Application& App() { return _app; }
  const Options& Wishes() const { return _options; }

  // --- Games
  std::function<void(GameOptions&)> Prepare;  // may change the options of each game, such as its services
  // As if the program started with this profile. Without a finger the buttons over the world stay hidden.
  void StartGame(bool withFinger = true);
  void Reset();                                           // ends the game, its services, objects, routines and workers
  void EmptyFolder(const std::filesystem::path& folder);  // one of this session, such as the profile, without a game

  // --- Frames
  // Throws when the test has failed meanwhile: an error in the log, or its time is over.
  void RunFrame();
  void Draw(int frames);  // runs and draws frames; without a window others are not drawn
  void RunUntil(const std::function<bool()>& test, double seconds, const std::string& what);
  void Add(FrameCompanion& companion) { _companions.push_back(&companion); }
  void Remove(FrameCompanion& companion) { std::erase(_companions, &companion); }
  const std::vector<FrameCompanion*>& Companions() const { return _companions; }
  bool HasEnded() const { return _hasEnded; }  // whether the program has been closed
  bool DiesAtEnd = false;                      // set by tests after which the process dies, as if the machine had

  // --- The test that is running
  void BeginTest(double timeLimit);                                    // s of the game's clock
  void EndTest();                                                      // throws when it has failed meanwhile
  void ExpectError(const std::string& text) { _errors.Expect(text); }  // errors with this text do not fail the test
  void StopJudging() { _isTesting = false; }
  // Takes a picture while all companions of the frames stand still.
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
