/*
 * Handles rounds in which a dead player stays out and watches the rest. The common class takes
 * health messages, marks the dead, and shows the death panel after a camera flight or at once if
 * he fell out of the map. It also remembers who hit last, so that the camera can turn around him
 * before the results appear. The two derived classes send their part of the map in Connect, pass
 * the server's room message to RoomIsReady, and the snowball round adds reports to analytics.
 * Their message handlers call the common one before acting on its results.
 */
#include "network/rounds/KnockoutManager.h"

#include "entities/spectators/Spectator.h"
#include "input/camera/CameraController.h"
#include "kitlo/messages/SetupMessages.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using KitloCore::MessageType;

std::string KnockoutManager::GetDeathMessage(Team) const {
  return Container.LocalizationController()->GetDescription(UIElement::DeathMessage);
}

void KnockoutManager::RoomIsReady(uint8_t reconnectTimeout, uint8_t roomSize, uint8_t teamsCount) {
  // Zero keeps the present timeout. The event that follows lets the base class store both sizes.
  if (reconnectTimeout != 0) SilenceTimeout = reconnectTimeout;
  RoomInitialized.Raise(roomSize, teamsCount);
}

void KnockoutManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  MinigameManager::HandleReceivedMessage(data);
  const auto type = MessageType(data[1]);
  if (type == MessageType::Hello) {
    const bool isOwn = IsOwn(Read<KitloCore::HelloMessage>(data).UserId);
    // The base class has just put the player back among the members because of his own Hello. A
    // dead one has to be taken out again.
    if (isOwn && IsMinigameInProgress() && Player->Deceased())  // he watches on after a lost link
      RaiseSpectatorStateChanged(HelloData.UserId, false);
  } else if (type == MessageType::Hit) {
    const auto hit = Read<KitloCore::HitMessage>(data);
    // Remembers the hitter of another player. A hit with target 0 is damage to the hitter himself
    // and clears the memory if he is the one remembered: after 7 hits 9 the value is 7, and after
    // 7 hurts himself it is 0.
    if (hit.TargetId != 0)
      _lastDamagerInGameId = hit.UserId;
    else if (hit.UserId == _lastDamagerInGameId)
      _lastDamagerInGameId = 0;
  } else if (type == MessageType::UpdateHealth) {
    HandleHealth(Read<KitloCore::UpdateHealthMessage>(data));
  }
}

void KnockoutManager::HandleHealth(const KitloCore::UpdateHealthMessage& health) {
  // Written as a negation so that a health that is not a number ends here, too.
  if (!(health.Health <= 0)) return;
  if (!IsOwn(health.UserId)) {
    if (Spectator* other = FindSpectator(health.UserId)) other->Die(true);
    return RaiseSpectatorStateChanged(health.UserId, false);
  }
  // Read before the next line sets it, to tell a new death from a repeated message.
  const bool wasOut = Player->Deceased();
  Player->SetDeceased(true);
  RaiseSpectatorStateChanged(health.UserId, false);
  const auto show = [this] {
    // Asked when the panel is due, not when he dies: during the flight the round may end or the
    // link may be lost.
    if (IsConnected() && IsMinigameInProgress()) ShowDeathPanel(Team::None);
  };
  // A repeated message gets the panel again, but neither a second OnKnockedOut nor another flight.
  if (wasOut || !IsMinigameInProgress()) return show();
  OnKnockedOut();
  Player->TakeItemInHand(nullptr);  // the camera shows his body from outside
  // The flight runs show later and drops it if the round has been disposed of, so show may hold
  // this without a check of its own.
  if (IsAboveChasm()) return FlyAroundTheDead(show);
  TeleportPlayerToStartingPoint();  // he fell out of the map: the camera would see nothing there
  show();
}

void KnockoutManager::EndGame(const KitloCore::EndGameMessage& message) {
  const Spectator* damager = FindSpectator(_lastDamagerInGameId);
  // The player himself is not among the spectators, so his own head is taken directly. If nobody
  // is remembered or the hitter is gone, target is null and the results come at once.
  const Engine::ObjectRef target = IsOwn(_lastDamagerInGameId) ? Player->Head() : damager ? damager->Head() : nullptr;
  // Holds the message by value, because the flight lasts longer than this call and the reference
  // would no longer be valid.
  const auto show = [this, stay = Stay.Ref(), message] {
    if (!stay.IsOver()) MinigameManager::EndGame(message);
  };
  target ? Player->Camera()->SpiralMoveAroundPoint(target, false, 2.5f, true, true, false, show) : show();
}

