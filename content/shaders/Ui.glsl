// Screens: pixels from the bottom left, the last drawn on top. ENCHANTMENT: all pictures shimmer. MASK: it shows only
// where another picture does. CUT: the same, by its place on the screen, for everything that lies on it.
#pragma keywords ENCHANTMENT MASK CUT
#pragma queue 4000
#pragma blend alpha
#pragma cull off
#pragma depth off
#include "Shared.glsl"
#include "Glint.glsl"
#ifdef MASK
uniform sampler2D _MaskTex;
uniform vec4 _MainTexUV;  // the part of each texture that lies on the same place: lower left, upper right corner
uniform vec4 _MaskTexUV;
#endif

#ifdef CUT
uniform sampler2D _CutTex;
uniform vec4 _CutPlace;  // in pixels: lower left corner, 1 / size
uniform vec4 _CutUv;     // lower left corner, size
#endif

// Several pictures in one call: each has a stretch of 2 of v_Uv.x for itself, the letters come last. What shimmers has
// the next stretch of v_Uv.y.
uniform sampler2D _MainTex;
uniform sampler2D _Sheet1;
uniform sampler2D _Sheet2;
uniform sampler2D _Sheet3;
uniform sampler2D _Letters;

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
bool Shimmers() { return v_Uv.y > 1.5; }
vec4 Picture() {
  vec2 across = dFdx(v_Uv), up = dFdy(v_Uv);
  float sheet = floor(v_Uv.x * 0.5 + 0.25);
  vec2 uv = v_Uv - vec2(2.0 * sheet, Shimmers() ? 2.0 : 0.0);
  if (sheet < 0.5) return textureGrad(_MainTex, uv, across, up);
  if (sheet > 3.5) return textureGrad(_Letters, uv, across, up);
  if (sheet < 1.5) return textureGrad(_Sheet1, uv, across, up);
  return sheet < 2.5 ? textureGrad(_Sheet2, uv, across, up) : textureGrad(_Sheet3, uv, across, up);
}

void main() {
  o_Color = Picture() * v_Color;
#ifdef ENCHANTMENT
  o_Color.rgb += Glint(gl_FragCoord.xy / 64.0);
#else
  if (Shimmers()) o_Color.rgb += Glint(gl_FragCoord.xy / 64.0);  // a whole picture does, so neighbours agree
#endif
#ifdef MASK
  vec2 place = (v_Uv - _MainTexUV.xy) / (_MainTexUV.zw - _MainTexUV.xy);
  o_Color.a *= texture(_MaskTex, mix(_MaskTexUV.xy, _MaskTexUV.zw, place)).a;
#endif
#ifdef CUT
  vec2 cut = (gl_FragCoord.xy - _CutPlace.xy) * _CutPlace.zw;
  bool isInside = all(greaterThanEqual(cut, vec2(0.0))) && all(lessThan(cut, vec2(1.0)));
  o_Color.a *= isInside ? texture(_CutTex, _CutUv.xy + cut * _CutUv.zw).a : 0.0;
#endif
}
#endif
