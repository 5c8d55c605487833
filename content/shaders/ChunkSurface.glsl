// What the blocks of the world show: the text that all Chunk shaders share.
//
// With GREEDY_MESHING the coordinates are those of Tiles.glsl. Vertex colour: r = colour of the palette, g = block light,
// b = sky light. PREVIEW: a building that does not stand yet, and grows out of the ground.
#pragma keywords GREEDY_MESHING PREVIEW
#pragma offset _FaceOffsetFactor _FaceOffset
#include "Shared.glsl"
#include "Tiles.glsl"

uniform sampler2D _MainTex;
uniform vec4 _MainTexOffset;
uniform vec4 _palette[33];
uniform int _PaletteOffset;

#ifdef PREVIEW
uniform float _Height;     // of the building
uniform float _Offset;     // so far from its middle it begins to grow, and ends
uniform float _Foot;       // where it stands, in the heights of its mesh
uniform float _Fade;       // 1: it is all there
uniform float _Edge;       // how much of it glows while it grows
uniform vec4 _Highlight;   // where it grows
uniform vec4 _Highlight1;  // all of it
VARYING float v_Height;
#endif

#ifdef LEAVES
VARYING vec3 v_Inside;  // light on the side that looks into the crown
#endif
#ifdef GHOST
VARYING vec3 v_Veil;  // the colour that lies over the picture
#endif
VARYING vec4 v_Color;
VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;
VARYING float v_Sky;  // how much of it reaches the surface
VARYING vec3 v_Fog;   // its colour there: between two corners it changes too little to be worked out for each pixel

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  float open = max(a_Color.b - 0.22, 0.0) / 0.78;  // the mesh gives the dark so much brightness, or it had no shape
  float sky = a_Color.b * mix(0.8, 1.0, min(open * 8.0, 1.0));  // a closed room stays darker than an open hole
  int color = int(a_Color.r * 255.0 + 0.5) + _PaletteOffset;
  v_Color = vec4(_palette[min(color, 32)].rgb * LightAt(a_Color.g, sky, open), 1.0) * _Tint;
#ifdef GHOST
  v_Veil = _MainColor.rgb * LightAt(a_Color.g, sky, open);
  v_Color.a *= _MainColor.a;
#else
  v_Color *= _MainColor;
#endif
#ifdef LEAVES
  v_Inside = 0.45 * LightAt(min(a_Color.g * 2.5, 1.0), min(a_Color.b * 2.5, 1.0));  // without the shade by side
#endif
#ifdef LAVA
  vec2 place = (v_FromCamera + _CameraPosition.xyz).xz;
  float turn = _Time.x * (6.2832 / 60.0);  // whole turns in an hour, when the clock begins anew
  vec2 bent = place * 0.42 + 1.7 * sin(place.yx * vec2(0.23, 0.31) + turn);
  float heat = 0.5 + 0.35 * sin(bent.x) * sin(bent.y) + 0.15 * sin(dot(bent, vec2(1.7, -2.3)) - 2.0 * turn);
  v_Color.rgb *= mix(vec3(0.74, 0.42, 0.45), vec3(1.15, 1.4, 1.3), heat);
#endif
#ifdef WATER
  // Currents and gusts, some dozen blocks wide: a sea is not one blue. The same again after 256 blocks, which is farther
  // than one sees, so that they are as smooth far from the origin.
  vec2 place = (v_FromCamera.xz + mod(_CameraPosition.xz, 256.0)) * (6.2832 / 256.0);
  float turn = _Time.x * (6.2832 / 120.0);  // whole turns in an hour
  vec2 bent = place * 3.0 + 1.3 * sin(place.yx * 2.0 + vec2(turn, 1.0 - turn));
  float calm = 0.5 + 0.3 * sin(bent.x) * sin(bent.y) + 0.2 * sin(dot(bent, vec2(2.0, -1.0)) - turn);
  v_Color.rgb *= mix(vec3(0.75, 0.9, 0.92), vec3(2.6, 1.34, 1.04), calm);
#endif
  v_Uv = a_Uv + _MainTexOffset.xy;
#if defined(LAVA) || defined(WATER)
  // The picture bends from block to block, or its lines would run straight through a whole lake. The same again after 256
  // blocks; rounded, because a corner must not tremble when the camera moves far from the origin.
  vec2 corner = round((v_FromCamera.xz + mod(_CameraPosition.xz, 256.0)) * 2.0) * (3.1416 / 256.0);
  v_Uv += 0.3 * sin(corner.yx * vec2(22.0, 27.0) + 2.0 * sin(corner * vec2(17.0, 13.0)));
#endif
  v_Sky = open * _SkyColor.a;
  v_Fog = FogTowards(v_FromCamera, min(v_Sky * 4.0, 1.0));
#ifdef PREVIEW
  v_Height = a_Position.y;
#endif
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;

vec4 Picture() {
#ifdef GREEDY_MESHING
  return Repeated(_MainTex, v_Uv);
#else
  return texture(_MainTex, v_Uv);
#endif
}

void main() {
  vec4 color = Picture() * v_Color;
#ifdef GHOST
  // Stronger colours than the block has: what shines through, mostly sky and grass, pales them.
  color.rgb = mix(max(mix(vec3(dot(color.rgb, vec3(0.3, 0.6, 0.1))), color.rgb, 1.7), 0.0), v_Veil, 0.1);
#endif
#ifdef CUTOUT
  if (color.a < 0.5) discard;
  color.a = 1.0;
#endif
#ifdef LEAVES
  if (!gl_FrontFacing) color.rgb = Picture().rgb * v_Inside;
#endif
#ifdef PREVIEW
  float below = _Foot + 0.5 * _Height + (2.0 * _Fade - 1.0) * _Offset - v_Height;
  if (_Fade < 1.0 && below < 0.0) discard;
  color.rgb = mix(color.rgb * _Highlight1.rgb, _Highlight.rgb, _Fade < 1.0 ? smoothstep(_Edge, 0.0, below) : 0.0);
#endif
#ifdef WATER
  vec3 sight = normalize(v_FromCamera);
  if (sight.y < 0.0) {
    // From afar one sees less of the ground, and the flatter one looks, the more of the sky.
    float share = -FogDistance(v_FromCamera) * v_FogVector.x / v_FogVector.y;
    float opacity = 1.0 - pow(1.0 - color.a, 1.0 + 5.0 * share);
    color = vec4(color.rgb * mix(0.6, 1.0, color.a / max(opacity, 0.01)), opacity);
    float mirror = pow(1.0 + sight.y, 4.0) * v_Sky * 0.75;
    color = mix(color, vec4(SkyTowards(vec3(sight.x, -sight.y, sight.z)), 1.0), mirror);
  } else {
    color.rgb += vec3(0.45, 0.6, 0.5) * sight.y * sight.y * v_Color.b;  // from below it lets the day in
  }
#endif
#ifdef DEPTH_ONLY
  color.a = 0.0;
#endif
  o_Color = vec4(Fogged(color.rgb, v_FromCamera, v_Fog), color.a);
}
#endif
