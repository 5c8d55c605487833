// Nothing but the depth of blocks: what is drawn clear after it shows only its outside.
#pragma queue 2950
#pragma blend alpha
#define DEPTH_ONLY
#define CUTOUT
#include "ChunkSurface.glsl"
