// A box around a block: the text that Outline and Cracks share. Its edges are as thin on a far block as on a near one,
// dark with a light rim inside, so that they show on snow and on coal.
#pragma queue 2900
#pragma blend alpha
#pragma depth test
#include "Shared.glsl"

uniform sampler2D _MainTex;
uniform vec4 _MainTexOffset;
uniform vec4 _Color;  // of the edges
#pragma value _Color 0.05 0.05 0.08 0.8

VARYING vec2 v_Uv;

#ifdef VERTEX
void main() {
  v_Uv = a_Uv;
  gl_Position = ToScreen(FromCamera(a_Position) * 0.997);  // a little nearer to the eye: surfaces never win over it
}
#else
out vec4 o_Color;
void main() {
  vec2 pixels = min(v_Uv, 1.0 - v_Uv) / max(fwidth(v_Uv), 1e-5);
  float edge = min(pixels.x, pixels.y) * 720.0 / max(_PixelSize.y, 720.0);
  vec4 color = vec4(0.0);
#ifdef CRACKS
  // The picture of the nearest size: the next tile of the atlas never shines through.
  color = textureLod(_MainTex, _MainTexOffset.xy + clamp(v_Uv, 0.01, 0.99) / 32.0, 0.0);
#endif
  color = mix(color, vec4(0.9, 0.9, 0.9, max(color.a, 0.3)), 1.0 - smoothstep(2.0, 2.6, edge));
  color = mix(color, _Color, 1.0 - smoothstep(1.2, 1.8, edge));
  if (color.a < 0.01) discard;
  o_Color = color;
}
#endif
