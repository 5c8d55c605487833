// Clouds fade into the sky later than the land does: the text that Clouds and CloudsDepth share.
#include "Shared.glsl"

uniform float _FogScale;
#pragma value _FogScale 0.5

VARYING vec4 v_Color;
VARYING float v_Shade;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Color = a_Color * _MainColor;
  v_Shade = a_Color.r;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  float fog = 1.0 - clamp(length(v_FromCamera) * _FogScale * v_FogVector.x + v_FogVector.y, 0.0, 1.0);
  float clearness = 1.0 - fog * fog;
#ifdef ONLY_DEPTH
  if (clearness < 0.02) discard;
  o_Color = vec4(0.0);
#else
  // Their shade is blue, and the low sun reaches it.
  vec3 color = v_Color.rgb * mix(vec3(0.9, 1.0, 1.18), vec3(1.0), smoothstep(0.75, 1.0, v_Shade));
  color *= mix(vec3(0.72, 0.84, 1.15), vec3(1.0), smoothstep(0.1, 0.8, _GlobalSkyLight));  // nights are blue
  float towardsSun = max(dot(normalize(v_FromCamera), _SunDirection.xyz), 0.0);
  color = mix(color, _SkyGlow.rgb, _SkyGlow.a * (0.1 + 0.4 * towardsSun * towardsSun));
  o_Color = vec4(color, v_Color.a * clearness);
#endif
}
#endif
