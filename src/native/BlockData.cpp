/*
 * Reads and changes a block's eight bytes, either field by field or as one 64-bit number. Records,
 * the network and the comparison use the number, so the layout of the fields matters to them all.
 * Two helpers turn directions, and light values can be written as text.
 */
#include "native/BlockData.h"

#include <bit>
#include <stdexcept>

#include "kitlo/messages/MinigameRecords.h"

namespace Qel::Native {

using KitloCore::ItemId;

BlockData::BlockData(const KitloCore::MinigameBlockData& record)
    : BlockData(FromBits(std::bit_cast<uint64_t>(record))) {}

void BlockData::SetRedstonePower(int value) {
  if (value < 0 || value > 15) throw std::out_of_range("redstone power setter: value");
  // Only the low four bits are replaced: 0xA3 with a power of 12 becomes 0xAC.
  _extraData = uint8_t((_extraData & 0xF0) | value);
}

int BlockData::Depth() const {
  // The raw height counts against the depth: a raw 6 gives 4 - 1 = 3 for lava and 8 - 3 = 5 for
  // water.
  if (ItemId() == ItemId::Flowing_Lava) return 4 - (HeightRaw() >> 2);
  if (ItemId() == ItemId::Flowing_Water) return 8 - (HeightRaw() >> 1);
  return 0;
}

void BlockData::Clear(KitloCore::ItemId id, uint8_t decorId) {
  BlockData fresh(id, decorId);
  // The state byte and the falling flag survive; the rest starts anew from the id and the decor.
  fresh._stateData = _stateData;
  fresh.SetIsFalling(IsFalling());
  *this = fresh;
}

bool BlockData::EqualBlockWithDecor(const BlockData& other) const {
  return ItemId() == other.ItemId() && _decorId == other._decorId;
}

bool BlockData::Equals(const BlockData& other) const {
  constexpr uint64_t ID = 0xFF;  // the first byte
  // If the first byte is zero in both, they are equal whatever the other seven hold.
  if (((Bits() | other.Bits()) & ID) == 0) return true;
  return ItemId() == other.ItemId() && ((Bits() ^ other.Bits()) & ~ID) == 0;
}

std::string BlockData::ToString() const {
  return "ItemId: " + KitloCore::ToString(ItemId()) + " DecorId: " + std::to_string(_decorId) +
         " IsBlueprint: " + (IsBlueprint() ? "True" : "False");
}

uint8_t BlockData::ReadToNetwork(int index) const {
  if (index < 0 || index > 7) throw std::invalid_argument("Invalid index for BlockData: index");
  // Index 2, for example, gives bits 16 to 23.
  return uint8_t(Bits() >> index * 8);
}

void BlockData::WriteFromNetwork(int index, uint8_t value) {
  // A wrong index is ignored here, whereas ReadToNetwork throws.
  if (index < 0 || index > 7) return;
  *this = FromBits((Bits() & ~(uint64_t(0xFF) << index * 8)) | uint64_t(value) << index * 8);
}

Direction BlockData::GetInverseDirection(Direction direction) {
  // Swaps 0 with 2 and 1 with 3, so opposite sides must stay two numbers apart. Whatever lies
  // beyond West gives Default.
  return direction <= Direction::West ? Direction(int(direction) ^ 2) : Direction::Default;
}

Direction BlockData::GetDirection(Direction current, Direction face) {
  // The side whose picture is seen on a side of the world, as if the block faced South. By face, then by that side.
  static constexpr char TABLE[8][9] = {"SENWUDdn", "WSENUDnn", "NWSEUDnn", "ENWSUDnn",
                                       "DEUWSNnn", "UEDWNSnn", "nnnnnndn", "nnnnnndn"};
  // The masks keep both indices within 0 to 7. Face 1 and side 0 pick the W of the second row,
  // thus West.
  switch (TABLE[int(face) & 7][int(current) & 7]) {
    case 'S':
      return Direction::South;
    case 'E':
      return Direction::East;
    case 'N':
      return Direction::North;
    case 'W':
      return Direction::West;
    case 'U':
      return Direction::Up;
    case 'D':
      return Direction::Down;
    case 'd':
      return Direction::Default;
    default:
      return Direction::None;
  }
}

std::string LightData::ToString() const { return std::to_string(GetLowLight()) + "-" + std::to_string(GetHighLight()); }

}  // namespace Qel::Native
