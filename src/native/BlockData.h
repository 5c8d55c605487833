// The value of one block cell: eight bytes, always copied by value. Files, peers and the mesher rely on their order.
#pragma once

#include <cstdint>
#include <string>

#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::KitloCore {
struct MinigameBlockData;
}

namespace Qel::Quarvo {
class Block;
struct BlockBox;
struct Tile;
}  // namespace Qel::Quarvo

namespace Qel::Native {

using KitloCore::Direction;

class BlockData {
 public:
  // Sixteenths of a block that one step of depth takes off the height of the liquid.
  static constexpr int ScaleWaterHeightLevel = 2, ScaleLavaHeightLevel = 4;
  static constexpr uint8_t DIRECTIONS_NUMBER = 4;

  constexpr BlockData() = default;  // air, with every byte 0
  // Gives a full-size cell: height and width nibbles of 15, which mean 16/16, overlay direction 7,
  // face direction 0, not falling. The state byte stays 0, so IsVisible() is false until
  // SetIsVisible() is called. The default constructor leaves the size byte at 0 instead, which
  // reads as 1/16 by 1/16.
  constexpr BlockData(KitloCore::ItemId id, uint8_t decorId) : _itemId(uint8_t(id)), _decorId(decorId) {
    _heightWidth = 0xFF;
    _directionsFalling = 0x38;
  }
  // The remaining forms name what they set, since their arguments are all small numbers.
  constexpr BlockData WithFace(Direction face) const { return With4(uint8_t((_directionsFalling & ~7) | int(face))); }
  // The side goes into bits 3 to 5 without a mask, so it must fit in three bits. Face, falling bit
  // and bit 7 are kept.
  constexpr BlockData WithOverlay(Direction overlay) const {
    return With4(uint8_t((_directionsFalling & ~0x38) | int(overlay) << 3));
  }
  // Takes the nibble, not the size: WithHeight(7) makes Height() return 0.5. Bits above the nibble
  // are lost in the cast, so 16 would be stored as 0.
  constexpr BlockData WithHeight(int height) const { return With3(uint8_t(height << 4 | (_heightWidth & 15))); }
  // Here nothing is cut off: a width above 15 would run into the height nibble.
  constexpr BlockData WithWidth(int width) const { return With3(uint8_t((_heightWidth & 0xF0) | width)); }
  constexpr BlockData WithAdditional(uint8_t value) const {
    BlockData b = *this;
    b._additionalData = value;
    return b;
  }
  explicit BlockData(const KitloCore::MinigameBlockData& record);
  static constexpr BlockData FromBytes(const uint8_t (&bytes)[8]);

  // A blueprint cell reads as air; InnerItemId() is the kind that it stands for.
  constexpr KitloCore::ItemId ItemId() const { return KitloCore::ItemId(IsBlueprint() ? 0 : _itemId); }
  // Reads the stored id whatever the blueprint bit says. Copying a cell through ItemId() instead
  // would turn a blueprint into air.
  constexpr KitloCore::ItemId InnerItemId() const { return KitloCore::ItemId(_itemId); }
  // Changes the id byte alone: variant, size, directions and state of the former block stay in the
  // cell.
  constexpr void SetItemId(KitloCore::ItemId id) { _itemId = uint8_t(id); }

  constexpr uint8_t StateData() const { return _stateData; }
  constexpr uint8_t DecorId() const { return _decorId; }
  constexpr uint8_t HeightWidth() const { return _heightWidth; }
  constexpr uint8_t DirectionsFalling() const { return _directionsFalling; }
  constexpr uint8_t AdditionalData() const { return _additionalData; }
  constexpr uint8_t ExtraData() const { return _extraData; }
  constexpr uint8_t ContentData() const { return _contentData; }
  constexpr void SetStateData(uint8_t v) { _stateData = v; }
  constexpr void SetDecorId(uint8_t v) { _decorId = v; }
  constexpr void SetHeightWidth(uint8_t v) { _heightWidth = v; }
  constexpr void SetDirectionsFalling(uint8_t v) { _directionsFalling = v; }
  constexpr void SetAdditionalData(uint8_t v) { _additionalData = v; }
  constexpr void SetExtraData(uint8_t v) { _extraData = v; }
  constexpr void SetContentData(uint8_t v) { _contentData = v; }

