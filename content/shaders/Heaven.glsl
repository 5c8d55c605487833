// Things so far away that they stand still while the camera moves: the text that sky, sun, moon and stars share. They
// lie behind all else; what is drawn before them stays.
#include "Shared.glsl"

#ifdef VERTEX
vec3 Far(vec3 local) {  // turned with its entry, but always around the camera
  return vec3(dot(_Entry[0].xyz, local), dot(_Entry[1].xyz, local), dot(_Entry[2].xyz, local));
}
vec4 AtTheEnd(vec3 fromCamera) { return ToScreen(fromCamera).xyww; }
#else
uniform float _LandRise;  // the sine of the angle under which the lowest land ends where the view does
#pragma value _LandRise -2

// 1 where only rock can be, seen from a dark cave: the end of what is drawn is no way out.
float InRock(vec3 sight) {
  return (1.0 - _Openness) * (1.0 - smoothstep(_LandRise, _LandRise + 0.06, sight.y));
}
// 0 far below the horizon, where the haze hides what sets, and where only rock can be.
float OverHorizon(vec3 fromCamera) {
  vec3 sight = normalize(fromCamera);
  return smoothstep(-0.2, 0.0, sight.y) * (1.0 - InRock(sight));
}
#endif
