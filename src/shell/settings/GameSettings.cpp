/*
 * Puts the rules of the game's settings over the stored preferences: getters bring many stored
 * values into their range, setters store and then raise an event. Some values live elsewhere:
 * always-day in the loaded world, a guest's difficulty in memory, and a few switches only for the
 * run. Begin() derives the performance class first, then frame rate and render distance from it;
 * the constructor and Reset() both use it. A DeviceAnalyzer must exist before, because Begin()
 * asks for its rating.
 */
#include "shell/settings/GameSettings.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "helpers/values/Constants.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/DeviceAnalyzer.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// The allowed values of a setting. Stored values are kept within them, too: the file can be edited.
struct Range {
  // Both ends are allowed: a sensitivity of 0.05 becomes 0.1, and 1 stays 1.
  float Min, Max;
  float Clamp(float value) const { return std::clamp(value, Min, Max); }
};
constexpr Range SHARE = {0, 1}, SENSITIVITY = {0.1f, 1}, FIELD_OF_VIEW = {30, 100},
                CONTROLS_SIZE = {GameSettings::MIN_CONTROLS_SIZE, 100},
                NIGHT_LIGHT = {0, GameSettings::MAX_NIGHT_LIGHT};

Constants::RenderDistanceRange DistancesOf(DevicePerformance performance) {
  // The class may come from a stored number that matches no enumerator. Such a value has no name
  // here and gets the distances of High.
  const bool isKnown = !NameOf(performance).empty();
  return Constants::RenderDistanceOf(isKnown ? performance : DevicePerformance::High);
}

PrefsWrapper<int>::Defaults ByClass(int low, int medium, int high) {
  // ExtraLow has no entry of its own.
  return {{DevicePerformance::Low, low}, {DevicePerformance::Medium, medium}, {DevicePerformance::High, high}};
}

DevicePerformance ChoosePerformance(PrefsManager& prefs) {
  const DeviceAnalyzer& device = DeviceAnalyzer::Instance();
  // A rating fixed for this run goes before the player's stored choice; without either, the
  // measured class counts.
  if (device.IsFixed() || !prefs.Performance.HasKey()) return device.TotalPerformance();
  return DevicePerformance(prefs.Performance.Get());
}

// Stores the value and announces it, also when it is the old one.
template <class T>
void Change(PrefComponent<T>& pref, Engine::Event<T>& changed, std::type_identity_t<T> value) {
  // Stored before the event, so that a listener that reads the setting back gets the new value.
  pref.Set(value);
  changed.Raise(value);
}

// Stores and announces a value that differs from the old one.
template <class T, class... A>
void ChangeOnce(PrefComponent<T>& pref, Engine::Event<A...>& changed, T value) {
  if (pref.Get() == value) return;
  pref.Set(value);
  // An event without parameters only says that something changed; the others carry the new value.
  if constexpr (sizeof...(A) == 0) {
    changed.Raise();
  } else {
    changed.Raise(value);
  }
}

void ChangeVolume(PrefComponent<float>& pref, Engine::Event<float, float>& changed, float value) {
  // Listeners get the old volume as it was stored, not clamped, together with the new one.
  const float old = pref.Get();
  value = SHARE.Clamp(value);
  pref.Set(value);
  changed.Raise(old, value);
}

}  // namespace

GameSettings::GameSettings(IServiceLocator& container)
    : _container(container),
      _prefs(PrefsManager::I()),
      _spawnAnimalOnGen(*this, _prefs.SpawnAnimalChance.GetKey(), ByClass(10, 10, 10)),
      _spawnAnimalOnGenNether(*this, _prefs.SpawnAnimalChanceNether.GetKey(), ByClass(10, 10, 10)),
      _maxBlueprintSizeY(*this, _prefs.MaxBlueprintSizeY.GetKey(), ByClass(16, 24, 32)),
      _maxBlueprintSizeXZ(*this, _prefs.MaxBlueprintSizeXZ.GetKey(), ByClass(16, 24, 32)) {
  // Comes last because it works on the preferences and members that the list above sets up.
  Begin();
}

