// Enchanted things shimmer: slanted streaks of light wander over them. `place` in widths of the thing.
uniform sampler2D _EnchantmentTex;
uniform vec4 _EnchantmentColor;

float Streaks(vec2 place, float slant, float pace) {
  vec2 along = vec2(place.x + place.y * slant, (place.y - place.x * slant) * 0.15);
  return texture(_EnchantmentTex, along + _Time.x * vec2(pace, 0.01)).r;
}
vec3 Glint(vec2 place) {
  float light = Streaks(place, 0.6, 0.12) + Streaks(place * 1.4, 0.9, -0.08);
  return _EnchantmentColor.rgb * light * light * _EnchantmentColor.a * 0.5;
}
