// Blocks of a building plan that are still to be built: one tells by their pictures which they are.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#define GHOST
#include "ChunkSurface.glsl"
