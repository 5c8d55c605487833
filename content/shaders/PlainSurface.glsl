// A picture on a surface, brightened by vertex colour: the text that Plain and PlainTransparent share.
#include "Shared.glsl"

uniform sampler2D _MainTex;
uniform vec4 _MainTexOffset;

VARYING vec4 v_Color;
VARYING vec2 v_Uv;
VARYING vec3 v_FromCamera;

#ifdef VERTEX
void main() {
  v_FromCamera = FromCamera(a_Position);
  v_Color = a_Color * _Tint * _MainColor;
  v_Uv = a_Uv + _MainTexOffset.xy;
  gl_Position = ToScreen(v_FromCamera);
}
#else
out vec4 o_Color;
void main() {
  vec4 color = texture(_MainTex, v_Uv) * v_Color;
  o_Color = vec4(InFog(color.rgb, v_FromCamera), color.a);
}
#endif
