// A dark spot on the ground. It takes light away, and fades in the fog.
#pragma queue 2460
#pragma blend alpha
#pragma cull off
#pragma depth test
#pragma offset -2 -4
#include "Shared.glsl"

uniform sampler2D _MainTex;
VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Uv = a_Uv;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;

void main() {
  float clear = clamp(FogDistance(v_FromCamera) * v_FogVector.x + v_FogVector.y, 0.0, 1.0);
  o_Color = vec4(0.02, 0.03, 0.08, texture(_MainTex, v_Uv).a * 0.38 * clear);
}
#endif
