// What has become of a spawn: the entity, or the first rule that refuses it.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

class Entity;

QEL_ENUM(SpawnAllowanceResult, uint8_t, Allowed = 0, EntityConfigMissing = 1, EventMobNotAllowed = 2,
         EntityIdNotSet = 3, DisabledBySystem = 4, DisabledByDebug = 5, ChunkMissing = 6, ChunkNotStable = 7,
         NotAllowedChecksFailed = 8, PeacefulOnlyChecksFailed = 9, HasVillageChecksFailed = 10, GolemChecksFailed = 11,
         GhastChecksFailed = 12, WitchChecksFailed = 13, EndermanChecksFailed = 14, CapChecksFailed = 15,
         CavesOnlyChecksFailed = 16, PeacefulOnGrassChecksFailed = 17, FishChecksFailed = 18, FitChecksFailed = 19,
         StandChecksFailed = 20, Peer2PeerChecksFailed = 21, Peer2PeerCountLimitsChecksFailed = 22,
         SoloEntityActiveAndNotEquals = 23)

struct SpawnResult {
  Quarvo::Entity* Entity = nullptr;
  // Allowed, and yet no entity: it lives already, or its kind is still being loaded, and the caller may ask again.
  SpawnAllowanceResult Allowance = SpawnAllowanceResult::Allowed;

  operator Quarvo::Entity*() const { return Entity; }
};

}  // namespace Qel::Quarvo
