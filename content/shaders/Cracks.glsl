// The same while it is being dug.
#define CRACKS
#include "CursorSurface.glsl"
