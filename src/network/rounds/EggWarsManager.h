// Rounds in which each team defends an egg or a bed. As long as it exists, its players come back to life; when it is
// broken, dead players are out. Figures hand out iron, gold and diamonds, for which players buy goods and better
// figures. Main thread.
#pragma once

#include <map>
#include <unordered_map>

#include "kitlo/records/MinigameMap.h"
#include "network/rounds/MinigameManager.h"

namespace Qel::KitloCore {
struct BrokenEggMessage;
struct InitEggWarsMessage;
}  // namespace Qel::KitloCore

namespace Qel::Quarvo {

class Entity;
class SignGO;
struct ShopItem;

class EggWarsManager : public MinigameManager {
 public:
  static constexpr int INACTIVITY_TELEPORT_TIMEOUT = 120;  // s without a move

  EggWarsManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client);
  ~EggWarsManager() override;

  void Init(IClientPlayerController& player) override;
  bool IsDestroyableSacredObject(Vector3i position, ItemId itemId, uint8_t decorId) const override;

 protected:
  UIElement UIHeader() const override { return UIElement::EggWarsHeader; }
  UIElement Info() const override { return UIElement::EggWarsInfo; }
  std::string GetDeathMessage(Team killers) const override;
  std::string ReasonOfDefeat() const override { return _eggIsBroken ? GetDeathMessage(_eggDestroyer) : std::string(); }
  virtual KitloCore::MultiplayerType MultiplayerType() const { return KitloCore::MultiplayerType::EggWars; }
  void Dispose() override;
  void Connect() override;
  void OnTick(int64_t tick) override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void OnItemUsed(const std::shared_ptr<Item>& item) override;
  void OnReconnectCancel() override;

 private:
  using Offers = std::vector<std::shared_ptr<const ShopItem>>;

  void HandleRoom(const KitloCore::InitEggWarsMessage& room);
  void HandleHealth(const KitloCore::UpdateHealthMessage& health);
  void Die();
  void OfferResurrection();  // or tells that there is no resurrection any more
  void StopResurrection();
  void HandleBrokenEgg(const KitloCore::BrokenEggMessage& broken);
  void Upgrade(const KitloCore::DistributorData& distributor);
  void OnUpgradeInitialized(const KitloCore::DistributorData& distributor);
  void OnEntityInited(Entity& entity);
  void AddSign(Team team, Vector3i place);
  void ScatterItems();  // around him, his armour too
  void SendStart() const;
  void SendFinish() const;

  std::unordered_map<Vector3i, KitloCore::DistributorData> _distributors;  // as the server last described them
  std::map<Team, Offers> _products;                                        // sold by each team's shopkeepers
  std::map<Team, std::unique_ptr<SignGO>> _eggSigns;                       // over eggs and beds that are not broken
  std::shared_ptr<MinigameResurrectPanelOptions> _resurrectPanelOptions;   // of the present death
  uint8_t _resurrectTimeout = 0;                                           // s
  bool _eggIsBroken = false;                                               // of the player's own team
  bool _deathAnimationIsPlaying = false;
  Team _eggDestroyer = Team::None;
  Core::Subscriptions _subscriptions;
};

class BedWarsManager final : public EggWarsManager {
 public:
  using EggWarsManager::EggWarsManager;

 protected:
  UIElement UIHeader() const override { return UIElement::BedWarsHeader; }
  UIElement Info() const override { return UIElement::BedWarsInfo; }
  std::string GetDeathMessage(Team killers) const override;
  KitloCore::MultiplayerType MultiplayerType() const override { return KitloCore::MultiplayerType::BedWars; }
};

}  // namespace Qel::Quarvo
