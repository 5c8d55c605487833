// Places held items that become entities, not blocks: boats, carts, armour stands, rockets, and eggs that hatch. The
// item is used up if that works. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;
struct AABBRaycastResult;

// Whether it stays in the world until somebody breaks or kills it. Fireworks burn out, and a quadcopter goes back into
// the backpack.
bool StaysSetOut(KitloCore::ItemId item);

// `target`: the free cell in front of the face. False: there is no room, or the item does not become an entity.
bool PlaceEntity(const AABBRaycastResult& hit, Vector3i target, IPlayerController& player, Engine::Vec3 lookDirection,
                 const Item& item, IServiceLocator& container);

}  // namespace Qel::Quarvo
