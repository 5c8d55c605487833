/*
 * Fills a card with a world, or with the button for creating one, and opens the fitting panel when
 * it is pressed. Init keeps the world, its category and its modes, and the click handlers decide
 * by these later; a null _gameData stands for the create button. Init switches text lines on but
 * none of them off, so Dispose has to run before a banner is used for another world, or old lines
 * would remain.
 */
#include "ui/menu/WorldBanner.h"

#include <algorithm>

#include "engine/base/Numbers.h"
#include "engine/ui/Label.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/moderation/ModerationOptions.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo {

namespace {

void ShowSettings(BannerSettingsPanelMode mode, GameType type, std::shared_ptr<GameData> world) {
  WorldSettings settings;
  settings.WorldSettingsPanelMode = mode;
  settings.GameType = type;
  settings.GameData = std::move(world);
  settings.NotifyAboutCreativeLimitations = true;
  UIManager::Instance().Show(PanelType::WorldSettingsPanel, std::move(settings));
}

}  // namespace

void WorldBanner::OnCreate() {
  CardBanner::OnCreate();
  ShapeWorldPictures(Engine::ObjectRef(&Object()));
}

void WorldBanner::ShowLine(std::string_view name, const std::string& text) {
  // The label is on a child "Text" where the line has one, and otherwise on the line itself.
  const Engine::ObjectRef line = Part(name), besideSign = Engine::FindPart(line, "Text");
  line->SetActive(true);
  (besideSign ? besideSign : line)->Find<Engine::Label>()->SetPlainText(text);
}

void WorldBanner::Init(const IBannerOptions<GameData>& options) {
  // The cast is not checked: callers must pass WorldBannerOptions.
  const auto& shown = static_cast<const WorldBannerOptions&>(options);
  _gameType = shown.GameType;
  _gameMode = shown.GameMode;
  _category = shown.IsCreateNewButton ? SharedWorldSortType::None : shown.Category;
  _gameData = shown.IsCreateNewButton ? nullptr : shown.Data;
  ShowCard(shown.IsCreateNewButton);
  if (!_gameData) return;

  const WorldData& world = _gameData->WorldData;
  const ClientSharedWorldInfo& shared = world.SharedInfo;
  const bool isMyDownload = _category == SharedWorldSortType::MyDownloads;
  ShowLine("Name", PureWorldNameHelper::GetPureWorldName(world));
  const bool isElsewhere = shared.IsShared() && !isMyDownload;
  const bool isOfService = isElsewhere && shared.Size > 0;  // unlike the game's own maps
  if (isOfService) {
    ShowLine("Size", ToHumanReadable(shared.Size, NumberSettings::SizeInBytes));
    ShowLine("Downloads", ToHumanReadable(shared.Downloads));
    ShowLine("Likes", ToHumanReadable(shared.Likes));
  }
  if (world.LastTimePlayed != 0) ShowLine("When", MenuWorlds::WhenPlayed(world.LastTimePlayed));
  // The player's own worlds and downloads can be edited. A world of the service can be edited by
  // moderators alone, and a shared one with size 0 outside the downloads by nobody.
  Edit->Object().SetActive(isElsewhere ? isOfService && IsModerator(*IServiceLocator::Instance)
                                       : !shared.IsShared() || shared.IsDownloaded);
  if (shown.ShowOnline) SetOnline(shown.Online);
  UpdateIcon([this](int width, auto done) {
    return MenuWorlds::LoadPicture(*IServiceLocator::Instance, *_gameData, _category, width, std::move(done));
  });
}

// Cut off at 0 before the conversion, as -1 would turn into 18446744073709551615.
void WorldBanner::SetOnline(int players) { ShowLine("Online", ToHumanReadable(uint64_t(std::max(players, 0)))); }

std::string WorldBanner::SharedWorldId() const { return _gameData ? _gameData->WorldData.SharedInfo.UniqeId : ""; }

void WorldBanner::Dispose() {
  ClearPicture();
  _gameData = nullptr;
  // Edit is tested because a banner may be cleared before it has one.
  if (Edit) Edit->Object().SetActive(false);
  for (const char* line : {"Name", "When", "Size", "Downloads", "Likes", "Online"})
    if (const Engine::ObjectRef part = Part(line)) part->SetActive(false);
}

std::string WorldBanner::WorldNameString() const {
  return _gameData ? PureWorldNameHelper::GetPureWorldName(_gameData->WorldData) : "";
}

void WorldBanner::OnButtonClick() {
  if (!_gameData) return ShowSettings(BannerSettingsPanelMode::Create, _gameType, nullptr);
  // A world in the upload list goes to the sharing panel; one of any other category gets the
  // preview.
  if (_category == SharedWorldSortType::Upload)
    return UIManager::Instance().Show(PanelType::ShareWorldFromMenuPanel,
                                      std::make_shared<ValueOptions<std::shared_ptr<GameData>>>(_gameData));
  WorldPreviewPanelOptions preview;
  preview.GameData = _gameData;
  preview.GameMode = _gameMode;
  preview.Category = _category;
  preview.WorldBanner = Engine::Ref<WorldBanner>(this);
  UIManager::Instance().Show(PanelType::WorldPreviewPanel, std::move(preview));
}

void WorldBanner::OnEditButtonClicked() {
  if (!_gameData) return;
  const ClientSharedWorldInfo& shared = _gameData->WorldData.SharedInfo;
  // Unshared worlds and downloads have their settings edited as a saved world; for others the
  // entry at the service is edited, found by its id.
  if (!shared.IsShared() || _category == SharedWorldSortType::MyDownloads)
    return ShowSettings(BannerSettingsPanelMode::Edit, _gameData->WorldData.GameType, _gameData);
  EditSharedWorldOptions options;
  // An id that is not a number becomes 0.
  options.WorldId = Engine::ReadNumber<int64_t>(shared.UniqeId).value_or(0);
  options.WorldName = shared.Name;
  options.EditMode =
      _category == SharedWorldSortType::MyUploads ? EditSharedDataMode::Create : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditSharedWorldPanel, std::move(options));
}

}  // namespace Qel::Quarvo