// Sets up the state of a run. The class comes first, as the frame rate and the distances follow
// from it.
void GameSettings::Begin() {
  _performance = ChoosePerformance(_prefs);
  // 60 for each class that has a name, 0 for a number that has none.
  _maxFps = NameOf(_performance.load()).empty() ? 0 : 60;
  // Set without events. Reset() therefore calls the setters of always-night, profiler and creative
  // inventory before it comes here.
  _isAlwaysNight = _isCinematographic = _isProfiling = _isCreativeInventoryInSurvival = false;
  // Until the player has chosen, only a device rated High starts with 60 frames.
  _isFps60 = _prefs.FPS60.HasKey() ? _prefs.FPS60.Get() : _performance == DevicePerformance::High;
  Engine::Time::SetTargetRate(_isFps60 ? 60 : 30);
  OnPerformanceChange(_performance);
  if (_prefs.IsChatLocked()) SetChatStatus(false);  // the stored status may have been lost
}

// Works in three steps: defaults through the setters, deleting what has no listener to tell here,
// then a new rating and Begin(). The closing events come when all values are final.
void GameSettings::Reset() {
  PrefsManager& p = _prefs;
  // What somebody follows goes back through its setter, which tells him.
  auto reset = [this](auto& pref, auto set) {
    (this->*set)(pref.GetDefault());
    // Must follow the setter, which has just stored the default like a choice of the player. In
    // the other order the key would remain.
    pref.Delete();
  };
  reset(p.SoundVolume, &GameSettings::SetSoundVolume);
  reset(p.MusicVolume, &GameSettings::SetMusicVolume);
  reset(p.CameraType, &GameSettings::SetCamType);
  reset(p.Sensitivity, &GameSettings::SetSensivity);
  reset(p.InversionY, &GameSettings::SetInversionY);
  reset(p.LeftHand, &GameSettings::SetLeftHand);
  reset(p.UseJoystick, &GameSettings::SetUseJoystick);
  reset(p.AutoJump, &GameSettings::SetAutoJump);
  reset(p.FpsIndicator, &GameSettings::SetFPSIndicator);
  reset(p.FieldOfView, &GameSettings::SetFieldOfView);
  reset(p.Gender, &GameSettings::SetGender);
  reset(p.Brightness, &GameSettings::SetBrightness);
  // A locked chat keeps its status; the defaults must not open it.
  if (!p.IsChatLocked()) reset(p.ChatStatus, &GameSettings::SetChatStatus);
  // A guest plays with the host's difficulty, which is not his to reset; his own stored one is
  // still deleted below.
  if (!IsGuest()) SetDifficulty(LevelDifficulty(p.Difficulty.GetDefault()));
  SetAlwaysNight(false);
  SetDebugProfiler(false);
  SetCreativeInventoryInSurvival(false);
  auto forget = [](auto&... prefs) { (prefs.Delete(), ...); };
  // Performance has to go before Begin(), or ChoosePerformance() would return the old choice
  // instead of the new rating. The same holds for RenderDistance and FPS60, whose defaults follow
  // from the class. Deleting AlwaysDay leaves the value of a loaded world as it is.
  forget(p.RenderDistance, p.Bobbing, p.BlockDestructionIndicator, p.MaxWorldSize, p.AlwaysDay, p.Difficulty,
         p.PlayerMobController, p.PlayerControllerDescription, p.Performance, p.SpawnAnimalChance,
         p.SpawnAnimalChanceNether, p.MaxBlueprintSizeY, p.MaxBlueprintSizeXZ, p.ItemDurability, p.FPS60,
         p.ControlsSize);
  DeviceAnalyzer::Instance().CalculatePerformance("Tests recalculated. Your device is defined as ");
  // Remembered because Begin() now finds no stored distance and takes the default of the class
  // without an event.
  const int distance = _renderDistance;
  Begin();
  if (_renderDistance != distance) OnRenderDistanceChange.Raise(distance, _renderDistance);
  OnFPS60EnabledChange.Raise(_isFps60, _maxFps);
  SettingsReset.Raise();
}

// Null without a world, unless the player is a guest; always-day then comes from the stored
// preference.
const GameData* GameSettings::LoadedWorld() const {
  return _container.World() || IsGuest() ? _container.GameData() : nullptr;  // guests use the host's while they load
}

bool GameSettings::IsGuest() const { return !RulesOf(_container).DecidesTimeAndDifficulty; }

// The event carries no values, so callers store the new ones first.
void GameSettings::TellGuests() {
  if (RulesOf(_container).AnnouncesTimeAndDifficulty) PeerSettingsSent.Raise();
}

