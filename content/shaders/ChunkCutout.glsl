// Blocks with holes in their pictures: plants, rails.
#pragma queue 2450
#pragma cull off
#define CUTOUT
#include "ChunkSurface.glsl"
