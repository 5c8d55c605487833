/*
 * Runs the application from the first frame to the exit code and carries out the switches that
 * concern frames, sound and the picture. The hook at the end of each frame counts frames, takes
 * the picture and then quits, in this order. Around it, RunProgram() parses the arguments and
 * turns exceptions into a sentence and an exit code.
 */
#include "app/Program.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Window.h"
#include "generation/trees/TreeSceneGenerator.h"
#include "kitlo/net/LocalNetwork.h"
#include "shell/settings/Developer.h"

namespace Qel::Quarvo {

namespace {

using Engine::Delegate;

// Called while the first member is initialised, so the global switches are set, and a wrong
// combination is refused, before the application and its modules are made.
const CommandLine& Check(const CommandLine& line) {
  if (!line.Shot.empty() && line.Application.Picture == Engine::ApplicationOptions::Output::None)
    throw std::invalid_argument("--shot needs a picture, and --headless draws none.");
  Engine::Log::SetPrinting(line.Log != CommandLine::LogMode::Off);
  if (line.Log == CommandLine::LogMode::All) Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  Developer::IsOn = line.IsDeveloper;
  TreeSceneGenerator::ExportFile = line.Templates.ExportTree;
  if (line.IsLoopback) KitloCore::LocalNetwork::KeepToThisMachine(true);
  return line;
}

}  // namespace

// `_line` is a reference: the command line must outlive the program. RunProgram() keeps it until
// `run` has returned.
Program::Program(const CommandLine& line) : _line(Check(line)), _app(line.Application), _modules(_app) {
  _endOfFrame = _app.Frames().AddHook(Engine::Step::EndOfFrame, Delegate<>::Bind<&Program::OnEndOfFrame>(this));
  // Sound goes either to the file or to the device. Without a window and without a file no device
  // is opened.
  if (!line.RecordSound.empty())
    _recorder = std::make_unique<Engine::SoundRecorder>(*Engine::AudioSystem::Current(), line.RecordSound);
  else if (line.Application.Picture == Engine::ApplicationOptions::Output::Window)
    Engine::AudioSystem::Current()->OpenDevice();
  if (!_app.Window()) return;
  if (const auto icon = Engine::Bitmap::Decode(Engine::Resources::ReadFile("Art/Icon.png")))
    _app.Window()->SetIcon({icon->Width(), icon->Height()}, icon->WithChannels(4).Pixels());
}

int Program::Run() {
  _app.Run();
  return _exitCode;
}

void Program::Leave(int exitCode) {
  _isLeaving = true;
  // The highest code wins: Leave(1) followed by Leave(0) still ends with 1.
  _exitCode = std::max(_exitCode, exitCode);
}

void Program::OnEndOfFrame() {
  // The count is 1 at the end of the first frame, so a limit of 0 is not met and a limit of 3 ends
  // after the third.
  if (++_frames == _line.Frames) _isLeaving = true;
  // The application can also quit without Leave(), and frames may go on while something keeps it
  // alive; `_isShotTaken` limits this to one picture.
  if (_isLeaving || _app.IsQuitting()) TakeShot();
  if (std::exchange(_isLeaving, false)) _app.Quit();
}

void Program::TakeShot() {
  if (_line.Shot.empty() || std::exchange(_isShotTaken, true)) return;
  if (!Engine::Files::Write(_line.Shot, Engine::Screen::Capture().EncodePng())) _exitCode = 1;
}

int RunProgram(const std::function<int()>& run) {
  try {
    return run();
  } catch (const std::invalid_argument& mistake) {
    std::fprintf(stderr, "%s\n", mistake.what());
    return 2;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
  }
}

// The sound library looks for "alsoft.conf" in the folders of this list, and then in the home folder: what the player
// has set there counts more than ours. Before other threads start, since they may read the environment.
static void OfferSoundSettings() {
  // Setting the variable replaces the library's default, so the default is written out when it is
  // unset or empty. With assets in /game the list becomes "/etc/xdg:/game".
  const char* folders = std::getenv("XDG_CONFIG_DIRS");
  const std::string all =
      std::string(folders && *folders ? folders : "/etc/xdg") + ":" + Engine::Paths::Assets().string();
  setenv("XDG_CONFIG_DIRS", all.c_str(), 1);
}

int RunProgram(int argumentCount, char** arguments, int (*run)(const CommandLine&)) {
  std::signal(SIGPIPE, SIG_IGN);  // who reads the log may stop reading, as in "./play | head"
  OfferSoundSettings();
  // Parsing happens inside, so that a wrong switch is reported like other mistakes.
  return RunProgram([&] {
    const CommandLine line = ParseCommandLine({arguments + 1, arguments + argumentCount});
    if (!line.IsHelpWanted) return run(line);
    std::fputs(CommandLineHelp().c_str(), stdout);
    return 0;
  });
}

}  // namespace Qel::Quarvo
