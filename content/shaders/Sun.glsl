// A bright square in a wide shine.
#include "Body.glsl"

#ifdef FRAGMENT
vec4 Look(vec2 place) {
  float fromMiddle = max(abs(place.x), abs(place.y));
  vec3 tint = _MainColor.rgb;
  if (fromMiddle < 0.16) return vec4(mix(vec3(1.0), tint, 0.35 + fromMiddle * 2.0), 1.0);
  float shine = clamp(1.0 - length(place), 0.0, 1.0);
  shine = shine * shine * shine;
  return vec4(mix(vec3(1.0), tint, 0.7) * shine, shine * 0.85);
}
#endif
