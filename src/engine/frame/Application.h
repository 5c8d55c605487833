// The running program: its window, frames, routines, preferences, and the ways it pauses and ends.
// One at a time, made by main() or by a test; a new one can follow in the same process. Main thread unless marked.
#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Hold.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Engine {

class IWindow;
class Preferences;
struct SystemPorts;

struct ApplicationOptions {
  enum class Output : uint8_t { Window, Offscreen, None };

  Output Picture = Output::None;
  int Width = 1280, Height = 720;      // of the window or the off-screen picture
  std::string Title, Name = "quarvo";  // Name: of the folders in the user's home
  std::string DataFolder;              // empty: the user's
  float VirtualStep = 0;               // s; 0 = real clock
  bool UseNetwork = true;
};

class Application {
 public:
  // Throws std::runtime_error with a sentence for the player: no display, no GL, data folder not
  // writable, or in use: two programs would save over each other.
  explicit Application(const ApplicationOptions& options);
  ~Application();
  Application(const Application&) = delete;

  // Among the preferences; not 0: the window opens in full screen.
  static constexpr const char* FULL_SCREEN = "FullScreen";

  static Application& Current();
  static bool Exists();

  Event<bool> PauseChanged;  // true: minimised, or quitting; everything should be saved. Never for lost focus
  Event<bool> FocusChanged;
  Event<> LowMemory;
  Event<> Quitting;  // once; listeners take holds for what must still be done

  // Any thread. From the next frame on the program pauses, raises Quitting, and goes on with full frames until the last
  // KeepAlive hold is gone. Closing the window, the end of the display, SIGINT, SIGTERM and SIGHUP do the same; a
  // second SIGINT or SIGTERM ends it at once.
  void Quit();
  bool IsQuitting() const;
  [[nodiscard]] Hold KeepAlive(std::string why);        // any thread
  [[nodiscard]] Hold RunInBackground(std::string why);  // any thread; full frames while minimised, and no sleep

  FrameLoop& Frames();
  RoutineRunner& Routines();
  Preferences& Settings();
  SystemPorts& Ports();
  IWindow* Window();  // null without graphics

  void Run();       // until the end has come; then cleans up
  bool RunFrame();  // false when the end has come

  // The clean-up of workers, calls, objects and services, which their owners register. The end of the program takes
  // Objects, Services, Workers, Calls; ResetForTest takes Workers, Calls, Objects, Services; later ones first.
  enum class Cleanup : uint8_t { Workers, Calls, Objects, Services };
  void AddCleanup(Cleanup kind, Delegate<> run);
  void RemoveCleanup(Cleanup kind, Delegate<> run);
  void ResetForTest();  // back to the state after construction, except the clocks, the data folder and the window

 private:
  void Finish();

  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
