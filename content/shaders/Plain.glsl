// A picture on a solid surface, brightened by vertex colour.
#pragma queue 2000
#include "PlainSurface.glsl"
