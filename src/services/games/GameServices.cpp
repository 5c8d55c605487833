/*
 * Signs the player in at the game service and keeps scores, achievements and the game's own
 * account in step with that. Every outcome except an undecided one ends in OnPlayerConnected or
 * OnPlayerDisconnected, which switch the controllers on or off and raise OnConnect. A lost
 * connection is handled by a subscription that tries again when the internet is back. Answers can
 * arrive late, so the callbacks check the life of this object before they touch it.
 */
#include "services/games/GameServices.h"

#include "engine/frame/Application.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/values/Constants.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

using Engine::IGameServices;

namespace {

IGameServices& System() { return *Engine::Application::Current().Ports().GameServices; }

}  // namespace

GameServices::GameServices(IServiceLocator& container)
    : _container(container),
      _achievements(container.NetRoot()->Settings()),
      _leaderboards(container.NetRoot()->Settings()),
      _notifications(container) {
  if (!IsAvailable() || !System().SignsInByItself()) return;
  // Subscribed before the attempt, because AuthenticateUser does not ask for another try when it
  // fails.
  WaitForConnection();
  AuthenticateUser();
}

bool GameServices::IsAvailable() const { return System().IsAvailable(); }
std::string GameServices::PlayerId() const { return System().PlayerId(); }
bool GameServices::ShouldBeSignedIn() const { return PrefsManager::I().GameServicesIsSigned.Get(); }

// --- Signing in

void GameServices::SignIn(bool mayAsk) { SignIn(mayAsk ? IGameServices::Asking::Always : IGameServices::Asking::Once); }
void GameServices::SignIn(IGameServices::Asking asking) {
  if (!IsAvailable() || _isConnected) return;
  System().SignIn(asking, [this, life = _life.Ref()](IGameServices::SignInResult result) {
    if (!life.IsOver()) OnSignedIn(result);
  });
}

void GameServices::AuthenticateUser() {
  if (_isConnected) return;
  System().SignIn(IGameServices::Asking::Never, [this, life = _life.Ref()](IGameServices::SignInResult result) {
    if (!life.IsOver()) OnAuthFinished(result == IGameServices::SignInResult::SignedIn);
  });
}
void GameServices::OnAuthFinished(bool success) { success ? OnPlayerConnected() : OnPlayerDisconnected(); }

void GameServices::OnSignedIn(IGameServices::SignInResult result) {
  using enum IGameServices::SignInResult;
  // Neither the stored wish nor the connection changes, and OnConnect is not raised.
  if (result == Undecided) return;
  if (result == SignedIn) {
    PrefsManager::I().GameServicesIsSigned.Set(true);
    return OnPlayerConnected();
  }
  // Only a player who cancels is remembered as not wanting this. After other failures the stored
  // wish stays, so a later connection can sign him in.
  if (result == Cancelled) PrefsManager::I().GameServicesIsSigned.Set(false);
  if (result == NoConnection) WaitForConnection();
  OnPlayerDisconnected();
}

void GameServices::WaitForConnection() {
  // Without this check, repeated failures would add the handler several times and one reconnection
  // would start several attempts.
  if (_waiting.IsEmpty())
    _waiting.Add<&GameServices::OnInternetConnectionStatusChanged>(
        _container.NetRoot()->InternetConnectionStatusChanged, this);
}

void GameServices::OnInternetConnectionStatusChanged(bool connected) {
  if (!connected) return;
  // Cleared before the new attempt, because that may fail for lack of a connection and
  // WaitForConnection subscribes only if nothing is held.
  _waiting.Clear();
  if (System().SignsInByItself())
    AuthenticateUser();
  else if (ShouldBeSignedIn())
    SignIn(true);
}

void GameServices::SignOut() {
  System().SignOut();
  PrefsManager::I().GameServicesIsSigned.Set(false);
  OnPlayerDisconnected();
}

void GameServices::OnPlayerConnected() {
  _isConnected = true;
  _achievements.Init();
  // Has to come before the scores are sent, since the leaderboards send nothing until they are
  // initialized.
  _leaderboards.Init();
  _leaderboards.UpdateChangedScores();
  UpdateAuthorizationEditModel account;
  account.Login = _container.UserData()->PlayerPublicKey();
  account.Password = _container.UserData()->PlayerPrivateKey();
  account.ProtocolVersion = Constants::ProtocolVersion;
  account.ProviderKey = PlayerId();
  _container.RestApiClient()->UpdateAuthorization(account,
                                                  [this, life = _life.Ref()](int64_t, const LoginViewModel& answer) {
                                                    if (life.IsOver()) return;
                                                    // An empty name in the answer keeps the nickname the
                                                    // player has.
                                                    if (!answer.UserName.empty())
                                                      _container.UserData()->SetNickName(answer.UserName);
                                                    _container.CoinsController()->SyncCoinsAmount(answer.Coins);
                                                  },
                                                  {});
  // Raised without waiting for the answer above, so listeners cannot count on the nickname and the
  // coins being up to date.
  OnConnect.Raise(true);
}

void GameServices::OnPlayerDisconnected() {
  // Last chance to send changed scores, as Reset stops the sending. If the player was never
  // connected, this does nothing.
  _leaderboards.UpdateChangedScores();
  _isConnected = false;
  _achievements.Reset();
  _leaderboards.Reset();
  OnConnect.Raise(false);
}

}  // namespace Qel::Quarvo
