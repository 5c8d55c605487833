// A picture that hangs in the sky, in a wide shine: the text that sun and moon share. Each says what it looks like:
// Look(place), where the place is -1..1 on both axes.
#pragma queue 2480
#pragma blend premultiplied
#pragma cull off
#pragma depth test
#include "Heaven.glsl"

VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;
flat VARYING float v_Shown;

#ifdef VERTEX
void main() {
  v_Shown = smoothstep(-0.065, 0.0, Far(vec3(1.0, 0.0, 0.0)).y);  // both are gone when the night begins
  v_FromCamera = Far(a_Position);
  v_Uv = a_Uv * 2.0 - 1.0;
  gl_Position = AtTheEnd(v_FromCamera);
}
#else
out vec4 o_Color;
uniform sampler2D _MainTex;
vec4 Look(vec2 place);

// The picture reaches to `size` on each side.
bool IsOnPicture(vec2 place, float size) { return max(abs(place.x), abs(place.y)) < size; }
vec3 Picture(vec2 place, float size) { return texture(_MainTex, place / size * 0.5 + 0.5).rgb; }

void main() { o_Color = Look(v_Uv) * (OverHorizon(v_FromCamera) * v_Shown); }
#endif
