// Solid blocks.
#pragma queue 2000
#include "ChunkSurface.glsl"
