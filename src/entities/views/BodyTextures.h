// Coats and clothes that a body gets with its profession or its owner. Main thread.
#pragma once

#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

class EntityGo;

// What traders of that profession wear. The young, and kinds that have nothing of their own, keep their model's
// texture.
void SetTraderTexture(KitloCore::EntityId id, bool adult, EntityGo& view);

// Sets the coat of an ocelot: 0 is the wild one's; below 0: any but that. Gives the number that was chosen.
int SetCatTexture(EntityGo& view, int textureVariant);

}  // namespace Qel::Quarvo
