// Things whose grey parts are dyed.
#pragma queue 2450
#define COLORIZER
#include "ItemSurface.glsl"
