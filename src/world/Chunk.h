// One column of the world: 16 x 128 x 16 cells, their light, heights and biomes, and how far the column has come.
//
// The world owns all of them and uses them again: a Chunk& is good until the end of the frame, later it may stand
// elsewhere. Keep a Chunk2i and ask the world. Main thread only; workers get a Snapshot(), which costs some 2 KB.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BiomeId.h"
#include "native/BlockDatas.h"
#include "native/Heights.h"
#include "native/Section.h"
#include "world/ChunkState.h"
#include "world/Chunklet.h"

namespace Qel::Quarvo {

class BlockChangedData;
class DropableItem;
class Entity;
class IChunkHost;
class IPlayerController;
class IServiceLocator;
class IWorld;
struct ColumnRecords;

// The contents of a column at one moment; any thread, for as long as it is wanted.
struct ChunkSnapshot {
  Chunk2i WorldPos;
  Native::ColumnSections Sections;
  Native::ColumnMaps Maps;
  std::array<uint8_t, Native::COLUMN_AREA> Biomes{};
  int BiomeId = -1;
  bool HasVillage = false;
  uint32_t Version = 0;  // of the column's contents; see Chunk::Version()
};

// The state of a column's light; see world/light/WorldLight.h, which does the work.
class LightProcessor5 {
 public:
  // Light is settled: it fits the cells as they are now. Ask before you trust it.
  bool IsReady() const { return _isLit && !_pendingEdits && !_isWanted && !_isRunning; }

 private:
  friend class Chunk;
  friend class WorldLight;

  void Reset() {  // for another column; makes running light jobs out of date
    const uint32_t edits = _edits + 1;
    *this = {};
    _edits = edits;
  }

  uint32_t _edits = 0;         // raised by each write; tells whether a result still fits
  uint32_t _pendingEdits = 0;  // written since the last flood
  bool _isLit = false;
  bool _isWanted = false;   // first light is to be made, or made again
  bool _isUrgent = false;   // because of an edit: it does not wait for neighbours to come
  bool _isRunning = false;  // it is being made
  uint8_t _drops = 0;       // results in a row that were dropped because of edits
};

class Chunk {
 public:
  static constexpr int SIZE_X = 16, SIZE_Y = 128, SIZE_Z = 16;
  static constexpr uint8_t SIZE_X_BITS = 4, SIZE_Y_BITS = 7, SIZE_Z_BITS = 4, SIZE_XZ_BITS = 8;
  static constexpr int BLOCKS_COUNT = Native::COLUMN_CELLS, CHUNKLET_COUNT = Native::SECTIONS;

  class UpdateBuffer;  // world/UpdateBuffer.h

  explicit Chunk(IChunkHost& host);
  ~Chunk();
  Chunk(const Chunk&) = delete;

  const Chunk2i& WorldPos() const { return _worldPos; }
  ChunkStateMachine& State() { return _state; }
  const ChunkStateMachine& State() const { return _state; }
  IWorld& World() const;
  IServiceLocator& Container() const;
  IPlayerController* LocalPlayer() const;  // null while there is none

  // --- Cells. Positions are local; a cell's index is y * 256 + x * 16 + z.
  static constexpr bool IsInRange(int x, int y, int z) { return Native::InColumn(x, y, z); }
  static constexpr bool IsInRange(Vector3i p) { return IsInRange(p.x, p.y, p.z); }

  // Outside the column: Void.
  BlockData GetBlock(int x, int y, int z) const {
    return IsInRange(x, y, z) ? GetBlockUnsafe(Native::CellIndex(x, y, z)) : BlockDatas::VoidBlock;
  }
  BlockData GetBlock(Vector3i p) const { return GetBlock(p.x, p.y, p.z); }
  BlockData GetBlockUnsafe(int index) const { return _sections.Cell(index); }
  ItemId GetBlockId(int x, int y, int z) const;  // x and z are not checked on their own: 16 reads the cell above
  ItemId GetBlockId(Vector3i p) const { return GetBlockId(p.x, p.y, p.z); }

