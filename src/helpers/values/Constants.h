// Numbers and names that several folders share. What belongs to one kind of block, item or creature stands in its row.
#pragma once

#include <string_view>

#include "kitlo/enums/AccountTypes.h"
#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/Direction.h"

namespace Qel::Quarvo::Constants {

// --- World and player; in blocks
inline constexpr int MAX_AVAILABLE_HEIGHT = 126, MaxHeight = 120, DigDistance = 6, DigDistanceCreative = 12;
inline constexpr float FogHeightShare = 0.4f;  // the share of heights that counts as distance in fog, in open air

// --- Items and projectiles; speeds in blocks a second
inline constexpr int RocketColors = 17;  // 0 has none, then the dyes
inline constexpr float PLAYER_PROJECTILE_SPEED = 67.5f, SPLASH_POTION_PROJECTILE_SPEED = 30.0f,
                       ENDER_PEARL_SPEED = 25.0f, FENWHISTLE_MAX_SPEED = 15.0f;

// --- Blueprints and furniture
inline constexpr int MaxFurnitureComplexity = 300, MaxFurnitureBoxSize = 16, FurnitureInfoSaveVersion = 2;
inline constexpr float BlueprintAnchorDistance = 25.0f;

// --- Screens and effects
inline constexpr int MinFlyingCoinsAmount = 15, MaxFlyingCoinsAmount = 50;
inline constexpr float BeaconBeamMeshRotationSpeed = 25.0f;

// --- Scenes and files
inline constexpr std::string_view SCENE_START = "Start";
inline constexpr std::string_view SCENE_MENU = "Menu";
inline constexpr std::string_view SCENE_MAIN = "Main";
inline constexpr std::string_view PlayTestUtilsInputDir = "PlayTestInput";
inline constexpr int WorldScreenshotWidth = 640, WorldScreenshotHeight = 480;

// --- The build. It follows the edition for Android wherever editions differ
inline constexpr std::string_view ProtocolVersion = "5.1.3";
inline constexpr std::string_view GAME_NAME = "Ulbran";
inline constexpr CloneId CLONE = CloneId::Ulbran;
inline constexpr Provider PROVIDER = Provider::Google;
inline constexpr bool VantorIOS = false;

// --- Columns that may be built and unloaded at the same time, as factors, by class of the device
inline constexpr float MaxCreateChunkTaskMulHigh = 3.0f, MaxDestroyChunkTaskMulHigh = 4.0f,
                       MaxCreateChunkTaskMulMedium = 2.0f, MaxDestroyChunkTaskMulMedium = 3.0f,
                       MaxCreateChunkTaskMulLow = 1.0f, MaxDestroyChunkTaskMulLow = 1.5f;

// --- Render distance in columns, by class of the device
struct RenderDistanceRange {
  int Default, Min, Max;
};
constexpr RenderDistanceRange RenderDistanceOf(DevicePerformance performance, bool isIOS = VantorIOS) {
  constexpr RenderDistanceRange ANDROID_RANGES[] = {{9, 9, 11}, {9, 9, 11}, {11, 11, 15}, {17, 11, 25}},
                                IOS_RANGES[] = {{9, 9, 9}, {9, 9, 11}, {11, 11, 17}, {17, 11, 19}};
  return (isIOS ? IOS_RANGES : ANDROID_RANGES)[static_cast<int>(performance) + 1];
}

// --- Read by no code: whoever changes one of these changes nothing, because the values in force stand where they are
// used. One that gets a reader moves up.

// World geometry
inline constexpr int CHUNK_SIZE_Y_BITS = 3, CHUNKLET_SIZE_X_BITS = 4, CHUNKLET_SIZE_Y_BITS = 4,
                     CHUNKLET_SIZE_Z_BITS = 4, MaxWorldHeight = 128, BlockWidthHeight = 16, MaxWaterDepth = 8,
                     MaxLavaDepth = 4, BiomeSize = 8, BiomeSizeX = 128, BiomeSizeZ = 128, BiomeIdOffset = 16,
                     BiomeMapVersion = 3, SpawnSizeX = 2048, SpawnSizeZ = 2048, MinHeight = 35, MinHeightReverse = 15,
                     MaxHeightReverse = 100, CLOUD_SIZE = 8;
inline constexpr float TileSize = 0.03125f, TexCrc = 0.0001f;
inline constexpr Direction DEFAULT_DIRECTION = Direction::South;

// Climate
inline constexpr int MinTemperature = 0, MaxTemperature = 100, MinHumidity = 0, MaxHumidity = 100,
                     MaxColdTemperature = 36, FreezingTemperature = 26, MeltingTemperature = 47,
                     MaxRainTemperature = 95;

// Light and time; periods in ticks
inline constexpr int MaxLightLevels = 8, MaxSkyLight = 15, MaxRedstonePower = 15, DAY_DURATION = 24000,
                     ChildPeriod = 24000;
inline constexpr float TopBright = 1.0f, EastWestBright = 0.8f, NorthSouthBright = 0.6f, BottomBright = 0.5f;

// Player
inline constexpr int MaxHealth = 20, MaxHunger = 20, MaxArmor = 20, MaxOxygen = 20, HotbarSize = 8, ArmorCount = 5,
                     BACKPACK_SIZE = 36, CreativeBackpackMinSize = 40, MeleeAttackDistance = 5,
                     MeleeAttackDistanceCreative = 7, DAMAGE_IMMUNITY_TIME = 10, PICK_UP_DISTANCE = 5,
                     STACK_DISTANCE = 1, ValidAge = 12;
inline constexpr float MaxExhaustion = 4.0f;

// Containers and mechanisms
inline constexpr int CHEST_SIZE = 27, DROPPER_SIZE = 9, DISPENSER_SIZE = 9, HOPPER_SIZE = 5, HOPPER_DELAY = 8,
                     PISTON_POWER = 12, PISTON_VELOCITY = 8, FALLING_VELOCITY = 10, COBWEB_SLOW_DOWN_COEF = 20;

// Items and projectiles; life time in ticks, speeds in blocks a second
inline constexpr int ItemLifeTime = 6000, ItemSerializerVersion = 2, TRIDENT_LOYALTY_VELOCITY = 15;
inline constexpr float FishingItemMoveSpeed = 12.0f, ARROW_PROJECTILE_SPEED = 30.0f, FISHING_PROJECTILE_SPEED = 60.0f;

// Creatures and spawning; distances in blocks
inline constexpr int ENTITY_POOL_START_SIZE = 20, ENTITY_POOL_MAX_SIZE = 0, SpawnFreeDistance = 24,
                     HostileMobsMaxLightLevelToSpawn = 7, AnimalsMinLightLevelToSpawn = 9, DelayedDespawnTime = 600,
                     DelayedDespawnChance = 800, HostileMobSpawnDelay = 1, AnimalSpawnDelay = 400, FishSpawnDelay = 1,
                     MaxEntityCullDistance = 80, MaxEvolutionDistance = 5, DisposeProtectionTime = 20,
                     DisposeEntityGoWhenLostTimeout = 5;
inline constexpr bool SpawnFishEnabled = false;
inline constexpr float ImmidiateDespawnDistanceRatio = 0.45f, DelayedDespawnDistance = 32.0f,
                       HorseJumpChargeSpeed = 2.5f, HorseJumpDischargeSpeed = 0.5f, HorseJumpFailedChargeValue = 0.75f,
                       EnderManDelayBeforeUpdateBlock = 1.1f, SheepEatGrassDuration = 1.1f;

// Blueprints and furniture
inline constexpr int MaxBlueprintSizeXZ = 32, MaxBlueprintSizeY = 32, UnlockBlueprintPrice = 200,
                     BlueprintPreviewTextureSize = 512, MaxPregeneratedBlueprintsRequestCountSize = 50,
                     MaxFurnitureVertices = 50000, MinimumFurnitureBundleSize = 1, MaximumFurnitureBundleSize = 8;
inline constexpr float BlueprintAutoUnlockTimeout = 2.0f, FlyingAroundBlueprintAnimationTime = 10.0f,
                       FURNITURE_ITEM_HOLD_TIME = 1.0f, LikeFurniturePackDialogShowUpDelaySeconds = 2.0f;
inline constexpr bool LayeredBlueprintPreview = false, AllowMultipleCopiesForSharedBlueprints = false,
                      AllowMultipleCopiesForSharedWorlds = true;

// Input and UI
inline constexpr float INPUT_TIME_HELDDOWN_THRESHOLD = 0.25f, MinLongTapDuration = 1.0f,
                       ITEM_VIEWER_MIN_HOLD_TIME = 0.25f, ITEM_VIEWER_MAX_HOLD_TIME = 1.0f, HOLD_TIME_HOTBAR = 1.0f,
                       LoadingScreenExitButtonActivateTimeout = 1.0f;
inline constexpr int UI_LAYER = 32, PLAYER_LAYER = 8, HAND_LAYER = 29;
inline constexpr bool PanningEnabled = false, ScreenSpaceCameraEnabled = false, TrySwitchMaskForIOS = true,
                      BUY_COINS_PANEL_IS_DISABLED = false, DoesMusicVolumeDependOnSoundVolume = true,
                      DirrectionalSwiming = true;

// Scenes and files
inline constexpr std::string_view SCENE_GAME_UI_PREFAB = "GameUI";
inline constexpr std::string_view SCENE_MAIN_MENU_PREFAB = "MainMenu";
inline constexpr std::string_view PreviewIconName = "icon.png";
inline constexpr std::string_view PreviewIconNameJpg = "icon.jpg";
inline constexpr std::string_view PerformanceAfterTests = "PerformanceAfterTests";
inline constexpr int MAX_TEST_DURATION_INTEGR = 120000;

// Rendering and performance
inline constexpr int MaxFPSHigh = 60, MaxFPSMedium = 60, MaxFPSLow = 60, MaxFPSExtraLow = 60, MinFarClipPlane = 160,
                     DebugMaxRender = 43, RenderDistanceOffsetForUi = 2,
                     RenderDistanceAdditionalOffsetForGameSettingsWindowOnly = 2,
                     PredictedPlayerPositionForwardOffsetLow = 0, PredictedPlayerPositionForwardOffsetMedium = 1,
                     PredictedPlayerPositionForwardOffsetHigh = 2, PredictedMinRenderLow = 9,
                     PredictedMinRenderMedium = 13, SlopeSpecialCount = 35, PoolBaseMaxUnusedObjectsCount = 32,
                     CHUNK_BUILD_MESSAGE_ID = 1001, CHUNK_REMOVE_MESSAGE_ID = 1001;
inline constexpr float LowRenderDistanceFactor = 0.35f, CloudsDistanceMultiplier = 2.0f;
inline constexpr bool ChunckletRenderCulling = true, HIGH_QUALITY_TEXTURE = true;

// Network, content and build; seconds, except the uninterrupted download time, which is ms
inline constexpr bool IS_SINGLEPLAYER = true, IS_SURVIVAL_ENABLED = true,
                      EditorBlueprintPreviewScreenshotControlEnabled = true, EnableIconeCacheWeakRef = false,
                      DetectWrongExtraData = false, PossibleDangerousExperimentalFeature = true;
inline constexpr float SearchTimeoutSeconds = 5.0f, PregenControllerHeaderDownloadTimeout = 5.0f,
                       PregenControllerDataDownloadTimeout = 30.0f;
inline constexpr int WebClientWrapperMinUnterruptedDownloadTime = 100, SimultiniousWebClientsDownloadsAllowed = 10,
                     ANDROID_API_LEVEL_VERSION_9 = 28;
inline constexpr double Bytes2Megabytes = 1.0 / 1048576;

// Switches of the build. This one follows the edition for Android wherever editions differ
inline constexpr bool VantorAndroid = true, VantorEditor = false, MainThreadOnly = false,
                      PauseThreadPoolsOnApplicationPause = true, LightIsDisabled = false;

// Salts of digests
inline constexpr std::string_view DigestTypeMapSalt = "q7#Lm2vR!x9Tz4K", DigestNameSalt = "V8&tb6Wn$p3Yk+e";

// Numbers and sizes
inline constexpr float Sqrt2 = 1.4142135f;
inline constexpr int MinWorldSize = 3, MaxWorldSize = 13;

}  // namespace Qel::Quarvo::Constants