void GameSettings::SetSimplified(bool value) {
  // The exchange also returns the old value, so a repeated call ends here without events.
  if (_isSimplified.exchange(value) == value) return;
  // Simplified mode changes what these four getters answer: day, right hand, no joystick,
  // Peaceful. The stored choices stay untouched and count again when it ends, so listeners are
  // sent the answers of the getters and not the preferences.
  OnAlwaysDayChange.Raise(AlwaysDay());
  OnLeftHandChange.Raise(LeftHand());
  OnUseJoystickChange.Raise(UseJoystick());
  OnDifficultyChanged.Raise(Difficulty());
}

// --- Day and night

bool GameSettings::AlwaysDay() const {
  // Goes before both the world's value and the stored one.
  if (_isSimplified) return true;
  const GameData* game = LoadedWorld();
  return game ? game->WorldData.AlwaysDay : _prefs.AlwaysDay.Get();
}

void GameSettings::SetAlwaysDay(bool value) {
  // Compares with the value in effect, wherever it comes from.
  if (value == AlwaysDay()) return;
  if (LoadedWorld())
    _container.GameData()->WorldData.AlwaysDay = value;
  else
    _prefs.AlwaysDay.Set(value);
  // Day and night exclude each other. The two setters cannot call each other forever, since each
  // calls the other only when switched on, and then with false.
  if (value) SetAlwaysNight(false);
  TellGuests();
  OnAlwaysDayChange.Raise(value);
}

void GameSettings::SetAlwaysNight(bool value) {
  if (value == _isAlwaysNight) return;
  if (value) SetAlwaysDay(false);
  // Kept in memory only; the next run starts without it.
  _isAlwaysNight = value;
  OnAlwaysNightChange.Raise(value);
}

float GameSettings::Brightness() const {
  // Below Medium the light is always the maximum, whatever is stored, and the setter ignores
  // changes, so a choice made with a faster class survives.
  return _performance < DevicePerformance::Medium ? MAX_NIGHT_LIGHT : NIGHT_LIGHT.Clamp(_prefs.Brightness.Get());
}

void GameSettings::SetBrightness(float value) {
  if (_performance >= DevicePerformance::Medium)
    Change(_prefs.Brightness, OnBrightnessChange, NIGHT_LIGHT.Clamp(value));
}

// --- What the device can bear

void GameSettings::SetPerformance(DevicePerformance value) {
  // Taken before the class changes, as OnPerformanceChange() overwrites the distance with the new
  // default and raises no event for that. If it was 9, the new default is 7 and no choice is
  // stored, the event below reports 9 and 7.
  const int distance = _renderDistance;
  _performance = value;
  // From now on the analyzer reads its stored rating at the start instead of measuring.
  _prefs.Performance.Set(int(value));
  OnPerformanceChange(_performance);
  // A distance that differs from the usual one of the class has been announced.
  if (_renderDistance == DistancesOf(value).Default && _renderDistance != distance)
    OnRenderDistanceChange.Raise(distance, _renderDistance);
}

// The minimum must be set before SetRenderDistance(), which calculates with it.
void GameSettings::OnPerformanceChange(DevicePerformance performance) {
  const Constants::RenderDistanceRange distances = DistancesOf(performance);
  _minRenderDistance = distances.Min;
  _renderDistance = distances.Default;
  SetMaxWorldSize(distances.Max);
  // SetRenderDistance() stores the clamped value. If 15 was stored and the new class allows 9,
  // then 9 is stored, and a later change to a faster class does not bring 15 back.
  if (_prefs.RenderDistance.HasKey())
    SetRenderDistance(std::clamp(_prefs.RenderDistance.Get(), distances.Min, distances.Max));
}

void GameSettings::SetMaxWorldSize(int value) {
  _maxWorldSize = value;
  _prefs.MaxWorldSize.Set(value);
}

int GameSettings::CalculateRenderDistance(int value) const {
  // Setting the lowest bit makes the number odd, which gives equal sides around the player: 8
  // becomes 9, 9 stays 9. The minimum is applied first, so the result never falls below it.
  return std::max<int>(value, _minRenderDistance) | 1;  // the player stands in the middle column
}

void GameSettings::SetRenderDistance(int value) {
  ChangeRenderDistance(CalculateRenderDistance(value));
  // Stores the distance in effect, not the one asked for: asked for 8, it keeps 9 or the minimum
  // if that is greater.
  _prefs.RenderDistance.Set(_renderDistance);
}

