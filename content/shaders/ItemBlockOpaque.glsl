// Blocks that are no part of the land.
#pragma queue 2450
#define BLOCK
#include "ItemSurface.glsl"
