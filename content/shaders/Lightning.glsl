// A streak that shines through rain and fog.
#pragma queue 3002
#pragma blend add
#pragma depth test
#include "Shared.glsl"

VARYING vec4 v_Color;

#ifdef VERTEX
void main() {
  v_Color = a_Color * _Tint * _MainColor;
  gl_Position = ToScreen(FromCamera(a_Position));
}
#else
out vec4 o_Color;
void main() { o_Color = vec4(v_Color.rgb * v_Color.a, 1.0); }
#endif
