// The editor that makes a map for rounds out of the loaded world: each tap on a block marks a place. Main thread.
#pragma once

#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

QEL_ENUM(SetupMinigameActionKind, uint8_t, None = 0, BlocksSetup = 1, WorldSpawnPoint = 2, TeamSpawnPoint = 3,
         TeamSacredObjectPoint = 4, Distributor = 5, DistributorDropPoint = 6, Trader = 7, Chest = 8, DropPoint = 9)
QEL_ENUM(BlocksSetupActionKind, int32_t, CleanUpNearbyChunks = 0, CreatePlayerPlatform = 1)

class ISetupMinigame {
 public:
  using ActionKind = SetupMinigameActionKind;

  virtual ~ISetupMinigame() = default;

  virtual bool EditActive() const = 0;  // taps go to HandleBuild
  virtual void Setup() = 0;             // begins editing
  virtual void Dispose() = 0;           // ends it, and takes the marks out of the world
  virtual void HandleBuild(Vector3i blockPosition) = 0;
  virtual void HandleSelectedAction() = 0;  // runs the tool chosen in ActiveBlocksSetupAction
  virtual void UploadWorld() = 0;

  // --- What the next tap does
  int WorldSize = 5;  // radius in columns to keep, or side of the platform in blocks
  MultiplayerType ActiveMultiplayerType = MultiplayerType::SkyWars;
  ActionKind ActiveAction = ActionKind::BlocksSetup;
  BlocksSetupActionKind ActiveBlocksSetupAction = BlocksSetupActionKind::CleanUpNearbyChunks;
  Team ActiveTeam = Team::Team_1;
  EntityId ActiveEntityId{};
  uint8_t ActiveTier = 0;
  ChestRarity ActiveChestRarity = ChestRarity::Low;
};

}  // namespace Qel::Quarvo
