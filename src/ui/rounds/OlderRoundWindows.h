// Windows of earlier rounds, for templates that still hold them. Each stands on its own object, with children of the
// names below. Main thread.
#pragma once

#include <memory>

#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/records/MinigameMap.h"
#include "ui/widgets/FlyingSprites.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

class IClientPlayerController;

// Tells what the player's team has lost, or that he died: "Watch", "Quit" and "Text".
class MinigameDeathWindow final : public BaseWindow {
 public:
  Engine::Event<> OnMainMenuClick, WatchClicked;

  using BaseWindow::Show;
  void Show(Team team, bool hideWatchButton);  // the team that has broken what the player's team had to defend

 protected:
  void OnCreate() override;

 private:
  Engine::Subscription _watch, _quit;
};

// The coins for a round: "Collect", from which coins fly to "Purse".
class MinigameReceiveCoins final : public BaseWindow {
 public:
  Engine::Event<> OnQuitButtonClick;

  using BaseWindow::Show;
  void Show(int flyingCoinAmount);

 private:
  void Release();

  FlyingSpriteController _flyingSpriteController;
  FlyingSpritesSettings _flyingCoinsSettings;
  Engine::Subscription _click, _complete;
};

// The upgrade of a distributor: "Info", "Upgrade" with "Cost" and "Icon", "Highest", and the buttons "UpgradeButton",
// "NotEnough" and "Cancel".
class MinigameDistributorUpgradeWindow final : public BaseWindow {
 public:
  Engine::Event<const KitloCore::DistributorData&> UpgradeClicked;

  using BaseWindow::Show;
  void Show(IClientPlayerController& player, const KitloCore::DistributorData& data);
  void Hide() override;

 protected:
  void OnCreate() override;

 private:
  void CheckUpgrade();

  IClientPlayerController* _player = nullptr;  // while it is open
  KitloCore::DistributorData _data;
  Engine::Subscription _upgrade, _cancel, _added, _removed;
};

}  // namespace Qel::Quarvo
