// Lava has hotter and cooler patches, or a lake of it would show how its picture repeats.
#pragma queue 2000
#define LAVA
#include "ChunkSurface.glsl"
