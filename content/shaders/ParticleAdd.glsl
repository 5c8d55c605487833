// Particles of light, which make brighter what lies behind them.
#pragma queue 3001
#pragma blend add
#pragma depth test
#define ADD
#include "ParticleSurface.glsl"
