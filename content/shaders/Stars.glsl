// Points of light at night.
#pragma queue 2470
#pragma blend add
#pragma cull off
#pragma depth test
#include "Heaven.glsl"

VARYING vec4 v_Color;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = Far(a_Position);
  v_Color = a_Color * _MainColor;
  gl_Position = AtTheEnd(v_FromCamera);
}
#else
out vec4 o_Color;
// Twice the alpha of the night: in twilight only few are seen.
void main() { o_Color = vec4(v_Color.rgb, v_Color.a * _MainColor.a * OverHorizon(v_FromCamera)); }
#endif
