// Small pictures that fly about: the text that the Particle shaders share. An instance is no pose here, but
//   place and height | what Turned() makes of it, and width | its part of the picture | colour
//   | light of lamps and of the sky, how much it shines by itself, and how it stands.
#pragma cull off
#include "Shared.glsl"

uniform sampler2D _MainTex;

VARYING vec4 v_Color;
VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
#ifndef INSTANCED
void main() { gl_Position = vec4(0.0, 0.0, 2.0, 1.0); }
#else
void main() {
  vec3 place = a_Row0.xyz + vec3(_Entry[0].w, _Entry[1].w, _Entry[2].w);
  vec3 right = normalize(vec3(_ViewProjection[0].x, _ViewProjection[1].x, _ViewProjection[2].x));
  vec3 up = normalize(vec3(_ViewProjection[0].y, _ViewProjection[1].y, _ViewProjection[2].y));
  int stands = int(a_Custom.w + 0.5);
  if (stands == 2) {  // flat on the ground
    right = vec3(1.0, 0.0, 0.0);
    up = vec3(0.0, 0.0, 1.0);
  } else if (stands == 3) {
    up = vec3(0.0, 1.0, 0.0);
    right = normalize(vec3(right.x, 0.0, right.z));
  }
  if (stands == 1) {
    up = a_Row1.xyz;
    right = normalize(cross(up, place)) * a_Row0.w;
  } else {
    vec2 turn = a_Row1.xy * a_Row0.w;
    vec3 straight = right;
    right = straight * turn.x + up * turn.y;
    up = up * turn.x - straight * turn.y;
  }
  v_FromCamera = place + right * (a_Position.x * a_Row1.w) + up * a_Position.y;
  v_FogVector = _Entry[4].zw;
  v_Light = vec4(mix(LightAt(a_Custom.x * (1.5 - 0.5 * a_Custom.x), a_Custom.y), vec3(1.0), a_Custom.z),
                 min(a_Custom.y * 4.0, 1.0));
  v_Color = a_Tint;
  v_Uv = a_Row2.xy + a_Uv * a_Row2.zw;
  gl_Position = ToScreen(v_FromCamera);
}
#endif
#else
out vec4 o_Color;

void main() {
  vec4 color = texture(_MainTex, v_Uv) * v_Color;
#ifdef ADD
  float clear = clamp(FogDistance(v_FromCamera) * v_FogVector.x + v_FogVector.y, 0.0, 1.0);
  o_Color = vec4(color.rgb * v_Light.rgb * (color.a * clear), 1.0);
#else
#ifdef SEE_THROUGH
  color.rgb *= 4.0;  // rain has the colour of deep water, and would be a dark line before the sky, and none before trees
#else
  if (color.a < 0.5) discard;
  color.a = 1.0;
#endif
  o_Color = vec4(InWorld(color.rgb, v_FromCamera), color.a);
#endif
}
#endif
