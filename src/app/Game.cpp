/*
 * Puts the game together on top of a running application: it reads the online settings, lets the
 * command line override them, defines the scenes and owns the job system and the services. The
 * constructor makes no services yet; RegisterCommonComponents() does, after the job pool has
 * started. Close() undoes this and is reached from the application's cleanup or from the
 * destructor, whichever comes first.
 */
#include "app/Game.h"

#include "app/ServiceLocator.h"
#include "app/StartUpScenes.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "engine/platform/Paths.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Scenes.h"
#include "helpers/values/Constants.h"
#include "services/analytics/AnalyticsFile.h"
#include "services/coins/OnlineCoins.h"
#include "services/hosts/OnlineSettingsFile.h"
#include "shell/settings/DeviceAnalyzer.h"
#include "shell/settings/GameSettings.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

using Engine::Application;
using Engine::Delegate;

// The order of the members matters. Options is filled before Locator reads it, and Locator is
// destroyed first, while the jobs and the stored settings still exist.
struct Game::State {
  State(Application& application, GameOptions options)
      : App(application),
        Options(std::move(options)),
        Jobs(App.Frames(), App.Routines()),
        Locator(App, Options.Services, Options.HasPlayer) {}

  Application& App;
  GameOptions Options;
  PrefsManager Prefs;
  Core::ThreadProcessor Jobs;
  std::unique_ptr<DeviceAnalyzer> Device;
  ServiceLocator Locator;
};

Game::Game(Application& application, GameOptions options)
    : _state(std::make_unique<State>(application, std::move(options))) {
  OnlineCoins::CheckFiles();
  OnlineSettings& online = _state->Locator.Online = ReadOnlineSettings(Engine::Paths::Data() / "online.json");
  online.Override = _state->Options.Server;
  // An empty address keeps the one from the file.
  if (!_state->Options.Relay.empty()) online.Relay = _state->Options.Relay;
  online.Rounds = _state->Options.Rounds;
  if (!online.AnalyticsFile.empty())
    application.Ports().Analytics = std::make_shared<AnalyticsFile>(Engine::Paths::Data() / online.AnalyticsFile);
  if (!online.PackageId.empty()) {
    // A copy is changed and put back, so that the other facts about the device stay as they were.
    Engine::DeviceInfo device = Engine::Device::Info();
    device.PackageId = online.PackageId;
    Engine::Device::Replace(std::move(device));
  }
  DefineScenes(*this);
  application.AddCleanup(Application::Cleanup::Workers, Delegate<>::Bind<&Game::Close>(this));
}

Game::~Game() {
  // The delegate holds a plain pointer to this game, so it must be gone before the game is.
  _state->App.RemoveCleanup(Application::Cleanup::Workers, Delegate<>::Bind<&Game::Close>(this));
  Close();
}

// Stops the jobs and destroys the services, if the program ends without leaving the world first.
void Game::Close() {
  // The pool stops first, so that its threads do not work with services that are being destroyed.
  // A second call finds the locator closed already, and CleanAll() returns at once.
  _state->Jobs.StopPool();
  _state->Locator.CleanAll();
}

ServiceLocator& Game::Locator() { return _state->Locator; }

void Game::Start() { Engine::Scenes::Load(Constants::SCENE_START); }

void Game::RegisterCommonComponents() {
  State& s = *_state;
  s.Device = std::make_unique<DeviceAnalyzer>(s.Options.Device);
  s.Jobs.OnServiceLocatorCreated(s.Locator.ApplicationClosed);
  s.Jobs.StarPool();
  s.Locator.RegisterCommonComponents();
  s.Jobs.SetMainThreadTasksTimeBudget(Core::ThreadProcessor::UsualTimeBudget());  // the frame rate is known by now
  // The table of services decides what stands behind the interface, so the cast may give null; the
  // wish is then dropped.
  if (s.Options.RenderDistance > 0)
    if (auto* settings = dynamic_cast<GameSettings*>(s.Locator.GameSettings()))
      settings->UseRenderDistance(s.Options.RenderDistance);
}

}  // namespace Qel::Quarvo
