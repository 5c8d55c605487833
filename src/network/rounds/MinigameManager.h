// Base class of all kinds of rounds: handles shots, hits and health, items on the ground, the player's items after a
// lost connection, his starting point, and the screens at the end. The server decides health, items, teams and results.
// Main thread.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/frame/Life.h"
#include "network/modes/BaseMultiplayerModeManager.h"
#include "shell/records/RoundState.h"

namespace Qel::Quarvo {

enum class MinigameStatsState : int32_t;

class MinigameManager : public BaseMultiplayerModeManager {
 public:
  static constexpr float DEATH_HEIGHT = 1;  // players below this height have fallen out of the map
  static constexpr float CHASM_DAMAGE = 4;  // health points, twice a second below DEATH_HEIGHT

  MinigameManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client)
      : BaseMultiplayerModeManager(container, std::move(client)) {}

  void Init(IClientPlayerController& player) override;
  const RoundState* Round() const override { return &_state; }

 protected:
  // --- Decided by each kind of round
  virtual UIElement UIHeader() const = 0;  // its title
  virtual UIElement Info() const = 0;      // what its players have to do
  virtual std::string GetDeathMessage(Team killers) const = 0;
  virtual std::string ReasonOfDefeat() const { return {}; }  // for the results; empty: there is nothing to explain
  virtual void OnItemUsed(const std::shared_ptr<Item>& item);
  virtual void OnReconnectCancel();
  virtual void EndGame(const KitloCore::EndGameMessage& message);

  UIElement NicknameMessage() const override { return UIElement::AboutNickNameMainMenu; }
  int GetSendInterval() const override { return 50; }
  void Connect() override;
  void PrepareWorld() override;
  void Dispose() override;
  void OnTick(int64_t tick) override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void OnSpectatorMultiplayerClientErrorOccured() override { SuggestReconnect(true); }
  void HandleReconnect(bool withPause) override;
  void OnReconnect() override;
  void OnApplicationQuit() override;
  Spectator* AddSpectator(const KitloCore::HelloMessage& hello) override;
  void PlaceSpectatorToSpawnPoint(Spectator& spectator, Team team) override;
  void OnSpectatorDisposed(int64_t userId) override;
  void UpdateVisibleSpectators() override;

  // --- Helpers for derived classes
  bool IsMinigameInProgress() const { return _state.State == WorldState::InGame; }
  bool IsAboveChasm() const;  // the player at this device has not fallen out of the map
  void TeleportPlayerToStartingPoint();
  void ClearInventory();                   // his armour, too
  static Team GetOppositeTeam(Team team);  // Team_1 is opposite to Team_2, Team_3 to Team_4
  void RaiseSpectatorStateChanged(int64_t userId, bool active);
  void RaiseResurrectRequest(const std::shared_ptr<MinigameResurrectPanelOptions>& offer);
  void ShowDeathPanel(Team killers);
  void ShowStats(MinigameStatsState state) const;
  // Turns the camera around the dead player, then calls `next`, unless the world was left.
  void FlyAroundTheDead(std::function<void()> next);
  // --- Analytics
  enum class MinigameResult { Win, Defeat, AutoWin, Left };  // AutoWin: there was no other team
  std::optional<MinigameResult> Result() const;              // from the server; none: the player is not in its results
  static const char* NameOf(MinigameResult result);
  std::string NameOfOwnTeam() const;
  int SecondsWaited() const;  // from the first greeting to the start of the round; -1: no greeting
  int SecondsPlayed() const;
  int UsersInTeam() const;

  int PlayerShootsCount = 0, PlayerHitsCount = 0;
  std::unordered_map<ItemId, int> ItemsPickedUp, ItemsUsed;
  std::unordered_map<int64_t, std::string> NicknamesOfPlayers;  // the first nickname of each player
  int64_t LastHitterId = 0;  // the last player who hurt this one; his own id for other damage
  Engine::Life Stay;         // ends when the world is left

 private:
  bool TellCountdown(const std::string& said);
  void HandleHello(std::span<const uint8_t> data);
  void HandleHit(const KitloCore::HitMessage& hit);
  void HandleHealth(const KitloCore::UpdateHealthMessage& health);
  void HandleDrop(const KitloCore::DropItemMessage& drop);
  void HandleCollect(const KitloCore::CollectItemMessage& collected);
  void HandleInventory(const KitloCore::UpdateInventoryMessage& inventory);
  void EndBecauseOfNewRoom();
  void CheckHeight();
  bool IsFallingOutOfMap() const;
  void AdjustRotation();
  void BlinkOwnBody() const;

  void OnHit(int64_t target, Engine::Vec3 place, Engine::Vec3 direction, float damage);
  void OnShooted(const std::shared_ptr<Item>& item, Engine::Vec3 place, Engine::Vec3 angle, Engine::Vec3 direction,
                 float force);
  void OnPlayerReceiveDamage(float damage, Engine::Vec3 direction);
  void OnSpectatorReceiveDamage(float damage, Engine::Vec3 place, Engine::Vec3 direction, int64_t userId);
  void OnItemPickedUp(const std::shared_ptr<Item>& item);
  void OnItemLost(const KitloCore::Guid& guid);
  void OnItemDropped(const std::shared_ptr<Item>& item, DimensionType dimension, Vector3i place, bool fromBackpack);
  void OnArmorChange(int current, int most);
  void OnOxygenChange(int current, int most);
  void OnMemberCame(int64_t userId, const SpectatorData& data);
  void OnMemberLeft(int64_t userId) { _state.Members.erase(userId); }
  void OnMemberRenamed(int64_t userId, const std::string& name);
  void OnRoomInitialized(uint8_t roomSize, uint8_t teamsCount);

  RoundState _state;
  double _firstHello = 0;              // Engine::Time::Real()
  std::vector<int> _hotbarIds;         // backpack slots that the quick slots showed when the connection was lost
  bool _isAwaitingStartPoint = false;  // the player must be put there once the world is built
  bool _knowsRules = false;            // he has stood at his starting point, where they are shown
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
