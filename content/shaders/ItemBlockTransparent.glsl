// The same, of glass or ice.
#pragma queue 3000
#pragma blend alpha
#define BLOCK
#define SEE_THROUGH
#include "ItemSurface.glsl"
