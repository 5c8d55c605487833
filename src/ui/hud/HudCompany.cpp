/*
 * Opens and closes the side panels of play with others along with the HUD. In a round, OnCreate
 * listens to the multiplayer mode from the start; Open adds what hangs on the player, and Close
 * takes that away again but keeps a pending offer, so that the next Open can show it once more.
 * The mini chat goes through a routine that waits for the layout, and a new request replaces the
 * one still waiting.
 */
#include "ui/hud/HudCompany.h"

#include "engine/ui/RectNode.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr Engine::Vec2 LEFT_TOP_OFFSET{20, -20};
constexpr float CHAT_GAP = 100;  // units below the group

void ShowIfThere(PanelType screen, PanelParams options = nullptr) {
  if (UIManager::Instance().Has(screen)) UIManager::Instance().Show(screen, std::move(options));
}

void CloseIfThere(PanelType screen, bool bySystemButton) {
  if (Panel* panel = UIManager::Instance().GetPanel(screen)) panel->CloseAnyway(bySystemButton);
}

}  // namespace

void HudCompany::OnCreate() {
  if (!IsRound()) return;
  ShowStats(MinigameStatsState::Stats);
  IMultiplayerMode* mode = _container.Network()->MultiplayerManager();
  if (!mode) return;
  _round.Add<&HudCompany::OnResurrectRequest>(mode->ResurrectRequest, this);
  _round.Add<&HudCompany::EndOffer>(mode->EggBroken, this);
}

bool HudCompany::IsRound() const {
  return KitloCore::Utils::IsMinigameWorld(_container.GameData()->WorldData.MultiplayerType);
}

void HudCompany::Open(IClientPlayerController& player) {
  _player = &player;
  if (IsRound()) {
    ShowIfThere(PanelType::TeamsPanel);
    ShowStats(MinigameStatsState::Show);
    _life.Add<&HudCompany::OnDeceasedChanged>(player.DeceasedChanged, this);
    if (_offer) ShowIfThere(PanelType::MinigameResurrectPanel, _offer);
  }
  _chat = _container.Network()->ChatChanged.Subscribe([this] { ShowMiniChat(); });
  ShowMiniChat();
}

void HudCompany::Close(bool bySystemButton) {
  if (IsRound()) {
    CloseIfThere(PanelType::TeamsPanel, bySystemButton);
    ShowStats(MinigameStatsState::Hide);
    _life.Clear();
  }
  _chat.Detach();
  // A waiting routine is stopped before the chat closes, or it would open the panel again after
  // the HUD is gone.
  _showing.Stop();
  CloseIfThere(PanelType::MiniChatPanel, bySystemButton);
  _player = nullptr;
}

void HudCompany::ShowStats(MinigameStatsState state) const {
  auto options = std::make_shared<MinigameStatsPanelOptions>();
  options->State = state;
  ShowIfThere(PanelType::MinigameStatsPanel, std::move(options));
}

// --- The offer to come back to life

void HudCompany::OnResurrectRequest(const std::shared_ptr<MinigameResurrectPanelOptions>& offer) {
  if (!_player) UIManager::Instance().TakeAway();  // which opens the HUD
  if (!_player) return;
  // The same offer may come again. It must not be wrapped twice, or EndOffer would put back the
  // wrapper instead of the offer's own action.
  if (offer != _offer) {
    EndOffer();
    _offer = offer;
    _accept = offer->ResurrectActivated;
    offer->ResurrectActivated = [this, accept = _accept] {
      if (accept) accept();
      EndOffer();
    };
  }
  _player->EnterMinigameAfterDeathMode(true);
  ShowIfThere(PanelType::MinigameResurrectPanel, _offer);
}

void HudCompany::OnDeceasedChanged(bool isDeceased) {
  if (!isDeceased) EndOffer();
}

void HudCompany::EndOffer() {
  if (!_offer) return;
  // Both members are emptied before the panel closes, so a call that comes back here during the
  // closing returns at once. The offer gets its own action back, as others may still hold it.
  std::exchange(_offer, nullptr)->ResurrectActivated = std::exchange(_accept, {});
  CloseIfThere(PanelType::MinigameResurrectPanel, false);
}

// --- The chat

// Shows the last lines of the chat. Where the chat is locked, it still shows what the server or host says; in a visited
// world that is nothing.
void HudCompany::ShowMiniChat() {
  const bool isVisit = _container.GameData()->WorldData.MultiplayerType == MultiplayerType::Spectator;
  const bool isWanted =
      _player && _container.Network()->ChatManager() && (!isVisit || _container.GameSettings()->ChatStatus());
  // Otherwise a routine from an earlier call could open the panel after this call has closed it.
  _showing.Stop();
  if (isWanted)
    _showing = StartRoutine(ShowMiniChatBelow());
  else
    CloseIfThere(PanelType::MiniChatPanel, false);
}

Engine::Routine HudCompany::ShowMiniChatBelow() {
  co_await Engine::Frames(2);  // until the group has its height
  auto options = std::make_shared<MiniChatPanelOptions>();
  options->Player = _player;
  // With a group 60 units high this gives x = 0 + 20 = 20 and y = -100 - 60 - 20 = -180.
  options->Offset = Engine::Vec2(0, -CHAT_GAP - Engine::RectNode::Of(Object()).LocalRect().Height) + LEFT_TOP_OFFSET;
  ShowIfThere(PanelType::MiniChatPanel, std::move(options));
}

}  // namespace Qel::Quarvo