// For a distance that must not replace the player's choice: it is not stored, nor raised to the
// minimum of the class.
void GameSettings::UseRenderDistance(int value) { ChangeRenderDistance(value | 1); }

void GameSettings::ChangeRenderDistance(int value) {
  // Swaps first and compares afterwards, so listeners already see the new distance and hear
  // nothing when it is the same.
  if (const int old = _renderDistance.exchange(value); old != value) OnRenderDistanceChange.Raise(old, value);
}

int GameSettings::MaxFps() const { return _maxFps; }

void GameSettings::SetFPS60Enabled(bool value) {
  _isFps60 = value;
  // Once stored, the choice counts at the next Begin() whatever the class of the device.
  _prefs.FPS60.Set(value);
  Engine::Time::SetTargetRate(value ? 60 : 30);
  OnFPS60EnabledChange.Raise(value, _maxFps);
}

// --- Difficulty

LevelDifficulty GameSettings::Difficulty() const {
  // The order matters: simplified mode also overrides the host's difficulty, and a guest's own
  // stored value is not consulted.
  if (_isSimplified) return LevelDifficulty::Peaceful;
  if (IsGuest()) return _hostDifficulty;
  return LevelDifficulty(
      std::clamp(_prefs.Difficulty.Get(), int(LevelDifficulty::Peaceful), int(LevelDifficulty::Hard)));
}

void GameSettings::SetDifficulty(LevelDifficulty value) {
  // The host's value stays in memory, so a visit does not change the difficulty of the player's
  // own worlds.
  if (IsGuest())
    _hostDifficulty = value;
  else
    _prefs.Difficulty.Set(int(value));
  TellGuests();
  OnDifficultyChanged.Raise(value);
}

// --- Settings for this run only

void GameSettings::SetCinematographicCameraMode(bool value) {
  _isCinematographic = value;
  OnCinematographicCameraModeChange.Raise(value);
}

void GameSettings::SetDebugProfiler(bool value) {
  // Compares with the switch of this run, not with the preference. The value is stored, yet
  // Begin() starts with false all the same.
  if (_isProfiling.exchange(value) != value) Change(_prefs.DebugProfiler, OnDebugProfilerChange, value);
}

void GameSettings::SetCreativeInventoryInSurvival(bool value) {
  if (_isCreativeInventoryInSurvival.exchange(value) != value)
    Change(_prefs.CreativeInventoryInSurvival, OnCreativeInventoryInSurvivalChange, value);
}

// --- Settings without rules

bool GameSettings::AutoJump() const { return _prefs.AutoJump.Get(); }
bool GameSettings::Bobbing() const { return _prefs.Bobbing.Get(); }
bool GameSettings::BlockDestructionIndicator() const { return _prefs.BlockDestructionIndicator.Get(); }
// Values outside are moved to the nearest allowed one: 7 becomes 2.
int GameSettings::CamType() const { return std::clamp(_prefs.CameraType.Get(), 0, 2); }
float GameSettings::ControlsSize() const { return CONTROLS_SIZE.Clamp(_prefs.ControlsSize.Get()); }
float GameSettings::FieldOfView() const { return FIELD_OF_VIEW.Clamp(_prefs.FieldOfView.Get()); }
bool GameSettings::FPSIndicator() const { return _prefs.FpsIndicator.Get(); }
int GameSettings::Gender() const { return _prefs.Gender.Get(); }
bool GameSettings::InversionY() const { return _prefs.InversionY.Get(); }
// Simplified mode hides the stored choice, as with the joystick below, and does not change it.
bool GameSettings::LeftHand() const { return !_isSimplified && _prefs.LeftHand.Get(); }
bool GameSettings::ShowHands() const { return _prefs.ShowHands.Get(); }
bool GameSettings::SplitControls() const { return _prefs.SplitControls.Get(); }
float GameSettings::Sensivity() const { return SENSITIVITY.Clamp(_prefs.Sensitivity.Get()); }
bool GameSettings::ItemDurability() const { return _prefs.ItemDurability.Get(); }
bool GameSettings::UseJoystick() const { return !_isSimplified && _prefs.UseJoystick.Get(); }
float GameSettings::SoundVolume() const { return SHARE.Clamp(_prefs.SoundVolume.Get()); }
float GameSettings::MusicVolume() const { return SHARE.Clamp(_prefs.MusicVolume.Get()); }
bool GameSettings::ChatStatus() const { return _prefs.ChatStatus.Get(); }
int GameSettings::BuildMode() const {
  const int mode = _prefs.BuildMode.Get();
  // An unknown mode becomes 0 and not the nearest one: 7 gives 0, not 2.
  return mode >= 0 && mode <= 2 ? mode : 0;  // single blocks
}
float GameSettings::QuadCopterFlyDistance() const { return _prefs.QuadCopterFlyDistance.Get(); }
bool GameSettings::QuadCopterBuildWorld() const { return _prefs.QuadCopterBuildWorld.Get(); }

