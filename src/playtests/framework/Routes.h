// Where the controls are that tests press, and the ways through the menu that many of them take.
#pragma once

#include <string>
#include <string_view>

#include "playtests/framework/PlayTestContext.h"

namespace Qel::Quarvo::PlayTests {

namespace Paths {

inline constexpr std::string_view SINGLEPLAYER = "GameModePanel/Singleplayer",
                                  SURVIVAL = "SingleplayerModePanel/Survival",
                                  CREATIVE = "SingleplayerModePanel/Creative", WORLDS = "WorldsBannersPanel",
                                  FIRST_WORLD = "WorldsBannersPanel/Content/Card",
                                  FIRST_WORLD_EDIT = "WorldsBannersPanel/Content/Edit",
                                  PREVIEW_PLAY = "WorldPreviewPanel/Play", WORLD_SETTINGS = "WorldSettingsPanel",
                                  WORLD_NAME = "WorldSettingsPanel/Name", SEED = "WorldSettingsPanel/Seed",
                                  FLAT = "WorldSettingsPanel/Flat", CREATE = "WorldSettingsPanel/Buttons/Create",
                                  PLAY = "WorldSettingsPanel/Buttons/Play",
                                  DELETE = "WorldSettingsPanel/Buttons/Delete",
                                  WORLD_SETTINGS_BACK = "WorldSettingsPanel/Back",
                                  SURVIVAL_TAB = "WorldSettingsPanel/Mode/Survival",
                                  CREATIVE_TAB = "WorldSettingsPanel/Mode/Creative", DIALOG = "DialogPanel",
                                  DIALOG_OK = "DialogPanel/Ok", DIALOG_CANCEL = "DialogPanel/Cancel",
                                  COMICS_SKIP = "ComicsPanel/Skip", HUD = "PlayerHUDPanel",
                                  HUD_MENU = "PlayerHUDPanel/Menu", GAME_MENU = "GameMenuPanel",
                                  GAME_MENU_OPTIONS = "GameMenuPanel/Options", GAME_MENU_QUIT = "GameMenuPanel/Quit",
                                  SHARED_WORLDS = "SingleplayerModePanel/Worlds",
                                  MULTIPLAYER = "GameModePanel/Multiplayer", LOADING_SCREEN = "LoadingScreen(Clone)",
                                  LOADING_CANCEL = "LoadingScreen(Clone)/Cancel",
                                  MENU_SETTINGS = "SingleplayerModePanel/Settings", SETTINGS = "SettingsPanel",
                                  GRAPHICS_TAB = "SettingsPanel/GraphicsTab",
                                  DIFFICULTY = "SettingsPanel/Difficulty/Slider",
                                  CAMERA = "SettingsPanel/CamType/Slider",
                                  PERFORMANCE = "SettingsPanel/Performance/Slider",
                                  RENDER_DISTANCE = "SettingsPanel/RenderDistance/Slider",
                                  ACTION = "ActionButtonPanel/Action", INVENTORY = "InventoryPanel",
                                  HOTBAR_SLOTS = "HotbarPanel/Grid", QUEST_COLLECT = "QuestCompletedPanel/Collect",
                                  PLANS = "BlueprintsBannersPanel", PLAN_LIST = "BlueprintsBannersPanel/Content",
                                  PLANS_BACK = "BlueprintsBannersPanel/Back",
                                  PLAN_GO = "BlueprintPreviewPanel/GoButton", PLAN_PLACE = "PlaceBlueprintPanel/Accept",
                                  PLAN_FINISH = "PlayerHUDPanel/FinishAllButton",
                                  SHOW_SKIP = "BlueprintBuiltPanel/Skip";

}  // namespace Paths

// Goes from wherever the menu stands to the screen that offers survival and creative worlds.
void WaitForPlayScreen(PlayTestContext context);
void OpenWorldList(PlayTestContext context, bool isCreative);    // from that screen, also when there are no worlds
void OpenNewSettings(PlayTestContext context, bool isCreative);  // from that screen to the form of a new world
// From that screen, as a player presses: straight into a world, or through the list into the one played last.
void QuickStart(PlayTestContext context, bool isCreative);
// Games with others, from wherever the menu stands.
void OpenMultiplayer(PlayTestContext context);
void TellAge(PlayTestContext context);  // the game asks this before somebody first meets others
void JoinFriendsWorld(PlayTestContext context, const std::string& address);  // empty: the first world in the list
void PressTogether(PlayTestContext context);  // in a world: opens it to friends, or closes it again
// For a guest who has lost his host: waits for his menu, and ends his attempts to come back, if there are any.
void StayInMenu(PlayTestContext context);
// From the menu into a world that a server keeps: past the card, up to the outfit and name that one chooses once.
void VisitWorld(PlayTestContext context, int index);
void EnterWithName(PlayTestContext context);  // from the outfit and name into the world

// Opens and closes the settings: in the menu from the screen that offers survival and creative worlds, in a world from
// the HUD.
void OpenSettings(PlayTestContext context, bool inWorld);
void CloseSettings(PlayTestContext context, bool inWorld);
void SetInMenu(PlayTestContext context, std::string_view slider, int value);
void SetInWorld(PlayTestContext context, std::string_view slider, int value);
void SetLowestGraphics(PlayTestContext context);  // in the menu

// Opens the outfits, from the screen that offers survival and creative worlds.
void OpenSkins(PlayTestContext context);
void ChooseGirl(PlayTestContext context);  // and goes back to that screen

void LeaveWorld(PlayTestContext context);  // from the HUD, through the game's menu
void GoToHud(PlayTestContext context);     // closes all screens over the world

}  // namespace Qel::Quarvo::PlayTests
