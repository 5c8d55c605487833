/*
 * Collects what is built on flat land and turns it into text. Block changes reach OnBlockChanged,
 * which files them under the part that Dict names; independently of that, SaveWorld finds the
 * whole build by comparing chunks with the untouched land. Box turns either result into a grid
 * whose lowest corner is at zero. When play stops, Export prints the whole, followed by the parts
 * that have entries.
 */
#include "generation/trees/TreeSceneGenerator.h"

#include <algorithm>
#include <tuple>

#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "native/terrain/FlatLand.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

bool IsBefore(const Vector3i& a, const Vector3i& b) { return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z); }

}  // namespace

// The maps take a function pointer as their order, and a default one would be null, so each is
// given IsBefore here.
TreeSceneGenerator::TreeSceneGenerator(IServiceLocator& container)
    : _container(container), _parts{Blocks(&IsBefore), Blocks(&IsBefore), Blocks(&IsBefore)} {
  _current = this;
  _subscriptions.Add<&TreeSceneGenerator::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&TreeSceneGenerator::OnStopEvents>(container.VantorEvents()->OnStopEvents, this);
}

TreeSceneGenerator::~TreeSceneGenerator() { _current = nullptr; }

void TreeSceneGenerator::OnBlockChanged(const BlockChangedData& changes) {
  if (!Dict) return;
  Blocks& part = _parts[size_t(*Dict)];
  for (const BlockChangedDataItem& change : changes) {
    // The block is read from the world as it is now. A known position loses its entry once air is
    // there, so wood that is placed and removed again leaves nothing behind.
    const ItemId now = _container.World()->GetBlock(change.Dimension, change.WorldBlockPos).ItemId();
    const auto [known, isNew] = part.try_emplace(change.WorldBlockPos, now);
    if (isNew) continue;
    if (now == ItemId::Air)
      part.erase(known);
    else
      known->second = now;
  }
}

TreeTester::TreeBlocks TreeSceneGenerator::Box(const Blocks& blocks) {
  if (blocks.empty()) return {};
  Vector3i low = blocks.begin()->first, high = low;
  for (const auto& [place, id] : blocks) {
    low = {std::min(low.x, place.x), std::min(low.y, place.y), std::min(low.z, place.z)};
    high = {std::max(high.x, place.x), std::max(high.y, place.y), std::max(high.z, place.z)};
  }
  // Both corners belong to the box: x from 4 to 6 makes a size of 3, and 4 becomes index 0.
  const Vector3i size = high - low + Vector3i(1, 1, 1);
  TreeTester::TreeBlocks box(size.x, size.y, size.z);
  for (const auto& [place, id] : blocks) {
    const Vector3i at = place - low;
    box.At(at.x, at.y, at.z) = id;
  }
  return box;
}

std::string TreeSceneGenerator::GetBlocks(TreeSide side) const {
  const Blocks& part = GetDict(side);
  return part.empty() ? "" : TreeTester::PrintBlocksMatrix(Box(part));
}

bool TreeSceneGenerator::CheckBlockData(int y, BlockData block) {
  const ItemId ground = y == 0                     ? ItemId::Bedrock
                        : y < Native::FLAT_GROUND  ? ItemId::Dirt
                        : y == Native::FLAT_GROUND ? ItemId::Grass_Block
                                                   : ItemId::Air;
  // Grass turns to earth below what stands on it.
  const bool isGround = block.ItemId() == ground || (y == Native::FLAT_GROUND && block.ItemId() == ItemId::Dirt);
  // Ground blocks must also be plain: dirt with a decor other than 0 counts as built. For air the
  // decor does not matter.
  return isGround && (ground == ItemId::Air || block.DecorId() == 0);
}

TreeTester::TreeBlocks TreeSceneGenerator::SaveWorld() const {
  Blocks found(&IsBefore);
  if (_container.GameData()->WorldData.WorldType != WorldType::Flat) return {};
  for (const Quarvo::Chunk* column : _container.World()->GetAllChunks()) {
    if (column->WorldPos().Dimension != DimensionType::Upper) continue;
    const Vector2i corner = column->WorldPos().Pos;
    // The index holds y from bit 8 up, x in the four bits below and z in the lowest four: 1077 is
    // y = 4, x = 3, z = 5.
    for (int i = 0; i < Quarvo::Chunk::BLOCKS_COUNT; ++i)
      if (const BlockData block = column->GetBlockUnsafe(i); !CheckBlockData(i >> 8, block))
        found.emplace(Vector3i(corner.x + (i >> 4 & 15), i >> 8, corner.z + (i & 15)), block.ItemId());
  }
  return Box(found);
}

std::string TreeSceneGenerator::Draw(const TreeTester::TreeBlocks& blocks) {
  const Vector3i size = blocks.Size();
  std::string text = "{TreeKind::Standard, " + std::to_string(size.x) + ", " + std::to_string(size.y) + ", " +
                     std::to_string(size.z) + ", true,\n \"";
  // Layers go from the ground up. A space stands before the quote that ends a layer with another
  // above it, so once the literals are joined, spaces part the layers and slashes the rows of x.
  for (int y = 0; y < size.y; ++y) {
    if (y > 0) text += " \"\n \"";
    for (int x = 0; x < size.x; ++x) {
      if (x > 0) text += '/';
      for (int z = 0; z < size.z; ++z) {
        const ItemId id = blocks.At(x, y, z);
        text += id == ItemId::Wood ? 'W' : id == ItemId::Leaves ? 'L' : id == ItemId::Vines ? 'V' : '.';
      }
    }
  }
  return text + "\"},\n";
}

std::string TreeSceneGenerator::Export() const {
  const TreeTester::TreeBlocks whole = SaveWorld();
  const Vector3i size = whole.Size();
  if (size.x == 0) return "Nothing was built on the flat land.\n";
  std::string text = "[" + std::to_string(size.x) + ", " + std::to_string(size.y) + ", " + std::to_string(size.z) +
                     "]: " + TreeTester::PrintBlocksMatrix(whole) + "\n\n" + Draw(whole);
  for (const TreeSide side : KitloCore::ValuesOf<TreeSide>())
    if (!GetDict(side).empty())
      text += "\n" + KitloCore::ToString(side) + ": " + GetBlocks(side) + "\n\n" + Draw(Box(GetDict(side)));
  return text;
}

void TreeSceneGenerator::OnStopEvents() {
  if (ExportFile.empty() || _container.GameData()->WorldData.WorldType != WorldType::Flat) return;
  const std::string text = Export();
  // Logged before it is written, so the text is not lost when the file fails.
  Core::DebugQel::Log(text);
  if (!Engine::Files::WriteText(ExportFile, text))
    Core::DebugQel::LogError("The tree could not be written into " + ExportFile.string());
}

}  // namespace Qel::Quarvo
