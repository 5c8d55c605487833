// A picture over the whole target, for shaders that change what is drawn there already.
#pragma queue 4000
#pragma cull off
#pragma depth off
#include "Shared.glsl"

VARYING vec2 v_Uv;

#ifdef VERTEX
void main() {
  v_Uv = a_Uv;
  gl_Position = _ViewProjection * vec4(a_Position.xy, 0.0, 1.0);
}
#endif
