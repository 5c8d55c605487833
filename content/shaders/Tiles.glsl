// Coordinates that say how often a cell of the atlas is repeated: cell * 32 + 8 + place on the land, in tiles. Columns from
// 32 on mean a wide picture: neighbouring tiles show neighbouring cells, 4 x 4 of them.
#ifdef FRAGMENT
vec4 Repeated(sampler2D atlas, vec2 uv) {
  vec2 at = uv / 32.0, cell = floor(at);
  float isWide = step(32.0, cell.x);
  cell += isWide * (mod(floor(uv), 4.0) - vec2(32.0, 0.0));
  return textureGrad(atlas, (cell + fract(uv)) / 32.0, dFdx(at), dFdy(at));
}
#endif
