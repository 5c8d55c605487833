#include "ui/menu/WorldBanner.h"

#include <algorithm>

#include "engine/base/Numbers.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/moderation/ModerationOptions.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/ColoursDatabase.h"

namespace Qel::Quarvo {

namespace {

void ShowSettings(WorldSettingsPanelMode mode, GameType type, std::shared_ptr<GameData> world) {
  WorldSettings settings;
  settings.BannerSettingsPanelMode = mode;
  settings.GameType = type;
  settings.GameData = std::move(world);
  settings.NotifyAboutCreativeLimitations = true;
  UIManager::Instance().Show(PanelType::WorldSettingsPanel, std::move(settings));
}

}  // namespace

void WorldBanner::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Card", _button);
  Engine::Bind(self, "Edit", _edit);
  Engine::Bind(self, "Picture", _picture);
  if (const Engine::ObjectRef sign = Part("Wait")) {
    _spinner = sign->Find<Spinner>();
    if (!_spinner) _spinner = sign->Add<Spinner>();
  }
  ShapePictures(self);
  _clicks.push_back(_button->Clicked.Subscribe([this] { OnPressed(); }));
  _clicks.push_back(_edit->Clicked.Subscribe([this] { OnEditPressed(); }));
}

Engine::ObjectRef WorldBanner::Part(std::string_view name) const {
  return Engine::FindPart(Engine::ObjectRef(&Object()), name);
}

void WorldBanner::SetLine(std::string_view name, const std::string& text) {
  const Engine::ObjectRef line = Part(name);
  line->SetActive(!text.empty());
  const Engine::ObjectRef besideSign = Engine::FindPart(line, "Text");
  if (!text.empty()) (besideSign ? besideSign : line)->Find<Engine::Label>()->SetPlainText(text);
}

void WorldBanner::Init(const IBannerOptions<GameData>& options) {
  const auto& shown = static_cast<const WorldBannerOptions&>(options);
  _gameType = shown.GameType;
  _gameMode = shown.GameMode;
  _category = shown.IsCreateNewButton ? SharedWorldSortType::None : shown.Category;
  _gameData = shown.IsCreateNewButton ? nullptr : shown.Data;
  Part("New")->SetActive(shown.IsCreateNewButton);
  Part("Frame")->SetActive(!shown.IsCreateNewButton);
  ColoursDatabase& colours = *IServiceLocator::Instance->ColoursDatabase();
  Part("Edge")->Find<Engine::Image>()->SetTint(colours.Get(ColourType::BigBannerFrame));
  for (const char* drawn : {"Draft", "Plus"})
    Part(drawn)->Find<Engine::Image>()->SetTint(colours.Get(ColourType::HouseDraft));
  if (!_gameData) return;

  const WorldData& world = _gameData->WorldData;
  const ClientSharedWorldInfo& shared = world.SharedInfo;
  const bool isMyDownload = _category == SharedWorldSortType::MyDownloads;
  SetLine("Name", PureWorldNameHelper::GetPureWorldName(world));
  const bool isElsewhere = shared.IsShared() && !isMyDownload;
  const bool isOfService = isElsewhere && shared.Size > 0;  // unlike the game's own maps
  if (isOfService) {
    SetLine("Size", ToHumanReadable(shared.Size, NumberSettings::SizeInBytes));
    SetLine("Downloads", ToHumanReadable(shared.Downloads));
    SetLine("Likes", ToHumanReadable(shared.Likes));
  }
  if (world.LastTimePlayed != 0) SetLine("When", MenuWorlds::WhenPlayed(world.LastTimePlayed));
  _edit->Object().SetActive(isElsewhere ? isOfService && IsModerator(*IServiceLocator::Instance)
                                        : !shared.IsShared() || shared.IsDownloaded);
  if (shown.ShowOnline) SetOnline(shown.Online);
  LoadPicture();
}

void WorldBanner::SetOnline(int players) { SetLine("Online", ToHumanReadable(uint64_t(std::max(players, 0)))); }

std::string WorldBanner::SharedWorldId() const { return _gameData ? _gameData->WorldData.SharedInfo.UniqeId : ""; }

void WorldBanner::LoadPicture() {
  _spinner->SetState(true);
  _spinner->Rotate();
  const Engine::Ref<WorldBanner> self(this);
  const auto show = [self, world = _gameData](const Engine::TexturePtr& picture) {
    if (!self || self->_gameData != world) return;  // the cell shows another one by now
    self->_spinner->SetState(false);
    self->_picture->SetTexture(picture);
    self->_picture->Object().SetActive(picture != nullptr);
  };
  const int width = PictureWidth(Engine::ObjectRef(&Object()));
  _loading = MenuWorlds::LoadPicture(*IServiceLocator::Instance, *_gameData, _category, width, show);
}

void WorldBanner::Dispose() {
  _loading.Cancel();
  _gameData = nullptr;
  if (_spinner) _spinner->SetState(false);
  if (_picture) {
    _picture->SetTexture(nullptr);
    _picture->Object().SetActive(false);
  }
  if (_edit) _edit->Object().SetActive(false);
  for (const char* line : {"Name", "When", "Size", "Downloads", "Likes", "Online"})
    if (const Engine::ObjectRef part = Part(line)) part->SetActive(false);
}

std::string WorldBanner::WorldNameString() const {
  return _gameData ? PureWorldNameHelper::GetPureWorldName(_gameData->WorldData) : "";
}

void WorldBanner::OnPressed() {
  if (!_gameData) return ShowSettings(WorldSettingsPanelMode::Create, _gameType, nullptr);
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

void WorldBanner::OnEditPressed() {
  if (!_gameData) return;
  const ClientSharedWorldInfo& shared = _gameData->WorldData.SharedInfo;
  if (!shared.IsShared() || _category == SharedWorldSortType::MyDownloads)
    return ShowSettings(WorldSettingsPanelMode::Edit, _gameData->WorldData.GameType, _gameData);
  EditSharedWorldOptions options;
  options.WorldId = Engine::ReadNumber<int64_t>(shared.UniqeId).value_or(0);
  options.WorldName = shared.Name;
  options.EditMode =
      _category == SharedWorldSortType::MyUploads ? EditSharedDataMode::Create : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditSharedWorldPanel, std::move(options));
}

}  // namespace Qel::Quarvo
