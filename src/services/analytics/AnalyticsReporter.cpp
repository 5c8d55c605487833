/*
 * Turns things that happen in the game into named analytics events and hands them to the outbox.
 * Most methods give Report a callback that adds the entries in order; it holds references to the
 * method's arguments and so has to run before the method returns. Counters and timers are members
 * and are changed outside the callback, so they do not depend on its being run. The events for a
 * loaded, deleted or uploaded world are built by hand instead, because a worker may have to
 * measure the folder before they can be sent.
 */
#include "services/analytics/AnalyticsReporter.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "helpers/paths/PathHelper.h"
#include "items/Item.h"
#include "items/ItemDescription.h"
#include "persistence/worlds/WorldsSizeCalc.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

using KitloCore::MultiplayerType;

namespace {

// Sizes go out in thousands of bytes, rounded down: 3,456,789 bytes become 3456.
constexpr int BYTES_IN_SIZE = 1000;
// World_Loaded, World_Deleted and World_Upload add World_Id and Game_Type first and World_Size
// third. An entry put before them would make the size overwrite the wrong one.
constexpr size_t SIZE_ENTRY = 2;  // index of the world's size among the entries of an event

// For "_Start", egg wars give EW_Start and bed wars BW_Start; other modes use their name from
// ToString. With "_Potion_Used" only egg wars are shortened.
std::string ModeName(MultiplayerType mode, std::string_view what) {
  const bool isPotion = what == "_Potion_Used";  // potion events name bed wars in full
  const std::string name = mode == MultiplayerType::EggWars                ? "EW"
                           : mode == MultiplayerType::BedWars && !isPotion ? "BW"
                                                                           : KitloCore::ToString(mode);
  return name + std::string(what);
}

// The checks run in order and the first match wins: a block with food points is a Block, and food
// counts only when nothing above fits.
std::string_view ItemTypeOf(const Item& item) {
  const ItemProperties& is = item.ItemProperties;
  if (item.IsBlock) return "Block";
  if (is.Weapon.WeaponType != WeaponType::None) return "Weapon";
  if (is.Tool.ToolType != ToolType::None) return "Tool";
  if (is.Armor.ArmorType != ArmorType::None) return "Armor";
  if (is.Potion.PotionType != PotionType::None) return "Potion";
  return is.Food.FoodPoints > 0 ? "Food" : "Other";
}

std::string_view NameOfLoot(FishingLootType type) {
  // Indexed by the enum's value, so the names must stay in the enum's order, with one for each
  // value.
  constexpr std::string_view NAMES[] = {"None", "Fish", "Garbage", "Treasure"};
  return NAMES[size_t(type)];
}

std::string_view GenderOf(bool isGirl) { return isGirl ? "Female" : "Male"; }

// Reduces the game's damage types to the coarser reasons of the reports. The text matters only for
// blasts: one caused by a Creeper counts as Mob, another as Blast. Types that are not listed count
// as Mob, so a new kind of damage needs its own case if it is to be told apart.
Analytics::DeathType DamageTypeToDeathType(KitloCore::DamageType type, std::string_view reason) {
  using Analytics::DeathType;
  using enum KitloCore::DamageType;
  switch (type) {
    case Hunger:
      return DeathType::Hunger;
    case Drowning:
      return DeathType::Drowning;
    case Blast:
    case RocketBlast:
      return reason == KitloCore::ToString(EntityId::Creeper) ? DeathType::Mob : DeathType::Blast;
    case Falling:
      return DeathType::Falling;
    case Fire:
    case Lava:
    case AfterBurning:
      return DeathType::Fire;
    case Suffocation:
      return DeathType::Suffocation;
    default:
      return DeathType::Mob;
  }
}

int64_t PercentDone(int blocks, int left) {  // 0 for a plan without blocks
  // nearbyint rounds halves to the even number in the default mode: 8 blocks with 3 left are 62.5
  // and give 62.
  return blocks > 0 ? int64_t(std::nearbyint(float(blocks - left) / float(blocks) * 100)) : 0;
}

}  // namespace

// Open sends the events that waited, so they leave before _summary starts. While the port takes no
// events nothing is opened, and a later call can still do it.
void AnalyticsReporter::Init() {
  if (AnalyticsOutbox::IsOn() && !Inited()) {
    _outbox.Open();
    _summary.Start();
  }
}

// A negative value means that the timer stands still. Starting a running timer keeps the first
// start, so a repeated call does not shorten the time.
void AnalyticsReporter::StartTimer(double& timer) {
  if (timer < 0) timer = Engine::Time::Real();
}
int64_t AnalyticsReporter::StopTimer(double& timer) {
  // The exchange reads the start and stops the timer in one step. A start of 10.2 read at 15.9
  // gives 5; a timer that was not running gives 0.
  const double start = std::exchange(timer, -1);
  return start < 0 ? 0 : int64_t(Engine::Time::Real() - start);
}

