// Tells an anonymous statistic what happens in the game. As it stands here it tells nobody. Main thread.
//
// Report what has happened, once, where it happens. An implementation adds the world, the kind of game and the counts,
// and drops everything while the player's system takes no statistics.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "engine/base/Event.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class GameData;
class Item;
enum class FishingLootType;

namespace Analytics {
// Values of these enumerations are reported by name.
QEL_ENUM(LoadingStepName, int32_t, Start, End, Cancel)
QEL_ENUM(LoadingType, int32_t, MainMenu, StartGame)
QEL_ENUM(RewardSource, int32_t, Undefined, DailyBonus, RewardedVideo, Quest, SnowballFight, EggWars, BedWars, SkyWars)
QEL_ENUM(PurchaseType, int32_t, SurvivalShop, Skin, Blueprint, HolidayStore, CraftShop)
QEL_ENUM(DeathType, int32_t, Mob, Suffocation, Falling, Fire, Blast, Hunger, Drowning, Weapon)
QEL_ENUM(RateUsResult, int32_t, Later, Never, Store, Forum)
QEL_ENUM(TransportType, int32_t, Controlled, Uncontrolled)
QEL_ENUM(CraftType, int32_t, Stock, Crafting_Table, Furnace, Brewing_Stand)
QEL_ENUM(ItemActionType, int32_t, Enchant, Rename, Repair, Enchant_Combine)
QEL_ENUM(ResultType, int32_t, Success, Fail, Cancel)
QEL_ENUM(CreateWorldSource, int32_t, Created_User, Auto_Created)
QEL_ENUM(MainButtons, int32_t, SinglePlayer, MultiPlayer, Creative, Survival, SinglePlayerWorlds, MiniGames,
         MultilayerWorlds, SnowBallFight, EggWars, BedWars, SkyWars)
QEL_ENUM(BlueprintPurchaseType, int32_t, Unlock, InstantBuild)
QEL_ENUM(BlueprintUnlockType, int32_t, Build, Purchase)
QEL_ENUM(WarsQuitStatus, int32_t, ByMenu, ByDisconect)
QEL_ENUM(FurnitureAnalyticsEvent, int32_t, Create, Build, CopyFromSharedYes, CopyFromSharedNo, ReplaceFromSharedYes,
         ReplaceFromSharedNo)

struct Blueprint {
  std::string_view Category, Id;
};
struct RoundStart {
  int UsersStart = 0;
  std::string_view TeamName;
  int SkinId = 0;
  bool IsSkinGirl = false;
  int WaitTime = -1;  // s; -1: nobody greeted the player
  int UsersInTeam = 0;
};
struct SnowballEnd {
  std::string_view Result;
  int TimeSpent = 0, SnowballsCollected = 0, Hits = 0, Shoots = 0, UsersAlive = 0, PotionsCollected = 0,
      PotionsUsed = 0;
  std::string_view TeamName;
};
struct WarsEnd {
  std::string_view Result;
  int TimeSpent = 0, IronCollected = 0, GoldCollected = 0, DiamondCollected = 0, UsersInTeam = 0;
  std::string_view TeamName;
};
struct Bundle {
  std::string_view Name, Id, Category;
  int ItemsCount = 0;
};
}  // namespace Analytics

class IAnalyticsReporter {
 public:
  using Text = std::string_view;
  using EntityId = KitloCore::EntityId;
  using ItemId = KitloCore::ItemId;
  virtual ~IAnalyticsReporter() = default;

  virtual void Init() {}  // the analytics service is ready
  virtual bool Inited() const { return false; }

  // Start, worlds
  virtual void SendLoadingStageLoading(Analytics::LoadingType, Analytics::LoadingStepName) {}
  virtual void SendDeviceMemory(int /*megabytes*/) {}
  virtual void SetWorldLoadedStartTime() {}
  virtual void SendWorldLoaded(int /*chunksCount*/, Text /*result*/) {}
  virtual void SendWorldCreated(const GameData&, Analytics::CreateWorldSource) {}
  virtual void SendWorldDeleted(const GameData&) {}
  virtual void SendPortalEnter(KitloCore::DimensionType) {}
  virtual void SendWaypointCreated(const GameData&) {}
  virtual void SendWaypointDeleted(const GameData&) {}

