// Particles with crisp edges: flames, smoke, hearts.
#pragma queue 2450
#include "ParticleSurface.glsl"
