// What light meets in one section, as rows of 16 bits along z. Made on first use and kept beside the cells until they
// are written, so that the nine columns of a first light are not read again and again. Any thread.
#pragma once

#include <array>
#include <cstdint>

#include "native/BlockTraits.h"
#include "native/Section.h"

namespace Qel::Native {

// Kinds that absorb more than this let through no more than if they absorbed this much.
inline constexpr int MAX_LIGHT_LOSS = 3;

struct LightShade {
  using Plane = std::array<uint16_t, 256>;  // by y * 16 + x

  const BlockTraits* Traits;  // the table it was made with
  uint16_t Closed;            // bit per layer: some cell is not simply open
  uint16_t Dim;               // some cell absorbs a part
  uint16_t Lit;               // some cell shines
  uint16_t Faint;             // some cell shines, but less than 15
  Plane Open;                 // light passes, with or without loss
  Plane Loss[2][2];           // of sky and of block light, two bits each
  Plane Level[4];             // of the light that the cells themselves give
};
static_assert(sizeof(LightShade) <= Detail::DIGEST_BYTES);

void ReadShade(const SectionCells& cells, BlockTraitsView traits, LightShade& out);

// The shade of a section, made when nobody has asked for it yet. Valid while `cells` is held; null when the section is
// known to another table of traits, as only tests have.
const LightShade* KeptShade(const SectionCells& cells, BlockTraitsView traits);

}  // namespace Qel::Native
