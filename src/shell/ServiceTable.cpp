/*
 * Lists the steps that bring up the program, its menu and a loaded world, each as a name with an
 * optional maker. A maker gets the locator, fetches from it what earlier steps provided, and
 * returns what the step has to keep, or null where it only acts. The order of entries is therefore
 * an order of dependencies: the world needs the event manager, the local player needs the network
 * and the settings, and the feature generator comes before the signal that generation may begin.
 * Replace swaps the maker of a named step without moving it, which is how an entry without one can
 * be filled.
 */
#include "shell/ServiceTable.h"

#include <stdexcept>
#include <string>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "generation/streaming/GeneratorClientLocal.h"
#include "generation/trees/FeatureGeneratorManager.h"
#include "network/INetworkContainer.h"
#include "network/NetworkContainer.h"
#include "persistence/PrefsManager.h"
#include "player/CameraPlayer.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameSettings.h"
#include "shell/ServiceLocator.h"
#include "shell/VantorEvents.h"
#include "shell/pools/PoolManager.h"
#include "world/World.h"
#include "world/light/LightController.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {

namespace {

using All = IServiceLocator::Services;
using Engine::Delegate;
using Nothing = std::shared_ptr<void>;

// How many columns may be built and unloaded at the same time, as factors.
Nothing UpdateGeneratorParameters(ServiceLocator& locator) {
  struct Thresholds {
    float Create, Destroy;
  };
  // Destroy is above Create in each class, for example 3 against 2 on Medium, so the factor for
  // unloading leaves more room than the one for building.
  const Thresholds value = [&]() -> Thresholds {
    switch (locator.GameSettings()->GetPerformance()) {
      case DevicePerformance::ExtraLow:
      case DevicePerformance::Low:
        return {1, 1.5f};
      case DevicePerformance::Medium:
        return {2, 3};
      case DevicePerformance::High:
        return {3, 4};
    }
    // Reached only by a value that matches none of the cases above; both factors are then zero.
    return {0, 0};
  }();
  // The factors travel through PrefsManager: MakeGenerator reads them back from there, so this
  // step has to run before the Generator entry to have an effect on its limits.
  PrefsManager::I().CreateThresholdParameter.Set(value.Create);
  PrefsManager::I().DestroyThresholdParameter.Set(value.Destroy);
  return {};
}

std::unique_ptr<IGenerator> MakeGenerator(ServiceLocator& locator) {
  const PrefsManager& prefs = PrefsManager::I();
  return std::make_unique<GeneratorClientLocal>(
      locator, Core::ThreadProcessor::Instance(),
      GeneratorBase::Limits{prefs.CreateThresholdParameter.Get(), prefs.DestroyThresholdParameter.Get()});
}

std::unique_ptr<World> MakeWorld(ServiceLocator& locator) {
  auto world = std::make_unique<World>(locator, Core::ThreadProcessor::Instance());
  // The hooks are joined before the world is handed out, so they are in place when StartWorld
  // calls Init. They bind to the locator and to the event manager, which is why the EventManager
  // entry stands before World.
  world->PreSaveHook.Add(Delegate<>::Bind<&ServiceLocator::UpdateRecords>(&locator));
  world->OnChunkRenderer.Add(Delegate<Chunk&>::Bind<&EventManager::RaiseChunkRendered>(locator.EventManager()));
  world->ChunkDisposed.Add(Delegate<Chunk&>::Bind<&EventManager::RaiseChunkDisposed>(locator.EventManager()));
  return world;
}

Nothing StartWorld(ServiceLocator& locator) {
  // Takes the world back from the locator, so this can't run before the World entry has put it
  // there. Entries further down find a world whose Init has been called.
  locator.World()->Init();
  return {};
}

Nothing MakeLocalPlayer(ServiceLocator& locator) {
  const std::string name = PrefsManager::I().NickName.Get();
  // Adopt runs before the player is constructed, so the game data has already been handed to the
  // user by then. Without a user the call is skipped; with one, GameData must not be null.
  if (const LocalUser* user = locator.Network()->User()) user->Adopt(*locator.GameData());
  auto player =
      std::make_shared<CameraPlayer>(locator, locator.Network()->UserId(), name, locator.GameSettings()->Gender());
  // The player manager is given a reference, while the returned pointer owns the player. The
  // result of this step must therefore be kept for as long as the player is in use.
  locator.Network()->PlayerManager().AddLocalPlayer(*player);
  return player;
}

// Pools of a phase end when everything that was made after them has gone.
Nothing OpenMenuPools(ServiceLocator& locator) {
  locator.PoolManager()->InitializeMenu();
  // This pointer does not own the pool manager: its deleter only cleans the menu elements when the
  // last copy goes. The pool manager must still exist at that moment.
  return {locator.PoolManager(), [](IPoolManager* pools) { pools->CleanMenuElements(); }};
}
Nothing OpenGamePools(ServiceLocator& locator) {
  locator.PoolManager()->InitializeGame();
  return {locator.PoolManager(), [](IPoolManager* pools) { pools->CleanGameElements(); }};
}

}  // namespace

