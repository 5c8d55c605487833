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
void main() {
  // Only where the sky is dark.
  vec3 sky = SkyTowards(normalize(v_FromCamera));
  float dark = clamp(1.0 - 2.5 * max(sky.r, max(sky.g, sky.b)), 0.0, 1.0);
  o_Color = vec4(v_Color.rgb, v_Color.a * dark * OverHorizon(v_FromCamera));
}
#endif