// --- Start and worlds

void AnalyticsReporter::SendLoadingStageLoading(Analytics::LoadingType type, Analytics::LoadingStepName step) {
  const int now = int(Engine::Time::Real());
  const bool isStart = step == Analytics::LoadingStepName::Start;
  // Every Start opens a new loading with its own number, and the steps after it carry that number
  // and the time since Start. This happens before Report, so the numbers advance even if the
  // callback is not run.
  if (isStart) {
    ++_loadingId;
    _lastLoadingStartTime = now;
  }
  Report("Loading_Stage", [&](Event& e) {
    e("Step_Name", step)("Loading_Type", type).Place()("Loading_Id", _loadingId);
    if (!isStart) e("Time_passed", now - _lastLoadingStartTime);
  });
}

void AnalyticsReporter::SendDeviceMemory(int megabytes) {
  // The port is asked before the flag is set. Otherwise a run without analytics would mark the
  // size as sent, and later runs would skip it.
  if (!AnalyticsOutbox::IsOn() || PrefsManager::I().MemoryInfoAlreadySent.Get()) return;
  Report("Device_Memory", [&](Event& e) { e("Memory", megabytes); });
  PrefsManager::I().MemoryInfoAlreadySent.Set(true);
}

// Sends the event after a worker has counted the bytes of the world's folder.
void AnalyticsReporter::SendMeasured(const GameData& game, Event event) {
  // The path is worked out here, so the worker needs only the path and the event, and not the
  // game, which may be gone by then.
  auto folder = PathHelper::WorldPath(game.WorldData.WorldName, game.WorldData.WorldId);
  auto measure = [this, life = _life.Ref(), folder = std::move(folder), event = std::move(event)]() mutable {
    // The worker owns the event now and writes the measured size over the 0 that the caller put
    // there.
    event.Entries[SIZE_ENTRY].second = int64_t(PathHelper::GetFilesSize(folder) / BYTES_IN_SIZE);
    // The outbox belongs to the main thread, so the event goes back through Frames(). The reporter
    // may have been destroyed in the meantime, and life is asked about that before _outbox is
    // touched.
    Engine::Application::Current().Frames().Post([this, life, event = std::move(event)]() mutable {
      if (!life.IsOver()) _outbox.Send(std::move(event));
    });
  };
  Core::ThreadProcessor::Instance().AddTask(std::move(measure), Core::Priority::Low);
}

void AnalyticsReporter::SendWithSize(const GameData& game, Event event) {
  // A size of 0 stands for unknown: there is no calculator, or it left the variable as it was.
  // Only then is the folder measured by a worker, and the event may come out later than others
  // reported after it.
  uint64_t size = 0;
  if (_container.WorldsSizeCalc()) _container.WorldsSizeCalc()->TryGetSize(game.WorldData.WorldName, size);
  if (size == 0) return SendMeasured(game, std::move(event));
  event.Entries[SIZE_ENTRY].second = int64_t(size / BYTES_IN_SIZE);
  _outbox.Send(std::move(event));
}

void AnalyticsReporter::SendWorldLoaded(int chunksCount, Text result) {
  // Stopped before the checks below, so the timer is cleared even when no event follows.
  // StartTimer would otherwise keep the old start, and the next world would seem to load for too
  // long.
  const int64_t timeSpent = StopTimer(_worldLoadedStartTime);
  if (!AnalyticsOutbox::IsOn() || !_container.GameInjected() || !_container.GameData()) return;
  const GameData& game = *_container.GameData();
  const IGameSettings& settings = *_container.GameSettings();
  // The 0 for World_Size is filled in by SendMeasured. Both entries before it need the loaded
  // game, which the check above has ensured; without them the size would not be at SIZE_ENTRY.
  // Ratings adds entries for a shared world only, so it comes after the size.
  Event e(_container, "World_Loaded");
  e.WorldId().GameType()("World_Size", 0)("Chunks_Count", chunksCount).Ratings(game);
  e("Time_Spent", timeSpent).WorldType()("Skin_Id", settings.GetSavedSkinIdForCurGender());
  // A saved gender of 0 is reported as Female.
  e("Skin_Gender", GenderOf(settings.Gender() == 0))("Result", result);
  SendMeasured(game, std::move(e));
}

