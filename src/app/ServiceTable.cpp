/*
 * Lays down which services exist for all scenes, for the menu and for a world, and in what order
 * they are made. Each step gets the locator, takes from it what earlier steps have put there, and
 * returns a shared_ptr whose end undoes the step; an empty one means there is nothing to undo. The
 * locator releases a phase in reverse order, so a service can lean on those above it both while it
 * is made and while it is destroyed. Moving a step therefore changes the start and the end of a
 * phase alike. Some state crosses phases outside the table, such as the generator thresholds kept
 * in PrefsManager.
 */
#include "app/ServiceTable.h"

#include <stdexcept>
#include <string>

#include "app/ServiceLocator.h"
#include "audio/particles/ParticleManager.h"
#include "audio/skins/SkinsManager.h"
#include "audio/sounds/SoundManager.h"
#include "blocks/BlockSet.h"
#include "blueprints/camera/MakeBlueprintCamera.h"
#include "blueprints/guides/MakeBlueprintManager.h"
#include "building/BuildManagerBase.h"
#include "content/AssetBundleManager.h"
#include "content/catalogues/MakeFurnitureBundles.h"
#include "content/rounds/MakeSetupMinigame.h"
#include "content/shared/MakeUnlockProgress.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "entities/EntityPools.h"
#include "entities/EntitySettings.h"
#include "entities/drops/DropManagerClient.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "entities/views/PrefabManager.h"
#include "furniture/MakeFurnitureManager.h"
#include "generation/streaming/GeneratorClientLocal.h"
#include "generation/streaming/GeneratorClientRemote.h"
#include "generation/streaming/GeneratorMinigame.h"
#include "generation/trees/FeatureGeneratorManager.h"
#include "generation/trees/TreeSceneGenerator.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "items/ItemSet.h"
#include "kitlo/Utils.h"
#include "mechanics/beacons/BeaconManager.h"
#include "mechanics/circuits/ObserverManager.h"
#include "mechanics/circuits/PressurePlateManager.h"
#include "mechanics/circuits/RedstoneManager.h"
#include "mechanics/circuits/TripwireHookManager.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/tiles/CactusManager.h"
#include "mechanics/tiles/TileEntityKinds.h"
#include "network/NetworkContainer.h"
#include "network/modes/MakeMultiplayerComponents.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/MakeGuestProxy.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/SaveManager.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldEntry.h"
#include "persistence/worlds/WorldsSizeCalc.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "player/GameCamerasManager.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "render/chunklets/WorldCuller.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/mesh/MeshBuilderUpdateController.h"
#include "render/objects/Shadow.h"
#include "render/objects/WorldObjects.h"
#include "services/UserData.h"
#include "services/adverts/AdvertisingController.h"
#include "services/analytics/AnalyticsReporter.h"
#include "services/coins/OnlineCoins.h"
#include "services/console/ConsoleController.h"
#include "services/errors/ErrorReporter.h"
#include "services/games/GameServices.h"
#include "services/hosts/WexlorRoot.h"
#include "services/promo/PromoManager.h"
#include "services/remote/RemoteServices.h"
#include "services/rest/RestApiClient.h"
#include "services/rest/RestConnection.h"
#include "services/upgrades/UpgradeController.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ResourceManager.h"
#include "shell/VantorEvents.h"
#include "shell/localization/LocalizationController.h"
#include "shell/pools/PoolManager.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/Developer.h"
#include "shell/settings/GameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/growth/EvolutionManager.h"
#include "simulation/liquids/BaseLiquid.h"
#include "simulation/moving/FallingManager.h"
#include "simulation/moving/MovingManager.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "simulation/weather/WeatherController.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/MissingIcons.h"
#include "ui/screens/Screens.h"
#include "ui/widgets/ColoursDatabase.h"
#include "world/World.h"
#include "world/light/LightController.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {

