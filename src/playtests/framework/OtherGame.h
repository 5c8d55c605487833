// A second game that a test has started, with a folder, a player and worlds of its own. The test tells it what to do by
// the names of steps (Steps.h). Main thread.
//
//   OtherGame& guest = StartOtherGame("guest");  // in a PlayTestBase
//   guest.Run("EnterNewWorld", 0, 42);
//   guest.Run("SetBlock", place, "glass");
//
// Under the virtual clock all games go in step: each runs a frame, then waits for the others, but not for one that is
// halted. Messages between them need the machine's time, so a frame then takes at least 2 ms of it; wait for what you
// expect, never for a number of frames. A failed step, an error in its log, and an end that nobody has asked for fail
// the test.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "playtests/framework/OtherProgram.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/Steps.h"

namespace Qel::Quarvo::PlayTests {

class OtherGame final : public FrameCompanion {
 public:
  static constexpr double LIMIT = 60;  // s of the game's clock, for a step

  explicit OtherGame(std::string name);  // starts with an empty profile
  ~OtherGame() override;

  // --- Steps
  template <class... A>
  void Run(std::string_view step, const A&... arguments) {
    Begin(step, arguments...);
    Finish();
  }
  template <class R, class... A>
  R Ask(std::string_view step, const A&... arguments) {
    Begin(step, arguments...);
    return FromWord<R>(Finish());
  }
  template <class... A>
  void Begin(std::string_view step, const A&... arguments) {  // the test goes on meanwhile
    SendStep({"step", ToWord(step), ToWord(arguments)...});
  }
  std::string Finish(double limit = LIMIT);  // waits for the step that was begun, and gives its answer

  // --- Life and death of the program
  void Kill();   // kills it at once
  void Start();  // starts it again, with the profile that it has left
  void Halt();   // stops its frames and its clock
  void GoOn();   // lets it go on: it finds that so much time has passed
  const std::string& Name() const { return _name; }
  std::filesystem::path Folder() const;

  std::filesystem::path Log() const;  // the file with all that it has printed

  void BeforeFrame() override;
  void AfterFrame() override;
  void KeepEvidence() override;

 private:
  void SendStep(Words message);
  void Listen();  // reads messages: under the virtual clock until it waits for a frame, else those that have come
  [[noreturn]] void Fail(const std::string& why);

  const std::string _name;
  std::unique_ptr<OtherProgram> _program;
  Channel _channel;
  bool _isReady = false, _isBusy = false;  // it waits for a frame; it runs a step
  std::optional<std::string> _answer, _failure;
};

// Runs in the other program: plays there what the test asks for. The process ends with the test's own.
[[noreturn]] void ObeyOtherGame(PlaySession& session);

}  // namespace Qel::Quarvo::PlayTests
