// Screens: pixels from the bottom left, the last drawn on top. ENCHANTMENT: the picture shimmers. MASK: it shows only
// where another picture does.
#pragma keywords ENCHANTMENT MASK
#pragma queue 4000
#pragma blend alpha
#pragma cull off
#pragma depth off
#include "Shared.glsl"
#ifdef ENCHANTMENT
#include "Glint.glsl"
#endif
#ifdef MASK
uniform sampler2D _MaskTex;
uniform vec4 _MainTexUV;  // the part of each texture that lies on the same place: lower left, upper right corner
uniform vec4 _MaskTexUV;
#endif

uniform sampler2D _MainTex;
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
void main() {
  vec4 picture = texture(_MainTex, v_Uv), letter = texture(_Letters, v_Uv - vec2(2.0, 0.0));
  o_Color = (v_Uv.x >= 2.0 ? letter : picture) * v_Color;
#ifdef ENCHANTMENT
  o_Color.rgb += Glint(gl_FragCoord.xy / 64.0);
#endif
#ifdef MASK
  vec2 place = (v_Uv - _MainTexUV.xy) / (_MainTexUV.zw - _MainTexUV.xy);
  o_Color.a *= texture(_MaskTex, mix(_MaskTexUV.xy, _MaskTexUV.zw, place)).a;
#endif
}
#endif
