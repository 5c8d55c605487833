// Particles that one sees through: rain.
#pragma queue 3001
#pragma blend alpha
#pragma depth test
#define SEE_THROUGH
#include "ParticleSurface.glsl"
