/*
 * Keeps a reusable column's cells, height maps, chunklet bits and version in step with each other.
 * An edit enters through SetBlock(), which has WriteCell() store it, correct the maps through
 * UpdateHeights() and inform the host, and then marks the meshes that show the cell. Drawn
 * chunklets report to OnChunkletRendered(), which announces the column once. Place() and Leave()
 * bracket each stay in the world: the first resets the contents, the second drops listeners, lists
 * and cells, so that the object can stand elsewhere later.
 */
#include "world/Chunk.h"

#include <algorithm>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "world/BlockChangedData.h"
#include "world/IChunkHost.h"

namespace Qel::Quarvo {

using Native::BlockTraits;
using Native::CellIndex;
using Native::COLUMN_AREA;
using Native::PlaneIndex;

// What a handler throws ends here in the log, so the caller's next steps still run:
// OnChunkletRendered() still clears its event and informs the host.
void Tell(Engine::Event<Chunk&>& event, Chunk& chunk) {
  try {
    event.Raise(chunk);
  } catch (...) {
    Core::DebugQel::LogCaught("A reaction to the column at " + chunk.WorldPos().ToString());
  }
}

Chunk::Chunk(IChunkHost& host) : _host(host) {
  for (int i = 0; i < CHUNKLET_COUNT; ++i) {
    _chunklets[i]._chunk = this;
    _chunklets[i]._index = uint8_t(i);
  }
  // Leave() clears StateChanged but not this inner event, so the forwarding set up here lasts
  // through each reuse of the object.
  _state.ChunkStateChanged.Add(
      Engine::Delegate<ChunkStateType, ChunkStateType>::Bind<&Chunk::OnChunkStateChanged>(this));
}

Chunk::~Chunk() = default;

IWorld& Chunk::World() const { return _host.HostWorld(); }
IServiceLocator& Chunk::Container() const { return _host.Services(); }

IPlayerController* Chunk::LocalPlayer() const {
  INetworkContainer* network = Container().Network();
  return network ? network->PlayerManager().GetLocalPlayer() : nullptr;
}

void Chunk::OnChunkStateChanged(ChunkStateType previous, ChunkStateType) { StateChanged.Raise(*this, previous); }

// --- Cells

ItemId Chunk::GetBlockId(int x, int y, int z) const {
  // In 64 bits the sum cannot overflow. Only the total is checked: x = 2, y = 5, z = 16 gives 1280
  // + 32 + 16 = 1328, which is the cell x = 3, z = 0.
  int64_t index = int64_t(y) * 256 + int64_t(x) * 16 + z;
  return index >= 0 && index < BLOCKS_COUNT ? GetBlockUnsafe(int(index)).ItemId() : ItemId::Void;
}

void Chunk::SetBlock(int x, int y, int z, BlockData block, bool blockChangedRequired, bool justDirtyFlag) {
  if (!IsInRange(x, y, z)) return;
  BlockData old = WriteCell(x, y, z, block);
  if (blockChangedRequired || Traits()[old].LightLevel > Traits()[block].LightLevel)
    MarkMeshes(x, y, z, blockChangedRequired && !justDirtyFlag);
  SetIsChanged(true);
}

BlockData Chunk::WriteCell(int x, int y, int z, BlockData block) {
  ++WorldVersion;
  const int index = CellIndex(x, y, z), section = index >> 12;
  const BlockData old = GetBlockUnsafe(index);
  // Index 9507 (y = 37, x = 2, z = 3) is cell 1315 of section 2. An equal block skips only the
  // store; the flags, heights and host call below still follow.
  if (!old.SameBytes(block)) _sections.Cells[section].Writable()[index & 4095] = block;

  const uint8_t bit = uint8_t(1 << section);
  // Random ticks also visit free ground: creatures come there.
  const BlockTraits& traits = Traits()[block];
  const bool isFreeGround = traits.Has(BlockTraits::Collider) && index + COLUMN_AREA < BLOCKS_COUNT &&
                            GetBlockUnsafe(index + COLUMN_AREA).ItemId() == ItemId::Air;
  if (isFreeGround || traits.Has(BlockTraits::CanEvolve)) _maps.CanEvolve |= bit;
  // Bits are only added here. Overwriting the last lava or fire leaves its bit set, so a set bit
  // means that the chunklet may hold some.
  if (block.ItemId() == ItemId::Flowing_Lava) _hasFlowingLava |= bit;
  if (block.ItemId() == ItemId::Fire) _hasFire |= bit;

  UpdateHeights(x, y, z, block);
  _host.OnCellWritten(*this, index, old);
  return old;
}

// Needs the new block to be stored already, because the searches read the cells themselves.
void Chunk::UpdateHeights(int x, int y, int z, BlockData block) {
  const int column = PlaneIndex(x, z);
  auto isCollider = [&](int at) { return IsCollider(GetBlockUnsafe(at << 8 | column)); };
  int16_t &height = _maps.Height[column], &lowest = _maps.ReverseHeight[column], &liquid = _maps.LiquidHeight[column];
  const int before = height;
  if (isCollider(y)) {
    height = std::max<int16_t>(height, int16_t(y));
    lowest = std::min<int16_t>(lowest, int16_t(y));
  } else {
    // Losing the top or bottom collider starts a search for the next one. With colliders at 10 and
    // 60, clearing 60 brings the height down to 10; clearing 10 as well leaves -1 and 128, the
    // values of an empty column.
    if (y == height)
      while (--height >= 0 && !isCollider(height)) {
      }
    if (y == lowest)
      while (++lowest < SIZE_Y && !isCollider(lowest)) {
      }
  }
  // A full scan is needed only when a column that stood at the maximum sinks, as another may still
  // stand as high.
  if (height > _maps.MaxHeight)
    _maps.MaxHeight = height;
  else if (height < before && before == _maps.MaxHeight)
    _maps.MaxHeight = *std::max_element(_maps.Height.begin(), _maps.Height.end());

  if (Is::Liquid(block.ItemId()))
    liquid = std::max<int16_t>(liquid, int16_t(y));
  else if (y == liquid)
    while (--liquid >= 0 && !Is::Liquid(GetBlockUnsafe(liquid << 8 | column).ItemId())) {
    }
}

void Chunk::SetAllAsDirty(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    Vector3i p = change.WorldBlockPos - _worldPos.Pos;
    if (IsInRange(p)) MarkMeshes(p.x, p.y, p.z, false);
  }
}

