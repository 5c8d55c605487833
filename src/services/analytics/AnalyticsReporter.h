// Turns what the game reports into analytics events with ordered entries, and hands them to the system's port. If the
// port takes no events, nothing is built, counted or kept. Main thread.
#pragma once

#include <map>
#include <string>

#include "engine/frame/Life.h"
#include "services/analytics/AnalyticsSummary.h"

namespace Qel::Quarvo {

// Front door for the game's analytics calls. Most Send methods describe one event and pass it
// through Report to the outbox, while the pickup and spawn counters feed the summary, which sends
// them in bulk through that same outbox. Timers and attempt counters live here because they span
// several calls. Setters and resets only change this state, so callers must make them at the right
// moment, before the Send that depends on them.
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  // Keeps the container by reference, here and in the summary, so the container must outlive the
  // reporter.
  explicit AnalyticsReporter(IServiceLocator& container)
      : _container(container), _outbox(container), _summary(container, _outbox) {}

  void Init() override;
  // Asks the outbox each time instead of keeping a flag here, so there is no second state to hold
  // in step.
  bool Inited() const override { return _outbox.IsOpen(); }

  void SendLoadingStageLoading(Analytics::LoadingType type, Analytics::LoadingStepName step) override;
  void SendDeviceMemory(int megabytes) override;
  // World loading and blueprint making each have a timer field of their own, so both can be timed
  // at once without one start overwriting the other.
  void SetWorldLoadedStartTime() override { StartTimer(_worldLoadedStartTime); }
  void SendWorldLoaded(int chunksCount, Text result) override;
  void SendWorldCreated(const GameData& game, Analytics::CreateWorldSource source) override;
  void SendWorldDeleted(const GameData& game) override;
  void SendPortalEnter(KitloCore::DimensionType dimension) override;
  void SendWaypointCreated(const GameData& game) override;
  void SendWaypointDeleted(const GameData& game) override;

  void SendQuestGet(int questId, int numberOfTargets) override;
  void SendQuestComplete(int questId, int64_t timeSpent) override;
  void SendTutorialStepFinished(Text stepId, int timeSpent, Text result) override;
  void SendRewardCollect(Text type, Analytics::RewardSource source, int amount) override;
  void SendCoinsSpentSkin(int amount, int skin, bool isGirl) override;
  void SendCoinsSpentItem(int amount, const Item& item, Text section, Analytics::PurchaseType type) override;
  void SendEventItemSpent(int amount, const Item& item) override;
  void SendGiftBoxDestroy(KitloCore::SeasonEventType season, ItemId box) override;

  // Sends nothing by itself. The item is added to a tally that AnalyticsSummary::OnTick turns into
  // events later, so picking up 64 pieces of one kind within one interval gives a single event
  // with the count 64.
  void UpdatePickItemCounter(const Item& item) override { _summary.CountPicked(item); }
  void ResetPickItemCounters() override { _summary.ResetPicked(); }
  // The fuel is optional because not each craft burns something; an absent value is distinct from
  // any ItemId.
  void SendCraft(const Item& crafted, Analytics::CraftType type, int experience, std::optional<ItemId> fuel,
                 Text result) override;
  void SendCraftCancelled(Analytics::CraftType type) override;
  void SendEnchanting(const Item& result, Text utilityBlock, Analytics::ItemActionType action, int exp,
                      int lapis) override;
  void SendFishing(const Item* loot, Analytics::ResultType result, int experience, FishingLootType type) override;
  // Puts back only the attempt number; it sends no event and leaves the other counters alone.
  void ResetFishingCounter() override { _fishingAttempt = 0; }
  // The span holds plain pointers and owns nothing, so the given items must stay alive until the
  // call returns.
  void SendTradeBuy(EntityId trader, std::span<const Item* const> given, const Item& obtained,
                    int availableTrades) override;
  void SendTradeSell(EntityId trader, const Item& given, const Item& obtained, int availableTrades) override;
  void SendEyedropperUse(ItemId item) override;
  void SendBuildingMode(Text buildMode, Text blockType, Text blockName) override;

