// Blocks with holes in their pictures: plants, rails.
#pragma queue 2450
#define CUTOUT
#include "ChunkSurface.glsl"
