// The program below the game: window, frames, and the switches that concern them. main() and the named scenes of
// benchmarks/ build on it.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "app/CommandLine.h"
#include "engine/Modules.h"
#include "engine/audio/SoundRecorder.h"
#include "engine/frame/Application.h"

namespace Qel::Quarvo {

class Program {
 public:
  explicit Program(const CommandLine& line);  // throws std::runtime_error with a sentence for the player
  Program(const Program&) = delete;

  Engine::Application& App() { return _app; }
  int Run();                 // until the end; gives the exit code
  void Leave(int exitCode);  // after this frame, whose picture is still shown

 private:
  void OnEndOfFrame();
  void TakeShot();

  const CommandLine& _line;
  Engine::Application _app;
  Engine::Modules _modules;
  std::unique_ptr<Engine::SoundRecorder> _recorder;
  int64_t _frames = 0;
  int _exitCode = 0;
  bool _isLeaving = false, _isShotTaken = false;
  Engine::Subscription _endOfFrame;
};

// Calls `run` and returns the exit code. Wrong input and missing files are reported in one sentence.
int RunProgram(const std::function<int()>& run);
// Calls `run` with the parsed arguments and returns the exit code.
int RunProgram(int argumentCount, char** arguments, int (*run)(const CommandLine&));

}  // namespace Qel::Quarvo
