// The screens of the game. Their numbers are known to analytics and stored
// settings.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Gives the rest of the shell one value by which to name a screen: IUIManager takes it to show,
// look up or close one, and SettingsPanelOptions carries one as the page to open on. The value
// says nothing of the options that go with it; a record of the wrong type compiles, and As() then
// yields null. None is no screen, and as the default of TakeAway() it stands for all of them.
// Every number is written out, so that inserting or moving a name shifts no other; 27, 31 and 34
// are not assigned, and a new screen can take 97 without touching the rest.
QEL_ENUM(PanelType, int32_t, None = 0, MainMenuPanel = 1, GameModePanel = 2, SingleplayerModePanel = 3,
         MultiplayerModePanel = 4, MinigameModePanel = 5, SkinsPanel = 6, SettingsPanel = 7, GameSettingsSubPanel = 8,
         ControlSettingsSubPanel = 9, GraphicsSettingsSubPanel = 10, NetworkSettingsSubPanel = 11,
         DebugSettingsSubPanel = 12, WorldsBannersPanel = 13, BlueprintsBannersPanel = 14, WorldPreviewPanel = 15,
         WorldSettingsPanel = 16, DailyRewardPanel = 17, LanguagePanel = 18, DialogPanel = 19, SetAgePanel = 20,
         PasswordCheckerPanel = 21, RewardedVideoWatchPanel = 22, RewardedVideoClaimPanel = 23, RateUsPanel = 24,
         ShareWorldFromMenuPanel = 25, ShareWorldFromGamePanel = 26, ComicsPanel = 28, PromoPanel = 29,
         GoldShopPanel = 30, CoinsPanel = 32, PopUpNotificationPanel = 33, HotbarPanel = 35, AlertPanel = 36,
         PlayerHUDPanel = 37, ChestPanel = 38, DropperPanel = 39, DispenserPanel = 40, HopperPanel = 41,
         FurnacePanel = 42, BrewingStandPanel = 43, EnchantmentTablePanel = 44, GameMenuPanel = 45,
         BlueprintPreviewPanel = 46, TeamsPanel = 47, MinigameStatsPanel = 48, ChatPanel = 49, MiniChatPanel = 50,
         InfoPanel = 51, EffectsPanel = 52, PlaceBlueprintPanel = 53, SignPanel = 54, FurniturePanel = 55,
         MinigameResultsPanel = 56, QuestCompletedPanel = 57, QuestJournalPanel = 58, QuestDescriptionPanel = 59,
         DeathPanel = 60, SleepPanel = 61, MinimapPanel = 62, ConsolePanel = 63, WikiPanel = 64,
         WikiDescriptionPanel = 65, WikiRecipePanel = 66, InventoryPanel = 67, SharedFurnitureReplacementPanel = 68,
         NewsPanel = 69, MakeBlueprintPanel = 70, SetBlueprintNamePanel = 71, ItemShopSurvivalPanel = 72,
         TradePanel = 73, ItemShopEggWarsPanel = 74, MinigameResurrectPanel = 75, ActionButtonPanel = 76,
         AnvilPanel = 77, BlueprintBuiltPanel = 78, UpgradeDistributorPanel = 79, DamagePanel = 80,
         DialogWithImagePanel = 81, BeaconPanel = 82, BlueprintPreviewUnlockedPanel = 83, EditSharedWorldPanel = 84,
         EditSharedBlueprintPanel = 85, FurnitureBannersPanel = 86, SocialSharingPanel = 87,
         PositionMarkerManagerPanel = 88, PositionMarkerEditorPanel = 89, FurnitureBundleSettingsPanel = 90,
         FurnitureBundlePreviewPanel = 91, EditFurnitureBundlePanel = 92, CreateFurnitureBundlePanel = 93,
         QuadCopterPreviewPanel = 94, SetupMinigamePanel = 95, FriendWorldsPanel = 96)

}  // namespace Qel::Quarvo
