// Things so far away that they stand still while the camera moves: the text that sky, sun, moon and stars share. They
// lie behind all else; what is drawn before them stays.
#include "Shared.glsl"

#ifdef VERTEX
vec3 Far(vec3 local) {  // turned with its entry, but always around the camera
  return vec3(dot(_Entry[0].xyz, local), dot(_Entry[1].xyz, local), dot(_Entry[2].xyz, local));
}
vec4 AtTheEnd(vec3 fromCamera) { return ToScreen(fromCamera).xyww; }
#else
// 0 far below the horizon, where the haze hides what sets.
float OverHorizon(vec3 fromCamera) { return smoothstep(-0.2, 0.0, normalize(fromCamera).y); }
#endif
