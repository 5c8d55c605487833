// Everything that the game keeps about this device and its player outside of worlds, by the names of the stored keys.
// Made with the program, after its preferences. Entries may be used from any thread; see PrefComponent.
#pragma once

#include "shell/settings/PrefComponent.h"

namespace Qel::Quarvo {

// Each entry is bound to the store by the text beside it, not by its member name, so a member may
// be renamed freely, while a changed key leaves the old value behind and starts again at the
// default. Where no default is given, it is the empty value of the type: false, 0 or an empty
// text. Two entries with the same key would each keep a cache of their own over one stored value,
// so keys have to differ.
class PrefsManager {
 public:
  // The entries are members and are constructed before the body makes this object known, so code
  // that runs while they are being built cannot reach it through I().
  PrefsManager();
  ~PrefsManager();
  static PrefsManager& I();  // std::logic_error when there is none

  // The comparison is strict: a stored age of 11 is too young, 12 is not.
  static constexpr int CHAT_AGE = 12;  // years from which somebody may chat
  // A player whom nobody has asked for his age yet is not too young.
  bool IsTooYoungToChat() const { return PlayerAge.HasKey() && PlayerAge.Get() < CHAT_AGE; }
  // Either reason is enough. With a stored age of 11 the chat is locked whatever the password;
  // with 12, or with no age stored, only the password decides. Get() gives the digest here, which
  // serves to see whether a lock exists but not to compare a password.
  bool IsChatLocked() const { return IsTooYoungToChat() || !ChatPassword.Get().empty(); }

