// A model of furniture: a box of small blocks, and how it lies in the one block of the world that shows it. Plain data.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct FurnitureInfo {
  int32_t Id = -1;  // 0 to 255 once its world has it
  std::string Name;
  int32_t BoxSize = 0;  // small blocks along each edge of the block of the world
  Vector3i Dimensions;  // of the model, in small blocks
  Vector2i Offset;      // of the model in its box; see FitIntoBox
  int32_t Angle = 3;    // quarter turns
  bool Flip = false;
  int32_t BackpackId = 0;             // only stored
  std::vector<BlockData> BlockDatas;  // index (y * Dimensions.x + x) * Dimensions.z + z
  std::string BundleToken;            // of the pack that it came with; empty: the player's own
  int32_t BundleIndex = 0;            // in that pack
  KitloCore::FurnitureSortType SharedType = KitloCore::FurnitureSortType::EditorsChoice;  // of that pack

  int BlocksCount() const;  // without air
  bool IsSameModel(const FurnitureInfo& other) const;  // looks the same, whatever its name, number and pack

  // Moves the values into the ranges in which no corner of the model leaves its block: the box holds the largest
  // dimension, and the offset counts from the corner to which the model was mirrored and turned.
  void FitIntoBox();

  // The record of ".fi" files and of packs. Reading throws RecordError for what is no model,
  // UnsupportedVersionException for a newer one; records can follow one another.
  size_t Size() const;
  void Serialize(KitloCore::ByteWriter& out) const;
  void Deserialize(KitloCore::ByteReader& in);
};

struct NewFurniture {
  FurnitureInfo Info;
  std::vector<uint8_t> Icon;  // a PNG file
};

}  // namespace Qel::Quarvo
