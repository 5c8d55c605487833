// The box that marks out a building plan or a place for one: clear, with a line around each block. The colour of a corner
// tells how many blocks its face has.
#pragma queue 2895
#pragma blend alpha
#pragma depth test
#pragma cull off
#include "Shared.glsl"

VARYING vec2 v_Uv;  // in blocks
flat VARYING vec2 v_Blocks;
VARYING vec4 v_Color;

#ifdef VERTEX
void main() {
  v_Uv = a_Uv;
  v_Blocks = a_Color.rg * 255.0;
  v_Color = _Tint;
  gl_Position = ToScreen(FromCamera(a_Position) * 0.998);
}
#else
out vec4 o_Color;
void main() {
  vec2 pixel = max(fwidth(v_Uv), 1e-5);
  vec2 toEdge = min(v_Uv, v_Blocks - v_Uv) / pixel, toLine = abs(fract(v_Uv + 0.5) - 0.5) / pixel;
  float unit = max(_PixelSize.y, 720.0) / 720.0;
  float edge = 1.0 - smoothstep(1.6 * unit, 2.6 * unit, min(toEdge.x, toEdge.y));
  float line = (1.0 - smoothstep(0.4 * unit, 1.2 * unit, min(toLine.x, toLine.y))) *
               smoothstep(0.25, 0.08, max(pixel.x, pixel.y));  // from afar they would be a haze
  o_Color = vec4(v_Color.rgb, v_Color.a * max(max(2.0 * edge, 0.7 * line), 0.3));
}
#endif