  BoolPrefComponent AlwaysDay{"AlwaysDay"};
  BoolPrefComponent AutoJump{"AutoJump", true};
  BoolPrefComponent BlockDestructionIndicator{"BlockDestructionIndicator", true};
  // The key differs from the member name, dot and underscore included, and has to stay exactly so
  // for values already stored to be found.
  BoolPrefComponent BlueprintsOneBuilded{"Blueprints._OneBuilded"};
  BoolPrefComponent Bobbing{"Bobbing", true};
  StringPrefComponent BuildLeaderboardScore{"BLS"};
  IntPrefComponent CameraType{"CamType"};
  // Set() and Check() of the lock type must be called on this very type: they hide the base
  // version and are not virtual, so Set() through a StringPrefComponent reference would store the
  // plain text.
  LockPrefComponent ChatPassword{"ChatPassword"};
  BoolPrefComponent ChatStatus{"CHAT_STATUS", true};
  // The default lies outside the values counted from 0, so a stored 0 can be told from nothing
  // stored even without HasKey().
  IntPrefComponent ClientVersion{"ClientVersion", -1};
  IntPrefComponent CoinsCount{"CoinsCount"};
  BoolPrefComponent ComicsDisabled{"ComicsDisabled"};
  BoolPrefComponent ComicsSkiped{"ComicsSkiped"};
  BoolPrefComponent ComicsWatched{"ComicsWatched"};
  FloatPrefComponent ControlsSize{"ControlsSize", 75};
  IntPrefComponent Difficulty{"Difficulty", 1};
  StringPrefComponent DigLeaderboardScore{"DLS"};
  BoolPrefComponent EggWarsInfo{"EggWarsInfo"};
  BoolPrefComponent BedWarsInfo{"BedWarsInfo"};
  StringPrefComponent ExperienceLeaderboardScore{"ELS"};
  FloatPrefComponent FieldOfView{"FieldOfView", 60};
  BoolPrefComponent FirstDownload{"FirstDownload"};
  BoolPrefComponent FirstEnter{"FirstEnter"};
  // Starts as true, unlike most flags here, so it reads true until false is stored.
  BoolPrefComponent FirstLaunch{"FirstLaunch", true};
  BoolPrefComponent FirstSession{"FIRST_SESSION"};
  BoolPrefComponent FPS60{"Fps60_2"};
  BoolPrefComponent FpsIndicator{"Fps"};
  IntPrefComponent Gender{"Gender", 1};
  BoolPrefComponent GameServicesIsSigned{"IsSigned", true};
  BoolPrefComponent HasInstallationId{"HasInstallationId"};
  BoolPrefComponent InversionY{"InversionY"};
  BoolPrefComponent IsAdsActive{"IsAdsActive", true};
  BoolPrefComponent ItemDurability{"ItemDurability", true};
  StringPrefComponent KillLeaderboardScore{"KLS"};
  IntPrefComponent LanguageKey{"LANG_UI"};
  IntPrefComponent LastLoadedTab{"LastLoadedTab"};
  IntPrefComponent LastPlayedId{"LastPlayedId", -1};
  StringPrefComponent LastPurchaseData{"LAST_PURCHASE_DATA"};
  BoolPrefComponent LeftHand{"LeftHand"};
  BoolPrefComponent ShowHands{"ShowHands", true};
  BoolPrefComponent SplitControls{"SplitControls"};
  IntPrefComponent MaxBlueprintSizeXZ{"MaxBlueprintSizeXZ"};
  IntPrefComponent MaxBlueprintSizeY{"MaxBlueprintSizeY"};
  IntPrefComponent MaxWorldSize{"MaxWorldSize"};
  BoolPrefComponent MultiplayerLaunchBeforeKey{"MultiplayerLaunchBeforeKey"};
  FloatPrefComponent MusicVolume{"MusicVolume", 0.5f};
  StringPrefComponent News{"NewsVersion"};
  // The default is a version text and not an empty one, so a reader gets three numbers even before
  // the first Set().
  StringPrefComponent NewVersionAvailable{"NewVersionAvailable", "1.0.0"};
  StringPrefComponent NickName{"NickName"};
  BoolPrefComponent NickNameEntered{"NICK"};
  BoolPrefComponent NicknameWindowWasShown{"NicknameWindowWasShown"};
  // Stored under a key that shares nothing with the member name; a search for the stored name must
  // look for the key.
  FloatPrefComponent Brightness{"NightLight"};
  IntPrefComponent Performance{"PerformanceAfterTests"};
  // The default 0 is itself below CHAT_AGE, which is why IsTooYoungToChat() asks HasKey() first. A
  // 0 that was really stored counts as an age and locks the chat.
  IntPrefComponent PlayerAge{"PlayerAge"};
  IntPrefComponent PlayerControllerDescription{"PlayerControllerDescription"};
  IntPrefComponent PlayerMobController{"PlayerMob"};
  StringPrefComponent PlayerOfflineId{"PlayerOfflineId"};
  StringPrefComponent PregeneratedWorldsRemoved{"PregeneratedWorldsRemoved", "0.0.0"};
  StringPrefComponent CacheRemoved{"CacheRemoved", "0.0.0"};
  // The braces stand for an empty default text and are needed to reach the third argument.
  // Protected storage takes only texts, so an entry of another type cannot be moved there.
  StringPrefComponent PrivateKey{"PrivateKey", {}, PrefStorage::Protected};
  StringPrefComponent PublicKey{"PublicKey", {}, PrefStorage::Protected};
  BoolPrefComponent RateUsNeverShow{"NeverShow"};
  IntPrefComponent RateUsShowed{"Showed"};
  IntPrefComponent RenderDistance{"RenderDistance"};
  BoolPrefComponent RestoredWorlds{"Restored"};
  IntPrefComponent RetentionDay{"ROLLING_RETENTION_DAY"};
  StringPrefComponent RollingRetentionDate{"ROLLING_RETENTION_DATE", "00000000"};
  BoolPrefComponent SecondLaunch{"SecondLaunch"};
  FloatPrefComponent Sensitivity{"Sensitivity", 0.5f};
  IntPrefComponent ServerType{"ServerTypeKey"};
  StringPrefComponent CustomServerUrl{"CustomServerUrlKey"};
  IntPrefComponent SessionId{"SessionUniqueId", -1};
  BoolPrefComponent ShowCompass{"SHOW_COMPASS"};
  IntPrefComponent SkinElementGirl{"SkinElementGirl"};
  IntPrefComponent SkinElementMan{"SkinElementMan"};
  BoolPrefComponent SkinsWindowMultiplayerWasShown{"SkinsWindowMultiplayerWasShown"};
  BoolPrefComponent SnowballFightInfo{"SnowballFightInfo"};
  FloatPrefComponent SoundVolume{"Volume", 1};
  IntPrefComponent SpawnAnimalChance{"SPAWN_ANIMAL_CHANCE"};
  IntPrefComponent SpawnAnimalChanceNether{"SPAWN_ANIMAL_CHANCE_NETHER"};
  BoolPrefComponent TutorialBasicCreativePassed{"TutorialBasicCreativePassed"};
  BoolPrefComponent TutorialBasicSurvivalPassed{"TutorialBasicSurvivalPassed"};
  StringPrefComponent UnlockedBlueprint{"UnlockedBlueprint"};
  BoolPrefComponent UnlockedNotifyRequired{"UnlockedNotifyRequired"};
  BoolPrefComponent UseJoystick{"UseJoystick"};
  IntPrefComponent LastSeasonEvent{"LastSeasonEvent"};
  IntPrefComponent NewsId{"NewsId"};
  StringPrefComponent LastAssetBundleUrl{"LastAssetBundlesUrl"};
  // Unsigned, so that all 32 bits fit: a value above 2147483647 would not survive as an
  // IntPrefComponent.
  UintPrefComponent LastAssetBundleCrc{"LastAssetBundlesCrc"};
  FloatPrefComponent CreateThresholdParameter{"CreateThresholdParameter", 1};
  FloatPrefComponent DestroyThresholdParameter{"DestroyThresholdParameter", 1.5f};
  BoolPrefComponent FogEnabled{"FogEnabled", true};
  BoolPrefComponent BlueprintPurchasesImported{"BlueprintPurchasesImported"};
  // The key has a small "is" in the middle where the member has a capital; correcting the spelling
  // would lose the stored value.
  BoolPrefComponent BlocksTexturePanelIsActive{"BlocksTexturePanelisActive"};
  IntPrefComponent BuildMode{"BuildMode"};
  BoolPrefComponent MemoryInfoAlreadySent{"FirebaseMemoryInfoAlreadySent"};
  BoolPrefComponent DebugProfiler{"DebugProfiler"};
  BoolPrefComponent CreativeInventoryInSurvival{"CreativeInventoryInSurvival"};
  FloatPrefComponent QuadCopterFlyDistance{"QuadCopterFlyDistance", 1};
  BoolPrefComponent QuadCopterBuildWorld{"QuadCopterBuildWorld"};
  // A plain bool among the entries: it is true again with each new PrefsManager, raises no
  // ValueChanged, and has neither the atomic nor the lock that lets entries be shared between
  // threads.
  bool NeedToShowJoystickMessage = true;  // not stored
  BoolPrefComponent InventorySharedFurnitureTabOverlayWasShown{"InventorySharedFurnitureTabOverlayWasShown"};
};

}  // namespace Qel::Quarvo