// This setter and those down to SetMusicVolume() raise their event even if the value is the same.
// Reset() relies on nothing being different: its listeners are told each time.
void GameSettings::SetAutoJump(bool value) { Change(_prefs.AutoJump, OnAutoJumpChange, value); }
void GameSettings::SetBobbing(bool value) { Change(_prefs.Bobbing, OnBobbingChanged, value); }
void GameSettings::SetBlockDestructionIndicator(bool value) {
  Change(_prefs.BlockDestructionIndicator, OnBlockDestructionIndicatorChanged, value);
}
void GameSettings::SetCamType(int value) { Change(_prefs.CameraType, OnCamTypeChange, std::clamp(value, 0, 2)); }
void GameSettings::SetControlsSize(float value) {
  Change(_prefs.ControlsSize, OnControlsSizeChange, CONTROLS_SIZE.Clamp(value));
}
void GameSettings::SetFieldOfView(float value) {
  Change(_prefs.FieldOfView, OnFieldOfViewChange, FIELD_OF_VIEW.Clamp(value));
}
void GameSettings::SetFPSIndicator(bool value) { Change(_prefs.FpsIndicator, OnFPSIndicatorChange, value); }
void GameSettings::SetGender(int value) { Change(_prefs.Gender, OnGenderChange, value); }
void GameSettings::SetInversionY(bool value) { Change(_prefs.InversionY, OnInversionYChange, value); }
void GameSettings::SetLeftHand(bool value) { Change(_prefs.LeftHand, OnLeftHandChange, value); }
void GameSettings::SetShowHands(bool value) { Change(_prefs.ShowHands, OnShowHandsChange, value); }
void GameSettings::SetSplitControls(bool value) { Change(_prefs.SplitControls, OnSplitControlsChange, value); }
void GameSettings::SetSensivity(float value) {
  Change(_prefs.Sensitivity, OnSensivityChange, SENSITIVITY.Clamp(value));
}
void GameSettings::SetItemDurability(bool value) { Change(_prefs.ItemDurability, OnItemDurabilityChange, value); }
void GameSettings::SetUseJoystick(bool value) { Change(_prefs.UseJoystick, OnUseJoystickChange, value); }
void GameSettings::SetSoundVolume(float value) { ChangeVolume(_prefs.SoundVolume, OnSoundVolumeChange, value); }
void GameSettings::SetMusicVolume(float value) { ChangeVolume(_prefs.MusicVolume, OnMusicVolumeChange, value); }
// From here on an equal value is neither stored nor announced. Begin() can thus lock the chat at
// each start, and listeners hear of it only if the stored status was on.
void GameSettings::SetChatStatus(bool value) { ChangeOnce(_prefs.ChatStatus, OnChatStatusChange, value); }
void GameSettings::SetBuildMode(int value) { ChangeOnce(_prefs.BuildMode, OnBuildModeChange, value); }
void GameSettings::SetQuadCopterFlyDistance(float value) {
  ChangeOnce(_prefs.QuadCopterFlyDistance, OnQuadCopterFlyDistanceChange, value);
}
void GameSettings::SetQuadCopterBuildWorld(bool value) {
  ChangeOnce(_prefs.QuadCopterBuildWorld, OnQuadCopterBuildWorldChange, value);
}

// Zero selects the girl's skin, anything else the man's. Each has a preference of its own, so
// changing the gender and back finds the earlier skin again.
int GameSettings::GetSavedSkinId(int gender) const {
  return gender != 0 ? _prefs.SkinElementMan.Get() : _prefs.SkinElementGirl.Get();
}
void GameSettings::SetSavedSkinId(int gender, int id) {
  (gender != 0 ? _prefs.SkinElementMan : _prefs.SkinElementGirl).Set(id);
}

}  // namespace Qel::Quarvo
