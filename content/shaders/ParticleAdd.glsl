// Light: it makes brighter what lies behind.
#pragma queue 3001
#pragma blend add
#pragma depth test
#define ADD
#include "ParticleSurface.glsl"