  // Writes one cell, outside the column none. Light always follows; a new mesh is made when `blockChangedRequired`, or
  // when the cell gives less light than before. `justDirtyFlag`: the mesh may wait for more urgent ones. Tells nobody
  // about the change: see IWorld::RiseOnBlockChanged.
  void SetBlock(int x, int y, int z, BlockData block, bool blockChangedRequired, bool justDirtyFlag = false);
  void SetBlock(Vector3i p, BlockData block, bool blockChangedRequired, bool justDirtyFlag = false) {
    SetBlock(p.x, p.y, p.z, block, blockChangedRequired, justDirtyFlag);
  }
  void SetAllAsDirty(const BlockChangedData& changes);  // new meshes around these cells, nothing else

  const Native::ColumnSections& Sections() const { return _sections; }
  ChunkSnapshot Snapshot() const;

  // --- Heights by column, -1 where there is none.
  int GetHeight(int x, int z) const { return _maps.Height[Native::PlaneIndex(x, z)]; }  // highest collider
  int GetReverseHeight(int x, int z) const { return _maps.ReverseHeight[Native::PlaneIndex(x, z)]; }  // lowest, or 128
  int GetLiquidHeight(int x, int z) const { return _maps.LiquidHeight[Native::PlaneIndex(x, z)]; }
  int MaximumHeightConsideringWaterLevel(int x, int z) const;
  int GetMaxHeight() const { return _maps.MaxHeight; }

  // --- Biomes
  Native::BiomeId GetBiome(int x, int z) const { return Native::BiomeId(_biomes[Native::PlaneIndex(x, z)]); }
  void SetBiomes(int x, int z, Native::BiomeId biome);  // the second dimension knows only one
  std::span<const uint8_t, Native::COLUMN_AREA> Biomes() const { return _biomes; }
  Native::BiomeId BiomeId() const { return Native::BiomeId(_biomeId); }                   // the most frequent one
  int HasVillage() const { return _hasVillage ? 1 : BiomeInitedCounter == 15 ? 0 : -1; }  // -1: not known yet

  // --- Light
  LightData GetLightData(int index) const { return _sections.LightAt(index); }
  LightData GetLightData(int x, int y, int z) const { return GetLightData(Native::CellIndex(x, y, z)); }
  LightData GetLightData(Vector3i p) const { return GetLightData(p.x, p.y, p.z); }
  int GetSkyLight(int index) const { return GetLightData(index).SkyLight(); }
  int GetBlockLight(int index) const { return GetLightData(index).BlockLight(); }
  const LightProcessor5& LightProcessor() const { return _light; }