  // Progress
  virtual void SendQuestGet(int /*questId*/, int /*numberOfTargets*/) {}
  virtual void SendQuestComplete(int /*questId*/, int64_t /*timeSpent, s*/) {}
  virtual void SendTutorialStepFinished(Text /*stepId*/, int /*timeSpent, s*/, Text /*result*/) {}
  virtual void SendRewardCollect(Text /*type*/, Analytics::RewardSource, int /*amount*/) {}
  virtual void SendCoinsSpentSkin(int /*amount*/, int /*skin*/, bool /*isGirl*/) {}
  virtual void SendCoinsSpentItem(int /*amount*/, const Item&, Text /*section*/, Analytics::PurchaseType) {}
  virtual void SendEventItemSpent(int /*amount*/, const Item&) {}
  virtual void SendGiftBoxDestroy(KitloCore::SeasonEventType, ItemId /*box*/) {}

  // Items
  virtual void UpdatePickItemCounter(const Item&) {}
  virtual void ResetPickItemCounters() {}  // a game has ended
  virtual void SendCraft(const Item& /*crafted*/, Analytics::CraftType, int /*experience*/,
                         std::optional<ItemId> /*fuel*/, Text /*result*/) {}
  virtual void SendCraftCancelled(Analytics::CraftType) {}
  virtual void SendEnchanting(const Item& /*result*/, Text /*utilityBlock*/, Analytics::ItemActionType, int /*exp*/,
                              int /*lapis*/) {}
  virtual void SendFishing(const Item* /*loot*/, Analytics::ResultType, int /*experience*/, FishingLootType) {}
  virtual void ResetFishingCounter() {}  // the rod was put away
  virtual void SendTradeBuy(EntityId /*trader*/, std::span<const Item* const> /*given*/, const Item& /*obtained*/,
                            int /*availableTrades*/) {}
  virtual void SendTradeSell(EntityId /*trader*/, const Item& /*given*/, const Item& /*obtained*/,
                             int /*availableTrades*/) {}
  virtual void SendEyedropperUse(ItemId) {}
  virtual void SendBuildingMode(Text /*buildMode*/, Text /*blockType*/, Text /*blockName*/) {}

  // Lives
  // `armour`: what he wore, from the helmet to the boots; null where he wore nothing.
  virtual void SendPlayerDeath(Analytics::DeathType, Text /*reasonName*/, std::span<const Item* const> /*armour*/) {}
  virtual void SendPlayerDeath(KitloCore::DamageType, Text /*actualReason*/) {}
  virtual void SendMobKill(Text /*mobName*/, Text /*weapon*/) {}
  virtual void SendMobTame(EntityId, const Item& /*itemUsed*/, Analytics::ResultType) {}
  virtual void ResetMobTameCounter() {}  // the player has turned away from the creature
  virtual void SendMobBreeding(EntityId) {}
  virtual void UpdateSpawnCounter(EntityId) {}
  virtual void ResetSpawnCounters() {}  // a game has ended
  virtual void SendTransport(EntityId, Analytics::TransportType) {}
  virtual void SendUserFlyStart(int /*sequenceNumber*/, Text /*startFlyType*/) {}

