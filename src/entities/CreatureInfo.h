// What all entities of a kind have in common: how they move, how big and how strong they are. Read once from the
// settings file of the kind, never changed by the game.
#pragma once

#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/math/Vector3f.h"

namespace Qel::Quarvo {

struct MovementBaseData {
  bool IsAbleToClimb = false, IsAbleToMove = false, NoGravity = false, CanBouncing = false;
  float GravityMultiplier = 0, FlowingWaterSpeed = 0, FlowingLavaSpeed = 0, ClimbingSpeed = 0, JumpSpeed = 0;
  float FlySpeed = 0, WalkSpeed = 0, WaterSpeed = 0, LavaSpeed = 0, RunSpeed = 0, SneakSpeed = 0, EatingSpeed = 0;
  float ShootingSpeed = 0;

  bool operator==(const MovementBaseData&) const = default;
};

struct EntityInfo {
  MovementBaseData MovementData;
  Vector3f BoxCenter, BoxExtents;  // of the body, relative to its position
  bool IsFatMove = false;
  int32_t SafeFallingDistance = 3;  // blocks
  bool HasShadow = true;
  Vector3f HPFireParticleShift{0, 1, 0}, HPFireParticleSizeSpeedLifetime{1, 1.5f, 0.75f};
  Vector3f HPKidFireParticleShift{0, 1, 0}, HPKidFireParticleSizeSpeedLifetime{1, 1.5f, 0.75f};
  Vector3f HPLoveHearts{0, 1, 0};

  bool operator==(const EntityInfo&) const = default;
};

struct CreatureInfo : EntityInfo {
  float MaxHealth = 10;
  int32_t Armor = 0;
  std::vector<KitloCore::PotionType> Immunity;
  int32_t MaxChaseDistance = 9;  // blocks
  int32_t AttackCooldown = 10;   // ticks
  float AttackRange = 1.5f;
  std::vector<int32_t> AttackDamage{2, 2, 3};  // easy, normal, hard, and perhaps peaceful
  int32_t MaxFollowDistance = 8;               // blocks
  float KnockBackStrength = 5;
  Vector2i ExperienceRange;  // x: least experience for a kill; y: exclusive upper bound
  Vector3f HeadPosition;
  std::vector<Vector3i> OccupiedBlocks{{0, 0, 0}, {0, 0, 1}};

  bool CanAttack() const { return AttackRange > 0; }
  void Serialize(ByteWriter& out) const;
  static CreatureInfo Deserialize(ByteReader& in);
  bool operator==(const CreatureInfo&) const = default;
};

}  // namespace Qel::Quarvo
