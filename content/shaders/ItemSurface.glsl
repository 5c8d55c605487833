// Things that lie about or are held: the text that Item, ItemBlock... and TextureColorizer share. _Color is what
// fills or dyes them.
#pragma keywords ENCHANTMENT
#include "Shared.glsl"
#include "Glint.glsl"
#include "Tiles.glsl"

uniform sampler2D _MainTex;
uniform vec4 _Color;
uniform vec4 _ColorizerColor;
uniform vec4 _palette[32];
#pragma value _Color 1 1 1 1
#pragma value _ColorizerColor 1 1 1 1

VARYING vec4 v_Color;
VARYING vec2 v_Uv;
VARYING vec2 v_Place;
VARYING vec3 v_FromCamera;
#ifdef COLORIZER
flat VARYING vec3 v_Dye;  // of this one thing, or of the material
#endif

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Light.rgb = LightOn(_MainColor.rgb * _Tint.rgb, _Custom.xy);  // the brightness of a single thing is in its tint
  v_Color = a_Color;
#ifdef COLORIZER
  float dye = _Custom.z - 1.0;
  v_Dye = dye < 0.0 ? _ColorizerColor.rgb : vec3(floor(dye / 65536.0), mod(floor(dye / 256.0), 256.0), mod(dye, 256.0)) / 255.0;
#endif
#ifdef BLOCK
  v_Color = vec4(_palette[min(int(a_Color.r * 255.0 + 0.5), 31)].rgb, 1.0);
#endif
  v_Color *= _Color;
  v_Color.a *= _Tint.a * _MainColor.a;
  v_Uv = a_Uv;
  v_Place = a_Position.xy + a_Position.z;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;

vec4 Picture() {
  vec4 picture = texture(_MainTex, v_Uv);
#ifdef BLOCK
  vec4 repeated = Repeated(_MainTex, v_Uv);
  if (v_Uv.x >= 8.0) return repeated;  // one material draws all lists of the mesh, merged cubes and other shapes
#endif
  return picture;
}

void main() {
  vec4 color = Picture();
#ifdef COLORIZER
  float most = max(color.r, max(color.g, color.b)), least = min(color.r, min(color.g, color.b));
  color.rgb *= mix(vec3(1.0), v_Dye, 1.0 - smoothstep(0.05, 0.2, most - least));  // what is grey
#endif
  color *= v_Color;
#ifdef BLOCK
  color.rgb *= ShadeBySide(v_FromCamera);
#endif
#ifndef SEE_THROUGH
  if (color.a < 0.5 * v_Color.a || IsLeftOut(v_Color.a)) discard;
  color.a = 1.0;
#endif
  vec3 glow = vec3(0.0);
#ifdef ENCHANTMENT
  glow = Glint(v_Place);
#endif
  o_Color = vec4(InWorld(color.rgb, v_FromCamera, glow), color.a);
}
#endif
