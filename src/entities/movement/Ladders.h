// The rules of ladders, of vines and of open hatches above ladders: how bodies climb them, how a player gets down
// through the hole in which a ladder begins, and where he builds it on. Main thread.
#pragma once

#include "entities/movement/BodyState.h"
#include "entities/movement/Surroundings.h"

namespace Qel::Quarvo {

struct AABBRaycastResult;
struct Wishes;

// By what players climb in that cell: a ladder or vines, and in an open hatch the ladder below it. Air: they do not.
BlockData RungAt(VoxelPtr cell);

// Whether a player who swims pulls himself out of the water by a ladder that ends above it. A short one is soon below
// his head.
bool HoldsLadder(const Surroundings& around, Engine::Vec3& way);

// These change the way that a body wants to go in this frame, from the centre of its circle.
void UseHole(const Wishes& wishes, BodyState& body, Engine::Vec3& way, Place pos);  // players
void Climb(const Wishes& wishes, BodyState& body, Engine::Vec3& way, Place pos);

// Where a player builds a ladder who aims there. One who hangs on a ladder looks over its upper end, and yet means the
// next rung. `feet`: the cell of his feet.
AABBRaycastResult AtNextRung(const AABBRaycastResult& hit, VoxelPtr feet);

}  // namespace Qel::Quarvo
