// Dark lines over a picture, where a surface ends before another or bends away, and fainter ones in hollow corners.
// A camera draws this over its target (Camera::Overlay).
#pragma blend alpha
#include "Overlay.glsl"
uniform highp sampler2D _Depth;
uniform vec4 _Lens;  // nearness = x - y * depth; z = the size of a pixel one block away

#ifdef FRAGMENT
out vec4 o_Color;

// One by the distance: along a flat surface it changes evenly from pixel to pixel, however the surface lies.
float Nearness(vec2 pixels) { return _Lens.x - _Lens.y * texture(_Depth, v_Uv + pixels * _PixelSize.zw).r; }

void main() {
  float here = Nearness(vec2(0.0));
  // How much nearer this pixel is than those to the right and above, and those to the left and below.
  vec2 after = here - vec2(Nearness(vec2(1.0, 0.0)), Nearness(vec2(0.0, 1.0)));
  vec2 before = here - vec2(Nearness(vec2(-1.0, 0.0)), Nearness(vec2(0.0, -1.0)));
  vec2 bend = (after + before) / (here * _Lens.z), thin = min(after, before) / (here * _Lens.z);
  float ridge = smoothstep(0.4, 1.4, max(bend.x, bend.y)), hollow = -min(bend.x, bend.y);
  ridge *= 1.0 - smoothstep(3.0, 6.0, max(thin.x, thin.y));  // leaves and blades would be nothing but lines
  float corner = smoothstep(0.4, 1.4, hollow) * (1.0 - smoothstep(4.0, 8.0, hollow));  // more: what lies behind an edge
  o_Color = vec4(0.08, 0.06, 0.1, max(0.6 * ridge, 0.25 * corner));
}
#endif
