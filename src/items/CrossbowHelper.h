// A loaded crossbow shows by its variant with what it is loaded, and carries that stack in its metadata.
#pragma once

#include "helpers/game/EntityKinds.h"
#include "items/Item.h"

namespace Qel::Quarvo::CrossbowHelper {

// New stacks; null when a crossbow or a projectile is missing, or the projectile is neither arrow nor rocket.
ItemPtr GetArmedCrossbow(const ItemPtr& crossbow, const ItemPtr& projectile);
ItemPtr GetDisarmedCrossbow(const ItemPtr& crossbow);
ItemPtr GetProjectile(const ItemPtr& crossbow);  // also null when it is not loaded

}  // namespace Qel::Quarvo::CrossbowHelper
