// The settings that the player has chosen. The game's own settings check, store and announce every change; this base
// answers like a first start on a fast device and keeps nothing, so that a test overrides only what it is about. Any
// thread may read; the main thread sets.
#pragma once

#include "engine/base/Event.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

// The whole numbers that developers tune.
enum class SettingsType {
  // The numbers are written out, so a name put in between does not shift the others. GameSettings
  // raises SettingsChanged with one of these and the new number.
  SpawnAnimalOnGenChance = 0,
  SpawnAnimalOnGenChanceNether = 1,
  MaxBlueprintSizeY = 2,
  MaxBlueprintSizeXZ = 3
};

// No getter is pure, so a derived class that leaves one out still compiles and gives the answer
// written here. The setters of this base have empty bodies: after SetGender(2), its Gender() is
// still 1.
class IGameSettings {
 public:
  // Virtual, so that settings deleted through a pointer to this base run the destructor of the
  // derived class too.
  virtual ~IGameSettings() = default;

  virtual void Reset() {}

  virtual bool AlwaysDay() const { return false; }
  virtual bool AlwaysNight() const { return false; }
  virtual bool AutoJump() const { return true; }
  virtual bool Bobbing() const { return true; }
  virtual bool BlockDestructionIndicator() const { return true; }
  virtual int CamType() const { return 0; }
  virtual bool CinematographicCameraMode() const { return false; }
  // In percent; GameSettings names 50 as the smallest size.
  virtual float ControlsSize() const { return 75; }
  virtual LevelDifficulty Difficulty() const { return LevelDifficulty::Easy; }
  virtual float FieldOfView() const { return 60; }
  virtual bool FPSIndicator() const { return false; }
  virtual bool FPS60Enabled() const { return true; }
  virtual int Gender() const { return 1; }
  virtual bool InversionY() const { return false; }
  virtual bool LeftHand() const { return false; }
  virtual bool ShowHands() const { return true; }
  virtual bool SplitControls() const { return false; }
  virtual int MaxBlueprintSizeXZ() const { return 32; }
  virtual int MaxBlueprintSizeY() const { return 32; }
  // Counted in columns, like MaxWorldSize and RenderDistance. The three answers fit together, with
  // 17 between 9 and 25; a test that overrides one of them may have to move the others as well.
  virtual int MinRenderDistance() const { return 9; }
  virtual int MaxWorldSize() const { return 25; }
  virtual DevicePerformance Performance() const { return DevicePerformance::High; }
  virtual int RenderDistance() const { return 17; }
  virtual float Brightness() const { return 0; }
  virtual float Sensivity() const { return 0.5f; }
  virtual int SpawnAnimalOnGen() const { return 10; }
  virtual int SpawnAnimalOnGenNether() const { return 10; }
  virtual bool ItemDurability() const { return true; }
  virtual bool UseJoystick() const { return false; }
  virtual float SoundVolume() const { return 1; }
  virtual float MusicVolume() const { return 0.5f; }
  virtual bool ChatStatus() const { return true; }
  virtual int BuildMode() const { return 0; }
  virtual bool DebugProfiler() const { return false; }
  virtual bool CreativeInventoryInSurvival() const { return false; }
  virtual float QuadCopterFlyDistance() const { return 1; }
  virtual bool QuadCopterBuildWorld() const { return false; }
  // Derived from RenderDistance(), so a test that overrides only that one gets a matching answer
  // here.
  virtual int EnteredRenderDistance() const { return RenderDistance(); }  // at the start of this run
  // Not virtual: it passes on whatever Performance() gives, so the two cannot disagree. Override
  // Performance().
  DevicePerformance GetPerformance() const { return Performance(); }
  virtual int GetSavedSkinId(int /*gender*/) const { return 0; }
  // Makes two virtual calls, the gender first and then the skin kept for it. With the answers of
  // this base that is GetSavedSkinId(1), which gives 0.
  int GetSavedSkinIdForCurGender() const { return GetSavedSkinId(Gender()); }

