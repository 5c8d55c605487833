// Blocks of glass or ice that are no part of the land.
#pragma queue 3000
#pragma blend alpha
#define BLOCK
#define SEE_THROUGH
#include "ItemSurface.glsl"
