// A square sheet of paper with lines. A line that is narrower than a pixel is pale instead of broken.
#pragma queue 2000
#include "Shared.glsl"

uniform float _Cells;  // along each edge

VARYING vec2 v_Uv;

#ifdef VERTEX
void main() {
  v_Uv = a_Uv;
  gl_Position = ToScreen(FromCamera(a_Position));
}
#else
out vec4 o_Color;
void main() {
  vec2 cell = v_Uv * _Cells, line = floor(cell + 0.5);
  // Thick and thin lines in turn, measured in sheets.
  vec2 wide = mix(vec2(0.016), vec2(0.008), mod(line, 2.0)), away = abs(cell - line) / _Cells;
  vec2 pixel = max(fwidth(v_Uv), 1e-5);
  vec2 covered = clamp((min(away + pixel / 2.0, wide / 2.0) - max(away - pixel / 2.0, -wide / 2.0)) / pixel, 0.0, 1.0);
  o_Color = vec4(mix(vec3(0.94, 0.9, 0.78), vec3(0.69, 0.59, 0.455), max(covered.x, covered.y)), 1.0);
}
#endif
