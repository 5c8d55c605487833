// The bulky parts of files: blocks and light, packed, and heights as they are. A packed part begins with its number of
// bytes; whoever reads it knows how much comes out. Any thread. What makes no sense throws RecordError.
#pragma once

#include <array>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo::BlocksSerializerExtensions {

void SerializeBlocks(ByteWriter& out, const ColumnCells& cells);
void DeserializeBlocks(ByteReader& in, ColumnCells& cells);

void SerializeBlocks(ByteWriter& out, std::span<const Native::BlockData> blocks);  // any number of them
void DeserializeBlocks(ByteReader& in, std::span<Native::BlockData> blocks);

void SerializeBytes(ByteWriter& out, std::span<const std::byte> bytes);  // of any sort
void DeserializeBytes(ByteReader& in, std::span<std::byte> bytes);

void SerializeLights(ByteWriter& out, const std::array<Native::SectionLight, Native::SECTIONS>& light);
void SkipLights(ByteReader& in);

void SerializeHeightMap(ByteWriter& out, const std::array<int16_t, Native::COLUMN_AREA>& heights);
void SkipHeightMap(ByteReader& in, const char* name = "HeightMap");

void SerializeBiomes(ByteWriter& out, std::span<const uint8_t, Native::COLUMN_AREA> biomes);
void DeserializeBiomes(ByteReader& in, std::span<uint8_t, Native::COLUMN_AREA> biomes);

}  // namespace Qel::Quarvo::BlocksSerializerExtensions
