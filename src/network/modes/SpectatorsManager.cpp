/*
 * Adds the steps of a shared world to the common multiplayer client. Connect sends the start
 * position, a request for the chat and the player's equipment, and HandleReceivedMessage repeats
 * position or equipment when the server needs them again. The other players begin at the world's
 * start, and UpdateVisibleSpectators then limits how many of them are shown, by distance and by
 * the performance of the device. Worlds that are loaded whole have no such limit.
 */
#include "network/modes/SpectatorsManager.h"

#include <algorithm>
#include <limits>

#include "content/rounds/RoundMaps.h"
#include "entities/spectators/Spectator.h"
#include "helpers/values/Constants.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/records/PlayerData.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using KitloCore::MessageType;

// Sends the first messages in the order that the server expects.
void SpectatorsManager::Connect() {
  BaseMultiplayerModeManager::Connect();
  WorldData& world = Container.GameData()->WorldData;
  // Earlier versions moved the start in saved records to where the ground was good. Who names another one than his
  // friends does not meet them.
  const RoundMap* map = FindRoundMap(world);
  // Only x and z are compared, because the height is set to the maximum anyway. The new start is
  // stored in the world data, so PlaceSpectatorToSpawnPoint uses it too.
  if (map && !map->Draw && map->Spawn != Vector2i(world.WorldSpawnPosition.x, world.WorldSpawnPosition.z))
    world.WorldSpawnPosition = {map->Spawn.x, Constants::MAX_AVAILABLE_HEIGHT, map->Spawn.z};
  Send(KitloCore::InitSpectatorMessage{.SpawnPos = world.WorldSpawnPosition});
  // After a reconnect the history is not asked for again if it has come before.
  if (!ChatHistoryReceived)
    Send(KitloCore::ChatRequestMessage{.UserId = HelloData.UserId, .WorldId = HelloData.WorldId});
  HelloEquipment();
}

void SpectatorsManager::HelloEquipment() {
  // An empty hand or an empty armor slot sends no message.
  if (const auto held = Player->ItemInHand()) SendEquipment(held.get(), KitloCore::ArmorType::InHand);
  const PlayerMob* body = Player->PlayerMob();
  const IArmor* armor = body ? body->Armor() : nullptr;
  if (!armor) return;
  for (const auto& piece : armor->ArmorItems())
    if (piece) SendEquipment(piece.get(), piece->ItemProperties.Armor.ArmorType);
}

void SpectatorsManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  // The base class handles each message first, and the steps below add to that. The type is in the
  // second byte, so the data must have at least two.
  BaseMultiplayerModeManager::HandleReceivedMessage(data);
  // After a lost connection the server has forgotten where he stands.
  if (MessageType(data[1]) == MessageType::Hello && IsOwn(Read<KitloCore::HelloMessage>(data).UserId))
    UpdatePlayerData(true);
  if (MessageType(data[1]) == MessageType::InitSpectator) {
    KitloCore::InitSpectatorMessage init;
    // Zero means that the server names no timeout, and the present one stays.
    if (init.Deserialize(data).ReconnectTimeoutInSec != 0) SilenceTimeout = init.ReconnectTimeoutInSec;
  }
  if (MessageType(data[1]) == MessageType::RequestHello) {
    KitloCore::RequestHelloMessage request;
    // Equipment is sent again only if the request names the player here.
    if (IsOwn(request.Deserialize(data).UserId)) HelloEquipment();
  }
}

void SpectatorsManager::HandleReconnect(bool withPause) {
  OnReconnect();
  MultiplayerClient->Reconnect(withPause);
}

// --- The other players

void SpectatorsManager::PlaceSpectatorToSpawnPoint(Spectator& spectator, Team) {
  const Vector3i spawn = Container.GameData()->WorldData.WorldSpawnPosition;
  // The others are placed in the dimension where the player here is, until their own movement data
  // arrive.
  const DimensionType dimension = Player->PlayerData().DimensionType;
  spectator.UpdateMovementData(
      {.PosX = float(spawn.x), .PosY = float(spawn.y), .PosZ = float(spawn.z), .Dimension = uint8_t(dimension)},
      dimension);
  // UpdateVisibleSpectators does nothing in a world that is loaded whole, so the player has to be
  // made visible here.
  if (Container.GameData()->WorldData.LoadWholeWorld) spectator.SetCanBeVisible(true);
}

size_t SpectatorsManager::NearbySpectatorsCount() const {
  switch (Container.GameSettings()->GetPerformance()) {
    case DevicePerformance::ExtraLow:
    case DevicePerformance::Low:
      return 10;
    case DevicePerformance::Medium:
      return 20;
    case DevicePerformance::High:
      return 30;
  }
  // Reached for a performance level that the switch does not name: the number is then unlimited.
  return std::numeric_limits<size_t>::max();
}

// Shows the nearest players who stand on loaded land.
void SpectatorsManager::UpdateVisibleSpectators() {
  if (Container.GameData()->WorldData.LoadWholeWorld) return;
  std::vector<Spectator*> all = AllSpectators();
  const Vector3i here = Player->CurrentPosWorld();
  // Stable, so that players at equal distance keep their order, and those at the limit do not
  // change places through the sorting.
  std::ranges::stable_sort(
      all, {}, [here](const Spectator* spectator) { return Vector3i::SqrDistance(spectator->VoxelPosition(), here); });
  const size_t most = NearbySpectatorsCount();
  size_t shown = 0;
  for (Spectator* spectator : all) {
    // Players without a loaded chunk take no place in the count. With a limit of 10 and the three
    // nearest on unloaded land, the fourth to the thirteenth are shown.
    const bool isShown = spectator->Chunk() && shown < most;
    shown += isShown;
    spectator->SetCanBeVisible(isShown);
  }
}

}  // namespace Qel::Quarvo
