// Sets down what a player holds and what is no block: boats, carts, stands, rockets, and eggs that hatch. He pays when
// it stands there. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;
struct AABBRaycastResult;

// `target`: the free cell in front of the face. False: there is no room, or the item is none of these.
bool PlaceEntity(const AABBRaycastResult& hit, Vector3i target, IPlayerController& player, Engine::Vec3 lookDirection,
                 const Item& item, IServiceLocator& container);

}  // namespace Qel::Quarvo
