// Coordinates that say how often a cell of the atlas is repeated: cell * 32 + 8 + place on the face, in tiles.
#ifdef FRAGMENT
vec4 Repeated(sampler2D atlas, vec2 uv) {
  vec2 cell = floor(uv / 32.0);
  return textureGrad(atlas, (cell + fract(uv)) / 32.0, dFdx(uv) / 32.0, dFdy(uv) / 32.0);
}
#endif
