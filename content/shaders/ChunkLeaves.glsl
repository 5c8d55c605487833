// Leaves nearby. Through their holes one sees the other side of the crown from within, which is darker.
#pragma queue 2450
#pragma cull off
#define CUTOUT
#define LEAVES
#include "ChunkSurface.glsl"