void Chunk::MarkMeshes(int x, int y, int z, bool highPriority) {
  auto mark = [highPriority](Chunk* chunk, uint8_t bits) {
    if (!chunk) return;
    chunk->_editedMeshes |= bits;
    if (highPriority) chunk->_urgentMeshes |= bits;
    chunk->_host.OnMeshWanted(*chunk);
  };
  // A cell on a chunklet border also affects the next chunklet: y = 16 has own = 2 and gives 3,
  // chunklets 0 and 1. Side neighbours get only the bit of the cell's own height.
  const int own = 1 << (y >> 4);
  int all = own;
  if ((y & 15) == 15) all |= own << 1;  // at the top of the world uint8_t cuts this bit off
  if ((y & 15) == 0) all |= own >> 1;
  mark(this, uint8_t(all));
  if (x == 15) mark(RightNeighbor(), uint8_t(own));
  if (x == 0) mark(LeftNeighbor(), uint8_t(own));
  if (z == 15) mark(ForwardNeighbor(), uint8_t(own));
  if (z == 0) mark(BackNeighbor(), uint8_t(own));
}

ChunkSnapshot Chunk::Snapshot() const {
  return {.WorldPos = _worldPos,
          .Sections = _sections,
          .Maps = _maps,
          .Biomes = _biomes,
          .BiomeId = _biomeId,
          .HasVillage = _hasVillage,
          .Version = _version};
}

// --- Heights and biomes

int Chunk::MaximumHeightConsideringWaterLevel(int x, int z) const {
  return std::max(GetHeight(x, z), GetLiquidHeight(x, z));
}