void AnalyticsReporter::SendWorldCreated(const GameData& game, Analytics::CreateWorldSource source) {
  Report("World_Created", [&](Event& e) {
    e.GameType(game).WorldType(game)("Difficulty_Level", game.WorldData.LevelDifficulty);
    e("Always_Day", int(game.WorldData.AlwaysDay))("Created_Source", source);
  });
}

void AnalyticsReporter::SendWorldDeleted(const GameData& game) {
  if (!AnalyticsOutbox::IsOn()) return;
  Event e(_container, "World_Deleted");
  // The game is passed in, so this also works for a world that is not loaded. The size comes
  // third, before the optional Ratings.
  e.WorldId(game).GameType(game)("World_Size", 0).Ratings(game).WorldType(game);
  SendWithSize(game, std::move(e));
}

void AnalyticsReporter::SendWorldDownload(const GameData& game, Text category, int sizeBytes, float timeSpent,
                                          Text result, int onlinePlayers) {
  Report("World_Download", [&](Event& e) {
    // Likes and Downloads are written even for a world that is not shared, unlike with Ratings.
    // The size is given by the caller, so nothing has to be measured.
    const ClientSharedWorldInfo& shared = game.WorldData.SharedInfo;
    e.GameType(game)("Category", category)("World_Size", sizeBytes / BYTES_IN_SIZE).WorldId(game);
    e("Likes", shared.Likes)("Downloads", shared.Downloads)("Time_Spent", int64_t(timeSpent))("Result", result);
    e("Players_Online", onlinePlayers).WorldType(game);
  });
}
void AnalyticsReporter::SendWorldUploaded(const GameData& game, float timeSpent, Text result) {
  if (!AnalyticsOutbox::IsOn()) return;
  Event e(_container, "World_Upload");
  e.WorldId(game).GameType(game)("World_Size", 0)("Time_Spent", int64_t(timeSpent))("Result", result).WorldType(game);
  SendWithSize(game, std::move(e));
}

void AnalyticsReporter::SendPortalEnter(KitloCore::DimensionType dimension) {
  Report("Portal", [&](Event& e) { e.GameType().WorldType().WorldId()("Portal_Into", dimension); });
}
void AnalyticsReporter::SendWaypointCreated(const GameData& game) {
  Report("Waypoint_Created", [&](Event& e) { e.GameType(game); });
}
void AnalyticsReporter::SendWaypointDeleted(const GameData& game) {
  Report("Waypoint_Deleted", [&](Event& e) { e.GameType(game); });
}

// --- Progress and coins

void AnalyticsReporter::SendQuestGet(int questId, int numberOfTargets) {
  Report("Quest_Get", [&](Event& e) { e.GameType()("Quest_Id", questId)("Number_Of_Target", numberOfTargets); });
}
void AnalyticsReporter::SendQuestComplete(int questId, int64_t timeSpent) {
  Report("Quest_Complete", [&](Event& e) { e.GameType()("Quest_Id", questId)("Time_Spent", timeSpent); });
}
void AnalyticsReporter::SendTutorialStepFinished(Text stepId, int timeSpent, Text result) {
  Report("Tutorial", [&](Event& e) { e("Step_Id", stepId).GameType()("Time_Spent", timeSpent)("Result", result); });
}
void AnalyticsReporter::SendRewardCollect(Text type, Analytics::RewardSource source, int amount) {
  Report("Reward_Collect", [&](Event& e) { e("Reward_Type", type)("Source", source)("Amount", amount).Place(); });
}
// Coins_Spent is shared by skins, items, event items and building plans. Purchase_Type tells them
// apart and decides what Purchase_Id means: a skin, an ItemId or the number of a plan.
void AnalyticsReporter::SendCoinsSpentSkin(int amount, int skin, bool isGirl) {
  Report("Coins_Spent", [&](Event& e) {
    e.GameType()("Amount", amount)("Purchase_Type", "Skin")("Purchase_Id", skin)("Skin_Gender", GenderOf(isGirl));
  });
}
void AnalyticsReporter::SendCoinsSpentItem(int amount, const Item& item, Text section, Analytics::PurchaseType type) {
  Report("Coins_Spent", [&](Event& e) {
    e.GameType()("Amount", amount)("Purchase_Type", type)("Purchase_Id", int(item.ItemId))("Shop_Section", section);
    e("Item_Name", e.Describe(item));
  });
}
void AnalyticsReporter::SendEventItemSpent(int amount, const Item& item) {
  Report("Coins_Spent", [&](Event& e) {
    e.GameType()("Amount", amount)("Purchase_Type", Analytics::PurchaseType::HolidayStore);
    e("Purchase_Id", int(item.ItemId))("Item_Name", e.Describe(item));
  });
}
void AnalyticsReporter::SendCoinsSpentBlueprint(int amount, Text id, Analytics::BlueprintPurchaseType type) {
  Report("Coins_Spent", [&](Event& e) {
    // An id that cannot be read as a number becomes -1. Item_Name holds the type of the purchase
    // here, not a name.
    e.GameType()("Amount", amount)("Purchase_Type", "Blueprint")("Purchase_Id", AnalyticsEvent::WholeNumber(id, -1));
    e("Item_Name", type);
  });
}
void AnalyticsReporter::SendGiftBoxDestroy(KitloCore::SeasonEventType season, ItemId box) {
  Report("Gift_Box", [&](Event& e) { e("Event_Type", season)("Box_Type", box); });
}

