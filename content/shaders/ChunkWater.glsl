// Water mirrors the sky.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#define WATER
#include "ChunkSurface.glsl"
