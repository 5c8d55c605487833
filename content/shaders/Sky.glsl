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
  vec3 sight = normalize(v_FromCamera);
  // Far down in a cave, the end of what is drawn is no way out: from there the sky can only be above.
  float cave = (1.0 - _Openness) * (1.0 - smoothstep(46.0, 54.0, _CameraPosition.y));
  vec3 color = mix(SkyTowards(sight), CAVE_DARK, cave * (1.0 - smoothstep(0.12, 0.3, sight.y)));
  // A trace of grain, so that the gradient shows no steps.
  float grain = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5;
  o_Color = vec4(color + grain / 255.0, 1.0);
}
#endif
