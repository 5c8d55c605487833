// Blocks, rays, uses and hits as services and peers tell one another of them.
#pragma once

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

struct NetBlockData {
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0;
  uint8_t Height = 0, Width = 0;  // sixteenths of a block, minus one
  Direction FaceDirection = Direction::South;
  Direction OverlayDirection = Direction::South;
  uint8_t AdditionalData = 0;
  int64_t Timestamp = 0;  // tick of the change
  uint8_t StateData = 0;
};

struct NetAABBRaycastResult {
  Vector3f Normal, Point;
  float Distance = 0;
};

struct NetBuildResult {
  bool Success = false;
  Vector3i WorldPos;
  NetBlockData Block;
};

struct NetUseData {  // an item used on a block
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0;
  Vector3i BlockWorldPos;
  Vector3f Normal;
};

struct NetHitData {
  std::string PlayerId;  // who hit
  int32_t EntityNetworkId = 0;
  float Damage = 0;
  Vector3f Dir;
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;  // the weapon
  uint8_t DecorId = 0;
  int32_t PotionLvl = 0;
  KitloCore::DamageType DamageType = KitloCore::DamageType::None;
};

}  // namespace Qel::KitloCore