// --- Items

void AnalyticsReporter::SendCraft(const Item& crafted, Analytics::CraftType type, int experience,
                                  std::optional<ItemId> fuel, Text result) {
  Report("Craft", [&](Event& e) {
    e.Place()("Item_Name", e.Describe(crafted))("Item_Type", ItemTypeOf(crafted));
    e("Craft_Type", type)("Experience", experience);
    // The fuel entry is left out when there is none, so the event's length varies.
    if (fuel) e("Fuel", *fuel);
    e("Result", result);
  });
}
// Uses the same event as SendCraft, with the result Cancel and without the entries about an item.
void AnalyticsReporter::SendCraftCancelled(Analytics::CraftType type) {
  Report("Craft", [&](Event& e) { e.Place()("Craft_Type", type)("Experience", 0)("Result", "Cancel"); });
}
void AnalyticsReporter::SendEnchanting(const Item& result, Text utilityBlock, Analytics::ItemActionType action, int exp,
                                       int lapis) {
  constexpr size_t MAX_NAMED = 3;
  using Action = Analytics::ItemActionType;
  Report("Enchanting", [&](Event& e) {
    e.Place()("Utility_Block", utilityBlock)("Action_Type", action)("Item_Name", result.ItemId);
    const auto& enchantments = result.ItemProperties.Enchantment.Enchantments;
    // Only these two actions list enchantments, numbered from 1. An item with five of them gives
    // Enchanting_Name_1 to Enchanting_Name_3, and the rest are left out.
    const bool isNamed = action == Action::Enchant || action == Action::Enchant_Combine;
    for (size_t i = 0; isNamed && i < std::min(MAX_NAMED, enchantments.size()); ++i)
      e("Enchanting_Name_" + std::to_string(i + 1),
        KitloCore::ToString(enchantments[i].EnchantmentType) + " " + std::to_string(enchantments[i].Level));
    e("Experience", exp)("Lapis_Lazuli", lapis);
  });
}
void AnalyticsReporter::SendFishing(const Item* loot, Analytics::ResultType result, int experience,
                                    FishingLootType type) {
  // Counts the tries up to and including this one. With the counter at 0, two fails and a catch
  // send 1, 2 and 3.
  ++_fishingAttempt;
  Report("Fishing", [&](Event& e) {
    e.Place()("Result", result)("Experience", experience)("Loot_Type", NameOfLoot(type));
    if (loot) e("Item_Name", e.Describe(*loot));
    e("Attempts", _fishingAttempt);
  });
  // Comes after Report, because the event has to carry the number before the reset. Every result
  // but Fail ends the row.
  if (result != Analytics::ResultType::Fail) ResetFishingCounter();
}
void AnalyticsReporter::SendTradeBuy(EntityId trader, std::span<const Item* const> given, const Item& obtained,
                                     int availableTrades) {
  Report("Trade_Buy", [&](Event& e) {
    e.Place()("Trader_Name", trader);
    // Both places are always written, so the event keeps its shape: a trade for a single item
    // sends None and 0 for the second. Null items are treated alike, and items after the second
    // are not reported.
    for (size_t i = 0; i < 2; ++i) {
      const Item* item = i < given.size() ? given[i] : nullptr;
      const std::string number = std::to_string(i + 1);
      e("Spent_" + number, item ? KitloCore::ToString(item->ItemId) : "None");
      e("Spent_Amount_" + number, item ? item->StackCount() : 0);
    }
    e("Received", obtained.ItemId)("Received_Amount", obtained.StackCount())("Available_Trade", availableTrades);
  });
}
void AnalyticsReporter::SendTradeSell(EntityId trader, const Item& given, const Item& obtained, int availableTrades) {
  Report("Trade_Sell", [&](Event& e) {
    e.Place()("Trader_Name", trader)("Spent", given.ItemId)("Spent_Amount", given.StackCount());
    e("Received", obtained.ItemId)("Received_Amount", obtained.StackCount())("Available_Trade", availableTrades);
  });
}
void AnalyticsReporter::SendEyedropperUse(ItemId item) {
  Report("Eyedropper_Use", [&](Event& e) { e("Block_Type", item); });
}
void AnalyticsReporter::SendBuildingMode(Text buildMode, Text blockType, Text blockName) {
  Report("Building_Mode_Usage", [&](Event& e) {
    e("Build_Mode_Type", buildMode).GameType()("Block_Type", blockType)("Block_Name", blockName);
  });
}

