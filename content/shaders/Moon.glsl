// A pale square with darker seas, eight pixels wide.
#include "Body.glsl"

#ifdef FRAGMENT
vec4 Look(vec2 place) {
  if (max(abs(place.x), abs(place.y)) > 0.8) {
    float shine = clamp(1.4 - length(place), 0.0, 1.0);
    return vec4(vec3(0.5, 0.58, 0.75) * shine * shine * 0.25, 0.0);
  }
  vec2 pixel = floor((place / 0.8 + 1.0) * 4.0);
  float spot = fract(sin(dot(pixel, vec2(41.3, 289.1))) * 4375.85);
  vec3 color = mix(vec3(0.86, 0.89, 0.95), vec3(0.66, 0.7, 0.78), step(0.68, spot));
  return vec4(color, 1.0);
}
#endif
