// Seen by every shader that includes it. Places are measured from the camera, along the axes of the world: so the
// picture stands still however far from the origin it is taken.
layout(std140) uniform Frame {
  mat4 _ViewProjection;
  vec4 _CameraPosition;  // rounded: for patterns, not for places
  vec4 _FogColor;
  vec4 _Time;        // game clock within the hour, length of the frame, s
  vec4 _PixelSize;   // width, height, 1 / width, 1 / height
};

// The fog of the entry that is drawn. Handed on by FromCamera(): a fragment part that read _Entry itself would make
// drivers copy all of its state for every entry.
flat VARYING vec2 v_FogVector;
flat VARYING vec4 v_Light;  // of a thing that InWorld() draws; a = how much daylight reaches it

uniform vec4 _MainColor;
uniform float _IsInWater;       // 1: the eyes are
uniform float _GlobalSkyLight;  // 1 by day
uniform float _Rain;            // 1: it rains under this sky
uniform float _IlluminateBlockLight;  // 1: the eyes see in the dark
#pragma value _GlobalSkyLight 1

#ifdef VERTEX
uniform vec4 _Entry[6];
layout(location = 0) in vec3 a_Position;
layout(location = 1) in vec4 a_Color;
layout(location = 2) in vec2 a_Uv;

#ifdef INSTANCED
layout(location = 3) in vec4 a_Row0;
layout(location = 4) in vec4 a_Row1;
layout(location = 5) in vec4 a_Row2;
layout(location = 6) in vec4 a_Tint;
layout(location = 7) in vec4 a_Custom;
#define _Tint (_Entry[3] * a_Tint)
#define _Custom (_Entry[5] + a_Custom)
#else
#define _Tint _Entry[3]
#define _Custom _Entry[5]
#endif

const vec3 SEEN_IN_THE_DARK = vec3(0.78, 0.84, 0.8);

// The colour of light that lamps and the sky bring to a place, 0..1 each. `open`: how much daylight reaches it.
vec3 LightAt(float lamp, float sky, float open) {
  // Fire and lamps are warm, nights are blue, and brighter to eyes that are used to them than their light is.
  vec3 day = mix(vec3(0.8, 0.92, 1.25), vec3(1.0), smoothstep(0.1, 0.8, _GlobalSkyLight)) * pow(_GlobalSkyLight, 0.65);
  day *= 1.0 - 0.28 * _Rain * _GlobalSkyLight;  // nights are dark enough
  // A torch fills its cave, and fades at the end of its reach; by day it adds nothing.
  float dark = smoothstep(0.15, 0.5, lamp) * (1.0 - open * _GlobalSkyLight);
  vec3 light = max(lamp * (1.0 + (1.0 - lamp) * dark) * vec3(1.0, 0.88, 0.71), sky * day);
  // Under water the blue all around shines into the depth.
  vec3 deep = min(light * vec3(1.2, 2.2, 3.0), vec3(0.12, 0.3, 0.4));
  light = max(light, deep * (_IsInWater * mix(0.35, 1.0, _GlobalSkyLight)));
  return max(light, SEEN_IN_THE_DARK * _IlluminateBlockLight);
}
vec3 LightAt(float lamp, float sky) { return LightAt(lamp, sky, sky); }

// How a thing of that brightness looks there. `place` is the light of its cell as LightController gives it; without any
// it keeps its colours.
vec3 LightOn(vec3 brightness, vec2 place) {
  float plain = max(place.x, place.y * _GlobalSkyLight);
  if (plain < 0.001) return max(brightness, SEEN_IN_THE_DARK * _IlluminateBlockLight);
  vec3 light = LightAt(place.x * (1.5 - 0.5 * place.x), place.y);
  float most = max(max(light.r, light.g), light.b);
  return light / most * min(brightness * most / plain, 1.0);
}

vec3 FromCamera(vec3 local) {
  v_FogVector = _Entry[4].zw;
  v_Light = vec4(LightOn(_MainColor.rgb, _Custom.xy), min(_Custom.y * 4.0, 1.0));
  vec4 p = vec4(local, 1.0);
#ifdef INSTANCED
  p = vec4(dot(a_Row0, p), dot(a_Row1, p), dot(a_Row2, p), 1.0);
#endif
  return vec3(dot(_Entry[0], p), dot(_Entry[1], p), dot(_Entry[2], p));
}

vec4 ToScreen(vec3 fromCamera) { return _ViewProjection * vec4(fromCamera, 1.0); }
#endif

