// A picture on a clear surface, brightened by vertex colour.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#include "PlainSurface.glsl"
