// Packs the arrays of a column for files and peers. Lossless; safe against any input.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "native/Section.h"

namespace Qel::Native {

// Each appends to `out` and returns the number of bytes added. The first byte tells the scheme.
std::size_t PackCells(const std::array<SectionCells, SECTIONS>& cells, std::vector<std::byte>& out);
std::size_t PackBlocks(std::span<const BlockData> blocks, std::vector<std::byte>& out);  // any count, for blueprints
std::size_t PackBytes(std::span<const std::byte> bytes, std::vector<std::byte>& out);

// Unpacking gives false when the input does not hold exactly what is asked for; `out` is then undefined but never out
// of bounds.
bool UnpackCells(std::span<const std::byte> packed, std::array<SectionCells, SECTIONS>& out);
bool UnpackBlocks(std::span<const std::byte> packed, std::span<BlockData> out);
bool UnpackBytes(std::span<const std::byte> packed, std::span<std::byte> out);

}  // namespace Qel::Native
