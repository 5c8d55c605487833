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
class CraftManager;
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
class QuestsJournal;
class ResourceManager;
class SeasonEventsController;
class SkinsManager;
class SleepManager;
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

  Quarvo::INetworkContainer* Network() const { return _services.Network; }
  Quarvo::IGenerator* Generator() const { return _services.Generator; }
  Quarvo::IWorld* World() const { return _services.World; }
  Quarvo::FeatureGeneratorManager* FeatureGenManager() const { return _services.FeatureGenManager; }
  Quarvo::ResourceManager* ResourceManager() const { return _services.ResourceManager; }
  Quarvo::PrefabManager* PrefabManager() const { return _services.PrefabManager; }
  Quarvo::EventManager* EventManager() const { return _services.EventManager; }
  Quarvo::IVantorEvents* VantorEvents() const { return _services.VantorEvents; }
  Quarvo::ISaveManager* SaveManager() const { return _services.SaveManager; }
  Quarvo::GameData* GameData() const { return _services.GameData; }
  Quarvo::IPoolManager* PoolManager() const { return _services.PoolManager; }
  Quarvo::IGameSettings* GameSettings() const { return _services.GameSettings; }
  Quarvo::ISoundManager* SoundsManager() const { return _services.SoundsManager; }
  Quarvo::DayNightTimeManager* DayNightTime() const { return _services.DayNightTime; }
  Quarvo::ItemMeshBuilder* ItemMeshBuilder() const { return _services.ItemMeshBuilder; }
  Quarvo::LightController* Light() const { return _services.Light; }
  Quarvo::IDropManager* DropManager() const { return _services.DropManager; }
  Quarvo::ExplosionManager* ExplosionManager() const { return _services.ExplosionManager; }
  Quarvo::WeatherController* WeatherController() const { return _services.WeatherController; }
  Quarvo::EntityPools* EntityPools() const { return _services.EntityPools; }
  Quarvo::IEntityLifeCycleSystem* EntityLifeCycleSystem() const { return _services.EntityLifeCycleSystem; }
  Quarvo::IBuildManager* GeneralBuildManager() const { return _services.GeneralBuildManager; }
  Quarvo::CoinsController* CoinsController() const { return _services.CoinsController; }
  Quarvo::PositionMarkerManager* PositionMarkerManager() const { return _services.PositionMarkerManager; }
  Quarvo::PortalManager* PortalManager() const { return _services.PortalManager; }
  Quarvo::IRedstoneManager* RedstoneManager() const { return _services.RedstoneManager; }
  Quarvo::WorldObjects* WorldObjects() const { return _services.WorldObjects; }
  Quarvo::ITileEntityManager* TileEntityManager() const { return _services.TileEntityManager; }
  Quarvo::ObserverManager* ObserverManager() const { return _services.ObserverManager; }
  Quarvo::TripwireHookManager* TripwireHookManager() const { return _services.TripwireHookManager; }
  Quarvo::IParticleManager* ParticleManager() const { return _services.ParticleManager; }
  Quarvo::IMovingManager* MovingManager() const { return _services.MovingManager; }
  Quarvo::PressurePlateManager* PressurePlateManager() const { return _services.PressurePlateManager; }
  Quarvo::BlueprintManager* BlueprintManager() const { return _services.BlueprintManager; }
  Quarvo::QuadCoptersManager* QuadCoptersManager() const { return _services.QuadCoptersManager; }
  Quarvo::IFurnitureManager* FurnitureManager() const { return _services.FurnitureManager; }
  Quarvo::ISetupMinigame* SetupMinigameManager() const { return _services.SetupMinigameManager; }
  Quarvo::GameCamerasManager* GameCamerasManager() const { return _services.GameCamerasManager; }
  Quarvo::IPromoManager* PromoManager() const { return _services.PromoManager; }
  Quarvo::DataCache* DataCache() const { return _services.DataCache; }
  Quarvo::WorldsSizeCalc* WorldsSizeCalc() const { return _services.WorldsSizeCalc; }
  Quarvo::IMeshBuilderUpdater* MeshUpdater() const { return _services.MeshUpdater; }
  Quarvo::IUnlockProgress* BlueprintsProgressController() const { return _services.BlueprintsProgressController; }
  Quarvo::ILocalizationController* LocalizationController() const { return _services.LocalizationController; }
  Quarvo::SkinsManager* SkinsManager() const { return _services.SkinsManager; }
  Quarvo::ConsoleController* ConsoleController() const { return _services.ConsoleController; }
  Quarvo::SeasonEventsController* SeasonEvents() const { return _services.SeasonEvents; }
  Quarvo::WorldCuller* WorldCuller() const { return _services.WorldCuller; }
  Quarvo::ColoursDatabase* ColoursDatabase() const { return _services.ColoursDatabase; }
  Quarvo::IBlueprintCameraController* BlueprintCamera() const { return _services.BlueprintCamera; }
  Quarvo::UpgradeController* UpgradeController() const { return _services.UpgradeController; }
  Quarvo::FurnitureBundleManager* FurnitureBundleManager() const { return _services.FurnitureBundleManager; }
  Quarvo::IBeaconManager* BeaconManager() const { return _services.BeaconManager; }
  Quarvo::CactusManager* CactusManager() const { return _services.CactusManager; }
  Quarvo::ILoadingScreen* LoadingScreen() const { return _services.LoadingScreen; }
  Quarvo::IUIManager* UIManager() const { return _services.UIManager; }
  Quarvo::IAdvertisingController* AdvertisingController() const { return _services.AdvertisingController; }
  Quarvo::IAnalyticsReporter* AnalyticsReporter() const { return _services.AnalyticsReporter; }
  Quarvo::IAssetBundleManager* AssetBundleManager() const { return _services.AssetBundleManager; }
  Quarvo::IGameServicesController* GameServicesController() const { return _services.GameServicesController; }
  Quarvo::INetRoot* NetRoot() const { return _services.NetRoot; }
  Quarvo::IRestApiClient* RestApiClient() const { return _services.RestApiClient; }
  Quarvo::IUserData* UserData() const { return _services.UserData; }
  Quarvo::CraftManager* CraftManager() const { return _services.CraftManager; }
  Quarvo::QuestsJournal* QuestsJournal() const { return _services.QuestsJournal; }
  Quarvo::SleepManager* SleepManager() const { return _services.SleepManager; }
  Quarvo::FallingManager* FallingManager() const { return _services.FallingManager; }

  struct Services {
    Quarvo::INetworkContainer* Network = nullptr;
    Quarvo::IGenerator* Generator = nullptr;
    Quarvo::IWorld* World = nullptr;
    Quarvo::FeatureGeneratorManager* FeatureGenManager = nullptr;
    Quarvo::ResourceManager* ResourceManager = nullptr;
    Quarvo::PrefabManager* PrefabManager = nullptr;
    Quarvo::EventManager* EventManager = nullptr;
    Quarvo::IVantorEvents* VantorEvents = nullptr;
    Quarvo::ISaveManager* SaveManager = nullptr;
    Quarvo::GameData* GameData = nullptr;
    Quarvo::IPoolManager* PoolManager = nullptr;
    Quarvo::IGameSettings* GameSettings = nullptr;
    Quarvo::ISoundManager* SoundsManager = nullptr;
    Quarvo::DayNightTimeManager* DayNightTime = nullptr;
    Quarvo::ItemMeshBuilder* ItemMeshBuilder = nullptr;
    Quarvo::LightController* Light = nullptr;
    Quarvo::IDropManager* DropManager = nullptr;
    Quarvo::ExplosionManager* ExplosionManager = nullptr;
    Quarvo::WeatherController* WeatherController = nullptr;
    Quarvo::EntityPools* EntityPools = nullptr;
    Quarvo::IEntityLifeCycleSystem* EntityLifeCycleSystem = nullptr;
    Quarvo::IBuildManager* GeneralBuildManager = nullptr;
    Quarvo::CoinsController* CoinsController = nullptr;
    Quarvo::PositionMarkerManager* PositionMarkerManager = nullptr;
    Quarvo::PortalManager* PortalManager = nullptr;
    Quarvo::IRedstoneManager* RedstoneManager = nullptr;
    Quarvo::WorldObjects* WorldObjects = nullptr;
    Quarvo::ITileEntityManager* TileEntityManager = nullptr;
    Quarvo::ObserverManager* ObserverManager = nullptr;
    Quarvo::TripwireHookManager* TripwireHookManager = nullptr;
    Quarvo::IParticleManager* ParticleManager = nullptr;
    Quarvo::IMovingManager* MovingManager = nullptr;
    Quarvo::PressurePlateManager* PressurePlateManager = nullptr;
    Quarvo::BlueprintManager* BlueprintManager = nullptr;
    Quarvo::QuadCoptersManager* QuadCoptersManager = nullptr;
    Quarvo::IFurnitureManager* FurnitureManager = nullptr;
    Quarvo::ISetupMinigame* SetupMinigameManager = nullptr;
    Quarvo::GameCamerasManager* GameCamerasManager = nullptr;
    Quarvo::IPromoManager* PromoManager = nullptr;
    Quarvo::DataCache* DataCache = nullptr;
    Quarvo::WorldsSizeCalc* WorldsSizeCalc = nullptr;
    Quarvo::IMeshBuilderUpdater* MeshUpdater = nullptr;
    Quarvo::IUnlockProgress* BlueprintsProgressController = nullptr;
    Quarvo::ILocalizationController* LocalizationController = nullptr;
    Quarvo::SkinsManager* SkinsManager = nullptr;
    Quarvo::ConsoleController* ConsoleController = nullptr;
    Quarvo::SeasonEventsController* SeasonEvents = nullptr;
    Quarvo::WorldCuller* WorldCuller = nullptr;
    Quarvo::ColoursDatabase* ColoursDatabase = nullptr;
    Quarvo::IBlueprintCameraController* BlueprintCamera = nullptr;
    Quarvo::UpgradeController* UpgradeController = nullptr;
    Quarvo::FurnitureBundleManager* FurnitureBundleManager = nullptr;
    Quarvo::IBeaconManager* BeaconManager = nullptr;
    Quarvo::CactusManager* CactusManager = nullptr;
    Quarvo::ILoadingScreen* LoadingScreen = nullptr;
    Quarvo::IUIManager* UIManager = nullptr;
    Quarvo::IAdvertisingController* AdvertisingController = nullptr;
    Quarvo::IAnalyticsReporter* AnalyticsReporter = nullptr;
    Quarvo::IAssetBundleManager* AssetBundleManager = nullptr;
    Quarvo::IGameServicesController* GameServicesController = nullptr;
    Quarvo::INetRoot* NetRoot = nullptr;
    Quarvo::IRestApiClient* RestApiClient = nullptr;
    Quarvo::IUserData* UserData = nullptr;
    Quarvo::CraftManager* CraftManager = nullptr;
    Quarvo::QuestsJournal* QuestsJournal = nullptr;
    Quarvo::SleepManager* SleepManager = nullptr;
    Quarvo::FallingManager* FallingManager = nullptr;
  };

 protected:
  Services _services;
  std::atomic<bool> _isMenuInjected = false, _isGameInjected = false;
};

}  // namespace Qel::Quarvo
