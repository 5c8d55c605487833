// A pale square with darker seas, eight pixels wide, in a faint shine.
#include "Body.glsl"

#ifdef FRAGMENT
// A row of pixels each, from below.
const int SEAS[8] = int[8](0x00, 0x0C, 0x0E, 0x64, 0x70, 0x32, 0x06, 0x00);

const float HALF = 0.3;  // of it, in its shine

vec4 Look(vec2 place) {
  if (max(abs(place.x), abs(place.y)) > HALF) {
    float shine = clamp(1.0 - length(place), 0.0, 1.0);
    return vec4(vec3(0.4, 0.52, 0.75) * shine * shine * 0.4, 0.0);
  }
  ivec2 pixel = clamp(ivec2((place / HALF + 1.0) * 4.0), 0, 7);
  bool isSea = (SEAS[pixel.y] >> pixel.x & 1) != 0;
  return vec4(isSea ? vec3(0.7, 0.74, 0.82) : vec3(0.87, 0.9, 0.96), 1.0);
}
#endif
