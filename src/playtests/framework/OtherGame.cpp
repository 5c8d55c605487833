/*
 * Runs a second game as a program of its own and keeps it in step with the test. OtherGame, on the
 * test's side, sends the clock with a command; Servant, in the other program, sets its clock by it
 * and draws a frame, runs a step or keeps evidence. On the virtual clock each side waits for the
 * other: "ready" allows one command, and a frame begins only when "frame" has come. On the real
 * clock both take only the messages that are already there.
 */
#include "playtests/framework/OtherGame.h"

#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <thread>

#include "engine/base/Random.h"
#include "engine/frame/Time.h"
#include "engine/frame/VirtualClock.h"
#include "engine/platform/Files.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Runner.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

using std::string;

namespace {

constexpr double LONGEST_FRAME = PlaySession::PATIENCE - 20;  // s of the machine's clock, for a frame of the other game

// The time goes in front of each command, so the other side finds the command itself in the second
// word.
Words WithClock(Words message) {
  message.insert(message.begin(), ToWord(Engine::Time::Real()));
  return message;
}

}  // namespace

// --- The test's side. Messages: the clock, then "frame", "step" with its name and arguments, or "evidence". Answers:
// "ready" for a frame, "answer", "failure" with its message, "kept".

OtherGame::OtherGame(string name) : _name(std::move(name)) {
  PlaySession::Current().EmptyFolder(Folder());
  Start();
  PlaySession::Current().Add(*this);
}

OtherGame::~OtherGame() { PlaySession::Current().Remove(*this); }

std::filesystem::path OtherGame::Folder() const { return std::filesystem::current_path() / "games" / _name; }
std::filesystem::path OtherGame::Log() const { return Folder().parent_path() / (_name + ".log"); }

void OtherGame::Start() {
  Kill();
  int ends[2];
  // SEQPACKET keeps each message whole, as Channel needs it.
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) < 0) KitloCore::ThrowSocketError("socketpair");
  _channel = Channel(KitloCore::Socket(ends[0]));
  // Closes at the end of Start. If this side kept that end open, the channel would not show that
  // the other program has gone.
  const KitloCore::Socket inherited(ends[1]);
  static int starts = 0;  // random seed of each game: with equal seeds two players would get one id
  const PlaySession::Options& options = PlaySession::Current().Wishes();
  std::vector<string> arguments = {"--folder", Folder(),
                                   "--obey",   CurrentTest().ToString(),
                                   "--seed",   ToWord(options.Seed),
                                   "--life",   ToWord(options.Life + 100 * ++starts)};
  if (options.HasWindow) arguments.push_back("--window");
  _answer.reset(), _failure.reset();
  _program = std::make_unique<OtherProgram>("quarvo_playtest", arguments, Log(), inherited);
  Listen();
}

void OtherGame::Kill() {
  _program.reset();
  _isReady = _isBusy = false;
}

void OtherGame::Halt() { _program->Halt(); }
void OtherGame::GoOn() { _program->GoOn(); }

void OtherGame::SendStep(Words message) {
  Assert::IsTrue(_program && !_program->IsHalted(), _name + " does not run");
  Assert::IsFalse(_isBusy, _name + " has not finished its last step");
  // The step uses up the "ready" that the other side had sent. It sends a new one after its
  // answer, or earlier if the step itself runs frames.
  _isBusy = true, _isReady = false;
  _answer.reset();
  _channel.Send(WithClock(std::move(message)));
  Listen();
}

string OtherGame::Finish(double limit) {
  PlaySession::Current().RunUntil([this] { return _answer.has_value(); }, limit, _name + " finishes its step");
  // Empties the answer, so that the next Finish waits for a new one.
  return *std::exchange(_answer, {});
}

void OtherGame::BeforeFrame() {
  // Sends one "frame" for each "ready". A halted game keeps its "ready", and gets its frame once
  // it goes on.
  if (!std::exchange(_isReady, false)) return;
  if (_program->IsHalted())
    _isReady = true;
  else
    _channel.Send(WithClock({"frame"}));
}

void OtherGame::AfterFrame() { Listen(); }

