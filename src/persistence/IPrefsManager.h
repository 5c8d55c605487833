// The small values that outlive the program: settings, counters, what the player has already seen. Each is an entry
// with its own type, read from the store once and written at once. Main thread.
#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

// One stored value. Code that needs a single setting can hold a reference to its entry and needn't
// know the manager.
template <class T>
class IPref {
 public:
  // Returns a copy, so changing the result changes nothing in the store; that takes Set().
  virtual T Get() const = 0;  // the default while nothing is stored
  virtual void Set(const T& value) = 0;
  virtual void Delete() = 0;
  // Tells a stored value from a default that happens to be the same: with a default of false,
  // Get() returns false both before and after Set(false).
  virtual bool HasKey() const = 0;  // was ever stored, whatever the value
  virtual const std::string& GetKey() const = 0;
  Engine::Event<const T&> ValueChanged;

 protected:
  // Protected and not virtual: an entry can't be deleted through this interface, only as its own
  // concrete type.
  ~IPref() = default;
};

// Hands out the entries by reference, so a caller has no null to check. Values are read and
// changed through the entry, as in AutoJump().Set(true); there is no common call that saves them
// all. A new setting needs a pure virtual method here, and then each concrete manager must
// implement it before it compiles.
class IPrefsManager {
 public:
  // Public and virtual, unlike the one of IPref, so a manager can be deleted through this
  // interface.
  virtual ~IPrefsManager() = default;