  // Layout of the state byte: bit 0 blueprint, bit 1 visible, bits 4 to 7 the blueprint id. So
  // 0x53 is a visible blueprint with id 5. The three setters below keep bits 2 and 3.
  constexpr bool IsBlueprint() const { return _stateData & 1; }
  constexpr bool IsVisible() const { return _stateData & 2; }
  constexpr bool IsVisibleBlueprint() const { return (_stateData & 3) == 3; }
  constexpr bool IsInvisibleBlueprint() const { return (_stateData & 3) == 1; }
  constexpr int BlueprintId() const { return _stateData >> 4; }
  constexpr void SetIsBlueprint(bool v) { _stateData = uint8_t((_stateData & ~1) | int(v)); }
  constexpr void SetIsVisible(bool v) { _stateData = uint8_t((_stateData & ~2) | int(v) << 1); }
  // Ids run from 0 to 15; 16 would lose its only set bit in the cast and be stored as 0.
  constexpr void SetBlueprintId(int v) { _stateData = uint8_t((_stateData & 0x0F) | v << 4); }

  // Layout of this byte: bits 0 to 2 face, bits 3 to 5 overlay, bit 6 falling. So 0x4A is a
  // falling block with face 2 and overlay 1.
  constexpr Direction FaceDirection() const { return Direction(_directionsFalling & 7); }
  constexpr Direction OverlayDirection() const { return Direction(_directionsFalling >> 3 & 7); }
  constexpr bool IsFalling() const { return _directionsFalling & 0x40; }
  // Clears bit 7 together with the old face, as the other two setters of this byte do; WithFace()
  // and WithOverlay() keep that bit.
  constexpr void SetFaceDirection(Direction d) { _directionsFalling = uint8_t((_directionsFalling & 0x78) | int(d)); }
  constexpr void SetOverlayDirection(Direction d) {
    _directionsFalling = uint8_t((_directionsFalling & 0x47) | int(d) << 3);
  }
  constexpr void SetIsFalling(bool v) { _directionsFalling = uint8_t((_directionsFalling & 0x3F) | int(v) << 6); }

  // Sizes: the nibble is sixteenths of a block minus one.
  constexpr int GetHeight() const { return _heightWidth >> 4; }
  constexpr int GetWidth() const { return _heightWidth & 15; }
  // Expects what GetHeight() returns. Passing HeightRaw() would make the block 1/16 taller, and a
  // full block would wrap from 16 to 0.
  constexpr void CodeHeight(int height) { _heightWidth = uint8_t((_heightWidth & 0x0F) | height << 4); }
  constexpr void CodeWidth(int width) { _heightWidth = uint8_t((_heightWidth & 0xF0) | width); }
  constexpr int HeightRaw() const { return GetHeight() + 1; }
  constexpr int WidthRaw() const { return GetWidth() + 1; }
  // Ranges from 0.0625 to 1: a height of zero cannot be expressed.
  constexpr float Height() const { return float(HeightRaw()) * 0.0625f; }
  constexpr float Width() const { return float(WidthRaw()) * 0.0625f; }

  constexpr int RedstonePower() const { return _extraData & 15; }
  void SetRedstonePower(int value);  // above 15: out_of_range, nothing changes
  constexpr bool RedstoneActive() const { return _extraData & 0x10; }
  // Touches bit 4 only, so the power in the low nibble survives switching on and off.
  constexpr void SetRedstoneActive(bool v) { _extraData = uint8_t((_extraData & ~0x10) | int(v) << 4); }

  int Depth() const;  // of a liquid, 0 = full; 0 for everything else
  void Clear(KitloCore::ItemId id, uint8_t decorId);

  bool EqualBlockWithDecor(const BlockData& other) const;
  bool Equals(const BlockData& other) const;  // any two cells with raw id 0 are equal
  constexpr bool SameBytes(const BlockData& other) const { return Bits() == other.Bits(); }
  // Follows the byte order of the machine: on a little-endian one the id is the lowest byte.
  // FromBits() restores exactly the same cell.
  constexpr uint64_t Bits() const { return __builtin_bit_cast(uint64_t, *this); }
  static constexpr BlockData FromBits(uint64_t bits) { return __builtin_bit_cast(BlockData, bits); }
  // Not a comparison of bytes, because Equals() treats cells with raw id 0 as equal whatever else
  // they hold. Use SameBytes() where a difference in a single byte matters.
  friend bool operator==(const BlockData& a, const BlockData& b) { return a.Equals(b); }

