/*
 * Turns house pieces into bytes and back, and keeps them in Container, which comes from the base
 * class. The constructor fills it from the game's resources; Save and the Load without arguments
 * exchange it with files in the working folder. Both ways of reading go through the static Load,
 * the mirror of ToBytes, so a change to the layout in one must be made in the other.
 */
#include "tools/templates/HouseGenerator.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

constexpr const char* HOUSE_FILES = "HouseGenerator_";

std::span<const uint8_t> Plain(const Engine::Bytes& bytes) {
  return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

[[noreturn]] void FailHouse(const std::string& file, const char* what) {
  throw std::runtime_error("The template " + file + " " + what + ".");
}

}  // namespace

HouseGenerator::HouseGenerator() {
  for (int i = 0; i < SHIPPED; ++i) {
    const std::string name = std::string("HouseGenerator/") + HOUSE_FILES + std::to_string(i);
    const Engine::Bytes file = Engine::Resources::ReadFile(name + ".data");
    // An empty result counts as a missing house.
    if (file.empty()) FailHouse(name, "is missing");
    Container.push_back(Load(Plain(file)));
  }
}

void HouseGenerator::Save() const {
  for (std::size_t i = 0; i < Container.size(); ++i) {
    const std::string name = HOUSE_FILES + std::to_string(i) + ".data";
    // Opened without cutting it off: a longer file keeps its end, which readers pass over.
    std::fstream file(name, std::ios::binary | std::ios::in | std::ios::out);
    if (!file) file.open(name, std::ios::binary | std::ios::out);
    const std::vector<uint8_t> bytes = ToBytes(Container[i]);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    file.close();
    if (!file) FailHouse(name, "cannot be written");
  }
}

void HouseGenerator::Load() {
  // Pieces are gathered aside, because a throw halfway must not leave Container half replaced.
  std::vector<Data> pieces;
  for (const std::string& name : Engine::Files::List(".", std::string(HOUSE_FILES) + "*")) {
    if (!fs::is_regular_file(name)) continue;
    const auto file = Engine::Files::Read(name);
    if (!file) FailHouse(name, "cannot be read");
    pieces.push_back(Load(Plain(*file)));
  }
  Container = std::move(pieces);
}

HouseGenerator::Data HouseGenerator::Load(std::span<const uint8_t> file) {
  KitloCore::ByteReader in(file);
  // The first four bytes are passed over; ToBytes writes a zero there.
  in.Skip(sizeof(int32_t));
  Data piece;
  // Only the low byte counts: a stored 258 is read as 2.
  piece.DoorDirection = Direction(uint8_t(in.ReadLittle<int32_t>()));
  int sizes[3];
  std::size_t bytes = sizeof(BlockData);  // checked against the file's length each time, so it cannot overflow
  for (int& size : sizes) bytes *= in.CheckCount(size = in.ReadLittle<int32_t>(), bytes);
  auto cells = std::make_shared<Cells>(sizes[0], sizes[1], sizes[2]);
  for (BlockData& cell : cells->All) cell = BlockData::FromBits(in.ReadLittle<uint64_t>());
  piece.Blocks = std::move(cells);
  return piece;
}

std::vector<uint8_t> HouseGenerator::ToBytes(const Data& piece) {
  KitloCore::ByteWriter out;
  // Five 32-bit numbers, 20 bytes, come before the cells at 8 bytes each: a piece of 2 by 3 by 4
  // takes 20 + 24 * 8 = 212.
  for (int value : {0, int(piece.DoorDirection), piece.Blocks->X, piece.Blocks->Y, piece.Blocks->Z})
    out.WriteLittle(value);
  for (BlockData cell : piece.Blocks->All) out.WriteLittle(cell.Bits());
  return out.Take();
}

}  // namespace Qel::Quarvo
