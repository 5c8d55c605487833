// A column of light, brightened by vertex colour: its picture repeats every other block and runs along it.
#pragma queue 3000
#pragma blend alpha
#pragma depth test
#include "Shared.glsl"

uniform sampler2D _MainTex;
uniform vec4 _MainTexOffset;

VARYING vec4 v_Color;
VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Color = a_Color * _Tint * _MainColor;
  v_Uv = vec2(a_Uv.x, (v_FromCamera.y + _CameraPosition.y) * 0.5) + _MainTexOffset.xy;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  vec4 color = v_Color;
  color.a *= 0.55 + 0.9 * texture(_MainTex, v_Uv).r;
  o_Color = vec4(InFog(color.rgb, v_FromCamera), color.a);
}
#endif
