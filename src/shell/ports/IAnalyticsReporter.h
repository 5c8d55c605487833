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
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class GameData;
class Item;
enum class FishingLootType;

namespace Analytics {
// The names of their values are what is reported.
enum class LoadingStepName { Start, End, Cancel };
enum class LoadingType { MainMenu, StartGame };
enum class RewardSource { Undefined, DailyBonus, RewardedVideo, Quest, SnowballFight, EggWars, BedWars, SkyWars };
enum class PurchaseType { SurvivalShop, Skin, Blueprint, HolidayStore, CraftShop };
enum class DeathType { Mob, Suffocation, Falling, Fire, Blast, Hunger, Drowning, Weapon };
enum class RateUsResult { Later, Never, Store, Forum };
enum class TransportType { Controlled, Uncontrolled };
enum class CraftType { Stock, Crafting_Table, Furnace, Brewing_Stand };
enum class ItemActionType { Enchant, Rename, Repair, Enchant_Combine };
enum class ResultType { Success, Fail, Cancel };
enum class CreateWorldSource { Created_User, Auto_Created };
enum class MainButtons {
  SinglePlayer,
  MultiPlayer,
  Creative,
  Survival,
  SinglePlayerWorlds,
  MiniGames,
  MultilayerWorlds,
  SnowBallFight,
  EggWars,
  BedWars,
  SkyWars
};
}  // namespace Analytics

class IAnalyticsReporter {
 public:
  using Text = std::string_view;
  using EntityId = KitloCore::EntityId;
  using ItemId = KitloCore::ItemId;
  virtual ~IAnalyticsReporter() = default;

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
  virtual void SendCraft(const Item& /*crafted*/, Analytics::CraftType, int /*experience*/,
                         std::optional<ItemId> /*fuel*/, Text /*result*/) {}
  virtual void SendEnchanting(const Item& /*result*/, Text /*utilityBlock*/, Analytics::ItemActionType, int /*exp*/,
                              int /*lapis*/) {}
  virtual void SendFishing(const Item* /*loot*/, Analytics::ResultType, int /*experience*/, FishingLootType) {}
  virtual void SendTradeBuy(EntityId /*trader*/, std::span<const Item* const> /*given*/, const Item& /*obtained*/,
                            int /*availableTrades*/) {}
  virtual void SendTradeSell(EntityId /*trader*/, const Item& /*given*/, const Item& /*obtained*/,
                             int /*availableTrades*/) {}
  virtual void SendEyedropperUse(ItemId) {}
  virtual void SendBuildingMode(Text /*buildMode*/, Text /*blockName*/) {}

  // Lives
  virtual void SendPlayerDeath(Analytics::DeathType, Text /*reasonName*/) {}
  virtual void SendPlayerDeath(KitloCore::DamageType, Text /*actualReason*/) {}
  virtual void SendMobKill(Text /*mobName*/, Text /*weapon*/) {}
  virtual void SendMobTame(EntityId, const Item& /*itemUsed*/, Analytics::ResultType) {}
  virtual void SendMobBreeding(EntityId) {}
  virtual void UpdateSpawnCounter(EntityId) {}
  virtual void ResetSpawnCounters() {}  // a game has ended
  virtual void SendTransport(EntityId, Analytics::TransportType) {}
  virtual void SendUserFlyStart(int /*sequenceNumber*/, Text /*startFlyType*/) {}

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
