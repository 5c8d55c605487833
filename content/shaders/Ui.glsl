// Screens: pixels from the bottom left, the last drawn on top.
#pragma queue 4000
#pragma blend alpha
#pragma cull off
#pragma depth off
#include "Shared.glsl"

uniform sampler2D _MainTex;
uniform sampler2D _Letters;
uniform vec4 _MainColor;

VARYING vec4 v_Color;
VARYING vec2 v_Uv;

#ifdef VERTEX
void main() {
  v_Color = a_Color * _MainColor;
  v_Uv = a_Uv;
  gl_Position = _ViewProjection * vec4(a_Position.xy, 0.0, 1.0);
}
#else
out vec4 o_Color;
void main() {
  vec4 picture = texture(_MainTex, v_Uv), letter = texture(_Letters, v_Uv - vec2(2.0, 0.0));
  o_Color = (v_Uv.x >= 2.0 ? letter : picture) * v_Color;
}
#endif