namespace {

using All = IServiceLocator::Services;
using Engine::Delegate;
using Nothing = std::shared_ptr<void>;

// Fills the tables of blocks and items before other threads read them.
Nothing PrepareBlocksAndItems(ServiceLocator& locator) {
  // The performance level comes from GameSettings, so this step has to stay below the one that
  // makes them.
  BlockSet::SetPerformance(locator.GameSettings()->GetPerformance());
  // RegisterRecipes is handed over, not called here; the moment of the call is left to
  // ItemSet::Init.
  ItemSet::Init(&RegisterRecipes);
  // Empty, because the tables belong to no service: releasing the phase leaves them as they are.
  return {};
}

// Sets how many columns may be built and unloaded at the same time, as factors.
Nothing UpdateGeneratorParameters(ServiceLocator& locator) {
  using namespace Constants;
  // Writes both factors to the preferences, from where MakeGenerator reads them when a world is
  // entered. It returns an empty pointer so that each case below can set the values and end the
  // step in one statement.
  auto set = [](float create, float destroy) {
    PrefsManager::I().CreateThresholdParameter.Set(create);
    PrefsManager::I().DestroyThresholdParameter.Set(destroy);
    return Nothing();
  };
  // ExtraLow has no factors of its own and shares those of Low. The level is read once, when the
  // common services are made, so a later change of the setting does not pass through here again by
  // itself.
  switch (locator.GameSettings()->GetPerformance()) {
    case DevicePerformance::ExtraLow:
    case DevicePerformance::Low:
      return set(MaxCreateChunkTaskMulLow, MaxDestroyChunkTaskMulLow);
    case DevicePerformance::Medium:
      return set(MaxCreateChunkTaskMulMedium, MaxDestroyChunkTaskMulMedium);
    case DevicePerformance::High:
      return set(MaxCreateChunkTaskMulHigh, MaxDestroyChunkTaskMulHigh);
  }
  // Reached only with a level that is none of the four above; both thresholds are then 0.
  return set(0, 0);
}

// NetRoot and UserData are dereferenced at once, so both must have been made before this step. The
// client takes over the connection, which needs no owner in the locator.
std::unique_ptr<IRestApiClient> MakeRestClient(ServiceLocator& locator) {
  return MakeRestApiClient(std::make_unique<RestConnection>(*locator.NetRoot()->HostResolver(), *locator.UserData()));
}

// Besides making the saves, ties their failures to the locator, which passes on whether the disk
// was full.
std::unique_ptr<ISaveManager> MakeSaveManager(ServiceLocator& locator) {
  auto saves = std::make_unique<SaveManager>(locator, Core::ThreadProcessor::Instance());
  // The delegate holds the bare address of the locator. That holds good because the locator owns
  // the save manager and so outlives it.
  saves->SavingFailed.Add(Delegate<bool>::Bind<&ServiceLocator::OnSavingFailed>(&locator));
  return saves;
}

// Picks the generator by the kind of world, and the order of the tests decides when several apply.
// A guest in a minigame world, for example, has IsPeer2PeerClient set but still gets
// GeneratorMinigame, because that test comes first; and LoadWholeWorld wins over both.
std::unique_ptr<IGenerator> MakeGenerator(ServiceLocator& locator) {
  const PrefsManager& prefs = PrefsManager::I();
  // These are the factors stored by UpdateGeneratorParameters in the common phase. They are copied
  // into the limits here, so a change of the preferences does not alter the limits of a generator
  // already made.
  const GeneratorBase::Limits limits{prefs.CreateThresholdParameter.Get(), prefs.DestroyThresholdParameter.Get()};
  Core::IThreadProcessor& jobs = Core::ThreadProcessor::Instance();
  // The game data must have been given to the locator before the game phase starts, since the
  // choice below and the local player both depend on it.
  const WorldData& world = locator.GameData()->WorldData;
  if (world.LoadWholeWorld) return std::make_unique<GeneratorWholeWorld>(locator, jobs, limits);
  if (KitloCore::IsMinigameWorld(world.MultiplayerType))
    return std::make_unique<GeneratorMinigame>(locator, jobs, limits);
  // Anyone who is not a guest, be it a lone player or a host, makes the columns on this device.
  if (!locator.GameData()->IsPeer2PeerClient) return std::make_unique<GeneratorClientLocal>(locator, jobs, limits);
  // What is left is a guest in an ordinary world, who asks for columns over the network through
  // the function given here. The peer-to-peer manager is looked up once and kept by reference, so
  // it has to outlive the generator.
  return std::make_unique<GeneratorClientRemote>(
      locator, jobs, limits, [&manager = *locator.Network()->Peer2PeerManager()](const Chunk2i& place) {
        // The connection is asked for anew at each request, as it may be absent at that moment.
        // Nothing is sent then, and the generator is not told.
        if (manager.ClientRpc()) manager.ClientRpc()->SendChunkRequest(place);
      });
}

// Makes the world and passes its chunk events on to the EventManager, so that others can listen
// there without knowing the world. EventManager must be made first; being released later than the
// world, it is still there for chunks disposed of while the world is destroyed.
std::unique_ptr<World> MakeWorld(ServiceLocator& locator) {
  auto world = std::make_unique<World>(locator, Core::ThreadProcessor::Instance());
  world->OnChunkRenderer.Add(Delegate<Chunk&>::Bind<&EventManager::RaiseChunkRendered>(locator.EventManager()));
  world->ChunkDisposed.Add(Delegate<Chunk&>::Bind<&EventManager::RaiseChunkDisposed>(locator.EventManager()));
  return world;
}

// Kept apart from MakeWorld because the locator can hand out the world only after that function
// has returned it. Code reached from Init can thus find the world through the locator.
Nothing StartWorld(ServiceLocator& locator) {
  locator.World()->Init();
  return {};
}

// Brings the player into the world in a fixed order: the user adopts the game data, the player is
// initialised with the user's id, and only then do the player manager and the multiplayer mode get
// to see it. Later steps such as ConsoleController fetch the player from the player manager, so
// they must stay below this one.
Nothing MakeLocalPlayer(ServiceLocator& locator) {
  const std::string name = PrefsManager::I().NickName.Get();
  // Comes before UserId is read below, so the player is set up with the id that holds after the
  // game data has been adopted. Without a user this is simply left out.
  if (LocalUser* user = locator.Network()->User()) user->Adopt(*locator.GameData());
  auto player = std::make_shared<ClientPlayerController>(locator);
  player->Init(locator.Network()->UserId(), name, locator.GameSettings()->Gender(), true);
  locator.Network()->PlayerManager().AddLocalPlayer(*player);
  // There may be no multiplayer mode, in which case the player goes without one. Where there is
  // one, it must get a player that is already initialised and added.
  if (IMultiplayerMode* mode = locator.Network()->MultiplayerManager()) mode->Init(*player);
  // The step owns the player; the player manager and the mode were given only a reference.
  // Releasing the phase ends this hold on it.
  return player;
}

// Gives the calculator a function that lists the worlds, so the list is drawn from the cache when
// it is called and not when the service is made. The pointer to the cache is fetched now, however,
// which is why DataCache has to stand above this step in the table.
std::unique_ptr<WorldsSizeCalc> MakeWorldsSizeCalc(ServiceLocator& locator) {
  return std::make_unique<WorldsSizeCalc>(Core::ThreadProcessor::Instance(), [cache = locator.DataCache()] {
    std::vector<WorldsSizeCalc::SavedWorld> worlds;
    cache->GetGameDatas([&worlds](const GameData& game) {
      const WorldData& world = game.WorldData;
      // A world whose shared content has not been downloaded is left out of the list. The answer
      // below is false in either case, so it does not depend on whether the world was listed.
      if (world.SharedInfo.IsDownloaded) worlds.push_back({world.WorldName, world.WorldId});
      return false;
    });
    return worlds;
  });
}

// Fills two fields of the locator from one object, since the loading screen is a part of
// UIManager. Both pointers become invalid together, so this step clears both itself when it is
// released.
Nothing MakeScreens(ServiceLocator& locator) {
  auto screens = std::make_shared<UIManager>(locator);
  locator.All().UIManager = screens.get();
  locator.All().LoadingScreen = &screens->LoadingScreenPanel;
  // The deleter keeps the real shared_ptr alive in its capture, and the pointer returned merely
  // triggers it. On release UIManager is destroyed first and the fields are cleared afterwards, so
  // code run by its destructor can still reach it through the locator. Clearing them first would
  // give that code null.
  return {screens.get(), [screens, &locator](void*) mutable {
            screens.reset();
            locator.All().LoadingScreen = nullptr;
            locator.All().UIManager = nullptr;
          }};
}

// Makes no service: the pointer returned refers to the WorldObjects of the common phase, and its
// deleter unloads the menu's part instead of deleting the object. WorldObjects must therefore
// outlive the menu phase.
Nothing LoadMenuObjects(ServiceLocator& locator) {
  locator.WorldObjects()->LoadMenuObjects();
  return {locator.WorldObjects(), [](WorldObjects* objects) { objects->UnloadMenuObjects(); }};
}
// The same arrangement for a world. As the first step of the game phase it is undone last, when
// the services that may still use these objects have gone.
Nothing LoadGameObjects(ServiceLocator& locator) {
  locator.WorldObjects()->LoadGameObjects();
  return {locator.WorldObjects(), [](WorldObjects* objects) { objects->UnloadGameObjects(); }};
}

// The pools of a phase are emptied last, after all services that were made later have gone.
Nothing OpenMenuPools(ServiceLocator& locator) {
  // Follows the menu objects in the table, so on release the pools are cleaned while those objects
  // are still loaded.
  locator.PoolManager()->InitializeMenu();
  return {locator.PoolManager(), [](IPoolManager* pools) { pools->CleanMenuElements(); }};
}
// Stands below EventManager and ParticleManager, so both are still there when the pools are
// cleaned. A service that has to give things back to the pools as it ends belongs below this step.
Nothing OpenGamePools(ServiceLocator& locator) {
  locator.PoolManager()->InitializeGame();
  return {locator.PoolManager(), [](IPoolManager* pools) { pools->CleanGameElements(); }};
}

// Needs the world already made. The hub is filled before it is returned, so the locator cannot
// hand it out yet, and AddTileEntityManagers gets it as an argument for that reason.
std::unique_ptr<TileEntityManager> MakeTileEntityManager(ServiceLocator& l) {
  auto hub = std::make_unique<TileEntityManager>(*l.World());
  AddTileEntityManagers(*hub, l);
  return hub;
}

}  // namespace