  // The two overloads are told apart by the type of the first argument alone, DeathType here and
  // DamageType below, so a cast at the call site can silently change which one runs.
  void SendPlayerDeath(Analytics::DeathType type, Text reasonName, std::span<const Item* const> armour) override;
  void SendPlayerDeath(KitloCore::DamageType type, Text actualReason) override;
  void SendMobKill(Text mobName, Text weapon) override;
  void SendMobTame(EntityId animal, const Item& itemUsed, Analytics::ResultType result) override;
  void ResetMobTameCounter() override { _mobTameCounter = 0; }
  void SendMobBreeding(EntityId animal) override;
  // Like the pickups, a spawn is only tallied here and leaves with a later summary.
  void UpdateSpawnCounter(EntityId creature) override { _summary.CountSpawn(creature); }
  // Drops the spawns counted so far without sending them. Besides this, the counts return to zero
  // when the summary has sent them.
  void ResetSpawnCounters() override { _summary.ResetSpawns(); }
  void SendTransport(EntityId transport, Analytics::TransportType type) override;
  void SendUserFlyStart(int sequenceNumber, Text startFlyType) override;

  void SendWorldDownload(const GameData& game, Text category, int sizeBytes, float timeSpent, Text result,
                         int onlinePlayers) override;
  void SendWorldUploaded(const GameData& game, float timeSpent, Text result) override;
  void SendCoinsSpentBlueprint(int amount, Text id, Analytics::BlueprintPurchaseType type) override;
  void SendBlueprintUnlocked(const Analytics::Blueprint& plan, Analytics::BlueprintUnlockType type,
                             int blocks) override;
  void SendBlueprintDownload(const Analytics::Blueprint& plan, Text result, int blocks) override;
  void SendBlueprintDeleted(const Analytics::Blueprint& plan, int blocks, int blocksLeft) override;
  void SendBlueprintBuildStart(const Analytics::Blueprint& plan, int blocks) override;
  void SendBlueprintBuildFinish(const Analytics::Blueprint& plan, int blocks, int blocksLeft, Text finishType,
                                int coinsSpent) override;
  void SendBlueprintPlaceStart(const Analytics::Blueprint& plan, int blocks) override;
  void SendBlueprintPlaceFinish(const Analytics::Blueprint& plan, Text result, int blocks) override;
  void SetBlueprintMakeStartTime() override { StartTimer(_blueprintMakeStartTime); }
  void SendBlueprintMakeFinish(int blocks, Text result) override;
  void SendFurnitureCreate(Text name, int blocks) override;
  void SendFurnitureDelete(Text name, int blocks) override;
  void SendFurnitureUse(Text name, int blocks) override;
  void SendFurnitureCopy(Text name, int blocks, Analytics::FurnitureAnalyticsEvent what) override;
  void SendFurnitureDeleteOnOverflow(int count) override;
  void SendBundleUpload(const Analytics::Bundle& bundle, Text result) override;
  void SendBundleDownload(const Analytics::Bundle& bundle, Text result) override;
  void SendBundleItemUse(const Analytics::Bundle& bundle, Text itemName, int furnitureId) override;

  void SendSnowballStart(const Analytics::RoundStart& round) override;
  void SendSnowballFinish(const Analytics::SnowballEnd& round) override;
  // The wars methods serve several multiplayer modes and are told apart by the mode argument,
  // whereas the snowball rounds have methods of their own and need none.
  void SendWarsStart(const Analytics::RoundStart& round, KitloCore::MultiplayerType mode) override;
  void SendWarsFinish(const Analytics::WarsEnd& round, KitloCore::MultiplayerType mode) override;
  void SendWarsPurchases(const Item& item, ItemId currency, int price, KitloCore::MultiplayerType mode) override;
  void SendWarsPotionUsed(const Item& item, KitloCore::MultiplayerType mode) override;
  void SendWarsQuit(Analytics::WarsQuitStatus status, int64_t timeSpent, KitloCore::MultiplayerType mode) override;
  void SendWarsTraderUpgrade(int usersInTeam, Text teamName, ItemId distributed, int level, int resourcesSpent,
                             KitloCore::MultiplayerType mode) override;
  // Events of this mode are not supported: throws std::logic_error.
  [[noreturn]] void SendSkyWarsStart(const Analytics::RoundStart& round);
  // Marked [[noreturn]], so the body must throw on every path; returning would be undefined
  // behaviour. Neither this nor the one before is an override.
  [[noreturn]] void SendSkyWarsFinished(const Analytics::SnowballEnd& round);
  // Clears the map instead of zeroing its values, so a key used afterwards is inserted anew and
  // begins at 0.
  void ResetWarsPotionsCounters() override { _warsPotionsCounters.clear(); }
  void ResetWarsTradersUpgradeCounters() override { _tradersUpgrade.clear(); }

