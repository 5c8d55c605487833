// Rounds in which dead players are out and may watch the others. Main thread.
#pragma once

#include "network/rounds/MinigameManager.h"

namespace Qel::Quarvo {

class KnockoutManager : public MinigameManager {
 public:
  using MinigameManager::MinigameManager;

 protected:
  UIElement UIHeader() const override { return UIElement::SnowballFightHeader; }
  UIElement Info() const override { return UIElement::SnowballFightInfo; }
  std::string GetDeathMessage(Team) const override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void EndGame(const KitloCore::EndGameMessage& message) override;
  virtual void OnKnockedOut() {}  // the player at this device has died during the round

  void RoomIsReady(uint8_t reconnectTimeout, uint8_t roomSize, uint8_t teamsCount);

 private:
  void HandleHealth(const KitloCore::UpdateHealthMessage& health);

  int64_t _lastDamagerInGameId = 0;  // the player around whom the camera turns at the end; 0: none
};

class SkyWarsManager final : public KnockoutManager {
 public:
  using KnockoutManager::KnockoutManager;

 protected:
  UIElement Info() const override { return UIElement::SkyWarsInfo; }
  void Connect() override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
};

class SnowballFightManager final : public KnockoutManager {
 public:
  using KnockoutManager::KnockoutManager;

 protected:
  void Connect() override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void Dispose() override;
  void OnKnockedOut() override;

 private:
  void SendStart() const;
  void SendAnalyticsResult(MinigameResult result) const;
};

}  // namespace Qel::Quarvo