// The order of the steps is their order of dependence: NetRoot reads UserData, for instance, so
// UserData is listed above it. A new step goes below all that it uses and above all that uses it.
// The names are more than labels, as Replace finds a step by its name; one that occurred twice
// would leave the second step out of its reach.
ServiceTable StandardServices() {
  return {
      .Common =
          {
              {"Network", Service<NetworkContainer>(&All::Network)},
              {"UserData", Service<UserData>(&All::UserData)},
              {"NetRoot",
               Service(&All::NetRoot,
                       [](ServiceLocator& l) { return std::make_unique<WexlorRoot>(l, l.Online, *l.UserData()); })},
              {"Network starts",
               [](ServiceLocator& l) {
                 // Network is the first service made, when there is no net root yet, so the two
                 // are joined here in a step of their own.
                 l.Network()->SetNetRoot(l.NetRoot());
                 return Nothing();
               }},
              {"RestApiClient", Service(&All::RestApiClient, MakeRestClient)},
              {"AnalyticsReporter", Service<AnalyticsReporter>(&All::AnalyticsReporter)},
              {"AdvertisingController", Service<AdvertisingController>(&All::AdvertisingController)},
              {"CoinsController", Service<OnlineCoins>(&All::CoinsController)},
              {"Error reports", [](ServiceLocator& l) { return std::make_shared<ErrorReporter>(l); }},
              {"GameSettings", Service<GameSettings>(&All::GameSettings)},
              {"Blocks and items", PrepareBlocksAndItems},
              {"Unfinished work of the last run goes",
               [](ServiceLocator&) {
                 // Done before SaveManager is made, so that leftovers are cleared away before this
                 // run can start saving.
                 PathHelper::DropUnfinishedWork();
                 return Nothing();
               }},
              {"SaveManager", Service(&All::SaveManager, MakeSaveManager)},
              {"WorldObjects", Service<WorldObjects>(&All::WorldObjects)},
              {"PoolManager",
               Service(&All::PoolManager,
                       [](ServiceLocator& l) { return std::make_unique<PoolManager>(*l.GameSettings()); })},
              {"AssetBundleManager", Service<AssetBundleManager>(&All::AssetBundleManager)},
              {"SoundsManager", Service<SoundManager>(&All::SoundsManager)},
              {"LocalizationController", Service(&All::LocalizationController,
                                                 [](ServiceLocator& l) {
                                                   // The controller gets a way to ask whether a saved
                                                   // world bears a given name. The search runs at each
                                                   // call and not while the controller is made; null
                                                   // from FindSaved becomes false.
                                                   return std::make_unique<LocalizationController>(
                                                       [&l](std::string_view name) {
                                                         return WorldEntry::FindSaved(l, name) != nullptr;
                                                       });
                                                 })},
              {"GameServicesController", Service<GameServices>(&All::GameServicesController)},
              {"Remote services", [](ServiceLocator& l) { return std::make_shared<RemoteServices>(l); }},
              {"DataCache", Service<DataCache>(&All::DataCache)},
              {"SkinsManager", Service<SkinsManager>(&All::SkinsManager)},
              {"UpgradeController", Service<UpgradeController>(&All::UpgradeController)},
              {"WorldsSizeCalc", Service(&All::WorldsSizeCalc, MakeWorldsSizeCalc)},
              {"Shared plans and furniture",  // the archive of plans is fetched before anybody looks at them
               [](ServiceLocator& l) {
                 // Both results are dropped, because the calls are made only for the work they set
                 // going. They need nothing but Network.
                 l.Network()->PregeneratedBlueprints();
                 l.Network()->FurnitureBundleController();
                 return Nothing();
               }},
              {"Generator thresholds", UpdateGeneratorParameters},
              {"ColoursDatabase",
               Service(&All::ColoursDatabase, [](ServiceLocator&) { return std::make_unique<ColoursDatabase>(); })},
              {"ResourceManager", Service<ResourceManager>(&All::ResourceManager)},
              {"Entity settings",
               [](ServiceLocator& l) {
                 EntitySettings::LoadEntities();
                 // The entity settings are not an object that could be owned, so the deleter does
                 // the unloading. It ignores the pointer, and the locator is not deleted by it.
                 return std::shared_ptr<void>(&l, [](void*) { EntitySettings::UnloadEntities(); });
               }},
              {"UIManager", MakeScreens},
              {"Screens", [](ServiceLocator& l) { return std::make_shared<Screens>(l, UIManager::Instance()); }},
          },
      .Menu =
          {
              {"Menu objects", LoadMenuObjects},
              {"Menu pools", OpenMenuPools},
              {"PromoManager", Service<PromoManager>(&All::PromoManager)},
          },
      .Game =
          {
              {"Game objects", LoadGameObjects},
              {"VantorEvents",
               Service(&All::VantorEvents,
                       [](ServiceLocator& l) { return std::make_unique<VantorEvents>(l, l.App().Frames()); })},
              {"EventManager", Service<EventManager>(&All::EventManager)},
              {"ParticleManager", Service<ParticleManager>(&All::ParticleManager)},
              {"Game pools", OpenGamePools},
              {"EntityPools", Service<EntityPools>(&All::EntityPools)},
              {"PositionMarkerManager", Service<PositionMarkerManager>(&All::PositionMarkerManager)},
              {"PortalManager", Service<PortalManager>(&All::PortalManager)},
              {"Generator", Service(&All::Generator, MakeGenerator)},
              {"World", Service(&All::World, MakeWorld)},
              {"World starts", StartWorld},
              {"Shadows",
               [](ServiceLocator& l) { return std::make_shared<ShadowUpdater>(*l.WorldObjects(), l.App().Frames()); }},
              {"WorldCuller", Service<WorldCuller>(&All::WorldCuller)},
              {"ItemMeshBuilder", Service(&All::ItemMeshBuilder,
                                          [](ServiceLocator& l) {
                                            return std::make_unique<ItemMeshBuilder>(*l.WorldObjects(),
                                                                                     *l.ResourceManager());
                                          })},
              {"DayNightTime", Service<DayNightTimeManager>(&All::DayNightTime)},
              {"TileEntityManager", Service(&All::TileEntityManager, MakeTileEntityManager)},
              {"DropManager", Service<DropManagerClient>(&All::DropManager)},
              {"Multiplayer components", MakeMultiplayerComponents},
              {"WeatherController", Service<WeatherController>(&All::WeatherController)},
              {"FurnitureManager", Service(&All::FurnitureManager, MakeFurnitureManager)},
              {"Pictures of a host's furniture", DrawMissingIcons},
              {"SeasonEvents", Service<SeasonEventsController>(&All::SeasonEvents)},
              {.Name = "SetupMinigameManager",
               .Make = Service(&All::SetupMinigameManager, MakeSetupMinigame),
               .IsKept = true},
              {"QuadCoptersManager", Service<QuadCoptersManager>(&All::QuadCoptersManager)},
              {"GameCamerasManager", Service<GameCamerasManager>(&All::GameCamerasManager)},
              {"Local player", MakeLocalPlayer},
              {"Quadcopters may come",
               [](ServiceLocator& l) {
                 // The manager is made earlier, but Init waits until the local player has been
                 // added.
                 l.QuadCoptersManager()->Init();
                 return Nothing();
               }},
              {"BlueprintCamera", Service(&All::BlueprintCamera, MakeBlueprintCamera)},
              {"Guest's proxy", MakeGuestProxy},
              {"EntityLifeCycleSystem", Service<EntityLifeCycleSystem>(&All::EntityLifeCycleSystem)},
              {"PrefabManager", Service(&All::PrefabManager,
                                        [](ServiceLocator& l) {
                                          // Note the negation: where the rules of this game decide
                                          // for creatures, the manager is given false, otherwise
                                          // true.
                                          return std::make_unique<PrefabManager>(l, !RulesOf(l).DecidesForCreatures);
                                        })},
              {"FeatureGenManager", Service<FeatureGeneratorManager>(&All::FeatureGenManager)},
              {"World generation may begin",
               [](ServiceLocator& l) {
                 // Raised in the middle of the phase, with the world, the local player and the
                 // feature generators in place. Light, RedstoneManager and the rest below are not
                 // made yet, so whoever handles this event must not count on them.
                 l.EventManager()->RaiseWorldPreGenerationFinished();
                 return Nothing();
               }},
              {"Light", Service(&All::Light,
                                [](ServiceLocator& l) {
                                  return std::make_unique<LightController>(l.GameSettings()->GetPerformance());
                                })},
              {"ExplosionManager", Service<ExplosionManager>(&All::ExplosionManager)},
              {"RedstoneManager", Service<RedstoneManager>(&All::RedstoneManager)},
              {"ObserverManager", Service<ObserverManager>(&All::ObserverManager)},
              {"CactusManager", Service<CactusManager>(&All::CactusManager)},
              {"TripwireHookManager", Service<TripwireHookManager>(&All::TripwireHookManager)},
              {"PressurePlateManager", Service<PressurePlateManager>(&All::PressurePlateManager)},
              {"GeneralBuildManager", Service<BuildManagerBase>(&All::GeneralBuildManager)},
              {"MovingManager", Service<MovingManager>(&All::MovingManager)},
              {"FallingManager", Service<FallingManager>(&All::FallingManager)},
              {"Water", [](ServiceLocator& l) { return std::make_shared<WaterFlowController>(l); }},
              {"Lava", [](ServiceLocator& l) { return std::make_shared<LavaFlowController>(l); }},
              {"EvolutionManager", [](ServiceLocator& l) { return std::make_shared<EvolutionManager>(l); }},
              {"BlueprintManager", Service(&All::BlueprintManager, MakeBlueprintManager)},
              {"MeshUpdater", Service(&All::MeshUpdater,
                                      [](ServiceLocator& l) {
                                        // Shares the one thread processor with the saves, the
                                        // generator, the world and the size calculator.
                                        return std::make_unique<MeshBuilderUpdateController>(
                                            l, Core::ThreadProcessor::Instance());
                                      })},
              {"BlueprintsProgressController", Service(&All::BlueprintsProgressController, MakeUnlockProgress)},
              {"ConsoleController", Service(&All::ConsoleController,
                                            [](ServiceLocator& l) {
                                              // Dereferences the local player, which exists only
                                              // once MakeLocalPlayer has run.
                                              return std::make_unique<ConsoleController>(
                                                  l, *l.Network()->PlayerManager().GetLocalPlayer());
                                            })},
              {"BeaconManager", Service(&All::BeaconManager,
                                        [](ServiceLocator& l) {
                                          // Under rules without beacons the result is null, so
                                          // code that asks for the BeaconManager has to allow for
                                          // its absence.
                                          return RulesOf(l).HasBeacons ? std::make_unique<BeaconManager>(l) : nullptr;
                                        })},
              {"FurnitureBundleManager", Service(&All::FurnitureBundleManager, MakeFurnitureBundles)},
              {"Trees drawn by hand",
               [](ServiceLocator& l) -> Nothing {
                 // Outside developer mode the step leaves nothing behind. The return type is
                 // spelled out because an empty pair of braces gives a lambda no type to deduce.
                 if (!Developer::IsOn) return {};
                 return std::make_shared<TreeSceneGenerator>(l);
               }},
              {"Free camera", [](ServiceLocator& l) { return std::make_shared<FreeCamera>(l); }},
          },
  };
}

// Puts another maker into the step of that name and leaves its place and its IsKept as they were.
// The field named in Service(&All::...) is part of the old maker and goes with it: a replacement
// for "World" must fill that field itself, for example by being wrapped in Service too. The
// locator keeps its table const, so replacements have to be made before the table is given to it.
void ServiceTable::Replace(std::string_view name, std::function<std::shared_ptr<void>(ServiceLocator&)> make) {
  for (auto* phase : {&Common, &Menu, &Game})
    for (ServiceStep& step : *phase)
      if (step.Name == name) {
        // The maker is moved from, which is sound only because the search ends right here at the
        // first match.
        step.Make = std::move(make);
        return;
      }
  // A misspelt name ends here with the table unchanged, instead of leaving the standard service in
  // use unnoticed.
  throw std::out_of_range("There is no service " + std::string(name));
}

}  // namespace Qel::Quarvo
