// Signposts that hills must not hide: faint, through whatever lies in front. The solid figure is drawn over it.
#define OPACITY 0.45
#include "Figure.glsl"
#pragma queue 2460
#pragma blend alpha
#pragma depth off
#pragma cull back
