// Glass.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#include "ChunkSurface.glsl"