void OtherGame::Listen() {
  if (!_program || _program->IsHalted()) return;
  const bool isInStep = Engine::Time::IsVirtual();
  while (!_isReady) {
    const std::optional<Words> message = _channel.Receive(isInStep ? LONGEST_FRAME : 0);
    if (!message) {
      if (_channel.HasEnded()) {
        while (_program->IsRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        // The end has to be read before Kill, which drops the program.
        const string end = _program->End();
        Kill();
        Fail("The program " + end + ". Its log: " + Log().string());
      }
      if (isInStep) Fail("A frame does not end");
      break;
    }
    if (message->front() == "ready") {
      _isReady = true;
    } else {
      _isBusy = false;
      (message->front() == "answer" ? _answer : _failure) = message->back();
    }
  }
  // Throws only after the loop, so that on the virtual clock the "ready" behind a failure has been
  // taken too and both sides remain in step.
  if (_failure) Fail(*std::exchange(_failure, {}));
}

void OtherGame::Fail(const string& why) { throw AssertionFailed("In the game \"" + _name + "\": " + why); }

void OtherGame::KeepEvidence() {
  if (!_program || _program->IsHalted()) return;
  _channel.Send(WithClock({"evidence"}));
  // Passes over messages that were still on their way, such as "ready", and gives up when none
  // comes for 10 s.
  for (std::optional<Words> message; (message = _channel.Receive(10)) && message->front() != "kept";) {
  }
  std::printf("  Of the game \"%s\": %s\n", _name.c_str(), (Folder() / PlayTestUtils::OutDir).c_str());
}

// --- The other side

namespace {

class Servant final : public FrameCompanion {
 public:
  explicit Servant(PlaySession& session) : _session(session), _channel(KitloCore::Socket(OtherProgram::INHERITED)) {}

  // Holds the frame back until the test allows it, and meanwhile carries out steps. A step that
  // runs frames comes back in here, so calls can be nested.
  void BeforeFrame() override {
    const bool isInStep = Engine::Time::IsVirtual();
    if (isInStep) _channel.Send({"ready"});
    while (!_channel.HasEnded()) {
      const std::optional<Words> message = _channel.Receive(isInStep ? 3600 : 0);
      if (!message) {
        if (isInStep) continue;
        break;
      }
      Engine::Time::FollowVirtualClock(FromWord<double>(message->front()));
      const string& what = message->at(1);
      if (what == "frame") return;
      if (what == "step") {
        // Leaves out the clock and the word "step"; what remains is the name of the step and its
        // arguments.
        _channel.Send(Try({message->begin() + 2, message->end()}));
      } else {
        KeepEvidence();
        continue;
      }
      // The test's side cleared its mark when it sent the step, and would wait in vain without
      // this.
      if (isInStep) _channel.Send({"ready"});
    }
    if (_channel.HasEnded()) _exit(0);  // the test is over
  }

  void TellFailure(const string& why) const { _channel.Send({"failure", why}); }

 private:
  // An exception cannot cross to the other program, so it travels as a "failure" with its text.
  static Words Try(const Words& call) {
    try {
      for (const Suite& suite : AllSuites())
        for (const Step& step : suite.Steps)
          if (step.Name == call.front()) return {"answer", step.Run({call.begin() + 1, call.end()})};
      return {"failure", "There is no step " + call.front()};
    } catch (const std::exception& failure) {
      return {"failure", failure.what()};
    }
  }
  void KeepEvidence() {
    _session.StopJudging();
    PlayTests::KeepEvidence(_session);
    _channel.Send({"kept"});
  }

  PlaySession& _session;
  Channel _channel;
};

}  // namespace

void ObeyOtherGame(PlaySession& session) {
  Engine::SharedRandom() = Engine::Random(uint64_t(session.Wishes().Life));  // equal seeds would draw equal ids
  Servant servant(session);
  session.BeginTest(1e9);
  session.Add(servant);
  // Does not return: a failure is reported and the frames go on, until Servant sees the channel
  // end and leaves the program.
  for (;;) {
    try {
      session.RunFrame();
    } catch (const std::exception& failure) {
      session.StopJudging();
      servant.TellFailure(failure.what());
    }
  }
}

}  // namespace Qel::Quarvo::PlayTests
