#include "Body.glsl"

#ifdef FRAGMENT
const float SIZE = 0.3;

vec4 Look(vec2 place) {
  if (IsOnPicture(place, SIZE)) return vec4(Picture(place, SIZE), 1.0);
  float shine = clamp(1.0 - length(place), 0.0, 1.0);
  return vec4(vec3(0.4, 0.52, 0.75) * shine * shine * 0.4, 0.0);
}
#endif