// --- Deaths, animals and vehicles

void AnalyticsReporter::SendPlayerDeath(Analytics::DeathType type, Text reasonName,
                                        std::span<const Item* const> armour) {
  // The caller's armour must be in this order, from head to feet. Empty places are null and add no
  // entry; pieces beyond the fourth are ignored.
  constexpr const char* PARTS[] = {"Cap_Used", "Chestplate_Used", "Knee_Pads_Used", "Boots_Used"};
  // Each reason has its own count: after two deaths by one reason and one by another, the next by
  // the first sends 3.
  const int deaths = ++_deathCounters[std::string(reasonName)];
  Report("Death_Reason", [&](Event& e) {
    e.Place().WorldName()("DeathType", type)("Reason_Name", reasonName)("Sequence_Number", deaths);
    for (size_t i = 0; i < std::min(std::size(PARTS), armour.size()); ++i)
      if (armour[i]) e(PARTS[i], armour[i]->ItemId);
  });
}
// For callers that know only the damage. The reason's text goes into the event and also helps to
// choose the type; no armour is passed on, so its entries are missing.
void AnalyticsReporter::SendPlayerDeath(KitloCore::DamageType type, Text actualReason) {
  SendPlayerDeath(DamageTypeToDeathType(type, actualReason), actualReason, {});
}
void AnalyticsReporter::SendMobKill(Text mobName, Text weapon) {
  Report("Killed_Mob", [&](Event& e) { e.Place()("Mob_Name", mobName)("Weapon_Used", weapon); });
}
void AnalyticsReporter::SendMobTame(EntityId animal, const Item& itemUsed, Analytics::ResultType result) {
  // Works like the count of fishing tries: raised first, sent as Attempts, and reset after any
  // result but Fail.
  ++_mobTameCounter;
  Report("Tame_Animal", [&](Event& e) {
    e.Place()("Animal_Name", animal)("Item_Used",
                                     itemUsed.ItemId == ItemId::Air ? "None" : KitloCore::ToString(itemUsed.ItemId));
    e("Attempts", _mobTameCounter)("Result", result);
  });
  if (result != Analytics::ResultType::Fail) ResetMobTameCounter();
}
void AnalyticsReporter::SendMobBreeding(EntityId animal) {
  Report("Animal_Breeding", [&](Event& e) { e.Place()("Animal_Name", animal); });
}
void AnalyticsReporter::SendTransport(EntityId transport, Analytics::TransportType type) {
  Report("Transport", [&](Event& e) { e.Place()("Transport_Type", type)("Transport_Name", transport); });
}
void AnalyticsReporter::SendUserFlyStart(int sequenceNumber, Text startFlyType) {
  Report("User_Fly_Start", [&](Event& e) { e.Place()("Sequence_Number", sequenceNumber)("Start_Type", startFlyType); });
}

// --- Building plans and furniture

