/*
 * Carries values from the host's services to the same services on the guests' devices, and keeps
 * none of them in between. ServerCallbacks calls the Send methods when the host's own signals are
 * raised, and the callbacks that receive an event pass it to OnEvent after checking its sender.
 * Time and settings go to the guests alone and unreliably, so one of them may be lost. Adverts go
 * to everyone, so the host handles his own event like a guest.
 */
#include "network/session/HostEventControllers.h"

#include "network/chat/ChatManager.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

// --- Time

void SyncTimeEventController::Send(int64_t time) {
  if (!_manager.Network().IsConnected()) return;
  auto evnt = SyncTimeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
  evnt.Time = time;
  evnt.Send(_manager.Network());
}

void SyncTimeEventController::OnEvent(const SyncTimeEvent& evnt) {
  if (IVantorEvents* clock = _manager.Container().VantorEvents()) clock->SetServerTime(evnt.Time);
}

// --- Settings

void GameSettingsEventController::Send() {
  const IGameSettings& settings = *_manager.Container().GameSettings();
  auto evnt = GameSettingsChangeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
  evnt.AlwaysDay = settings.AlwaysDay();
  evnt.Difficulty = settings.Difficulty();
  evnt.Send(_manager.Network());
}

void GameSettingsEventController::OnEvent(const GameSettingsChangeEvent& evnt) {
  if (_manager.IsJoining()) return;  // these would become the guest's own settings; the host's record brings them
  IGameSettings& settings = *_manager.Container().GameSettings();
  settings.SetAlwaysDay(evnt.AlwaysDay);
  settings.SetDifficulty(evnt.Difficulty);
}

// --- Adverts

void ShowAdEventController::Send(int delayInSeconds) {
  // Reliable and ordered, because a lost or late 0 would leave a device without its advert or mix
  // up the countdown.
  auto evnt = ShowAdEvent::Create(GlobalTargets::Everyone, ReliabilityModes::ReliableOrdered);
  evnt.Delay = delayInSeconds;
  evnt.Send(_manager.Network());
}

void ShowAdEventController::OnEvent(const ShowAdEvent& evnt) {
  constexpr int LONGEST = 60;  // s before an advert; earlier announcements are not shown
  const IServiceLocator& container = _manager.Container();
  ChatManager* chat = _manager.IsHost() ? container.Network()->ChatManager() : nullptr;
  // A guest has no chat here, so only the host announces. 60 is announced, while 61 and -5 are
  // dropped without a message.
  if (chat && evnt.Delay >= 0 && evnt.Delay <= LONGEST)
    chat->Announce(evnt.Delay == 0 ? "Ads started..." : "Ads in " + std::to_string(evnt.Delay) + " seconds");
  if (evnt.Delay == 0) container.AdvertisingController()->ShowWithTimeCheckInterstitial(true, {});
}

}  // namespace Qel::Quarvo
