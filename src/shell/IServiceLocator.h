// Where every part of the game finds the services of the running program, the menu and the loaded world.
//
// Null: the phase that makes the service has not come or has ended, or this game has no such service. Take the two or
// three services you use in your constructor, or ask when the phase has begun. The getters are plain reads, because
// some are asked in every tick of every creature. Main thread, except GameInjected().
#pragma once

#include <atomic>
#include <memory>
#include <stdexcept>

#include "core/signals/Signal.h"

namespace Qel::Quarvo {

class BlueprintManager;
class CactusManager;
class CoinsController;
class ColoursDatabase;
class ConsoleController;
class DataCache;
class DayNightTimeManager;
class EntityPools;
class EventManager;
class ExplosionManager;
class FallingManager;
class FeatureGeneratorManager;
class FurnitureBundleManager;
class GameCamerasManager;
class GameData;
class IAdvertisingController;
class IAnalyticsReporter;
class IAssetBundleManager;
class IBeaconManager;
class IBlueprintCameraController;
class IBuildManager;
class IDropManager;
class IEntityLifeCycleSystem;
class IFurnitureManager;
class IGameServicesController;
class IGameSettings;
class IGenerator;
class IInputController;
class ILoadingScreen;
class ILocalizationController;
class IMeshBuilderUpdater;
class IMovingManager;
class INetRoot;
class INetworkContainer;
class IParticleManager;
class IPoolManager;
class IPromoManager;
class IRedstoneBlockHelper;
class IRedstoneManager;
class IRestApiClient;
class ISaveManager;
class ISetupMinigame;
class ISoundManager;
class ITileEntityManager;
class IUIManager;
class IUnlockProgress;
class IUserData;
class IVantorEvents;
class IWorld;
class ItemMeshBuilder;
class LightController;
class ObserverManager;
class PortalManager;
class PositionMarkerManager;
class PrefabManager;
class PressurePlateManager;
class QuadCoptersManager;
class ResourceManager;
class SeasonEventsController;
class SkinsManager;
class TripwireHookManager;
class UpgradeController;
class WeatherController;
class WorldCuller;
class WorldObjects;
class WorldsSizeCalc;

class IServiceLocator {
 public:
  static inline IServiceLocator* Instance = nullptr;  // the one of the running program

  virtual ~IServiceLocator() = default;

  // A phase has begun: all its services are there. Who comes later is called at once.
  Core::BufferedSignal InjectedMenu, InjectedGame{2048};
  // A phase ends: let go of its services.
  Core::Signal<> EjectedMenu, EjectedGame{2048};
  Core::Signal<> ApplicationClosed{32};

  bool GameInjected() const { return _isGameInjected.load(std::memory_order_acquire); }  // any thread
  bool MenuInjected() const { return _isMenuInjected.load(std::memory_order_acquire); }

  virtual void RegisterCommonComponents() {}
  virtual void RegisterMenuComponents(bool /*mock*/) {}
  virtual void RegisterGameComponents() {}
  virtual void ResetGameSettings() {}

  // The world to enter, or the one that is played. Everybody who keeps it for later shares it.
  virtual void SetGameData(std::shared_ptr<Quarvo::GameData> /*gameData*/) {}

  // Changes of the scene take several frames. While one is under way, further requests do nothing.
  virtual bool IsSwitching() const { return false; }  // true also while the program quits
  virtual void LoadGame() {}                          // from the menu into the world of GameData()
  virtual void LeaveWorldRequest() {}                 // asks what must be asked, saves, and goes back to the menu
  virtual void LoadMenu() {}                          // saves and goes back to the menu without a question
  virtual void RaiseGameSceneLoadingCancelled() {}    // the player gave up while a world was loading
  virtual void CleanAll() {}

  virtual bool InMultiplayerWorld() const { return false; }
  // The input of the local player. It is never null in the running game, and does nothing while there is no player.
  virtual IInputController* InputController() const { return nullptr; }

  // The blocks that circuits read where there is no world. The game has a world, and cannot make such blocks.
  virtual void InitTestTools() { throw std::logic_error("InitTestTools is not implemented"); }
  virtual IRedstoneBlockHelper* TestBlockHelper() const { return nullptr; }

