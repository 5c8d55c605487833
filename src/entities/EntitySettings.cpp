/*
 * Reads the settings of each entity kind into one map and hands out references to them. GetInfo
 * loads the map on first use through LoadEntities, which does nothing while the map has entries;
 * after UnloadEntities the next GetInfo reads the files again. A kind that Read finds nothing for
 * is left out of the map, and GetInfo falls back to the values of Person.
 */
#include "entities/EntitySettings.h"

#include <map>
#include <optional>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "entities/CreatureInfoSerializer.h"
#include "kitlo/enums/CloneId.h"

namespace Qel::Quarvo {

namespace {

CreatureInfo Person() {
  CreatureInfo info;
  info.MovementData = {.IsAbleToClimb = true,
                       .IsAbleToMove = true,
                       .CanBouncing = true,
                       .GravityMultiplier = 1,
                       .FlowingWaterSpeed = 1.4f,
                       .FlowingLavaSpeed = 0.7f,
                       .ClimbingSpeed = 2.4f,
                       .JumpSpeed = 8,
                       .FlySpeed = 10,
                       .WalkSpeed = 4.3f,
                       .WaterSpeed = 2.2f,
                       .LavaSpeed = 1.5f,
                       .RunSpeed = 5.6f,
                       .SneakSpeed = 1.3f,
                       .EatingSpeed = 1.5f,
                       .ShootingSpeed = 1.5f};
  // Half sizes: BoundBoxOf doubles them to a box of 0.6 by 1.8 by 0.6.
  info.BoxExtents = {0.3f, 0.9f, 0.3f};
  info.MaxHealth = 20;
  return info;
}

std::optional<CreatureInfo> Read(EntityId id) {
  const auto bytes = Engine::Resources::Find<Engine::Bytes>("EntitySettings/" + KitloCore::ToString(id));
  if (!bytes) return {};
  const auto editions =
      CreatureInfoSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()});
  // The order is the preference: Sorvel counts only when the file has no Ulbran entry.
  for (KitloCore::CloneId edition : {KitloCore::CloneId::Ulbran, KitloCore::CloneId::Sorvel})
    if (const auto found = editions.find(int16_t(edition)); found != editions.end()) return found->second;
  return {};
}

std::map<EntityId, CreatureInfo> infos;

}  // namespace

void EntitySettings::LoadEntities() {
  if (!infos.empty()) return;
  for (EntityId id : KitloCore::ValuesOf<EntityId>())
    if (auto info = Read(id)) infos.emplace(id, std::move(*info));
}

void EntitySettings::UnloadEntities() { infos.clear(); }

const CreatureInfo& EntitySettings::GetInfo(EntityId id) {
  LoadEntities();
  if (const auto found = infos.find(id); found != infos.end()) return found->second;
  // Built once, on the first miss, and kept outside the map, so this reference outlives
  // UnloadEntities.
  static const CreatureInfo person = Person();
  Core::DebugQel::LogError("No settings for entities of the kind " + KitloCore::ToString(id));
  return person;
}

}  // namespace Qel::Quarvo
