// The one implementation of IGameSettings; see there. Keeps the values in the preferences.
#pragma once

#include <atomic>

#include "shell/settings/PrefsWrapper.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;
class PrefsManager;
template <class T>
class PrefComponent;

class GameSettings final : public IGameSettings {
 public:
  static constexpr float MAX_NIGHT_LIGHT = 1;     // the brightest setting
  static constexpr float MIN_CONTROLS_SIZE = 50;  // percent

  explicit GameSettings(IServiceLocator& container);

  // While lessons are given: always day, peaceful, the buttons of the right-handed. Nothing of it is stored.
  void SetSimplified(bool value);
  // Back to a first start. On purpose it keeps the chosen skins, ShowHands, SplitControls, BuildMode and what is set
  // for the quadcopter, and a chat that is locked by a password or by the player's age.
  void Reset() override;

  bool AlwaysDay() const override;  // of the loaded world, while there is one
  bool AlwaysNight() const override { return _isAlwaysNight; }
  bool AutoJump() const override;
  bool Bobbing() const override;
  bool BlockDestructionIndicator() const override;
  int CamType() const override;
  bool CinematographicCameraMode() const override { return _isCinematographic; }
  float ControlsSize() const override;
  LevelDifficulty Difficulty() const override;  // a guest has that of his host
  float FieldOfView() const override;
  bool FPSIndicator() const override;
  bool FPS60Enabled() const override { return _isFps60; }
  int MaxFps() const override;
  int Gender() const override;
  bool InversionY() const override;
  bool LeftHand() const override;
  bool ShowHands() const override;
  bool SplitControls() const override;
  int MaxBlueprintSizeXZ() const override { return _maxBlueprintSizeXZ.GetValue(); }
  int MaxBlueprintSizeY() const override { return _maxBlueprintSizeY.GetValue(); }
  int MinRenderDistance() const override { return _minRenderDistance; }
  int MaxWorldSize() const override { return _maxWorldSize; }
  DevicePerformance Performance() const override { return _performance; }
  int RenderDistance() const override { return _renderDistance; }
  float Brightness() const override;
  float Sensivity() const override;
  int SpawnAnimalOnGen() const override { return _spawnAnimalOnGen.GetValue(); }
  int SpawnAnimalOnGenNether() const override { return _spawnAnimalOnGenNether.GetValue(); }
  bool ItemDurability() const override;
  bool UseJoystick() const override;
  float SoundVolume() const override;
  float MusicVolume() const override;
  bool ChatStatus() const override;
  int BuildMode() const override;
  bool DebugProfiler() const override { return _isProfiling; }
  bool CreativeInventoryInSurvival() const override { return _isCreativeInventoryInSurvival; }
  float QuadCopterFlyDistance() const override;
  bool QuadCopterBuildWorld() const override;
  int GetSavedSkinId(int gender) const override;

  void SetAlwaysDay(bool value) override;
  void SetAlwaysNight(bool value) override;
  void SetAutoJump(bool value) override;
  void SetBobbing(bool value) override;
  void SetBlockDestructionIndicator(bool value) override;
  void SetCamType(int value) override;
  void SetCinematographicCameraMode(bool value) override;
  void SetControlsSize(float value) override;
  void SetDifficulty(LevelDifficulty value) override;
  void SetFieldOfView(float value) override;
  void SetFPSIndicator(bool value) override;
  void SetFPS60Enabled(bool value) override;
  void SetGender(int value) override;
  void SetInversionY(bool value) override;
  void SetLeftHand(bool value) override;
  void SetShowHands(bool value) override;
  void SetSplitControls(bool value) override;
  void SetMinRenderDistance(int value) override { _minRenderDistance = value; }
  void SetMaxWorldSize(int value) override;
  void SetPerformance(DevicePerformance value) override;
  void SetRenderDistance(int value) override;
  void SetBrightness(float value) override;
  void SetSensivity(float value) override;
  void SetItemDurability(bool value) override;
  void SetUseJoystick(bool value) override;
  void SetSoundVolume(float value) override;
  void SetMusicVolume(float value) override;
  void SetChatStatus(bool value) override;
  void SetBuildMode(int value) override;
  void SetDebugProfiler(bool value) override;
  void SetCreativeInventoryInSurvival(bool value) override;
  void SetQuadCopterFlyDistance(float value) override;
  void SetQuadCopterBuildWorld(bool value) override;
  void SetSavedSkinId(int gender, int id) override;

  // Tell those who follow SettingsChanged.
  void OnSpawnAnimalGenChanceChanged(int value) { SettingsChanged.Raise(SettingsType::SpawnAnimalOnGenChance, value); }
  void OnSpawnAnimalGenChanceNetherChanged(int value) {
    SettingsChanged.Raise(SettingsType::SpawnAnimalOnGenChanceNether, value);
  }
  void OnMaxBlueprintSizeYChanged(int value) { SettingsChanged.Raise(SettingsType::MaxBlueprintSizeY, value); }
  void OnMaxBlueprintSizeXZChanged(int value) { SettingsChanged.Raise(SettingsType::MaxBlueprintSizeXZ, value); }

  void OnPerformanceChange(DevicePerformance performance);  // chooses the render distances for such a device
  int CalculateRenderDistance(int value) const;             // what SetRenderDistance makes of it
  // Sets the render distance for this run only, whatever the device can bear.
  void UseRenderDistance(int value);

  Engine::Event<int> OnControllerChange;  // raised by nobody: the controller is chosen by UseJoystick
  // Places to follow the settings from while looking for a fault. Nothing does in a finished game.
  void DebugSubscription() {}
  void DebugUnsubscription() {}

 private:
  void Begin();  // as at the start of the program
  const GameData* LoadedWorld() const;
  bool IsGuest() const;
  void TellGuests();
  void ChangeRenderDistance(int value);

  IServiceLocator& _container;
  PrefsManager& _prefs;
  const PrefsWrapper<int> _spawnAnimalOnGen, _spawnAnimalOnGenNether, _maxBlueprintSizeY, _maxBlueprintSizeXZ;
  std::atomic<DevicePerformance> _performance = DevicePerformance::Low;
  std::atomic<int> _maxFps = 0;
  std::atomic<int> _minRenderDistance = 0, _maxWorldSize = 0, _renderDistance = 0;  // columns
  std::atomic<LevelDifficulty> _hostDifficulty = LevelDifficulty::Easy;
  std::atomic<bool> _isSimplified = false;
  std::atomic<bool> _isFps60 = false, _isAlwaysNight = false, _isCinematographic = false;
  std::atomic<bool> _isProfiling = false, _isCreativeInventoryInSurvival = false;
};

}  // namespace Qel::Quarvo
