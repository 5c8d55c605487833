/*
 * Drives three windows whose parts are found by the names of their children. Each fills its texts
 * and buttons before the base class shows it, and reports presses through events, so that the
 * listeners decide what follows. The upgrade window also follows the player's backpack between
 * Show and Hide. The helpers at the top pass over missing children, so a template may lack some of
 * them.
 */
#include "ui/rounds/OlderRoundWindows.h"

#include <algorithm>

#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/Tiers.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/rounds/DistributorTexts.h"

namespace Qel::Quarvo {

namespace {

// Null if the child is missing; the callers here test the result before use.
template <class T>
Engine::Ref<T> Find(const Engine::Component& window, std::string_view name) {
  const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&window.Object()), name);
  return part ? part->Find<T>() : Engine::Ref<T>();
}

void Activate(const Engine::Component& window, std::string_view name, bool on) {
  if (const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&window.Object()), name)) part->SetActive(on);
}

void Write(const Engine::Component& window, std::string_view name, const std::string& text) {
  if (const auto label = Find<Engine::Label>(window, name)) label->SetText(text);
}

// Gives an empty subscription if there is no such button, so callers can store the result without
// a test.
template <class F>
Engine::Subscription OnPress(const Engine::Component& window, std::string_view name, F run) {
  const auto button = Find<Engine::Button>(window, name);
  return button ? button->Clicked.Subscribe(std::move(run)) : Engine::Subscription();
}

// Taken from the global instance, since these windows are registered without a container.
const ILocalizationController& Texts() { return *IServiceLocator::Instance->LocalizationController(); }

}  // namespace

void MinigameDeathWindow::OnCreate() {
  BaseWindow::OnCreate();
  _watch = OnPress(*this, "Watch", [this] {
    WatchClicked.Raise();
    Hide();
  });
  // Unlike "Watch", this leaves the window open; closing it is up to the listener.
  _quit = OnPress(*this, "Quit", [this] { OnMainMenuClick.Raise(); });
}

void MinigameDeathWindow::Show(Team team, bool hideWatchButton) {
  Activate(*this, "Watch", !hideWatchButton);
  const MultiplayerType sort = IServiceLocator::Instance->GameData()->WorldData.MultiplayerType;
  // Other kinds of rounds give None, and the label then keeps the text it has.
  const UIElement text = sort == MultiplayerType::BedWars         ? UIElement::BedWasDestroyedMessage
                         : sort == MultiplayerType::EggWars       ? UIElement::EggWasDestroyedMessage
                         : sort == MultiplayerType::SnowballFight ? UIElement::DeathMessage
                                                                  : UIElement::None;
  if (text != UIElement::None)
    Write(*this, "Text", FillText(Texts().GetDescription(text), {ToTeamName(team, Texts())}));
  BaseWindow::Show();
}

void MinigameReceiveCoins::Show(int flyingCoinAmount) {
  constexpr int FEWEST = 15, MOST = 50;
  const auto collect = Find<Engine::Button>(*this, "Collect");
  if (collect) collect->SetInteractable(true);
  // Bounds the number of sprites, not the reward: 3 coins fly as 15 sprites, 20 as 20 and 400 as
  // 50.
  if (flyingCoinAmount > 0) _flyingCoinsSettings.SpritesCount = std::clamp(flyingCoinAmount, FEWEST, MOST);
  // Subscribed at each Show because the handler captures the amount. With no coins to fly the
  // press quits at once; otherwise quitting waits for the flight.
  _click = OnPress(*this, "Collect",
                   [this, flyingCoinAmount] { flyingCoinAmount > 0 ? Release() : OnQuitButtonClick.Raise(); });
  BaseWindow::Show();
}

void MinigameReceiveCoins::Release() {
  // A second press during the flight would release the coins again. Show makes the button work
  // once more.
  if (const auto collect = Find<Engine::Button>(*this, "Collect")) collect->SetInteractable(false);
  // Subscribed before the release, so that the end of the flight can't be missed. If the window
  // was closed meanwhile, no quit is raised.
  _complete = _flyingSpriteController.OnComplete.Subscribe([this] {
    _complete.Detach();
    if (IsOpen()) OnQuitButtonClick.Raise();
  });
  const Engine::ObjectRef self(&Object());
  _flyingSpriteController.ReleaseSprites(Object().Parent(), Engine::FindPart(self, "Collect"),
                                         Engine::FindPart(self, "Purse"), _flyingCoinsSettings);
}

void MinigameDistributorUpgradeWindow::OnCreate() {
  BaseWindow::OnCreate();
  _upgrade = OnPress(*this, "UpgradeButton", [this] {
    // Passes a copy: the event hands out a reference, and a listener that hides the window would
    // empty _data under it.
    UpgradeClicked.Raise(DistributorData(_data));
    Hide();
  });
  _cancel = OnPress(*this, "Cancel", [this] { Hide(); });
}

void MinigameDistributorUpgradeWindow::Show(IClientPlayerController& player, const DistributorData& data) {
  _player = &player;
  _data = data;
  // Tier 1 of 3 can rise, 3 of 3 can't. At the highest tier nothing is left to pay for, so the
  // backpack isn't watched.
  const bool canRise = data.Tier < data.MaxTier;
  if (canRise) {
    _added = player.Backpack()->ItemAdded.Subscribe([this](const ItemPtr&, int, bool) { CheckUpgrade(); });
    _removed = player.Backpack()->ItemRemoved.Subscribe([this](const ItemPtr&, int, bool) { CheckUpgrade(); });
  }
  Write(*this, "Info", InfoOf(data, Texts()));
  Write(*this, "Cost",
        canRise ? FillText(Texts().GetDescription(UIElement::UpgradeCostMessage), {data.UpgradeCost})
                : Texts().GetDescription(UIElement::MaxLevelMessage));
  if (const auto icon = Find<Engine::Image>(*this, "Icon"))
    icon->SetPicture(IServiceLocator::Instance->ResourceManager()->GetItemIcon(data.Item, data.DecorId));
  Activate(*this, "Upgrade", canRise), Activate(*this, "Highest", !canRise);
  Activate(*this, "Cancel", canRise), Activate(*this, "Back", !canRise);
  // Needs _player and _data, both set above. Later calls come from the backpack's events.
  CheckUpgrade();
  BaseWindow::Show();
}

void MinigameDistributorUpgradeWindow::Hide() {
  // Detached first, because the handlers use _player, which is null from the next line on.
  _added.Detach(), _removed.Detach();
  _player = nullptr;
  _data = {};
  BaseWindow::Hide();
}

void MinigameDistributorUpgradeWindow::CheckUpgrade() {
  // At the highest tier the backpack isn't looked at, and both the button and "NotEnough" are
  // hidden.
  const bool canRise = _data.Tier < _data.MaxTier, canPay = canRise && CanPay(_data, *_player->Backpack());
  Activate(*this, "UpgradeButton", canPay), Activate(*this, "NotEnough", canRise && !canPay);
}

}  // namespace Qel::Quarvo
