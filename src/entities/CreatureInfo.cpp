/*
 * Writes and reads the settings of a creature through one shared list of fields. Fields runs with
 * a ByteWriter or a ByteReader, so both directions keep the same order. That order is the format:
 * moving, adding or dropping an entry makes existing files unreadable.
 */
#include "entities/CreatureInfo.h"

namespace Qel::Quarvo {

namespace {

// The count goes first, as 32 bits, so that the reader knows where the list ends.
template <class T>
void List(ByteWriter& out, const std::vector<T>& list) {
  out.Write(int32_t(list.size()));
  for (const T& value : list) out.Write(value);
}
template <class T>
void List(ByteReader& in, std::vector<T>& list) {
  // Replaces the defaults as well: a stored count of 0 empties AttackDamage, which starts as 2, 2,
  // 3.
  list.resize(in.ReadCount(sizeof(T)));
  for (T& value : list) in(value);
}

void Fields(auto& io, auto& info) {
  auto& move = info.MovementData;
  io(move.IsAbleToClimb, move.IsAbleToMove, move.NoGravity, move.CanBouncing, move.GravityMultiplier);
  io(move.FlowingWaterSpeed, move.FlowingLavaSpeed, move.ClimbingSpeed, move.JumpSpeed, move.FlySpeed, move.WalkSpeed);
  io(move.WaterSpeed, move.LavaSpeed, move.RunSpeed, move.SneakSpeed, move.EatingSpeed, move.ShootingSpeed);
  io(info.BoxCenter, info.BoxExtents, info.IsFatMove, info.SafeFallingDistance, info.HasShadow);
  io(info.HPFireParticleShift, info.HPFireParticleSizeSpeedLifetime, info.HPKidFireParticleShift);
  io(info.HPKidFireParticleSizeSpeedLifetime, info.HPLoveHearts);

  io(info.MaxHealth, info.Armor);
  List(io, info.Immunity);
  io(info.MaxChaseDistance, info.AttackCooldown, info.AttackRange);
  List(io, info.AttackDamage);
  io(info.MaxFollowDistance, info.KnockBackStrength, info.ExperienceRange, info.HeadPosition);
  List(io, info.OccupiedBlocks);
}

}  // namespace

void CreatureInfo::Serialize(ByteWriter& out) const { Fields(out, *this); }

CreatureInfo CreatureInfo::Deserialize(ByteReader& in) {
  CreatureInfo info;
  Fields(in, info);
  return info;
}

}  // namespace Qel::Quarvo
