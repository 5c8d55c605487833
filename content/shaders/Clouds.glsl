// Clouds, where CloudsDepth has drawn them.
#pragma queue 2901
#pragma blend alpha
#pragma depth test
#include "CloudSurface.glsl"