  // --- Neighbours in the same dimension; null while not loaded.
  Chunk* LeftNeighbor() const { return _links[0]; }                   // -x
  Chunk* RightNeighbor() const { return _links[1]; }                  // +x
  Chunk* ForwardNeighbor() const { return _links[2]; }                // +z
  Chunk* BackNeighbor() const { return _links[3]; }                   // -z
  Chunk* ForwardLeftNeighbor() const { return _links[4]; }            // -x +z
  Chunk* ForwardRightNeighbor() const { return _links[5]; }           // +x +z
  Chunk* BackLeftNeighbor() const { return _links[6]; }               // -x -z
  Chunk* BackRightNeighbor() const { return _links[7]; }              // +x -z
  std::span<Chunk* const, 8> GetNeighbors() const { return _links; }  // in this order, with gaps
  static constexpr Vector2i LINK_STEPS[8] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}, {-1, 1}, {1, 1}, {-1, -1}, {1, -1}};
  Chunk2i NeighborPos(int i) const { return {_worldPos.Pos + LINK_STEPS[i] * SIZE_X, _worldPos.Dimension}; }
  bool IsEdgeChunk() const;  // some neighbour is missing
  bool MeAllNeigboursHaveLight() const;

  // --- Chunklets and meshes
  Chunklet& GetChunklet(int y) { return _chunklets[y >> 4]; }
  std::array<Chunklet, CHUNKLET_COUNT>& Chunklets() { return _chunklets; }
  bool IsRendered() const { return _renderedCount > 7; }
  bool MarkedAsRendered() const { return _isMarkedAsRendered; }
  void AddChunkRendered(Engine::Delegate<Chunk&> handler);  // once, when the column is drawn whole; at once if it is
  void RemoveChunkRendered(Engine::Delegate<Chunk&> handler) { _chunkRendered.Remove(handler); }

  // --- Saving
  bool IsChanged() const { return _isChanged; }  // since the last save
  void SetIsChanged(bool value);
  // The column is fresh from the terrain, with nobody in it: it can be made again.
  bool IsUntouchedLand() const { return _landVersion && _version == _landVersion && IsEmpty(); }
  bool MustBeSaved() const {
    return _state.CanBeSaved() && (_isChanged || !IsEmpty());
  }  // creatures never rest, and things grow old
  void MarkAsChanged(bool priority) {
    if (priority) SetIsChanged(true);
  }
  // The version of the column's contents. It changes with every change that a save must keep: a save that took version
  // n makes the column clean only while it is still at n. No two changes anywhere have the same.
  uint32_t Version() const { return _version; }
  static uint32_t LastVersion() { return _lastVersion; }  // of all columns: the same while nothing changes anywhere

  bool IsEmpty() const { return Entities.empty() && ChunkItems.empty(); }

  // --- What lives in the column. Things leave these lists before they die.
  std::vector<DropableItem*> ChunkItems;
  std::vector<Quarvo::Entity*> Entities;
  std::vector<Vector3i> RedstoneComponentPivots;
  std::shared_ptr<const ColumnRecords> WaitingRecords;  // records that could not be loaded yet; saved again unchanged

  static inline bool ShowPartiallyGeneratedChunks = false;  // a developer's switch: light waits for no neighbours
  int BiomeInitedCounter = 0;                               // 15: populated, with its surroundings
  int WaterHeight = 0;                                      // only saved and loaded
  Engine::Event<Chunk&> BiomeInited;
  Engine::Event<Chunk&, ChunkStateType> StateChanged;  // with the previous state
  void RaiseBiomeInited();

  // Raised by every write to any column. Whoever keeps a result can see by it that the result is old.
  static inline int32_t WorldVersion = 0;

  // --- Random places near `pos` for creatures; see world/query/ChunkSearch.cpp.
  bool FindPositionWithoutWater(Vector3i origin, Vector3i& pos);
  bool GetNearRandomPosition(Vector3i pos, float maxDist, float minDist, Vector3i& newPos);
  bool GetRandomWaterNearPosition(Vector3i pos, float maxDist, float minDist, Vector3i& newPos);
  int GetBotWaterY(Vector3i pos) const;
  int GetTopWaterY(Vector3i pos) const;
  Chunk* GetNeighbourChunk(Vector2i worldPos);  // the column around this one, or itself, that holds a place

  std::string ToString() const;

 private:
  friend class Chunklet;
  friend class MeshRequests;
  friend class World;
  friend class WorldLight;

  void Place(Chunk2i worldPos);  // resets everything that belonged to the former place
  void Leave();
  BlockData WriteCell(int x, int y, int z, BlockData block);  // with heights, flags and light; returns the old one
  void UpdateHeights(int x, int y, int z, BlockData block);
  void MarkMeshes(int x, int y, int z, bool highPriority);  // of all chunklets that show a part of this cell
  void OnChunkletRendered();
  void OnChunkStateChanged(ChunkStateType previous, ChunkStateType current);

  IChunkHost& _host;
  Chunk2i _worldPos;
  Native::ColumnSections _sections;
  Native::ColumnMaps _maps;
  std::array<Chunk*, 8> _links{};
  ChunkStateMachine _state;
  LightProcessor5 _light;

  // One bit for each chunklet.
  uint8_t _hasFlowingLava = 0, _hasFire = 0;
  uint8_t _editedMeshes = 0, _urgentMeshes = 0;  // wanted because of edits; which of them are urgent
  uint8_t _litMeshes = 0;                        // wanted because light changed
  uint8_t _joinedMeshes = 0;                     // wanted because a neighbour came; can wait for others to come
  uint8_t _meshesInProgress = 0;
  bool _isMeshQueued = false, _isFirstMeshDone = false;

  bool _isChanged = false, _isMarkedAsRendered = false, _hasVillage = false;
  int _renderedCount = 0;
  int _biomeId = -1;
  uint32_t _version = 0, _landVersion = 0;  // _landVersion: as generated; 0: read from a save
  static inline uint32_t _lastVersion = 0;
  uint32_t _use = 0;  // changes whenever this object stands for another column
  Engine::Event<Chunk&> _chunkRendered;
  std::array<uint8_t, Native::COLUMN_AREA> _biomes{};
  std::array<Chunklet, CHUNKLET_COUNT> _chunklets;
};

inline bool IsStable(const Chunk* chunk) { return chunk && chunk->State().IsStable(); }

}  // namespace Qel::Quarvo
