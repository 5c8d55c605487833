// Loads and unloads crossbows. A loaded one shows its projectile by its variant, and carries the stack in its metadata.
#pragma once

#include "helpers/game/EntityKinds.h"
#include "items/Item.h"

namespace Qel::Quarvo::CrossbowHelper {

// New stacks; null when a crossbow or a projectile is missing, or the projectile is neither arrow nor rocket.
ItemPtr GetArmedCrossbow(const ItemPtr& crossbow, const ItemPtr& projectile);
ItemPtr GetDisarmedCrossbow(const ItemPtr& crossbow);
ItemPtr GetProjectile(const ItemPtr& crossbow);  // also null when it is not loaded

// For a loaded crossbow whose record came without the projectile, as those do that travel to other players: it gets a
// plain arrow, or a rocket where it shows one. Without any it could neither be shot nor loaded.
void Reload(Item& crossbow);

}  // namespace Qel::Quarvo::CrossbowHelper