  // --- As long as the program runs. GameData() is the world that SetGameData() was given last.
  Quarvo::IAdvertisingController* AdvertisingController() const { return _services.AdvertisingController; }
  Quarvo::IAnalyticsReporter* AnalyticsReporter() const { return _services.AnalyticsReporter; }
  Quarvo::IAssetBundleManager* AssetBundleManager() const { return _services.AssetBundleManager; }
  Quarvo::CoinsController* CoinsController() const { return _services.CoinsController; }
  Quarvo::ColoursDatabase* ColoursDatabase() const { return _services.ColoursDatabase; }
  Quarvo::DataCache* DataCache() const { return _services.DataCache; }
  Quarvo::GameData* GameData() const { return _services.GameData; }
  Quarvo::IGameServicesController* GameServicesController() const { return _services.GameServicesController; }
  Quarvo::IGameSettings* GameSettings() const { return _services.GameSettings; }
  Quarvo::ILoadingScreen* LoadingScreen() const { return _services.LoadingScreen; }
  Quarvo::ILocalizationController* LocalizationController() const { return _services.LocalizationController; }
  Quarvo::INetRoot* NetRoot() const { return _services.NetRoot; }
  Quarvo::INetworkContainer* Network() const { return _services.Network; }
  Quarvo::IPoolManager* PoolManager() const { return _services.PoolManager; }
  Quarvo::ResourceManager* ResourceManager() const { return _services.ResourceManager; }
  Quarvo::IRestApiClient* RestApiClient() const { return _services.RestApiClient; }
  Quarvo::ISaveManager* SaveManager() const { return _services.SaveManager; }
  Quarvo::SkinsManager* SkinsManager() const { return _services.SkinsManager; }
  Quarvo::ISoundManager* SoundsManager() const { return _services.SoundsManager; }
  Quarvo::IUIManager* UIManager() const { return _services.UIManager; }
  Quarvo::UpgradeController* UpgradeController() const { return _services.UpgradeController; }
  Quarvo::IUserData* UserData() const { return _services.UserData; }
  Quarvo::WorldObjects* WorldObjects() const { return _services.WorldObjects; }
  Quarvo::WorldsSizeCalc* WorldsSizeCalc() const { return _services.WorldsSizeCalc; }

  // --- While the menu is open
  Quarvo::IPromoManager* PromoManager() const { return _services.PromoManager; }

  // --- While a world is played; SetupMinigameManager() stays until the next one is entered
  Quarvo::IBeaconManager* BeaconManager() const { return _services.BeaconManager; }
  Quarvo::IBlueprintCameraController* BlueprintCamera() const { return _services.BlueprintCamera; }
  Quarvo::BlueprintManager* BlueprintManager() const { return _services.BlueprintManager; }
  Quarvo::IUnlockProgress* BlueprintsProgressController() const { return _services.BlueprintsProgressController; }
  Quarvo::CactusManager* CactusManager() const { return _services.CactusManager; }
  Quarvo::ConsoleController* ConsoleController() const { return _services.ConsoleController; }
  Quarvo::DayNightTimeManager* DayNightTime() const { return _services.DayNightTime; }
  Quarvo::IDropManager* DropManager() const { return _services.DropManager; }
  Quarvo::IEntityLifeCycleSystem* EntityLifeCycleSystem() const { return _services.EntityLifeCycleSystem; }
  Quarvo::EntityPools* EntityPools() const { return _services.EntityPools; }
  Quarvo::EventManager* EventManager() const { return _services.EventManager; }
  Quarvo::ExplosionManager* ExplosionManager() const { return _services.ExplosionManager; }
  Quarvo::FallingManager* FallingManager() const { return _services.FallingManager; }
  Quarvo::FeatureGeneratorManager* FeatureGenManager() const { return _services.FeatureGenManager; }
  Quarvo::FurnitureBundleManager* FurnitureBundleManager() const { return _services.FurnitureBundleManager; }
  Quarvo::IFurnitureManager* FurnitureManager() const { return _services.FurnitureManager; }
  Quarvo::GameCamerasManager* GameCamerasManager() const { return _services.GameCamerasManager; }
  Quarvo::IBuildManager* GeneralBuildManager() const { return _services.GeneralBuildManager; }
  Quarvo::IGenerator* Generator() const { return _services.Generator; }
  Quarvo::ItemMeshBuilder* ItemMeshBuilder() const { return _services.ItemMeshBuilder; }
  Quarvo::LightController* Light() const { return _services.Light; }
  Quarvo::IMeshBuilderUpdater* MeshUpdater() const { return _services.MeshUpdater; }
  Quarvo::IMovingManager* MovingManager() const { return _services.MovingManager; }
  Quarvo::ObserverManager* ObserverManager() const { return _services.ObserverManager; }
  Quarvo::IParticleManager* ParticleManager() const { return _services.ParticleManager; }
  Quarvo::PortalManager* PortalManager() const { return _services.PortalManager; }
  Quarvo::PositionMarkerManager* PositionMarkerManager() const { return _services.PositionMarkerManager; }
  Quarvo::PrefabManager* PrefabManager() const { return _services.PrefabManager; }
  Quarvo::PressurePlateManager* PressurePlateManager() const { return _services.PressurePlateManager; }
  Quarvo::QuadCoptersManager* QuadCoptersManager() const { return _services.QuadCoptersManager; }
  Quarvo::IRedstoneManager* RedstoneManager() const { return _services.RedstoneManager; }
  Quarvo::SeasonEventsController* SeasonEvents() const { return _services.SeasonEvents; }
  Quarvo::ISetupMinigame* SetupMinigameManager() const { return _services.SetupMinigameManager; }
  Quarvo::ITileEntityManager* TileEntityManager() const { return _services.TileEntityManager; }
  Quarvo::TripwireHookManager* TripwireHookManager() const { return _services.TripwireHookManager; }
  Quarvo::IVantorEvents* VantorEvents() const { return _services.VantorEvents; }
  Quarvo::WeatherController* WeatherController() const { return _services.WeatherController; }
  Quarvo::IWorld* World() const { return _services.World; }
  Quarvo::WorldCuller* WorldCuller() const { return _services.WorldCuller; }