void Chunk::SetBiomes(int x, int z, Native::BiomeId biome) {
  _biomes[PlaneIndex(x, z)] = uint8_t(_worldPos.Dimension == DimensionType::Nether ? Native::BiomeId::Hell : biome);
}

// --- Neighbours

bool Chunk::IsEdgeChunk() const { return std::ranges::find(_links, nullptr) != _links.end(); }

bool Chunk::MeAllNeigboursHaveLight() const {
  return _state.IsHasLight() &&
         std::ranges::all_of(_links, [](const Chunk* link) { return link && link->State().IsHasLight(); });
}

// --- Drawing and saving

void Chunk::AddChunkRendered(Engine::Delegate<Chunk&> handler) {
  _isMarkedAsRendered ? handler(*this) : _chunkRendered.Add(handler);
}

void Chunk::OnChunkletRendered() {
  // Without a local player nothing is counted. The test is for equality, so later redraws count
  // past the total and do not announce the column again.
  if (!LocalPlayer() || ++_renderedCount != CHUNKLET_COUNT) return;
  // Set before the event, so a handler that adds another one has it run at once instead of losing
  // it to Clear().
  _isMarkedAsRendered = true;
  Tell(_chunkRendered, *this);
  _chunkRendered.Clear();
  _host.OnChunkRendered(*this);
}

void Chunk::SetIsChanged(bool value) {
  _isChanged = value;
  if (value) _version = ++_lastVersion;
}

void Chunk::RaiseBiomeInited() {
  _maps.CanEvolve = 0xFF;
  Tell(BiomeInited, *this);
}

std::string Chunk::ToString() const {
  // The address tells which of the reused column objects it is.
  return "[Chunk: HashCode: " + std::to_string(std::hash<const Chunk*>()(this)) + " WorldPos: " + _worldPos.ToString() +
         ", IsChanged: " + (_isChanged ? "True" : "False") + ", State: " + _state.ToString() + "]";
}

// --- Coming and going

void Chunk::Place(Chunk2i worldPos) {
  _worldPos = worldPos;
  // The maps below must match this air, since UpdateHeights() corrects them only step by step.
  _sections.Cells.fill(Native::SectionCells::Uniform(BlockDatas::AirBlock));
  _sections.Light.fill(Native::SectionLight::Uniform(LightData::ResetLight));
  _maps.Height.fill(-1);
  _maps.LiquidHeight.fill(-1);
  _maps.ReverseHeight.fill(SIZE_Y);
  _maps.MaxHeight = -1;
  _maps.CanEvolve = _hasFlowingLava = _hasFire = 0;
  _biomes.fill(0);
  _biomeId = -1;
  _hasVillage = _isChanged = _isMarkedAsRendered = _isFirstMeshDone = false;
  _renderedCount = WaterHeight = BiomeInitedCounter = 0;
  _editedMeshes = _urgentMeshes = _litMeshes = _joinedMeshes = _meshesInProgress = 0;
  _light.Reset();
  ++_use;
  // Comes last because it raises StateChanged, whose handlers then find the column already reset.
  _state.OnChunkInited();
}

void Chunk::Leave() {
  _light.Reset();
  ++_use;
  _editedMeshes = _urgentMeshes = _litMeshes = _joinedMeshes = 0;
  for (Chunklet& chunklet : _chunklets) chunklet.ResetChunklet();
  _chunkRendered.Clear();
  BiomeInited.Clear();
  ChunkItems.clear();
  Entities.clear();
  RedstoneComponentPivots.clear();
  WaitingRecords = nullptr;
  _isChanged = false;
  // Whoever still holds this column object reads Void, and not blocks that are no longer there.
  _sections.Cells.fill(Native::SectionCells::Uniform(BlockDatas::VoidBlock));
  _sections.Light.fill(Native::SectionLight::Uniform(LightData::Undefined));
  // Raised while StateChanged still has its handlers, so they hear of Cached before they are
  // removed.
  _state.OnPutToPool();
  StateChanged.Clear();
}

}  // namespace Qel::Quarvo
