// A lid that nobody sees: what is drawn after it and lies below it does not show, such as the lake inside a boat.
#pragma queue 2800
#pragma blend alpha
#include "Shared.glsl"

#ifdef VERTEX
void main() { gl_Position = ToScreen(FromCamera(a_Position)); }
#else
out vec4 o_Color;
void main() { o_Color = vec4(0.0); }
#endif
