// The same, letting through what stands behind it.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#include "PlainSurface.glsl"
