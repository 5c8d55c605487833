// What all sorts of rounds share on this device: shots, hits and health, lying things, what the player carries after a
// lost link, his place at the start, and the screens at the end. The server decides health, things, teams and results.
// Each sort derives from it. Main thread.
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
  static constexpr float DEATH_HEIGHT = 1;  // whoever is that low falls out of the map
  static constexpr float CHASM_DAMAGE = 4;  // each half second below it

  MinigameManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client)
      : BaseMultiplayerModeManager(container, std::move(client)) {}

  void Init(IClientPlayerController& player) override;
  const RoundState* Round() const override { return &_state; }

 protected:
  // --- What a sort of round decides
  virtual UIElement UIHeader() const = 0;  // its title
  virtual std::string GetDeathMessage(Team killers) const = 0;
  virtual void OnItemUsed(const std::shared_ptr<Item>& item);
  virtual void OnReconnectCancel();
  virtual void EndGame(const KitloCore::EndGameMessage& message);

  UIElement NicknameMessage() const override { return UIElement::AboutNickNameMainMenu; }
  int SendInterval() const override { return 50; }
  void PrepareWorld() override;
  void Dispose() override;
  void OnTick(int64_t tick) override;
  void HandleReceivedMessage(std::span<const uint8_t> data) override;
  void OnSpectatorMultiplayerClientErrorOccured() override { SuggestReconnect(true); }
  void HandleReconnect(bool withPause) override;
  void OnReconnect() override;
  Spectator* AddSpectator(const KitloCore::HelloMessage& hello) override;
  void PlaceSpectatorToSpawnPoint(Spectator& spectator, Team team) override;
  void OnSpectatorDisposed(int64_t userId) override;
  void UpdateVisibleSpectators() override;

  // --- For the sorts
  bool IsMinigameInProgress() const { return _state.State == WorldState::InGame; }
  bool IsAboveChasm() const;  // the player here
  void TeleportPlayerToStartingPoint();
  void RaiseSpectatorStateChanged(int64_t userId, bool active);
  void RaiseResurrectRequest(const std::shared_ptr<MinigameResurrectPanelOptions>& offer);
  void ShowDeathPanel(Team killers);
  void ShowStats(MinigameStatsState state) const;
  // The camera turns round the player's head; then `next`, unless the world has been left.
  void FlyAroundTheDead(std::function<void()> next);
  // --- For reports
  enum class MinigameResult { Win, Defeat, AutoWin, Left };  // AutoWin: nobody of another team was there
  std::optional<MinigameResult> Result() const;              // as the server has told it; none without the player here
  static const char* NameOf(MinigameResult result);
  std::string NameOfOwnTeam() const;
  int SecondsWaited() const;  // from the first greeting to the start; -1: nobody has greeted him
  int SecondsPlayed() const;
  int UsersInTeam() const;

  int PlayerShootsCount = 0, PlayerHitsCount = 0;
  std::unordered_map<ItemId, int> ItemsPickedUp, ItemsUsed;
  std::unordered_map<int64_t, std::string> NicknamesOfPlayers;  // the first that each had
  int64_t LastHitterId = 0;  // who hurt the player here last; himself for harm without another player
  Engine::Life Stay;         // in this world

 private:
  void HandleHello(std::span<const uint8_t> data);
  void HandleHit(const KitloCore::HitMessage& hit);
  void HandleHealth(const KitloCore::UpdateHealthMessage& health);
  void HandleDrop(const KitloCore::DropItemMessage& drop);
  void HandleCollect(const KitloCore::CollectItemMessage& collected);
  void HandleInventory(const KitloCore::UpdateInventoryMessage& inventory);
  void EndBecauseOfNewRoom();
  void CheckHeight();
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
  void OnMemberCame(int64_t userId, const SpectatorData& data);
  void OnMemberLeft(int64_t userId) { _state.Members.erase(userId); }
  void OnMemberRenamed(int64_t userId, const std::string& name);
  void OnRoomInitialized(uint8_t roomSize, uint8_t teamsCount);

  RoundState _state;
  double _firstHello = 0;              // Engine::Time::Real()
  std::vector<int> _hotbarIds;         // of the backpack's slots, as the quick slots showed them when the link was lost
  bool _isAwaitingStartPoint = false;  // until the world stands
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
