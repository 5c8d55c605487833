// The bulky parts of files: blocks and light, packed, and heights as they are. A packed part begins with its number of
// bytes; whoever reads it knows how much comes out. Any thread. What makes no sense throws RecordError.
#pragma once

#include <array>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "native/Section.h"

namespace Qel::Quarvo::BlocksSerializerExtensions {

using Cells = std::array<Native::SectionCells, Native::SECTIONS>;  // of a column
void SerializeBlocks(ByteWriter& out, const Cells& cells);
void DeserializeBlocks(ByteReader& in, Cells& cells);

void SerializeBlocks(ByteWriter& out, std::span<const Native::BlockData> blocks);  // any number of them
void DeserializeBlocks(ByteReader& in, std::span<Native::BlockData> blocks);

void SerializeLights(ByteWriter& out, const std::array<Native::SectionLight, Native::SECTIONS>& light);
void SkipLights(ByteReader& in);

void SerializeHeightMap(ByteWriter& out, const std::array<int16_t, Native::COLUMN_AREA>& heights);
void SkipHeightMap(ByteReader& in, const char* name = "HeightMap");

void DeserializeBiomes(ByteReader& in, std::span<uint8_t, Native::COLUMN_AREA> biomes);

}  // namespace Qel::Quarvo::BlocksSerializerExtensions
