// The rules of ladders, of vines and of open hatches above ladders: how bodies climb them, and how a player gets down
// through the hole in which a ladder begins. Main thread.
#pragma once

#include "entities/movement/BodyState.h"
#include "entities/movement/Surroundings.h"

namespace Qel::Quarvo {

struct Wishes;

// By what players climb in that cell: a ladder or vines, and in an open hatch the ladder below it. Air: they do not.
BlockData RungAt(VoxelPtr cell);

// Whether a player who swims pulls himself out of the water by a ladder that ends above it. A short one is soon below
// his head.
bool HoldsLadder(const Surroundings& around, Engine::Vec3& way);

// These change the way that a body wants to go in this frame, from the centre of its circle.
void UseHole(const Wishes& wishes, BodyState& body, Engine::Vec3& way, Place pos);  // players
void Climb(const Wishes& wishes, BodyState& body, Engine::Vec3& way, Place pos);

}  // namespace Qel::Quarvo
