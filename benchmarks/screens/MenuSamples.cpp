/*
 * Builds samples of the menu's screens: world lists, previews, new worlds, friends' worlds and the
 * choice of game modes. Plain ones show a panel by its type alone, and the previews pass worlds
 * made up in memory. Sharing is different, as it starts from a world in the data cache. Where a
 * state is not set through options, the sample shows the panel first and then changes it through
 * its nodes or methods; that order must be kept, because the panel is fetched from the UIManager
 * after Show.
 */
#include "benchmarks/screens/Samples.h"
#include "engine/platform/Files.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/enums/WorldTypes.h"
#include "network/link/lan/LanWorldsController.h"
#include "persistence/worlds/DataCache.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/FriendWorldsPanel.h"
#include "ui/menu/MinigameModePanel.h"
#include "ui/menu/WorldSettingsPanel.h"

namespace Qel::Quarvo {

namespace {

void ShowNewWorld(UIManager& screens, GameType type) {
  WorldSettings settings;
  settings.GameType = type;
  screens.Show(PanelType::WorldSettingsPanel, std::move(settings));
}

void ShowWorlds(UIManager& screens) {
  WorldsPanelOptions worlds;
  worlds.WorldType = {GameType::Survival, GameType::Creative};
  screens.Show(PanelType::WorldsBannersPanel, std::move(worlds));
}

// Opens the screen that shares a world: the one that has been played, or for LONG_NAME one without a picture.
void ShareWorld(UIManager& screens, IServiceLocator& services, const std::string& name) {
  const auto saved = services.DataCache()->GetGameDatas();
  // With no world saved there is nothing to share and no screen is shown, so a world has to be
  // saved before this runs.
  if (saved.empty()) return;
  // A copy, so that the new id and name below are not written into the saved world's data.
  auto world = std::make_shared<GameData>(saved.front()->Copy());
  // name only chooses the branch: "Home" leaves the saved world's own id and name as they are.
  if (name == LONG_NAME) {
    // The id and the folder have to carry the same number. Nothing is put into the folder here,
    // and that is how this world comes to have no picture.
    world->WorldData.WorldId = 4711;
    Engine::Files::CreateFolder(PathHelper::WorldPath({}, 4711));
    world->WorldData.WorldName = name;
  }
  screens.Show(PanelType::ShareWorldFromMenuPanel, std::make_shared<ValueOptions<std::shared_ptr<GameData>>>(world));
}

}  // namespace

// The samples "no worlds" and "a world" make the same call, ShowWorlds. What tells them apart is
// their place, Menu or MenuAgain, and with it what has been saved by then.
std::vector<Sample> MenuSamples() {
  return {
      {PanelType::ComicsPanel, "first page", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::ComicsPanel); }, true},
      {PanelType::FriendWorldsPanel, "looks for worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::FriendWorldsPanel); }},
      {PanelType::FriendWorldsPanel, "nobody plays", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator& services) {
         // The panel has to be shown before it can be fetched. The text is then written at once,
         // so that the sample need not wait for it.
         screens.Show(PanelType::FriendWorldsPanel);
         Engine::FindPart(screens.GetPanel(PanelType::FriendWorldsPanel)->Root(), "Empty")
             ->Find<Engine::Label>()
             ->SetText(TextForNoFriendWorlds(services));  // what stands there after 6 s
       }},
      {PanelType::FriendWorldsPanel, "friends meet on a relay", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator& services) {
         screens.Show(PanelType::FriendWorldsPanel);
         Engine::FindPart(screens.GetPanel(PanelType::FriendWorldsPanel)->Root(), "Empty")
             ->Find<Engine::Label>()
             ->SetText(services.LocalizationController()->GetDescription(UIElement::TypeInvitation));
       }},
      {PanelType::FriendWorldsPanel, "two worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator& services) {
         screens.Show(PanelType::FriendWorldsPanel);
         // std::string is spelled out so that both entries of the braced list have one type. Each
         // name is also used as the id, so the two worlds differ in their ids although they share
         // one owner.
         for (const std::string& name : {std::string("Home"), LONG_NAME})
           services.Network()->LanWorlds()->UpdateMessage(
               {.WorldId = name, .WorldName = name, .Owner = {.Name = "Mira", .PublicKey = "mira"}}, name);
       }},
      {PanelType::GameModePanel, "title", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameModePanel); }},
      {PanelType::MainMenuPanel, "bar", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::MainMenuPanel); }},
      {PanelType::MinigameModePanel, "games", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::MinigameModePanel); }},
      {PanelType::MinigameModePanel, "games downwards", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         // Shown first, since the layout is changed by a method of the panel itself; the cast to a
         // reference throws if the panel is of another type.
         screens.Show(PanelType::MinigameModePanel);
         dynamic_cast<MinigameModePanel&>(*screens.GetPanel(PanelType::MinigameModePanel))
             .UpdateLayoutByOrientation(MinigameModePanel::GridOrientation::Vertical);
       }},
      {PanelType::MultiplayerModePanel, "modes", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::MultiplayerModePanel); }},
      {PanelType::ShareWorldFromMenuPanel, "with a picture", Sample::Place::MenuAgain,
       [](UIManager& screens, IServiceLocator& services) { ShareWorld(screens, services, "Home"); }},
      {PanelType::ShareWorldFromMenuPanel, "long name, no picture", Sample::Place::MenuAgain,
       [](UIManager& screens, IServiceLocator& services) { ShareWorld(screens, services, LONG_NAME); }},
      {PanelType::SkinsPanel, "outfits", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::SkinsPanel); }},
      {PanelType::SingleplayerModePanel, "modes", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::SingleplayerModePanel); }},
      {PanelType::WorldsBannersPanel, "no worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { ShowWorlds(screens); }},
      {PanelType::WorldsBannersPanel, "tabs of the service", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         WorldsPanelOptions worlds;
         worlds.SharedWorlds.Category = "Houses";
         screens.Show(PanelType::WorldsBannersPanel, std::move(worlds));
       }},
      {PanelType::WorldsBannersPanel, "a world", Sample::Place::MenuAgain,
       [](UIManager& screens, IServiceLocator&) { ShowWorlds(screens); }},
      {PanelType::WorldPreviewPanel, "long name", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         WorldPreviewPanelOptions preview;
         // This world is made up in memory and not saved here; the options share its ownership, so
         // it outlives this pointer's scope for as long as they are kept.
         preview.GameData = std::make_shared<GameData>();
         preview.GameData->WorldData.WorldName = LONG_NAME;
         preview.GameData->WorldData.LastTimePlayed = 1;
         screens.Show(PanelType::WorldPreviewPanel, std::move(preview));
       }},
      {PanelType::WorldPreviewPanel, "downloaded before", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         WorldPreviewPanelOptions preview;
         preview.Category = KitloCore::SharedWorldSortType::New;
         preview.GameData = std::make_shared<GameData>();
         preview.GameData->WorldData.WorldName = LONG_NAME;
         // Both a time of play and the mark of a download are set, unlike the shared map below,
         // which is marked as downloaded but gets no time of play.
         preview.GameData->WorldData.LastTimePlayed = 1;
         preview.GameData->WorldData.SharedInfo.UniqeId = "1234567";
         preview.GameData->WorldData.SharedInfo.IsDownloaded = true;
         screens.Show(PanelType::WorldPreviewPanel, std::move(preview));
       }},
      {PanelType::WorldPreviewPanel, "shared map", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         WorldPreviewPanelOptions preview;
         preview.GameMode = GameMode::Multiplayer;
         preview.Category = KitloCore::SharedWorldSortType::EditorsChoice;
         preview.GameData = std::make_shared<GameData>();
         preview.GameData->WorldData.WorldName = "Castle";
         preview.GameData->WorldData.SharedInfo.UniqeId = "1234567";
         preview.GameData->WorldData.SharedInfo.IsDownloaded = true;
         screens.Show(PanelType::WorldPreviewPanel, std::move(preview));
       }},
      {PanelType::WorldSettingsPanel, "survival", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { ShowNewWorld(screens, GameType::Survival); }},
      {PanelType::WorldSettingsPanel, "flat", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         ShowNewWorld(screens, GameType::Creative);
         // ShowNewWorld has opened the form by now. The world type and the name are changed
         // through its own methods, as ShowNewWorld sets nothing but the game type.
         auto& form = dynamic_cast<WorldSettingsPanel&>(*screens.GetPanel(PanelType::WorldSettingsPanel));
         form.ToggleWorldType(1);
         form.PutWorldName("*");
       }},
  };
}

}  // namespace Qel::Quarvo
