#include "ui/menu/WorldsBannersPanel.h"

#include <algorithm>

#include "helpers/values/UpperCase.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"

namespace Qel::Quarvo {

// The list follows what is typed: if it only changed when the field loses the focus, it would do so under the finger
// that goes for a world.
void WorldsBannersPanel::OnCreate() {
  BaseBannersPanel::OnCreate();
  WhileThere(Search->TextChanged.Subscribe([this](const std::string& text) { ProcessSearchField(text); }));
}

void WorldsBannersPanel::Open(PanelParams options) {
  _filter = As<WorldsPanelOptions>(options);
  if (!_filter) _filter = std::make_shared<WorldsPanelOptions>();
  BaseBannersPanel::Open(std::move(options));
  Search->SetSilently(_filter->SharedWorlds.SearchString);
  BaseBannersPanel::ProcessSearchField(_filter->SharedWorlds.SearchString);
  GetWorlds();
}

void WorldsBannersPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  if (const auto filter = std::exchange(_filter, nullptr)) filter->SharedWorlds.SearchString.clear();
  Panel::Close(bySystemButton);
  Clear();
  ClearBanners();
}

// --- Which worlds

void WorldsBannersPanel::GetWorlds() {
  const std::vector<GameType>& types = _filter->WorldType;
  const std::string wanted = ToUpperCase(_filter->SharedWorlds.SearchString);
  DataCache::WorldList worlds = _container.DataCache()->GetGameDatas([&](const GameData& game) {
    const WorldData& world = game.WorldData;
    return std::ranges::find(types, world.GameType) != types.end() && !world.SharedInfo.IsShared() &&
           ToUpperCase(PureWorldNameHelper::GetPureWorldName(world)).find(wanted) != std::string::npos;
  });
  const bool isMissing = worlds.empty() && !wanted.empty();
  if (isMissing && !std::exchange(_isMissing, isMissing)) MenuWorlds::Say(_container, UIElement::BlueprintNotFound);
  _isMissing = isMissing;
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  ClearBanners();
  CreateBanners(std::move(worlds));
}

void WorldsBannersPanel::ProcessSearchField(const std::string& text) {
  BaseBannersPanel::ProcessSearchField(text);
  if (!_filter || ToUpperCase(text) == ToUpperCase(_filter->SharedWorlds.SearchString)) return;
  _filter->SharedWorlds.SearchString = text;
  GetWorlds();
}

// --- Banners

bool WorldsBannersPanel::IsCreateButtonPresent() const {
  return _filter && _filter->GameMode == GameMode::Singleplayer && _filter->SharedWorlds.Category.empty();
}

std::unique_ptr<IBannerOptions<GameData>> WorldsBannersPanel::GetBannerOptions(const DataPtr& data) {
  auto options = std::make_unique<WorldBannerOptions>();
  options->IsCreateNewButton = !data;
  options->Data = data;
  options->GameMode = _filter->GameMode;
  options->GameType = _filter->WorldType.empty() ? GameType::Survival : _filter->WorldType.front();
  return options;
}

void WorldsBannersPanel::ShowCreatePanel() {
  WorldSettings settings;
  if (!_filter->WorldType.empty()) settings.GameType = _filter->WorldType.front();
  settings.NotifyAboutCreativeLimitations = true;
  UIManager::Instance().Show(PanelType::WorldSettingsPanel, std::move(settings));
}

// --- For scripted play

void WorldsBannersPanel::PutSearchBarString(const std::string& value) {
  Search->SetText(value);
  ProcessSearchField(value);
}

WorldBanner* WorldsBannersPanel::FindBanner(std::string_view worldName) const {
  for (const Grid::Holder& holder : Banners.GetVisibleHolders())
    if (holder.Banner->WorldNameString() == worldName) return holder.Banner.Get();
  return nullptr;
}

void WorldsBannersPanel::SelectWorld(std::string_view worldName) {
  if (WorldBanner* banner = FindBanner(worldName)) banner->Select();
}

void WorldsBannersPanel::ClickEdit(std::string_view worldName) {
  if (WorldBanner* banner = FindBanner(worldName)) banner->ClickEdit();
}

}  // namespace Qel::Quarvo
