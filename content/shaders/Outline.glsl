// The outline of the block that is aimed at.
#include "CursorSurface.glsl"
