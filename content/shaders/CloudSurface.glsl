// Clouds fade into the sky later than the land does: the text that Clouds and CloudsDepth share.
#include "Shared.glsl"

uniform vec4 _MainColor;
uniform float _FogScale;
#pragma value _FogScale 0.5

VARYING vec4 v_Color;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Color = a_Color * _MainColor;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  float clearness = clamp(length(v_FromCamera) * _FogScale * v_FogVector.x + v_FogVector.y, 0.0, 1.0);
#ifdef ONLY_DEPTH
  if (clearness < 0.02) discard;
  o_Color = vec4(0.0);
#else
  o_Color = vec4(v_Color.rgb, v_Color.a * clearness);
#endif
}
#endif