// An entry without a maker waits for its service.
ServiceTable StandardServices() {
  // Replace finds an entry by its exact name, so renaming one breaks the callers that fill it.
  // Moving one changes what its maker can find in the locator.
  return {
      .Common =
          {
              {"Network", Service<NetworkContainer>(&All::Network)},
              {"CoinsController"},
              {"GameSettings", Service<GameSettings>(&All::GameSettings)},
              {"SaveManager"},
              {"WorldObjects"},
              {"PoolManager",
               Service(&All::PoolManager,
                       [](ServiceLocator& l) { return std::make_unique<PoolManager>(*l.GameSettings()); })},
              {"SoundsManager"},
              {"LocalizationController"},
              {"DataCache"},
              {"SkinsManager"},
              {"UpgradeController"},
              {"WorldsSizeCalc"},
              {"Generator thresholds", UpdateGeneratorParameters},
              {"ColoursDatabase"},
              {"ResourceManager"},
          },
      .Menu =
          {
              {"Menu pools", OpenMenuPools},
              {"PromoManager"},
          },
      .Game =
          {
              {"VantorEvents",
               Service(&All::VantorEvents,
                       [](ServiceLocator& l) { return std::make_unique<VantorEvents>(l, l.App().Frames()); })},
              {"EventManager", Service<EventManager>(&All::EventManager)},
              {"ParticleManager"},
              {"Game pools", OpenGamePools},
              {"PositionMarkerManager"},
              {"PortalManager"},
              {"Generator", Service(&All::Generator, MakeGenerator)},
              {"World", Service(&All::World, MakeWorld)},
              {"World starts", StartWorld},
              {"WorldCuller"},
              {"ItemMeshBuilder"},
              {"DayNightTime"},
              {"TileEntityManager",
               Service(&All::TileEntityManager,
                       [](ServiceLocator& l) { return std::make_unique<TileEntityManager>(*l.World()); })},
              {"DropManager"},
              {"Multiplayer components"},
              {"WeatherController"},
              {"FurnitureManager"},
              {"SeasonEvents"},
              {.Name = "SetupMinigameManager", .IsKept = true},
              {"QuadCoptersManager"},
              {"Local player", MakeLocalPlayer},
              {"BlueprintCamera"},
              {"Guest's proxy"},
              {"EntityLifeCycleModel"},
              {"EntitySpawnValidationProvider"},
              {"EntitySpawnProvider"},
              {"EntitySpawnPackProvider"},
              {.Name = "EntityDisposeProvider", .IsKept = true},
              {"EntityLifeCycleSystem"},
              {"PrefabManager"},
              {"FeatureGenManager", Service<FeatureGeneratorManager>(&All::FeatureGenManager)},
              {"World generation may begin",
               [](ServiceLocator& l) {
                 // Stands after the Generator, World and FeatureGenManager entries, so that
                 // handlers of this event come after the makers of all three.
                 l.EventManager()->RaiseWorldPreGenerationFinished();
                 return Nothing();
               }},
              {"Light", Service(&All::Light,
                                [](ServiceLocator& l) {
                                  return std::make_unique<LightController>(l.GameSettings()->GetPerformance());
                                })},
              {"ExplosionManager"},
              {"RedstoneManager"},
              {"ObserverManager"},
              {"CactusManager"},
              {"TripwireHookManager"},
              {"PressurePlateManager"},
              {"GeneralBuildManager"},
              {"MovingManager"},
              {"BlueprintManager"},
              {"MeshUpdater"},
              {"BlueprintsProgressController"},
              {"ConsoleController"},
              {"BeaconManager"},
              {"FurnitureBundleManager"},
              {"GameCamerasManager"},
          },
  };
}

void ServiceTable::Replace(std::string_view name, std::function<std::shared_ptr<void>(ServiceLocator&)> make) {
  for (auto* phase : {&Common, &Menu, &Game})
    for (ServiceStep& step : *phase)
      if (step.Name == name) {
        // Only the maker changes; the place of the step and its IsKept stay. The search ends at
        // the first match in the order Common, Menu, Game, so a name used twice would leave the
        // later entry as it was.
        step.Make = std::move(make);
        return;
      }
  // An unknown name throws instead of being ignored, so a misspelled one shows up at once, with
  // the table unchanged.
  throw std::out_of_range("There is no service " + std::string(name));
}

}  // namespace Qel::Quarvo