  std::string ToString() const;
  uint8_t ReadToNetwork(int index) const;  // outside 0..7: invalid_argument
  void WriteFromNetwork(int index, uint8_t value);

  static Direction GetInverseDirection(Direction direction);
  static Direction GetDirection(Direction current, Direction face);  // world side -> block's side, as if it faced South
  // Depth 0 gives the full nibble 15; depth 1 gives 13 for water and 11 for lava. Results stay in
  // range up to depth 7 for water and 3 for lava; beyond that they are negative and do not fit the
  // height nibble.
  static constexpr int GetWaterHeightFromDepth(int depth) { return 15 - ScaleWaterHeightLevel * depth; }
  static constexpr int GetLavaHeightFromDepth(int depth) { return 15 - ScaleLavaHeightLevel * depth; }

  // Answered by the block registry; defined in blocks/.
  const Quarvo::Block& Block() const;
  const Quarvo::Block& InnerBlock() const;
  Quarvo::BlockBox GetBoundBox() const;
  Quarvo::Tile TexturePosition(Direction direction, Direction face, int additionalData) const;

 private:
  constexpr BlockData With3(uint8_t v) const {
    BlockData b = *this;
    b._heightWidth = v;
    return b;
  }
  constexpr BlockData With4(uint8_t v) const {
    BlockData b = *this;
    b._directionsFalling = v;
    return b;
  }

  // The order of declaration is the byte order that FromBytes() and Bits() expose, so moving a
  // field changes the meaning of cells already written.
  uint8_t _itemId = 0, _stateData = 0, _decorId = 0, _heightWidth = 0;
  uint8_t _directionsFalling = 0, _additionalData = 0, _extraData = 0, _contentData = 0;
};
// The bit casts to and from uint64_t need exactly this size.
static_assert(sizeof(BlockData) == 8);

constexpr BlockData BlockData::FromBytes(const uint8_t (&bytes)[8]) { return __builtin_bit_cast(BlockData, bytes); }

// Sky light in the high nibble, block light in the low one.
class LightData {
 public:
  constexpr LightData() = default;
  constexpr explicit LightData(uint8_t light) : _light(light) {}
  // Nothing is masked: a block light above 15 would leak into the sky nibble.
  constexpr LightData(int sky, int block) : _light(uint8_t(sky << 4 | block)) {}
  constexpr int BlockLight() const { return _light & 15; }
  constexpr int SkyLight() const { return _light >> 4; }
  // Masked, so that 16 becomes 0 and leaves the sky light alone.
  constexpr void SetBlockLight(int v) { _light = uint8_t((_light & 0xF0) | (v & 15)); }
  constexpr void SetSkyLight(int v) { _light = uint8_t((_light & 0x0F) | v << 4); }
  constexpr uint8_t AllLight() const { return _light; }
  constexpr void SetByte(uint8_t v) { _light = v; }
  constexpr uint8_t GetLowLight() const { return _light & 0x0F; }
  // The nibble stays in its place: a byte of 0xF0 gives 240 here, but 15 from SkyLight().
  constexpr uint8_t GetHighLight() const { return _light & 0xF0; }
  static constexpr int GetBlockLight(uint8_t light) { return light & 15; }
  static constexpr int GetSkyLight(uint8_t light) { return light >> 4; }
  friend constexpr bool operator==(LightData, LightData) = default;
  std::string ToString() const;
  static const LightData Undefined, ResetLight;

 private:
  uint8_t _light = 0;
};
static_assert(sizeof(LightData) == 1);
// Equal to a default-constructed value and to full darkness, so a comparison cannot tell the three
// apart.
inline constexpr LightData LightData::Undefined{uint8_t(0x00)};
// Sky light 15, block light 0. Both constants are defined out here because a constexpr object
// needs its class to be complete.
inline constexpr LightData LightData::ResetLight{uint8_t(0xF0)};

}  // namespace Qel::Native

namespace Qel::Quarvo {
using Native::BlockData;
using Native::LightData;
}  // namespace Qel::Quarvo
