#include "tools/import/ConverterWorld.h"

#include <algorithm>
#include <cstring>

#include "blocks/Is.h"
#include "building/kinds/BlockRail.h"
#include "helpers/game/BlockIds.h"
#include "helpers/values/DirectionExtension.h"
#include "native/BiomeId.h"
#include "native/BlockDatas.h"
#include "native/Packer.h"
#include "native/places/Sketch.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "tools/import/BlockFactory.h"

namespace Qel::Quarvo::Converter {

using KitloCore::Direction;
using Native::SECTION_CELLS;

namespace {

constexpr int SIZE = Native::COLUMN_WIDTH, SPAWN_HEIGHT = 100;
constexpr auto PLAINS = uint8_t(Native::BiomeId::plains);

BlockData Get(const ColumnCells& cells, int x, int y, int z) {
  const int index = Native::CellIndex(x, y, z);
  return cells[size_t(index >> 12)][index & 4095];
}
void Set(ColumnCells& cells, int x, int y, int z, BlockData block) {
  const int index = Native::CellIndex(x, y, z);
  cells[size_t(index >> 12)].Writable()[index & 4095] = block;
}

// A block as the builders need it to join its neighbours: they mark stairs in their own way.
BlockData ForJoining(BlockData block) {
  constexpr uint8_t UPSIDE_DOWN = 5, JOINED_UPSIDE_DOWN = 0x10;
  if (!Is::Stairs(block.ItemId())) return block;
  return block.WithAdditional(block.AdditionalData() == UPSIDE_DOWN ? JOINED_UPSIDE_DOWN : 0);
}

bool IsMarkedDoor(BlockData block) {
  return Is::DoorType(block.ItemId()) && block.ExtraData() >= BlockFactory::DOOR_MARK;
}

// Builds a door from its lower half, which says where it looks and whether it is open; the upper one has the hinge.
void BuildDoor(ColumnCells& cells, int x, int y, int z, BlockData bottom) {
  const int data = bottom.ExtraData() - BlockFactory::DOOR_MARK;
  const BlockData top = y + 1 < Native::COLUMN_HEIGHT ? Get(cells, x, y + 1, z) : BlockData();
  const Direction face = Direction((data ^ 1) & 3);
  const int decor = (top.ExtraData() & 1 ? 0 : 2) + (data >= 4 ? 4 : 0);
  const BlockData half = BlockData(bottom.ItemId(), uint8_t(decor)).WithFace(face).WithOverlay(Anti(face)).WithWidth(6);
  Set(cells, x, y, z, half);
  if (y + 1 == Native::COLUMN_HEIGHT || !(IsMarkedDoor(top) || top.ItemId() == ItemId::Air)) return;
  BlockData upper = half;
  upper.SetDecorId(uint8_t(decor + 1));
  Set(cells, x, y + 1, z, upper);
}

}  // namespace

void ConverterWorld::SetSection(Vector2i corner, int y, std::span<const BlockData> blocks) {
  Column& column = _columns[{corner.x, corner.z}];
  if (y < 0 || y >= Native::SECTIONS) return;
  std::vector<std::byte>& packed = column.Packed[size_t(y)];
  packed.clear();
  Native::PackBlocks(blocks, packed);
  packed.shrink_to_fit();
  for (int i = 0; i < SECTION_CELLS; ++i)
    if (IsRail(blocks[size_t(i)].ItemId()))
      _rails[{corner.x + (i >> 4 & 15), y * SIZE + (i >> 8), corner.z + (i & 15)}] = blocks[size_t(i)];
}

Vector3i ConverterWorld::Middle() const {
  int64_t x = 0, z = 0;
  for (const auto& [corner, column] : _columns) x += corner.first, z += corner.second;
  const auto count = int64_t(std::max<size_t>(_columns.size(), 1));
  return {int(x / count), SPAWN_HEIGHT, int(z / count)};
}

// --- Rails

BlockData ConverterWorld::RailAt(Vector3i place) const {
  const auto rail = _rails.find({place.x, place.y, place.z});
  return rail == _rails.end() ? BlockData() : rail->second;
}

// Sets each rail once more, as if by hand, and those beside it turn to it.
void ConverterWorld::JoinRails() {
  const BlockRail::BlockReader at = [this](Vector3i place) { return RailAt(place); };
  for (auto& [place, rail] : _rails) {
    const auto [x, y, z] = place;
    const Vector3i here(x, y, z);
    rail = BlockRail::Construct(at, rail.ItemId(), rail.DecorId(), here);
    if (rail.AdditionalData() == BlockRail::NONE) rail.SetAdditionalData(BlockRail::NORTH_SOUTH);
    for (const int height : {0, -1, 1})
      for (const Direction side : All4) {
        const Vector3i next = here + ToV3i(side) + Vector3i(0, height, 0);
        const auto beside = _rails.find({next.x, next.y, next.z});
        if (beside == _rails.end() || BlockRail::ConnectNums(at, next) > 1) continue;
        const BlockData turned = BlockRail::Construct(at, beside->second.ItemId(), beside->second.DecorId(), next);
        if (turned.AdditionalData() != BlockRail::NONE) beside->second = turned;
      }
  }
}

// --- Columns

void ConverterWorld::Open(Column& column) const {
  if (column.Cells) return;
  column.Cells = std::make_unique<ColumnCells>();
  for (size_t i = 0; i < column.Packed.size(); ++i) {
    Native::SectionCells& cells = (*column.Cells)[i];
    if (column.Packed[i].empty()) {
      cells = Native::SectionCells::Uniform(BlockDatas::AirBlock);
      continue;
    }
    cells = Native::SectionCells::New();
    Native::UnpackBlocks(column.Packed[i], {cells.Writable(), size_t(SECTION_CELLS)});
  }
}

const ColumnCells* ConverterWorld::CellsAt(int x, int z) {
  const auto column = _columns.find({x, z});
  if (column == _columns.end()) return nullptr;
  Open(column->second);
  return column->second.Cells.get();
}

void ConverterWorld::Shape(const Corner& corner, ColumnCells& shaped) {
  const auto [x0, z0] = corner;
  const ColumnCells& own = *CellsAt(x0, z0);
  const ColumnCells* beside[4];  // by direction
  for (const Direction side : All4) {
    const Vector3i step = ToV3i(side);
    beside[int(side)] = CellsAt(x0 + step.x * SIZE, z0 + step.z * SIZE);
  }
  const auto next = [&](int x, int y, int z, Direction side) {
    const Vector3i step = ToV3i(side);
    x += step.x, z += step.z;
    const bool isInside = x >= 0 && x < SIZE && z >= 0 && z < SIZE;
    const ColumnCells* cells = isInside ? &own : beside[int(side)];  // beyond the land there is air
    return cells ? ForJoining(Get(*cells, x & 15, y, z & 15)) : BlockDatas::AirBlock;
  };
  for (int i = 0; i < Native::COLUMN_CELLS; ++i) {
    const Native::SectionCells& section = own[size_t(i >> 12)];
    const BlockData block = section[i & 4095];
    if (block.ItemId() == ItemId::Air || block.ItemId() == ItemId::Stone) continue;
    const int x = i >> 4 & 15, y = i >> 8, z = i & 15;
    const Vector3i place(x0 + x, y, z0 + z);
    if (Native::TakesShape(block.ItemId()))
      Set(shaped, x, y, z,
          Native::Joined(ForJoining(block), {next(x, y, z, Direction::South), next(x, y, z, Direction::East),
                                             next(x, y, z, Direction::North), next(x, y, z, Direction::West)}));
    else if (IsRail(block.ItemId()))
      Set(shaped, x, y, z, RailAt(place));
    else if (block.ItemId() == ItemId::Lily_Pad)
      Set(shaped, x, y, z, BlockDatas::BlockLilyPad.WithFace(GetLiliPadDirection(place + Vector3i::Up)));
    else if (IsMarkedDoor(block) && IsMarkedDoor(Get(shaped, x, y, z)))  // upper halves have lost their mark by now
      BuildDoor(shaped, x, y, z, block);
  }
}

void ConverterWorld::Finish(const std::function<bool(const Chunk2i&, NewColumn)>& take) {
  JoinRails();
  for (auto next = _columns.begin(), behind = next; next != _columns.end(); ++next) {
    const Corner corner = next->first;
    for (; behind->first.first < corner.first - SIZE; ++behind) behind->second.Cells.reset();
    Open(next->second);
    NewColumn column;
    column.Cells = *next->second.Cells;
    Shape(corner, column.Cells);
    column.BiomeId = PLAINS;
    column.Biomes.fill(PLAINS);
    SafeChunkSerializer::Complete(column, std::make_unique<LivingRecords>());
    if (!take({corner.first, corner.second, DimensionType::Upper}, std::move(column))) return;
  }
}

}  // namespace Qel::Quarvo::Converter