uniform vec4 _SkyColor;      // straight up; a = 0: there is no sky, only fog
uniform vec4 _SkyGlow;       // around the sun near the horizon; a = how strong
uniform vec4 _SunDirection;
uniform float _FogEase;         // 0: fog grows evenly with the distance, 1: it begins gently
uniform float _FogHeight;       // how much of a difference in height counts as distance
#pragma value _FogHeight 1

// What lies behind everything in that direction: fog at the horizon, the sky above it.
vec3 SkyTowards(vec3 direction) {
  vec3 color = mix(_FogColor.rgb, _SkyColor.rgb, smoothstep(0.0, 0.5, direction.y) * _SkyColor.a);
  // All that is left at night: a pale rim.
  float night = clamp(1.25 - 1.25 * _GlobalSkyLight, 0.0, 1.0) * _SkyColor.a;
  color += mix(vec3(0.05, 0.078, 0.145), vec3(0.02, 0.034, 0.08), smoothstep(-0.1, 0.6, direction.y)) * night;
  // Light comes from above, where it is water all around.
  color *= mix(1.0, (1.0 + 0.45 * direction.y) * mix(0.35, 1.0, _GlobalSkyLight), _IsInWater);
  // Around the low sun the sky is golden, above and behind rose.
  float towardsSun = max(dot(direction, _SunDirection.xyz), 0.0);
  float height = max(direction.y, 0.0), low = exp(-12.0 * height * height);
  vec3 glow = mix(vec3(0.78, 0.4, 0.56), _SkyGlow.rgb, low * low * smoothstep(0.0, 0.6, towardsSun));
  glow += vec3(0.1, 0.22, 0.1) * pow(towardsSun, 24.0) * low;
  return mix(color, glow, _SkyGlow.a * low * (0.25 + 0.6 * towardsSun * towardsSun * towardsSun));
}

uniform float _Openness;  // 0: the eyes are where no daylight comes
#pragma value _Openness 1
const vec3 CAVE_DARK = vec3(0.008, 0.008, 0.012);

// As the fog sees it: from high above, the land stays in view.
float FogDistance(vec3 fromCamera) { return length(fromCamera * vec3(1.0, _FogHeight, 1.0)); }

// Fog ends in the colour of the sky behind it: nothing has an edge there. Deep in a cave what daylight does not reach
// (openness 0) ends in the dark.
vec3 FogTowards(vec3 fromCamera, float openness) {
  vec3 sight = fromCamera / max(length(fromCamera), 1e-4);
  return mix(CAVE_DARK, SkyTowards(sight), max(openness, _Openness));
}

// A surface seen through fog of that colour. Under a grey sky the land has less colour, too.
vec3 Fogged(vec3 color, vec3 fromCamera, vec3 fogColor) {
  color = mix(color, vec3(dot(color, vec3(0.3, 0.59, 0.11))), 0.25 * _Rain * _Openness);
  float fog = 1.0 - clamp(FogDistance(fromCamera) * v_FogVector.x + v_FogVector.y, 0.0, 1.0);
  return mix(color, fogColor, mix(fog, fog * fog, _FogEase));
}

vec3 InFog(vec3 color, vec3 fromCamera, float openness) {
  return Fogged(color, fromCamera, FogTowards(fromCamera, openness));
}
vec3 InFog(vec3 color, vec3 fromCamera) { return InFog(color, fromCamera, 0.0); }

#ifdef FRAGMENT
// Solid things are seen through because a fine pattern of their pixels is left out.
bool IsLeftOut(float opacity) {
  return opacity < fract(52.9829189 * fract(dot(floor(gl_FragCoord.xy), vec2(0.06711056, 0.00583715))));
}

// All that stands in the world and is no part of the land ends with this: its colour in the light of its place, what it
// glows by itself, seen through the fog. The main colour is its brightness, and already in it; _Custom.xy of its entry,
// or of each instance, is the block light and sky light beside it, which make it warm or blue.
vec3 InWorld(vec3 color, vec3 fromCamera, vec3 glow) {
  return InFog(color * v_Light.rgb + glow, fromCamera, v_Light.a * _SkyColor.a);
}
vec3 InWorld(vec3 color, vec3 fromCamera) { return InWorld(color, fromCamera, vec3(0.0)); }

// The shade that blocks have by side, for bodies and blocks that turn: their colour is multiplied by it.
float ShadeBySide(vec3 fromCamera) {
  vec3 across = cross(dFdx(fromCamera), dFdy(fromCamera)), part = across * across;
  bool isBelow = dot(across, fromCamera) * across.y > 0.0;  // the side that is seen looks towards the camera
  return dot(part, vec3(0.75, isBelow ? 0.37 : 1.0, 0.86)) / max(part.x + part.y + part.z, 1e-30);
}
#endif
