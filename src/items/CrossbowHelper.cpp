/*
 * Converts between a crossbow and its loaded form, in which DecorId tells the kind of projectile
 * and the metadata holds its record. Arming and disarming clone the crossbow, while Reload changes
 * the given item in place.
 */
#include "items/CrossbowHelper.h"

#include "kitlo/records/ItemData.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::CrossbowHelper {

ItemPtr GetArmedCrossbow(const ItemPtr& crossbow, const ItemPtr& projectile) {
  const uint8_t decorId = projectile ? GetDecorId(projectile->ItemId) : 0;
  if (!crossbow || decorId == 0) return nullptr;
  auto load = std::make_shared<KitloCore::CrossbowItemMetaData>();
  load->Projectile = DataMapper::Convert(projectile);
  return crossbow->Clone(decorId, std::move(load));
}

ItemPtr GetDisarmedCrossbow(const ItemPtr& crossbow) { return crossbow ? crossbow->Clone(0, nullptr) : nullptr; }

ItemPtr GetProjectile(const ItemPtr& crossbow) {
  // The cast also gives null for metadata of another kind.
  const auto* load =
      crossbow ? dynamic_cast<const KitloCore::CrossbowItemMetaData*>(crossbow->MetaData.get()) : nullptr;
  return load ? DataMapper::Convert(load->Projectile) : nullptr;
}

void Reload(Item& crossbow) {
  // DecorId 0 means unloaded, and existing metadata is never overwritten.
  if (crossbow.ItemId != ItemId::Crossbow || crossbow.DecorId == 0 || crossbow.MetaData) return;
  auto load = std::make_shared<KitloCore::CrossbowItemMetaData>();
  // DecorId 1 becomes an arrow, any other value a rocket.
  load->Projectile.ItemId = crossbow.DecorId == 1 ? ItemId::Arrow : ItemId::Rocket;
  load->Projectile.StackCount = 1;
  load->Projectile.Durability = 1;
  crossbow.MetaData = std::move(load);
}

}  // namespace Qel::Quarvo::CrossbowHelper
