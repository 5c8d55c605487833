/*
 * Connects the buttons of the menu and shows those that suit the kind of world and the state of
 * sharing. ShowSharing is the common refresh: it runs at each opening, when sharing starts or
 * stops, and after the switch is used, and it reads the state anew from the game data and the
 * Peer2PeerManager. Leaving goes straight to the container in a world without multiplayer;
 * otherwise it leads through a question to LeaveShared.
 */
#include "ui/session/GameMenuPanel.h"

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/ports/IClipboard.h"
#include "engine/platform/ports/SystemPorts.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUserData.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/SetAgePanel.h"

namespace Qel::Quarvo {

void GameMenuPanel::OnCreate() {
  // Read once, so the Info button is settled for the life of the panel; the other parts are judged
  // again in ShowSharing.
  const MultiplayerType type = _container.GameData()->WorldData.MultiplayerType;
  OnClick("Resume", [] { UIManager::Instance().RaiseBackClicked(); });
  OnClickShow("Options", PanelType::SettingsPanel, [] { return std::make_shared<SettingsPanelOptions>(); });
  OnClickShow("Share", PanelType::ShareWorldFromGamePanel);
  OnClickShow("ShareSecond", PanelType::ShareWorldFromGamePanel);
  Bind("Together", _together);
  WhileThere(_together->Changed.Subscribe(Engine::Delegate<bool>::Bind<&GameMenuPanel::OnTogetherChanged>(this)));
  OnClick("Invitation", [this] {
    // ShowSharing shows this button only while there is an invitation, which takes a
    // Peer2PeerManager, so the pointer is used without a test.
    Engine::Application::Current().Ports().Clipboard->Set(_container.Network()->Peer2PeerManager()->Invitation());
    UIManager::Instance().ShowNotice(UIElement::CopiedToBuffer);
  });
  OnClick("Respawn", [this] { Respawn(); });
  OnClick("Quit", [this] { Leave(); });
  if (type == MultiplayerType::None || type == MultiplayerType::Spectator)
    OnClickShow("Info", PanelType::InfoPanel);
  else
    SetShown("Info", false);
}

void GameMenuPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  SetShown("Invite", false);
  if (Peer2PeerManager* sharing = _container.Network()->Peer2PeerManager())
    for (Engine::Event<>* change : {&sharing->Opened, &sharing->Peer2PeerStoped})
      WhileOpen(change->Subscribe(Engine::Delegate<>::Bind<&GameMenuPanel::ShowSharing>(this)));
  ShowSharing();
}

// Shows the button for sharing the world. In a game with guests it is hidden: they would stand still during the upload.
void GameMenuPanel::ShowUploading() {
  const GameData& game = *_container.GameData();
  // All four conditions must hold. NetRoot may be null and is tested before it is asked for its
  // service.
  SetShown("ShareContainer", game.WorldData.MultiplayerType == MultiplayerType::None && _container.NetRoot() &&
                                 _container.NetRoot()->HasService() && RulesOf(game).MayPauseClock);
}

void GameMenuPanel::OnTogetherChanged(bool isShared) {
  if (_container.GameData()->IsSurvival()) {
    // The player has already moved the switch; this puts it back to the real state, and the notice
    // tells why.
    ShowSharing();
    return UIManager::Instance().ShowNotice(UIElement::OnlyCreativeIsOpened, _life.Ref());
  }
  // Holds isShared by value, since it may run only after the question is answered. ShowSharing
  // comes after SetShared, so the switch shows what the manager reports and not what was wished
  // for. The notice about the name appears only when a player without a nickname opens the world.
  const auto share = [this, isShared] {
    const bool isNamed = !_container.UserData()->NickName().empty();
    _container.Network()->Peer2PeerManager()->SetShared(isShared);
    ShowSharing();
    if (isShared && !isNamed) UIManager::Instance().ShowNotice(UIElement::AboutNickNameMainMenu);
  };
  // Closing the world to others needs no question about age.
  if (!isShared) return share();
  ShowSharing();  // whoever goes back from the question finds the switch off, as the world is
  AskAgeBeforeCompany(_container, Root(), share, true);
}

// Shows the switch that opens the world to friends, and below it the address that they may type.
void GameMenuPanel::ShowSharing() {
  const Peer2PeerManager* sharing = _container.Network()->Peer2PeerManager();
  const std::string invitation = sharing ? sharing->Invitation() : "";
  const GameData& game = *_container.GameData();
  SetShown("Respawn", game.WorldData.MultiplayerType == MultiplayerType::Spectator || game.IsPeer2Peer());
  const bool isOwnSurvival = game.IsSurvival() && game.WorldData.MultiplayerType == MultiplayerType::None;
  // In an own survival world the switch is visible although it cannot open the world: using it
  // brings the notice from OnTogetherChanged.
  SetShown("Together", sharing && (sharing->IsHost() || sharing->MayShare() || isOwnSurvival));
  // Set silently, because a Changed event would run OnTogetherChanged, which calls this method
  // again.
  _together->SetSilently(sharing && sharing->IsHost());
  SetShown("Invitation", !invitation.empty());
  SetPlainText("Invitation/Text", invitation);
  ShowUploading();
}

void GameMenuPanel::Respawn() {
  // The player comes back to life where he is now. Without a local player the menu just closes.
  if (IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer())
    player->Resurrect(player->TrPosition());
  UIManager::Instance().RaiseBackClicked();
}

void GameMenuPanel::Leave() {
  if (_container.GameData()->WorldData.MultiplayerType == MultiplayerType::None) return _container.LeaveWorldRequest();
  const ILocalizationController& texts = *_container.LocalizationController();
  TwoButtonPanelOptions question;
  question.MessageText = texts.GetDescription(UIElement::WantToExitMultiplayer);
  question.OkButtonText = texts.GetDescription(UIElement::YesButton);
  question.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  // Runs only on the OK button, so cancelling leaves the game as it was.
  question.OkButtonAction = [this] { LeaveShared(); };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

void GameMenuPanel::LeaveShared() {
  const GameData& game = *_container.GameData();
  const IMultiplayerMode* mode = _container.Network()->MultiplayerManager();
  const double begun = mode ? mode->GameStartedTime() : 0;
  // A start time of 0 means that no game has begun, and 0 seconds are reported. Begun at 380 and
  // left at 500.9, the game counts 120 s, as the fraction is cut off.
  const int64_t spent = begun > 0 ? int64_t(Engine::Time::Real() - begun) : 0;  // s
  _container.AnalyticsReporter()->SendWarsQuit(Analytics::WarsQuitStatus::ByMenu, spent,
                                               game.WorldData.MultiplayerType);
  if (!game.IsPeer2Peer()) return _container.LeaveWorldRequest();
  // Leaving is handed over as the action that follows the advertisement. The lambda holds the
  // container and not this, so it does not depend on the panel when it runs.
  _container.AdvertisingController()->ShowWithTimeCheckInterstitial(
      true, [&container = _container] { container.LeaveWorldRequest(); });
}

}  // namespace Qel::Quarvo
