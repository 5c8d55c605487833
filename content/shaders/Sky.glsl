// The dome of the sky.
#pragma queue 2460
#pragma cull off
#pragma depth test
#include "Heaven.glsl"

VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = Far(a_Position);
  gl_Position = AtTheEnd(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  // A trace of grain, so that the gradient shows no steps.
  float grain = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5;
  o_Color = vec4(SkyTowards(normalize(v_FromCamera)) + grain / 255.0, 1.0);
}
#endif