  virtual IPref<bool>& AlwaysDay() = 0;
  virtual IPref<bool>& AutoJump() = 0;
  virtual IPref<bool>& BlockDestructionIndicator() = 0;
  virtual IPref<bool>& BlueprintsOneBuilded() = 0;
  virtual IPref<bool>& Bobbing() = 0;
  // Text, although it is called a score: a caller that wants to calculate with it must parse it,
  // and must expect text that is no number.
  virtual IPref<std::string>& BuildLeaderboardScore() = 0;
  // A plain int, as in the other entries that stand for a choice. The type sets no range, so a
  // stored number has to be checked before it becomes an enum or an index.
  virtual IPref<int>& CameraType() = 0;
  virtual IPref<std::string>& ChatPassword() = 0;
  virtual IPref<bool>& ChatStatus() = 0;
  virtual IPref<int>& ClientVersion() = 0;
  // There is no call for adding: a change is Set(Get() + n), two steps that hold together because
  // all access is on the main thread.
  virtual IPref<int>& CoinsCount() = 0;
  virtual IPref<bool>& ComicsDisabled() = 0;
  virtual IPref<bool>& ComicsSkiped() = 0;
  virtual IPref<bool>& ComicsWatched() = 0;
  virtual IPref<float>& ControlsSize() = 0;
  virtual IPref<int>& Difficulty() = 0;
  virtual IPref<std::string>& DigLeaderboardScore() = 0;
  virtual IPref<bool>& EggWarsInfo() = 0;
  virtual IPref<bool>& BedWarsInfo() = 0;
  virtual IPref<std::string>& ExperienceLeaderboardScore() = 0;
  virtual IPref<float>& FieldOfView() = 0;
  virtual IPref<bool>& FirstDownload() = 0;
  virtual IPref<bool>& FirstEnter() = 0;
  virtual IPref<bool>& FirstLaunch() = 0;
  virtual IPref<bool>& FirstSession() = 0;
  virtual IPref<bool>& FPS60() = 0;
  virtual IPref<bool>& FpsIndicator() = 0;
  virtual IPref<int>& Gender() = 0;
  virtual IPref<bool>& GameServicesIsSigned() = 0;
  virtual IPref<bool>& HasInstallationId() = 0;
  virtual IPref<bool>& InversionY() = 0;
  virtual IPref<bool>& IsAdsActive() = 0;
  virtual IPref<bool>& ItemDurability() = 0;
  virtual IPref<std::string>& KillLeaderboardScore() = 0;
  // The value is an int; the name under which it is stored comes from GetKey(), as for every
  // entry.
  virtual IPref<int>& LanguageKey() = 0;
  virtual IPref<int>& LastLoadedTab() = 0;
  virtual IPref<int>& LastPlayedId() = 0;
  virtual IPref<std::string>& LastPurchaseData() = 0;
  virtual IPref<bool>& LeftHand() = 0;
  virtual IPref<bool>& ShowHands() = 0;
  virtual IPref<bool>& SplitControls() = 0;
  // This and the height below are separate entries, each with its own event. When both change, a
  // subscriber to the first can still see the old height.
  virtual IPref<int>& MaxBlueprintSizeXZ() = 0;
  virtual IPref<int>& MaxBlueprintSizeY() = 0;
  virtual IPref<int>& MaxWorldSize() = 0;
  virtual IPref<bool>& MultiplayerLaunchBeforeKey() = 0;
  virtual IPref<float>& MusicVolume() = 0;
  virtual IPref<std::string>& News() = 0;
  virtual IPref<std::string>& NewVersionAvailable() = 0;
  virtual IPref<std::string>& NickName() = 0;
  virtual IPref<bool>& NickNameEntered() = 0;
  virtual IPref<bool>& NicknameWindowWasShown() = 0;
  virtual IPref<float>& Brightness() = 0;
  virtual IPref<int>& Performance() = 0;
  virtual IPref<int>& PlayerAge() = 0;
  virtual IPref<int>& PlayerControllerDescription() = 0;
  virtual IPref<int>& PlayerMobController() = 0;
  virtual IPref<std::string>& PlayerOfflineId() = 0;
  // Text, as is CacheRemoved() below, although both names read like flags; neither can be tested
  // as a bool.
  virtual IPref<std::string>& PregeneratedWorldsRemoved() = 0;
  virtual IPref<std::string>& CacheRemoved() = 0;
  virtual IPref<std::string>& PrivateKey() = 0;
  virtual IPref<std::string>& PublicKey() = 0;
  virtual IPref<bool>& RateUsNeverShow() = 0;
  virtual IPref<int>& RateUsShowed() = 0;
  virtual IPref<int>& RenderDistance() = 0;
  virtual IPref<bool>& RestoredWorlds() = 0;
  virtual IPref<int>& RetentionDay() = 0;
  virtual IPref<std::string>& RollingRetentionDate() = 0;
  virtual IPref<bool>& SecondLaunch() = 0;
  virtual IPref<float>& Sensitivity() = 0;
  virtual IPref<int>& ServerType() = 0;
  virtual IPref<std::string>& CustomServerUrl() = 0;
  virtual IPref<int>& SessionId() = 0;
  virtual IPref<bool>& ShowCompass() = 0;
  virtual IPref<int>& SkinElementGirl() = 0;
  virtual IPref<int>& SkinElementMan() = 0;
  virtual IPref<bool>& SkinsWindowMultiplayerWasShown() = 0;
  virtual IPref<bool>& SnowballFightInfo() = 0;
  virtual IPref<float>& SoundVolume() = 0;
  virtual IPref<int>& SpawnAnimalChance() = 0;
  virtual IPref<int>& SpawnAnimalChanceNether() = 0;
  virtual IPref<bool>& TutorialBasicCreativePassed() = 0;
  virtual IPref<bool>& TutorialBasicSurvivalPassed() = 0;
  virtual IPref<std::string>& UnlockedBlueprint() = 0;
  virtual IPref<bool>& UnlockedNotifyRequired() = 0;
  virtual IPref<bool>& UseJoystick() = 0;
  virtual IPref<int>& LastSeasonEvent() = 0;
  virtual IPref<int>& NewsId() = 0;
  // Set apart from its checksum below. As each Set() is written at once, a program that ends
  // between the two calls leaves a new address with an old checksum.
  virtual IPref<std::string>& LastAssetBundleUrl() = 0;
  // Unsigned, because a 32-bit checksum can exceed the range of int: 3000000000 would turn into
  // -1294967296.
  virtual IPref<uint32_t>& LastAssetBundleCrc() = 0;
  virtual IPref<float>& CreateThresholdParameter() = 0;
  virtual IPref<float>& DestroyThresholdParameter() = 0;
  virtual IPref<bool>& FogEnabled() = 0;
  virtual IPref<bool>& BlueprintPurchasesImported() = 0;
  virtual IPref<bool>& BlocksTexturePanelIsActive() = 0;
  virtual IPref<int>& BuildMode() = 0;
  virtual IPref<bool>& FirebaseMemoryInfoAlreadySent() = 0;
  virtual IPref<bool>& DebugProfiler() = 0;
  virtual IPref<bool>& CreativeInventoryInSurvival() = 0;
  virtual IPref<float>& QuadCopterFlyDistance() = 0;
  virtual IPref<bool>& QuadCopterBuildWorld() = 0;
  // A plain member, not an entry: it is true again in each new manager, and assigning it raises no
  // event.
  bool NeedToShowJoystickMessage = true;  // not stored
  virtual IPref<bool>& InventorySharedFurnitureTabOverlayWasShown() = 0;
};

}  // namespace Qel::Quarvo