  // Content of others
  virtual void SendWorldDownload(const GameData&, Text /*category*/, int /*sizeBytes*/, float /*timeSpent, s*/,
                                 Text /*result*/, int /*onlinePlayers*/) {}
  virtual void SendWorldUploaded(const GameData&, float /*timeSpent, s*/, Text /*result*/) {}
  virtual void SendCoinsSpentBlueprint(int /*amount*/, Text /*id*/, Analytics::BlueprintPurchaseType) {}
  virtual void SendBlueprintUnlocked(const Analytics::Blueprint&, Analytics::BlueprintUnlockType, int /*blocks*/) {}
  virtual void SendBlueprintDownload(const Analytics::Blueprint&, Text /*result*/, int /*blocks*/) {}
  virtual void SendBlueprintDeleted(const Analytics::Blueprint&, int /*blocks*/, int /*blocksLeft*/) {}
  virtual void SendBlueprintBuildStart(const Analytics::Blueprint&, int /*blocks*/) {}
  virtual void SendBlueprintBuildFinish(const Analytics::Blueprint&, int /*blocks*/, int /*blocksLeft*/,
                                        Text /*finishType*/, int /*coinsSpent*/) {}
  virtual void SendBlueprintPlaceStart(const Analytics::Blueprint&, int /*blocks*/) {}
  virtual void SendBlueprintPlaceFinish(const Analytics::Blueprint&, Text /*result*/, int /*blocks*/) {}
  virtual void SetBlueprintMakeStartTime() {}
  virtual void SendBlueprintMakeFinish(int /*blocks*/, Text /*result*/) {}
  virtual void SendFurnitureCreate(Text /*name*/, int /*blocks*/) {}
  virtual void SendFurnitureDelete(Text /*name*/, int /*blocks*/) {}
  virtual void SendFurnitureUse(Text /*name*/, int /*blocks*/) {}
  virtual void SendFurnitureCopy(Text /*name*/, int /*blocks*/, Analytics::FurnitureAnalyticsEvent) {}
  virtual void SendFurnitureDeleteOnOverflow(int /*count*/) {}
  virtual void SendBundleUpload(const Analytics::Bundle&, Text /*result*/) {}
  virtual void SendBundleDownload(const Analytics::Bundle&, Text /*result*/) {}
  virtual void SendBundleItemUse(const Analytics::Bundle&, Text /*itemName*/, int /*furnitureId*/) {}

  // Rounds against others; times in s
  virtual void SendSnowballStart(const Analytics::RoundStart&) {}
  virtual void SendSnowballFinish(const Analytics::SnowballEnd&) {}
  virtual void SendWarsStart(const Analytics::RoundStart&, KitloCore::MultiplayerType) {}
  virtual void SendWarsFinish(const Analytics::WarsEnd&, KitloCore::MultiplayerType) {}
  virtual void SendWarsPurchases(const Item&, ItemId /*currency*/, int /*price*/, KitloCore::MultiplayerType) {}
  virtual void SendWarsPotionUsed(const Item&, KitloCore::MultiplayerType) {}
  virtual void SendWarsQuit(Analytics::WarsQuitStatus, int64_t /*timeSpent*/, KitloCore::MultiplayerType) {}
  virtual void SendWarsTraderUpgrade(int /*usersInTeam*/, Text /*teamName*/, ItemId /*distributed*/, int /*level*/,
                                     int /*resourcesSpent*/, KitloCore::MultiplayerType) {}
  virtual void ResetWarsPotionsCounters() {}
  virtual void ResetWarsTradersUpgradeCounters() {}

  // Screens
  virtual void SendWindowOpened(Text /*windowName*/) {}
  virtual void SendSettingsChange(Text /*setting*/, int /*oldValue*/, int /*newValue*/, Text /*section*/) {}
  virtual void SendSkinExport(int /*skin*/, bool /*isGirl*/, bool /*result*/) {}
  virtual void SendRateUs(Analytics::RateUsResult, int /*star*/) {}
  virtual void SendPromo(Text /*promoName*/) {}
  virtual void SendButtonType(Analytics::MainButtons) {}
  virtual void SendConsoleCommand(bool /*result*/, Text /*command*/) {}
  virtual void SendWikiQuit(int64_t /*timeSpent, s*/) {}
  virtual void SendMapQuit(int64_t /*timeSpent, s*/) {}
  virtual void SendSocialSharing(Text /*windowName*/) {}
  virtual void SendGamepadConnected(int /*timeSpent, s*/, Text /*endType*/) {}
  virtual void SendAppOpenedFromNotification(Text /*id*/, Text /*language*/) {}
  virtual void SendComicsStarted() {}
  virtual void SendComicsFinish(float /*timeSpent, s*/) {}
  virtual void SendComicsSkip(float /*timeSpent, s*/, int /*page*/) {}

  // Adverts
  virtual void SendBannerShow() {}
  virtual void SendBannerClick() {}
  virtual void SendInterstitialRequest() {}
  virtual void SendInterstitialFinished(float /*timeSpent, s*/) {}
  virtual void SendInterstitialClick() {}
  virtual void SendRewardedVideoRequest() {}
  virtual void SendRewardedVideoFinished(bool /*watched*/, float /*timeSpent, s*/) {}
  virtual void SendRewardedVideoClick() {}
};

}  // namespace Qel::Quarvo