void AnalyticsReporter::SendBlueprintUnlocked(const Analytics::Blueprint& plan, Analytics::BlueprintUnlockType type,
                                              int blocks) {
  // Plan opens the events about a given plan with its type, its id and the place; the entries of
  // each event follow. With no loaded game the two entries for the place are missing.
  Report("Blueprint_Unlock",
         [&](Event& e) { e.Plan(plan)("Unlock_Type", type)(Event::BLUEPRINT_BLOCKS_PARAM, blocks); });
}
void AnalyticsReporter::SendBlueprintDownload(const Analytics::Blueprint& plan, Text result, int blocks) {
  Report("Blueprint_Download",
         [&](Event& e) { e.Plan(plan)("Result", result)(Event::BLUEPRINT_BLOCKS_PARAM, blocks); });
}
void AnalyticsReporter::SendBlueprintDeleted(const Analytics::Blueprint& plan, int blocks, int blocksLeft) {
  Report("Blueprint_Deleted",
         [&](Event& e) { e.Plan(plan).WorldType()(Event::BLUEPRINT_BLOCKS_PARAM, PercentDone(blocks, blocksLeft)); });
}
void AnalyticsReporter::SendBlueprintBuildStart(const Analytics::Blueprint& plan, int blocks) {
  Report("Blueprint_Build_Start", [&](Event& e) { e.Plan(plan)(Event::BLUEPRINT_BLOCKS_PARAM, blocks); });
}
void AnalyticsReporter::SendBlueprintBuildFinish(const Analytics::Blueprint& plan, int blocks, int blocksLeft,
                                                 Text finishType, int coinsSpent) {
  Report("Blueprint_Build_Finish", [&](Event& e) {
    // Number_Of_Blocks is the whole plan, Completed the share that is done: 200 blocks with 50
    // left give 75.
    e.Plan(plan)(Event::BLUEPRINT_BLOCKS_PARAM, blocks)("Finish_Type", finishType);
    e("Completed", PercentDone(blocks, blocksLeft))("Coins_Spent", coinsSpent).WorldType();
  });
}
void AnalyticsReporter::SendBlueprintPlaceStart(const Analytics::Blueprint& plan, int blocks) {
  Report("Blueprint_Place_Start", [&](Event& e) { e.Plan(plan)(Event::BLUEPRINT_BLOCKS_PARAM, blocks).WorldType(); });
}
void AnalyticsReporter::SendBlueprintPlaceFinish(const Analytics::Blueprint& plan, Text result, int blocks) {
  Report("Blueprint_Place_Finish",
         [&](Event& e) { e.Plan(plan)("Result", result)(Event::BLUEPRINT_BLOCKS_PARAM, blocks).WorldType(); });
}
void AnalyticsReporter::SendBlueprintMakeFinish(int blocks, Text result) {
  // Stopped outside the callback, so that the timer is cleared even if the callback is not run. A
  // timer that was not started sends 0.
  const int64_t timeSpent = StopTimer(_blueprintMakeStartTime);
  Report("Blueprint_Create", [&](Event& e) {
    e.Place()(Event::BLUEPRINT_BLOCKS_PARAM, blocks)("Time_Spent", timeSpent)("Result", result).WorldType();
  });
}
void AnalyticsReporter::SendFurnitureCreate(Text name, int blocks) {
  Report("CItem_Create", [&](Event& e) { e.GameType().WorldType()("Number_Blocks", blocks)("Item_Name", name); });
}
void AnalyticsReporter::SendFurnitureDelete(Text name, int blocks) {
  Report("CItem_Delete", [&](Event& e) { e.GameType().WorldType()("Number_Blocks", blocks)("Item_Name", name); });
}
// Using and copying also send World_Id, which creating and deleting leave out.
void AnalyticsReporter::SendFurnitureUse(Text name, int blocks) {
  Report("CItem_Use",
         [&](Event& e) { e.GameType().WorldType().WorldId()("Number_Blocks", blocks)("Item_Name", name); });
}
void AnalyticsReporter::SendFurnitureCopy(Text name, int blocks, Analytics::FurnitureAnalyticsEvent what) {
  Report("CItem_Copy", [&](Event& e) {
    e.GameType().WorldType().WorldId()("Result", what)("Number_Blocks", blocks)("Item_Name", name);
  });
}
void AnalyticsReporter::SendFurnitureDeleteOnOverflow(int count) {
  Report("CItem_Replace", [&](Event& e) { e.GameType()("Item_Count ", count); });
}
void AnalyticsReporter::SendBundleUpload(const Analytics::Bundle& bundle, Text result) {
  Report("Bundle_Upload", [&](Event& e) {
    e.GameType()("Bundle_Name", bundle.Name)("Items_Count", bundle.ItemsCount)("Result", result);
    e("Bundle_Id", bundle.Id);
  });
}
void AnalyticsReporter::SendBundleDownload(const Analytics::Bundle& bundle, Text result) {
  Report("Bundle_Download", [&](Event& e) {
    e.GameType()("Bundle_Name", bundle.Name)("Cathegory", bundle.Category)("Items_Count", bundle.ItemsCount);
    e("Result", result)("Bundle_Id", bundle.Id);
  });
}
void AnalyticsReporter::SendBundleItemUse(const Analytics::Bundle& bundle, Text itemName, int furnitureId) {
  Report("Bundle_Item_Use", [&](Event& e) {
    e.GameType()("Bundle_Name", bundle.Name)("Cathegory", bundle.Category)("Item_Name", itemName);
    e("Bundle_Id", furnitureId);
  });
}

// --- Rounds against other players

