// The sun. Dark parts of its picture take the colour of the time of day.
#include "Body.glsl"

#ifdef FRAGMENT
const float SIZE = 0.16;

vec4 Look(vec2 place) {
  vec3 tint = _MainColor.rgb;
  if (IsOnPicture(place, SIZE)) return vec4(mix(tint, vec3(1.0), Picture(place, SIZE).g * 1.25 - 0.6), 1.0);
  float shine = clamp(1.0 - length(place), 0.0, 1.0);
  shine = shine * shine * shine;
  return vec4(mix(vec3(1.0), tint, 0.7) * shine, shine * 0.85);
}
#endif
