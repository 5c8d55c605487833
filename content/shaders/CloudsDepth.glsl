// Where clouds are nearest: without it one would see their far sides through the near ones.
#pragma queue 2900
#pragma blend alpha
#define ONLY_DEPTH
#include "CloudSurface.glsl"
