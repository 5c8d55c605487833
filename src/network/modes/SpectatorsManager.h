// The client of a shared world on a server, which people visit to build in it together. Main thread.
#pragma once

#include "network/modes/BaseMultiplayerModeManager.h"

namespace Qel::Quarvo {

class SpectatorsManager final : public BaseMultiplayerModeManager {
 public:
  SpectatorsManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client)
      : BaseMultiplayerModeManager(container, std::move(client)) {}

 protected:
  UIElement NicknameMessage() const override { return UIElement::AboutNickNameMainMenu; }
  int GetSendInterval() const override { return 500; }
  void Connect() override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void OnSpectatorMultiplayerClientErrorOccured() override { SuggestReconnect(true); }
  void HandleReconnect(bool withPause) override;
  void PlaceSpectatorToSpawnPoint(Spectator& spectator, Team team) override;
  void UpdateVisibleSpectators() override;

 private:
  void HelloEquipment();                 // sends what the player here holds and wears
  size_t NearbySpectatorsCount() const;  // how many players this device shows
};

}  // namespace Qel::Quarvo
