/*
 * Registers builders for the start, menu and main scenes and holds the components that carry them
 * out. The start scene registers the common components, loads the menu scene in the background and
 * keeps its screen until the locator raises InjectedMenu. The menu scene registers the menu's
 * components once permissions are dealt with; the main scene waits for a world id, prepares the
 * world and registers the game's components, or leaves again on failure. Work that must wait runs
 * in coroutines started from OnStart, and the scenes share one locator, held by reference.
 */
#include "app/StartUpScenes.h"

#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "core/DebugQel.h"
#include "engine/base/Log.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/scene/Scenes.h"
#include "helpers/values/Constants.h"
#include "input/camera/CamType.h"
#include "kitlo/Guid.h"
#include "network/session/MakeGuestProxy.h"
#include "persistence/worlds/WorldHelper.h"
#include "services/remote/PermissionsManager.h"
#include "shell/GameData.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::Routine;

namespace {

// The start screen, which stays until the menu can be used.
class StartScreenController : public Engine::Component {
 public:
  explicit StartScreenController(Game& game) : _game(game) {}

 protected:
  // The object has to outlive the change to the menu scene, because Load still reports and
  // subscribes after Activate.
  void OnCreate() override { Object().KeepAcrossScenes(); }
  void OnStart() override { StartRoutine(Load()); }
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  Routine Load() {
    _game.RegisterCommonComponents();
    PrefsManager::I().SessionId.Increment();
    using namespace Analytics;
    IAnalyticsReporter& analytics = *_game.Locator().AnalyticsReporter();
    analytics.SendLoadingStageLoading(LoadingType::StartGame, LoadingStepName::Start);
    analytics.SendDeviceMemory(Engine::Device::Info().SystemMemoryMb);
    Engine::SceneLoad menu = Engine::Scenes::LoadAsync(Constants::SCENE_MENU, true);
    while (menu.Progress() < 0.9f) co_await Engine::NextFrame();
    menu.Activate();
    analytics.SendLoadingStageLoading(LoadingType::StartGame, LoadingStepName::End);
    // No co_await lies between Activate and this line, so the subscription is in place before the
    // coroutine gives up control again.
    _subscriptions.Add<&StartScreenController::OnMenuInjected>(_game.Locator().InjectedMenu, this);
  }
  void OnMenuInjected() { Engine::Destroy(Engine::ObjectRef(&Object())); }

  Game& _game;
  Core::Subscriptions _subscriptions;
};

class MenuInitializer : public Engine::Component {
 public:
  explicit MenuInitializer(ServiceLocator& locator) : _container(locator) {}

 protected:
  void OnStart() override {
    // The answer may come after this object is gone, so the callback holds a Ref and tests it
    // instead of using a bare `this`.
    PermissionsManager::TryResolveAllRequiredPermissions([self = Engine::Ref<MenuInitializer>(this)] {
      if (self) self->StartRoutine(self->Load());
    });
  }

 private:
  Routine Load() {
    co_await Engine::Seconds(0.2);  // shows the scene before the work begins
    _container.RegisterMenuComponents(false);
  }

  ServiceLocator& _container;
};

// Shows the main menu, whose bar must exist before the other screens.
class MenuRoot : public Engine::Component {
 protected:
  void OnStart() override {
    Engine::Log::Info("Asset bundle UI loaded");
    UIManager::Instance().Show(PanelType::MainMenuPanel);
  }
};

class GameInitializer : public Engine::Component {
 public:
  explicit GameInitializer(ServiceLocator& locator) : _container(locator) {}

 protected:
  void OnStart() override { StartRoutine(Load()); }

 private:
  static constexpr double WAIT_FOR_HOST = 30;  // s

  Routine Load() {
    GameData& game = *_container.GameData();
    if (!game.IsPeer2PeerClient) game.IsPeer2PeerEnabled = game.IsPeer2PeerServer = false;
    // A game played alone gets a fresh id here, so the wait below ends at once. In a peer-to-peer
    // game an empty id is left for that wait to fill.
    if (!game.IsPeer2Peer() && game.Peer2PeerId.empty()) game.Peer2PeerId = Guid::NewGuid().ToString();
    const double start = Engine::Time::Real();
    while (game.Peer2PeerId.empty() && Engine::Time::Real() - start < WAIT_FOR_HOST) co_await Engine::NextFrame();
    // Carries the kind of failure out of the handlers, so that leaving the world begins after the
    // exception has been dealt with.
    bool isGameOver = false;
    try {
      // A wait that ran out ends here with the id still empty; the throw goes to the general
      // handler, is logged and leads to AbandonLoading.
      if (game.Peer2PeerId.empty()) throw std::runtime_error("The host sent no world");
      WorldHelper::PrepareLoadWorld(_container);  // also for guests, who chose no world of their own
      _container.RegisterGameComponents();
      const WorldData& world = game.WorldData;  // only what one plays alone is listed by when it was played
      if (!game.IsPeer2PeerClient && world.MultiplayerType == MultiplayerType::None && !world.SharedInfo.IsBenchmark)
        PrefsManager::I().LastPlayedId.Set(world.WorldId);
      _container.AdvertisingController()->TurnOnInterstitial();
      // Success must return here, because whatever runs past the try block leaves the world again.
      co_return;
    } catch (const GuestHasNoProxy&) {
      isGameOver = true;
    } catch (...) {
      Core::DebugQel::LogCaught("The world could not be entered");
    }
    isGameOver ? _container.EmergencyPostPlayerExit() : _container.AbandonLoading();
  }

  ServiceLocator& _container;
};

}  // namespace

// Only stores the builders. They run later and use `game` and its locator through captured
// references.
void DefineScenes(Game& game) {
  Engine::Layers::Define(int(LayerType::Ground), "Ground");  // the land, on which rain and snow end
  ServiceLocator& locator = game.Locator();
  Engine::Scenes::Define(std::string(Constants::SCENE_START),
                         [&game] { Engine::SceneObject::Create("StartScreen")->Add<StartScreenController>(game); });
  // MenuRoot asks for its panel in OnStart, while MenuInitializer first waits at least 0.2 s, so
  // the panel is requested before the menu's components are registered.
  Engine::Scenes::Define(std::string(Constants::SCENE_MENU), [&locator] {
    Engine::SceneObject::Create("MenuInitializer")->Add<MenuInitializer>(locator);
    Engine::SceneObject::Create("MenuRoot")->Add<MenuRoot>();
  });
  Engine::Scenes::Define(std::string(Constants::SCENE_MAIN),
                         [&locator] { Engine::SceneObject::Create("GameInitializer")->Add<GameInitializer>(locator); });
}

}  // namespace Qel::Quarvo
