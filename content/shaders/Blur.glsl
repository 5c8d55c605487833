// One of the two halves of a blur, across or along: nine samples with falling weight, in five reads.
#pragma blend off
#include "Overlay.glsl"
uniform sampler2D _MainTex;
uniform vec4 _Direction;  // from sample to sample, in shares of the picture

#ifdef FRAGMENT
out vec4 o_Color;
void main() {
  vec2 near = _Direction.xy * 1.3846, far = _Direction.xy * 3.2308;
  vec3 color = texture(_MainTex, v_Uv).rgb * 0.2270 +
               (texture(_MainTex, v_Uv + near).rgb + texture(_MainTex, v_Uv - near).rgb) * 0.3162 +
               (texture(_MainTex, v_Uv + far).rgb + texture(_MainTex, v_Uv - far).rgb) * 0.0703;
  o_Color = vec4(color, 1.0);
}
#endif
