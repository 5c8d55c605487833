// The sky, drawn over the whole picture. Its mesh is a box around the camera, of which only the front is used: the
// corners of a real box may lie exactly beside the camera, and have no place on the screen then.
#pragma queue 2460
#pragma cull back
#pragma depth test
#include "Heaven.glsl"

VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  // The direction that ToScreen() brings to this corner of the picture.
  mat4 m = _ViewProjection;
  v_FromCamera = inverse(mat3(m[0].xyw, m[1].xyw, m[2].xyw)) * vec3(a_Position.xy, 1.0);
  gl_Position = vec4(a_Position.xy, 1.0, 1.0);
}
#else
out vec4 o_Color;
void main() {
  vec3 sight = normalize(v_FromCamera);
  vec3 color = mix(SkyTowards(sight), CAVE_DARK, InRock(sight));
  // A trace of grain, so that the gradient shows no steps.
  float grain = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5;
  o_Color = vec4(color + grain / 255.0, 1.0);
}
#endif
