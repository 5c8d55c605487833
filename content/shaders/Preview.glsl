// Blocks that are about to be built: clear, with edges.
#pragma queue 2890
#pragma blend alpha
#pragma depth test
#pragma cull off
#include "Shared.glsl"

VARYING vec2 v_Uv;

#ifdef VERTEX
void main() {
  v_Uv = a_Uv;
  gl_Position = ToScreen(FromCamera(a_Position));
}
#else
out vec4 o_Color;
void main() {
  vec2 pixels = min(v_Uv, 1.0 - v_Uv) / max(fwidth(v_Uv), 1e-5);
  float edge = 1.0 - smoothstep(0.8, 1.8, min(pixels.x, pixels.y));
  o_Color = vec4(mix(vec3(0.55, 0.8, 1.0), vec3(1.0), edge), mix(0.28, 0.75, edge));
}
#endif
