// Creatures, players and vehicles: every corner follows one bone of its body, and has the colours of its piece.
#pragma queue 2450
#pragma cull off
#pragma keywords ENCHANTMENT
#include "Shared.glsl"
#include "Glint.glsl"

uniform sampler2D _MainTex;

VARYING vec4 v_Color;  // a = how much of it glows
VARYING vec2 v_Uv;
VARYING vec2 v_Place;
VARYING vec3 v_FromCamera;
flat VARYING float v_Opacity;

#ifdef VERTEX
uniform vec4 _Bones[96];   // three rows each
uniform vec4 _Pieces[32];  // light, whose alpha is 0 for what is not shown, and dye

void main() {
  int bone = int(a_Color.g * 255.0 + 0.5) * 3, piece = int(a_Color.b * 255.0 + 0.5) * 2;
  vec4 p = vec4(a_Position, 1.0);
  vec4 light = _Pieces[piece];
  v_FromCamera = FromCamera(vec3(dot(_Bones[bone], p), dot(_Bones[bone + 1], p), dot(_Bones[bone + 2], p)));
  v_Light.rgb = LightOn(light.rgb, _Custom.xy);
  v_Color = vec4(_Tint.rgb * _Pieces[piece + 1].rgb, a_Color.r);
  v_Opacity = _Tint.a;
  v_Uv = a_Uv;
  v_Place = a_Position.xy + a_Position.z;
  gl_Position = light.a > 0.0 ? ToScreen(v_FromCamera) : vec4(0.0, 0.0, 2.0, 1.0);
}
#else
out vec4 o_Color;
#ifndef OPACITY
#define OPACITY 1.0
#endif

void main() {
  vec4 color = texture(_MainTex, v_Uv);
  bool isInside = !gl_FrontFacing && dot(v_FromCamera, v_FromCamera) < 4.0;  // who stands in a creature looks out of it
  if (color.a < 0.5 || isInside || IsLeftOut(v_Opacity)) discard;
  color.rgb *= v_Color.rgb;
  vec3 glow = color.rgb * v_Color.a;
#ifdef ENCHANTMENT
  glow += Glint(v_Place);
#endif
  o_Color = vec4(InWorld(color.rgb * (ShadeBySide(v_FromCamera) * (1.0 - v_Color.a)), v_FromCamera, glow), OPACITY);
}
#endif