  // None of these empty setters raises an event. A test that needs one must raise it itself or
  // override the setter.
  virtual void SetAlwaysDay(bool) {}
  virtual void SetAlwaysNight(bool) {}
  virtual void SetAutoJump(bool) {}
  virtual void SetBobbing(bool) {}
  virtual void SetBlockDestructionIndicator(bool) {}
  virtual void SetCamType(int) {}
  virtual void SetCinematographicCameraMode(bool) {}
  virtual void SetControlsSize(float) {}
  virtual void SetDifficulty(LevelDifficulty) {}
  virtual void SetFieldOfView(float) {}
  virtual void SetFPSIndicator(bool) {}
  virtual void SetFPS60Enabled(bool) {}
  virtual void SetGender(int) {}
  virtual void SetInversionY(bool) {}
  virtual void SetLeftHand(bool) {}
  virtual void SetShowHands(bool) {}
  virtual void SetSplitControls(bool) {}
  virtual void SetMaxBlueprintSizeXZ(int) {}
  virtual void SetMaxBlueprintSizeY(int) {}
  virtual void SetMinRenderDistance(int) {}
  virtual void SetMaxWorldSize(int) {}
  virtual void SetPerformance(DevicePerformance) {}
  virtual void SetRenderDistance(int) {}
  virtual void SetBrightness(float) {}
  virtual void SetSensivity(float) {}
  virtual void SetSpawnAnimalOnGen(int) {}
  virtual void SetSpawnAnimalOnGenNether(int) {}
  virtual void SetItemDurability(bool) {}
  virtual void SetUseJoystick(bool) {}
  virtual void SetSoundVolume(float) {}
  virtual void SetMusicVolume(float) {}
  virtual void SetChatStatus(bool) {}
  virtual void SetBuildMode(int) {}
  virtual void SetDebugProfiler(bool) {}
  virtual void SetCreativeInventoryInSurvival(bool) {}
  virtual void SetQuadCopterFlyDistance(float) {}
  virtual void SetQuadCopterBuildWorld(bool) {}
  // Both arguments are whole numbers, so the compiler does not notice when they are swapped: the
  // gender comes first.
  virtual void SetSavedSkinId(int /*gender*/, int /*id*/) {}

  // Subscribes to changes of the frame rate, in place of an equal handler, and calls the new one at once.
  void FollowFPS60Enabled(Engine::Delegate<bool, int> handler) {
    // Removing first keeps one subscription per handler; without it, a handler passed twice would
    // be called twice for each change. On a first call there is nothing to remove.
    OnFPS60EnabledChange.Remove(handler);
    // Added before the direct call below, so that no change can fall between the first answer and
    // the subscription.
    OnFPS60EnabledChange.Add(handler);
    // Gives the subscriber its starting state by the same path as later changes. With the answers
    // of this base it receives true and 60.
    handler(FPS60Enabled(), MaxFps());
  }
  // FollowFPS60Enabled passes this together with FPS60Enabled(), so an override of one should suit
  // the other.
  virtual int MaxFps() const { return 60; }

  // This and the events below are only declared here; raising them is left to the derived class.
  // The first argument tells which number changed, the second is its new value.
  Engine::Event<SettingsType, int> SettingsChanged;
  Engine::Event<> SettingsReset;     // read all of them anew
  Engine::Event<> PeerSettingsSent;  // this device hosts, and its guests must hear AlwaysDay and Difficulty
  Engine::Event<bool> OnAlwaysDayChange;
  Engine::Event<bool> OnAlwaysNightChange;
  Engine::Event<bool> OnAutoJumpChange;
  Engine::Event<bool> OnBobbingChanged;
  Engine::Event<bool> OnBlockDestructionIndicatorChanged;
  Engine::Event<int> OnCamTypeChange;
  Engine::Event<bool> OnCinematographicCameraModeChange;
  Engine::Event<float> OnControlsSizeChange;
  Engine::Event<LevelDifficulty> OnDifficultyChanged;
  Engine::Event<float> OnFieldOfViewChange;
  Engine::Event<bool> OnFPSIndicatorChange;
  // The arguments must stay in the order in which FollowFPS60Enabled calls its handler, since the
  // same handler serves both.
  Engine::Event<bool, int> OnFPS60EnabledChange;  // enabled, pictures a second
  Engine::Event<int> OnGenderChange;
  Engine::Event<bool> OnInversionYChange;
  Engine::Event<bool> OnLeftHandChange;
  Engine::Event<bool> OnShowHandsChange;
  Engine::Event<bool> OnSplitControlsChange;
  // With both values a follower can tell growing from shrinking: a step from 17 to 9 arrives as
  // 17, 9.
  Engine::Event<int, int> OnRenderDistanceChange;  // old, new
  Engine::Event<float> OnBrightnessChange;
  Engine::Event<float> OnSensivityChange;
  Engine::Event<bool> OnItemDurabilityChange;
  Engine::Event<bool> OnUseJoystickChange;
  // The old volume lets a follower notice a step to or from silence, such as 0.5, 0.
  Engine::Event<float, float> OnSoundVolumeChange;  // old, new
  Engine::Event<float, float> OnMusicVolumeChange;  // old, new
  // Carries no value: a follower asks ChatStatus() for the present state.
  Engine::Event<> OnChatStatusChange;
  // Likewise without a value; the follower reads BuildMode().
  Engine::Event<> OnBuildModeChange;
  Engine::Event<bool> OnDebugProfilerChange;
  Engine::Event<bool> OnCreativeInventoryInSurvivalChange;
  Engine::Event<float> OnQuadCopterFlyDistanceChange;
  Engine::Event<bool> OnQuadCopterBuildWorldChange;
};

}  // namespace Qel::Quarvo