void AnalyticsReporter::SendSnowballStart(const Analytics::RoundStart& round) {
  ++_snowballStartCounter;
  Report("SB_Start", [&](Event& e) {
    e.WorldId().WorldName()("Users_Start", round.UsersStart)("Team", round.TeamName);
    e("Sequence_Number", _snowballStartCounter)("Skin_Id", round.SkinId)("Skin_Gender", GenderOf(round.IsSkinGirl));
    e("Wait_Time", round.WaitTime);
  });
}
void AnalyticsReporter::SendSnowballFinish(const Analytics::SnowballEnd& round) {
  Report("SB_End", [&](Event& e) {
    e.WorldId().WorldName()("Result", round.Result)("Time_Spent", round.TimeSpent);
    e("SnowBall_Collect", round.SnowballsCollected)("Accuracy", round.Hits)("SnowBall_Used", round.Shoots);
    e("Users_Finish", round.UsersAlive)("Potion_Collect", round.PotionsCollected)("Potion_Used", round.PotionsUsed);
    e("Team", round.TeamName);
  });
}
void AnalyticsReporter::SendWarsStart(const Analytics::RoundStart& round, MultiplayerType mode) {
  // Any mode but egg wars counts as bed wars here, so another mode would share that counter,
  // though ModeName would give its event another name.
  const int starts = mode == MultiplayerType::EggWars ? ++_eggWarsStartCounter : ++_bedWarsStartCounter;
  Report(ModeName(mode, "_Start"), [&](Event& e) {
    e.WorldId().WorldName()("Users_Start", round.UsersStart)("Team", round.TeamName)("Sequence_Number", starts);
    e("Skin_Id", round.SkinId)("Skin_Gender", GenderOf(round.IsSkinGirl))("Wait_Time", round.WaitTime);
    e("Users_In_Team", round.UsersInTeam);
  });
}
void AnalyticsReporter::SendWarsFinish(const Analytics::WarsEnd& round, MultiplayerType mode) {
  Report(ModeName(mode, "_Finish"), [&](Event& e) {
    e.WorldId().WorldName()("Result", round.Result)("Time_Spent", round.TimeSpent);
    e("Iron_Collect", round.IronCollected)("Gold_Collect", round.GoldCollected);
    e("Diamond_Collect", round.DiamondCollected)("Users_In_Team", round.UsersInTeam)("Team", round.TeamName);
  });
}
void AnalyticsReporter::SendWarsPurchases(const Item& item, ItemId currency, int price, MultiplayerType mode) {
  Report(ModeName(mode, "_Purchases"), [&](Event& e) {
    e.WorldId().WorldName()("Item_Type", ItemTypeOf(item))("Item_Name", item.ItemId)("Currency", currency);
    e("Price", price);
  });
}
void AnalyticsReporter::SendWarsPotionUsed(const Item& item, MultiplayerType mode) {
  // Without a port nothing is counted, unlike with the other counters here, and the item is not
  // described either.
  if (!AnalyticsOutbox::IsOn()) return;
  const std::string name = GetDescription(item, *_container.LocalizationController());
  // Counts by the item's description, and for all modes together. After two of one potion, the
  // first of another sends Amount 1 and Sequence_Number 3.
  const int uses = ++_warsPotionsCounters[name];
  int all = 0;
  for (const auto& [potion, count] : _warsPotionsCounters) all += count;
  Report(ModeName(mode, "_Potion_Used"),
         [&](Event& e) { e.WorldId().WorldName()("Potion_Name", name)("Amount", uses)("Sequence_Number", all); });
}
void AnalyticsReporter::SendWarsQuit(Analytics::WarsQuitStatus status, int64_t timeSpent, MultiplayerType mode) {
  Report(ModeName(mode, "_Exit"), [&](Event& e) { e.WorldName()("Exit_Type", status)("Time_Spent", timeSpent); });
}
void AnalyticsReporter::SendWarsTraderUpgrade(int usersInTeam, Text teamName, ItemId distributed, int level,
                                              int resourcesSpent, MultiplayerType mode) {
  // Upgrades are counted for each distributed item, whatever the team, level or mode.
  const int upgrades = ++_tradersUpgrade[distributed];
  Report(ModeName(mode, "_Trader_Up"), [&](Event& e) {
    e.WorldId().WorldName()("Users_In_Team", usersInTeam)("Team", teamName)("Trader_Type", distributed);
    e("Level", level)("Resources_Spent", resourcesSpent)("Sequence_Number", upgrades);
  });
}

void AnalyticsReporter::SendSkyWarsStart(const Analytics::RoundStart&) {
  throw std::logic_error("SendSkyWarsStart is not implemented");
}
void AnalyticsReporter::SendSkyWarsFinished(const Analytics::SnowballEnd&) {
  throw std::logic_error("SendSkyWarsFinished is not implemented");
}

// --- Screens

