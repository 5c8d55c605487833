// The sides of the land on the map: water down to its floor, then earth that fades out downwards, so that nobody sees
// the caves behind it.
#pragma once

#include <functional>

#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

class Chunk;
class IWorld;

// Walls wherever a column that is shown has a neighbour that is not, in places of the world.
Engine::MeshPtr MakeMapEdge(IWorld& world, const std::function<bool(const Chunk&)>& isShown);

}  // namespace Qel::Quarvo
