// Tools, and pictures cut out and made solid.
#pragma queue 2450
#include "ItemSurface.glsl"
