// The options of the screens that the rules of the game open: blocks, carts, traders, beds, quests. One record for each
// screen, passed to IUIManager::Show.
//
// An object that may go while its screen is open is held by a handle that tells so: a screen that the history would
// open again for a chest that is gone stays closed.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/math/Vector3i.h"
#include "kitlo/messages/MinigameRecords.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::KitloCore {
struct DistributorData;
}

namespace Qel::Quarvo {

class Anvil;
class BeaconInfo;
class BrewingStand;
class Chest;
class CraftingTable;
class Dropper;
class EnchantmentTable;
class Entity;
class Furnace;
class IClientPlayerController;
class IEffectManager;
class IPlayerController;
class Item;
class Quest;
class QuestsJournal;
class Sign;
enum class UIElement : int32_t;
struct FurnitureInfo;
struct PositionMarker;
struct ShopItem;

struct PlayerHUDPanelOptions : PanelOptions {
  IClientPlayerController* Player = nullptr;
};

// ActionButtonPanel: what the button in reach of the thumb does now.
class ActionButtonPanelOptions : public PanelOptions {
 public:
  std::function<void()> Action;
  Quarvo::UIElement UIElement{};  // its label; None: there is nothing to do
};

// --- The player's belongings
struct InventoryPanelOptions : PlayerHUDPanelOptions {
  struct FurnitureOptions {  // of the pages with the player's own models
    bool OpenFurniturePanel = false, OpenSharedFurniturePanel = false;
    std::vector<std::shared_ptr<Item>> NewlyCreatedFurniture;
    bool ForCreatingBundle = false, ForDeletingFurniture = false;
    int MinimumToDelete = 0;
    std::function<void()> ActionAfterDeletion;
    std::vector<uint8_t> SelectedIds, ExcludedIds;
  };

  bool OpenForCraftTableForce = false;  // on the crafting page, with the grid of the table
  std::weak_ptr<Quarvo::CraftingTable> CraftingTable;
  FurnitureOptions Furniture;
};
struct FurniturePanelOptions : PlayerHUDPanelOptions {  // FurniturePanel
  struct InfoData {  // what was being edited, when the screen had to make way for another
    std::string Name;
    int ViewIndex = 0;
    std::shared_ptr<FurnitureInfo> Info;
    std::shared_ptr<Quarvo::Item> Item;
  };

  std::shared_ptr<Quarvo::Item> Item;     // the piece whose model is shown
  std::shared_ptr<FurnitureInfo> Info;    // without Item: a new model
  std::shared_ptr<InfoData> NewInfoData;  // without both: the edit that goes on
};
struct EffectsPanelOptions : PanelOptions {
  IEffectManager* Effects = nullptr;  // of the player's body
};

// --- Blocks
struct ChestPanelOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::Chest> Chest;
};
struct CartChestPanelOptions : ChestPanelOptions {
  Engine::Handle<Entity> Cart;  // that carries the chest
};
struct DropperPanelOptions : PlayerHUDPanelOptions {  // DropperPanel, DispenserPanel and HopperPanel
  std::weak_ptr<Quarvo::Dropper> Dropper;
  Engine::Handle<Entity> CartHopper;  // that carries the hopper, if one does
};
struct FurnacePanelOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::Furnace> Furnace;
};
struct BrewingStandOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::BrewingStand> BrewingStand;
};
struct EnchantmentTableOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::EnchantmentTable> EnchantmentTable;
};
struct AnvilOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::Anvil> Anvil;
};
struct BeaconPanelOptions : PlayerHUDPanelOptions {
  std::shared_ptr<Quarvo::BeaconInfo> BeaconInfo;
};
struct SignPanelOptions : PlayerHUDPanelOptions {
  std::weak_ptr<Quarvo::Sign> Sign;
};
struct SleepPanelOptions : PanelOptions {
  IPlayerController* PlayerController = nullptr;
  Vector3i BlockWorldPos;  // of the bed
};

// --- Trade
struct TradePanelOptions : PanelOptions {
  IPlayerController* PlayerController = nullptr;
  Engine::Handle<Entity> Trader;
};
struct ItemShopPanelOptions : PanelOptions {
  IPlayerController* Player = nullptr;
  std::vector<std::shared_ptr<const ShopItem>> Items;  // of a shop that brings its own
};
struct UpgradeDistributorPanelOptions : PanelOptions {
  IPlayerController* Player = nullptr;
  std::shared_ptr<const KitloCore::DistributorData> DistributorData;
};

// --- What happens to the player
struct DeathPanelOptions : TwoButtonPanelOptions {};  // each button runs only its action
struct DamagePanelOptions : PlayerHUDPanelOptions {   // an arrow to where a hit came from
  Engine::Vec3 Direction{0};
};

// --- Playing with others
enum class MinigameStatsState : int32_t { Show, Hide, Empty, Stats };
struct MinigameStatsPanelOptions : PanelOptions {
  MinigameStatsState State = MinigameStatsState::Show;
};
struct MinigameResurrectPanelOptions : PanelOptions {
  std::string HitterNickname;
  bool IsSelfInflictedDeath = false;
  DamageType CauseOfDeath{};
  double DeathTime = 0;           // Engine::Time::Real()
  uint8_t ResurrectTimeout = 0;   // seconds until the button works
  bool ShouldBeCanceled = false;  // set when there is nothing to wait for any more
  std::function<void()> ResurrectActivated;
};
struct MinigameResultsPanelOptions : PanelOptions {
  std::vector<PlayerResultData> PlayerResultDatas;  // the best first
  int64_t PlayerId = 0;                             // of the player at this device
  std::string ReasonOfDefeat;                       // shown if he has lost
};
struct MiniChatPanelOptions : PlayerHUDPanelOptions {
  Engine::Vec2 Offset{0};  // of its box
};

// --- Quests, markers and the map
struct QuestJournalPanelOptions : PanelOptions {
  Quarvo::QuestsJournal* QuestsJournal = nullptr;
};
struct QuestCompletedPanelOptions : QuestJournalPanelOptions {
  std::shared_ptr<Quest> CompletedQuest;
};
struct QuestDescriptionPanelOptions : PanelOptions {
  std::shared_ptr<Quarvo::Quest> Quest;
};
struct PositionMarkerManagerPanelOptions : PanelOptions {
  IPlayerController* Player = nullptr;
};
struct PositionMarkerEditorPanelOptions : PositionMarkerManagerPanelOptions {
  std::shared_ptr<PositionMarker> Marker;
};
struct MinimapPanelOptions : PanelOptions {
  IPlayerController* Player = nullptr;
};

}  // namespace Qel::Quarvo