// --- Islands in the sky

void SkyWarsManager::Connect() {
  KnockoutManager::Connect();
  const WorldData& world = Container.GameData()->WorldData;
  Send(KitloCore::InitSkyWarsMessage{
      .TeamSpawnPoints = world.TeamSpawnPoints, .Chests = world.Chests, .MultiplayerType = MultiplayerType::SkyWars});
}

void SkyWarsManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  KnockoutManager::HandleReceivedMessage(data);
  // Runs after the common handler, which gets the other messages of this round as well.
  if (MessageType(data[1]) != MessageType::InitSkyWars) return;
  const auto room = Read<KitloCore::InitSkyWarsMessage>(data);
  RoomIsReady(room.ReconnectTimeoutInSec, room.RoomSize, room.TeamsCount);
}

// --- Snowballs

void SnowballFightManager::Connect() {
  KnockoutManager::Connect();
  const WorldData& world = Container.GameData()->WorldData;
  Send(KitloCore::InitSnowballFightMessage{.DropPoints = world.DropPoints, .TeamSpawnPoints = world.TeamSpawnPoints});
}

void SnowballFightManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  const auto type = MessageType(data[1]);
  // Read before the common handler, which may mark the player as dead. A dead player's defeat has
  // been reported already, so the end of the round must not report him again.
  const bool wasOut = Player->Deceased();
  KnockoutManager::HandleReceivedMessage(data);
  if (type == MessageType::InitSnowballFight) {
    const auto room = Read<KitloCore::InitSnowballFightMessage>(data);
    RoomIsReady(room.ReconnectTimeoutInSec, room.RoomSize, room.TeamsCount);
  } else if (type == MessageType::StartGame && IsLastGameStartMessageInitial()) {
    SendStart();
  } else if (type == MessageType::EndGame && !wasOut) {
    // Result can be read here because the base class stored the server's results while handling
    // this message.
    if (const auto result = Result()) SendAnalyticsResult(*result);
  }
}

void SnowballFightManager::OnKnockedOut() { SendAnalyticsResult(MinigameResult::Defeat); }

void SnowballFightManager::Dispose() {
  // Has to come before the base class's Dispose, which ends Stay and the round's state. A dead
  // player has had his report in OnKnockedOut and is left out.
  if (Stay.IsActive() && Player && !Player->Deceased() && IsMinigameInProgress())
    SendAnalyticsResult(MinigameResult::Left);
  KnockoutManager::Dispose();
}

void SnowballFightManager::SendStart() const {
  const IGameSettings& settings = *Container.GameSettings();
  const std::string team = NameOfOwnTeam();
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter())
    reporter->SendSnowballStart({.UsersStart = int(AllSpectators().size()) + 1,
                                 .TeamName = team,
                                 .SkinId = settings.GetSavedSkinIdForCurGender(),
                                 .IsSkinGirl = settings.Gender() == 0,
                                 .WaitTime = SecondsWaited()});
}

void SnowballFightManager::SendAnalyticsResult(MinigameResult result) const {
  const auto count = [](const std::unordered_map<ItemId, int>& counts, ItemId id) {
    const auto found = counts.find(id);
    return found == counts.end() ? 0 : found->second;
  };
  const std::string team = NameOfOwnTeam();
  // UsersAlive counts the spectators still present and the player himself, so with three others it
  // is 4.
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter())
    reporter->SendSnowballFinish({.Result = NameOf(result),
                                  .TimeSpent = SecondsPlayed(),
                                  .SnowballsCollected = count(ItemsReceived, ItemId::Snowball),
                                  .Hits = PlayerHitsCount,
                                  .Shoots = PlayerShootsCount,
                                  .UsersAlive = int(AllSpectators().size()) + 1,
                                  .PotionsCollected = count(ItemsPickedUp, ItemId::Potion),
                                  .PotionsUsed = count(ItemsUsed, ItemId::Potion),
                                  .TeamName = team});
}

}  // namespace Qel::Quarvo