  void SendSettingsChange(Text setting, int oldValue, int newValue, Text section) override;
  void SendSkinExport(int skin, bool isGirl, bool result) override;
  void SendRateUs(Analytics::RateUsResult result, int star) override;
  void SendPromo(Text promoName) override;
  void SendButtonType(Analytics::MainButtons button) override;
  void SendConsoleCommand(bool result, Text command) override;
  void SendWikiQuit(int64_t timeSpent) override;
  void SendMapQuit(int64_t timeSpent) override;
  void SendSocialSharing(Text windowName) override;
  void SendGamepadConnected(int timeSpent, Text endType) override;
  void SendAppOpenedFromNotification(Text id, Text language) override;
  void SendComicsStarted() override;
  void SendComicsFinish(float timeSpent) override;
  void SendComicsSkip(float timeSpent, int page) override;

  // Show and click hand over the same counter, so both events draw on one number and clicks have
  // no count of their own. Interstitials and rewarded videos do the same with their finished
  // counters.
  void SendBannerShow() override { SendAdvert("Banner_impression", _bannerShowsCount); }
  void SendBannerClick() override { SendAdvert("Banner_Click", _bannerShowsCount); }
  void SendInterstitialRequest() override;
  void SendInterstitialFinished(float timeSpent) override;
  void SendInterstitialClick() override { SendAdvert("Iterstitial_Click", _interstitialFinishedCount); }
  void SendRewardedVideoRequest() override;
  void SendRewardedVideoFinished(bool watched, float timeSpent) override;
  void SendRewardedVideoClick() override { SendAdvert("Rewarded_Click", _rewardedVideoFinishedCount); }

 private:
  using Event = AnalyticsEvent;

  // Takes a callable that fills the event in, not a finished event, which lets the outbox skip
  // that work when events are off. State that must change in any case therefore belongs outside
  // the callable.
  template <class Build>
  void Report(std::string_view name, Build build) {
    _outbox.Report(name, build);
  }
  // The counter comes by reference, so the helper works on the caller's field itself and one body
  // serves each kind of advert.
  void SendAdvert(std::string_view name, int& counter);
  // Takes the event by value, so the helper has its own to complete, and a caller can move a
  // partly filled one in.
  void SendMeasured(const GameData& game, Event event);
  void SendWithSize(const GameData& game, Event event);
  // Static and working on the field passed in, so the same pair serves each timer and touches
  // nothing else in the reporter.
  static void StartTimer(double& timer);
  static int64_t StopTimer(double& timer);  // s

  IServiceLocator& _container;
  // Declared before the summary, which keeps a reference to it: members are destroyed in reverse
  // order, so the outbox outlives its user. Keep this order. A copied reporter would have a
  // summary still tied to the first one's outbox.
  AnalyticsOutbox _outbox;
  AnalyticsSummary _summary;

  int _loadingId = 0, _lastLoadingStartTime = 0;
  double _worldLoadedStartTime = -1, _blueprintMakeStartTime = -1;
  // The transparent comparator std::less<> allows a lookup by string view without building a
  // std::string first; only inserting needs a real key.
  std::map<std::string, int, std::less<>> _deathCounters;
  int _fishingAttempt = 0, _mobTameCounter = 0, _promoCounter = 0;
  int _bannerShowsCount = 0, _interstitialFinishedCount = 0, _rewardedVideoFinishedCount = 0;
  int _snowballStartCounter = 0, _eggWarsStartCounter = 0, _bedWarsStartCounter = 0;
  std::map<std::string, int, std::less<>> _warsPotionsCounters;
  std::map<ItemId, int> _tradersUpgrade;

  // Being the last member, it is destroyed first, while the counters, the summary and the outbox
  // still exist. New fields belong above it.
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
