// A world in a list: its picture, its name and when it was last played; or the way to a new one. On a cell of the list,
// which uses it again and again. Main thread.
#pragma once

#include <string>

#include "ui/framework/PlayTests.h"
#include "ui/menu/MenuOptions.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/CardBanner.h"

namespace Qel::Quarvo {

struct WorldBannerOptions : IBannerOptions<GameData> {
  bool IsCreateNewButton = false;
  SharedWorldSortType Category = SharedWorldSortType::None;
  Quarvo::GameMode GameMode = GameMode::Singleplayer;
  KitloCore::GameType GameType = KitloCore::GameType::Survival;  // of a new world
  bool ShowOnline = false;
  int Online = 0;  // players there now
};

class WorldBanner final : public CardBanner, public IBanner<GameData>, public IPlayTestWorldBanner {
 public:
  void Init(const IBannerOptions<GameData>& options) override;  // WorldBannerOptions
  void Dispose() override;                                      // shows nothing, and waits for no picture
  void SetOnline(int players);
  std::string SharedWorldId() const;

  // For scripted play.
  std::string WorldNameString() const override;
  void Select() override { Button->Press(); }
  void ClickEdit() override { Edit->Press(); }

 protected:
  void OnCreate() override;

 private:
  void ShowLine(std::string_view name, const std::string& text);
  void OnButtonClick() override;
  void OnEditButtonClicked() override;

  std::shared_ptr<GameData> _gameData;  // null: the banner that makes a new world
  SharedWorldSortType _category = SharedWorldSortType::None;
  GameMode _gameMode = GameMode::Singleplayer;
  KitloCore::GameType _gameType = KitloCore::GameType::Survival;
};

}  // namespace Qel::Quarvo
