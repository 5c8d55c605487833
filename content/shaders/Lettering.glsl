// Letters on a board in the world. The alpha of the vertex colour is the light of their place: four bits for lamps, four
// for the sky.
#pragma queue 2460
#pragma blend alpha
#pragma depth test
#include "Shared.glsl"

uniform sampler2D _MainTex;

VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  float levels = floor(a_Color.a * 255.0 + 0.5), lamp = floor(levels / 16.0);
  vec2 place = vec2(lamp, levels - 16.0 * lamp) / 15.0;
  v_Light = vec4(LightOn(a_Color.rgb, place), min(place.y * 4.0, 1.0));
  v_Uv = a_Uv;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  vec4 color = texture(_MainTex, v_Uv);
  o_Color = vec4(InWorld(color.rgb, v_FromCamera), color.a);
}
#endif