void AnalyticsReporter::SendSettingsChange(Text setting, int oldValue, int newValue, Text section) {
  Report("Settings_Change", [&](Event& e) {
    // The scene is GameUI or MainMenu. In the menu GameType adds nothing, so the scene is what
    // tells the two apart.
    e.SceneName().GameType()("Setting_Section", section)("Setting_Name", setting);
    e("Value_Old", oldValue)("Value_New", newValue);
  });
}
void AnalyticsReporter::SendSkinExport(int skin, bool isGirl, bool result) {
  Report("Skin_Exported",
         [&](Event& e) { e("Skin_Id", skin)("Skin_Gender", GenderOf(isGirl))("Result", result ? "True" : "False"); });
}
void AnalyticsReporter::SendRateUs(Analytics::RateUsResult result, int star) {
  Report("Rate_Us", [&](Event& e) {
    e("Sequence_Number", PrefsManager::I().RateUsShowed.Get())("Result", result)("Start", star);
  });
}
void AnalyticsReporter::SendPromo(Text promoName) {
  ++_promoCounter;
  Report("Promo", [&](Event& e) { e("Promo_Name", promoName)("Sequence_Number", _promoCounter); });
}
void AnalyticsReporter::SendButtonType(Analytics::MainButtons button) {
  Report("Main_Buttons", [&](Event& e) { e("ButtonType", button); });
}
void AnalyticsReporter::SendConsoleCommand(bool result, Text command) {
  Report("Console_Command", [&](Event& e) { e("Result", result ? "Success" : "Fail")("Command", command); });
}
void AnalyticsReporter::SendWikiQuit(int64_t timeSpent) {
  Report("Wiki_Time", [&](Event& e) { e.GameType()("Time_Spent", timeSpent); });
}
void AnalyticsReporter::SendMapQuit(int64_t timeSpent) {
  Report("Map_Time", [&](Event& e) { e.GameType()("Time_Spent", timeSpent); });
}
void AnalyticsReporter::SendSocialSharing(Text windowName) {
  Report("Social_Share", [&](Event& e) { e("Screen", windowName); });
}
void AnalyticsReporter::SendGamepadConnected(int timeSpent, Text endType) {
  Report("Gamepad_Connected", [&](Event& e) { e.GameType()("Time_Spent", timeSpent)("Unconnection_Type", endType); });
}
void AnalyticsReporter::SendAppOpenedFromNotification(Text id, Text language) {
  Report("Notification_Open", [&](Event& e) { e("Notification_Id", id)("Notification_Language", language); });
}
void AnalyticsReporter::SendComicsStarted() {
  // Has no entries of its own; the outbox still adds Session_Id.
  Report("Comics_Start", [](Event&) {});
}
void AnalyticsReporter::SendComicsFinish(float timeSpent) {
  // The comic's time keeps its fraction, so 2.5 stays 2.5, while the advert events below cut it to
  // 2.
  Report("Comics_Finish", [&](Event& e) { e("Time_Spent", double(timeSpent)); });
}
void AnalyticsReporter::SendComicsSkip(float timeSpent, int page) {
  Report("Comics_Skip", [&](Event& e) { e("Time_Spent", double(timeSpent))("Comics_Step", page); });
}

// --- Adverts. Events of a shown and of a clicked advert share one counter.

void AnalyticsReporter::SendAdvert(std::string_view name, int& counter) {
  // The caller chooses the counter, so several advert events can go on with one sequence. It is
  // raised even if the callback is not run, and the event carries the new value.
  ++counter;
  Report(name, [&](Event& e) { e.GameType()("Sequence_number", counter); });
}
void AnalyticsReporter::SendInterstitialRequest() {
  Report("Iterstitial_Request", [](Event& e) { e.GameType(); });
}
void AnalyticsReporter::SendInterstitialFinished(float timeSpent) {
  ++_interstitialFinishedCount;
  Report("Iterstitial_impression", [&](Event& e) {
    e.GameType()("Sequence_number", _interstitialFinishedCount)("Time_Spent", int64_t(timeSpent));
  });
}
void AnalyticsReporter::SendRewardedVideoRequest() {
  Report("Rewarded_Request", [](Event& e) { e.GameType(); });
}
void AnalyticsReporter::SendRewardedVideoFinished(bool watched, float timeSpent) {
  // Counts videos broken off as well as those watched to the end; Result tells which it was.
  ++_rewardedVideoFinishedCount;
  Report("Rewarded_Video", [&](Event& e) {
    e.GameType()("Sequence_Number", _rewardedVideoFinishedCount)("Time_Spent", int64_t(timeSpent));
    e("Result", watched ? "Completed" : "Cancel").SceneName();
  });
}

}  // namespace Qel::Quarvo