  struct Services {  // in the same order
    Quarvo::IAdvertisingController* AdvertisingController = nullptr;
    Quarvo::IAnalyticsReporter* AnalyticsReporter = nullptr;
    Quarvo::IAssetBundleManager* AssetBundleManager = nullptr;
    Quarvo::CoinsController* CoinsController = nullptr;
    Quarvo::ColoursDatabase* ColoursDatabase = nullptr;
    Quarvo::DataCache* DataCache = nullptr;
    Quarvo::GameData* GameData = nullptr;
    Quarvo::IGameServicesController* GameServicesController = nullptr;
    Quarvo::IGameSettings* GameSettings = nullptr;
    Quarvo::ILoadingScreen* LoadingScreen = nullptr;
    Quarvo::ILocalizationController* LocalizationController = nullptr;
    Quarvo::INetRoot* NetRoot = nullptr;
    Quarvo::INetworkContainer* Network = nullptr;
    Quarvo::IPoolManager* PoolManager = nullptr;
    Quarvo::ResourceManager* ResourceManager = nullptr;
    Quarvo::IRestApiClient* RestApiClient = nullptr;
    Quarvo::ISaveManager* SaveManager = nullptr;
    Quarvo::SkinsManager* SkinsManager = nullptr;
    Quarvo::ISoundManager* SoundsManager = nullptr;
    Quarvo::IUIManager* UIManager = nullptr;
    Quarvo::UpgradeController* UpgradeController = nullptr;
    Quarvo::IUserData* UserData = nullptr;
    Quarvo::WorldObjects* WorldObjects = nullptr;
    Quarvo::WorldsSizeCalc* WorldsSizeCalc = nullptr;

    Quarvo::IPromoManager* PromoManager = nullptr;

    Quarvo::IBeaconManager* BeaconManager = nullptr;
    Quarvo::IBlueprintCameraController* BlueprintCamera = nullptr;
    Quarvo::BlueprintManager* BlueprintManager = nullptr;
    Quarvo::IUnlockProgress* BlueprintsProgressController = nullptr;
    Quarvo::CactusManager* CactusManager = nullptr;
    Quarvo::ConsoleController* ConsoleController = nullptr;
    Quarvo::DayNightTimeManager* DayNightTime = nullptr;
    Quarvo::IDropManager* DropManager = nullptr;
    Quarvo::IEntityLifeCycleSystem* EntityLifeCycleSystem = nullptr;
    Quarvo::EntityPools* EntityPools = nullptr;
    Quarvo::EventManager* EventManager = nullptr;
    Quarvo::ExplosionManager* ExplosionManager = nullptr;
    Quarvo::FallingManager* FallingManager = nullptr;
    Quarvo::FeatureGeneratorManager* FeatureGenManager = nullptr;
    Quarvo::FurnitureBundleManager* FurnitureBundleManager = nullptr;
    Quarvo::IFurnitureManager* FurnitureManager = nullptr;
    Quarvo::GameCamerasManager* GameCamerasManager = nullptr;
    Quarvo::IBuildManager* GeneralBuildManager = nullptr;
    Quarvo::IGenerator* Generator = nullptr;
    Quarvo::ItemMeshBuilder* ItemMeshBuilder = nullptr;
    Quarvo::LightController* Light = nullptr;
    Quarvo::IMeshBuilderUpdater* MeshUpdater = nullptr;
    Quarvo::IMovingManager* MovingManager = nullptr;
    Quarvo::ObserverManager* ObserverManager = nullptr;
    Quarvo::IParticleManager* ParticleManager = nullptr;
    Quarvo::PortalManager* PortalManager = nullptr;
    Quarvo::PositionMarkerManager* PositionMarkerManager = nullptr;
    Quarvo::PrefabManager* PrefabManager = nullptr;
    Quarvo::PressurePlateManager* PressurePlateManager = nullptr;
    Quarvo::QuadCoptersManager* QuadCoptersManager = nullptr;
    Quarvo::IRedstoneManager* RedstoneManager = nullptr;
    Quarvo::SeasonEventsController* SeasonEvents = nullptr;
    Quarvo::ISetupMinigame* SetupMinigameManager = nullptr;
    Quarvo::ITileEntityManager* TileEntityManager = nullptr;
    Quarvo::TripwireHookManager* TripwireHookManager = nullptr;
    Quarvo::IVantorEvents* VantorEvents = nullptr;
    Quarvo::WeatherController* WeatherController = nullptr;
    Quarvo::IWorld* World = nullptr;
    Quarvo::WorldCuller* WorldCuller = nullptr;
  };

 protected:
  Services _services;
  std::atomic<bool> _isMenuInjected = false, _isGameInjected = false;
};

}  // namespace Qel::Quarvo
