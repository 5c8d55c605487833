// Options with which the screens of the menu are opened. The history keeps these records, and a list writes into its
// own where the player was.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Ref.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "kitlo/enums/WorldTypes.h"
#include "shell/ports/PanelOptions.h"
#include "shell/records/ServiceRequests.h"

namespace Qel::Quarvo {

class GameData;
class WorldBanner;

enum class GameMode { Singleplayer = 0, Multiplayer = 1 };

struct WorldsPanelOptions : PanelOptions {  // WorldsBannersPanel
  Quarvo::GameMode GameMode = GameMode::Singleplayer;
  std::vector<KitloCore::GameType> WorldType;  // that are listed; the first is that of a new world
  int OtherWorlds = -1;                        // saved worlds of other types when the list was first seen; -1: not yet
  SharedEditModel SharedWorlds;
};

enum class BannerSettingsPanelMode { Create = 0, Edit = 1 };

struct WorldSettings : PanelOptions {  // WorldSettingsPanel
  BannerSettingsPanelMode WorldSettingsPanelMode = BannerSettingsPanelMode::Create;
  KitloCore::GameType GameType = KitloCore::GameType::Survival;  // follows what is chosen
  std::shared_ptr<Quarvo::GameData> GameData;                    // to edit
  bool NotifyAboutCreativeLimitations = false;                   // once
};

struct WorldPreviewPanelOptions : PanelOptions {  // WorldPreviewPanel
  std::shared_ptr<Quarvo::GameData> GameData;
  Quarvo::GameMode GameMode = GameMode::Singleplayer;
  KitloCore::SharedWorldSortType Category = KitloCore::SharedWorldSortType::None;
  Engine::Ref<Quarvo::WorldBanner> WorldBanner;  // that was pressed
};

}  // namespace Qel::Quarvo
