// The cracks in a block that is being dug.
#define CRACKS
#include "CursorSurface.glsl"
