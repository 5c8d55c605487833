// Which faces of a section see each other. Shared inside this folder.
#pragma once

#include <cstdint>

namespace Qel::Native {

// `open` has a bit for each cell that can be seen through: rows along z, by y * 16 + x. See VisibilityBit in Mesher.h.
uint32_t Connectivity(const uint16_t (&open)[256]);

}  // namespace Qel::Native
