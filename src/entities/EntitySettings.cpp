#include "entities/EntitySettings.h"

#include <map>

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
  info.BoxExtents = {0.3f, 0.9f, 0.3f};
  info.MaxHealth = 20;
  return info;
}

CreatureInfo Read(EntityId id) {
  const std::string path = "EntitySettings/" + KitloCore::ToString(id);
  if (const auto bytes = Engine::Resources::Find<Engine::Bytes>(path)) {
    const auto editions =
        CreatureInfoSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()});
    for (KitloCore::CloneId edition : {KitloCore::CloneId::Ulbran, KitloCore::CloneId::Sorvel})
      if (const auto found = editions.find(int16_t(edition)); found != editions.end()) return found->second;
  }
  Core::DebugQel::LogError("No settings for entities of the kind " + KitloCore::ToString(id));
  return Person();
}

std::map<EntityId, CreatureInfo> infos;

}  // namespace

const CreatureInfo& EntitySettings::GetInfo(EntityId id) {
  const auto found = infos.find(id);
  return found != infos.end() ? found->second : infos.emplace(id, Read(id)).first->second;
}

}  // namespace Qel::Quarvo
