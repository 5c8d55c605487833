// The loaded world: its columns, its blocks, and the news about them. Main thread only, unless marked.
//
// Most operations come twice. The form with a dimension is for whatever outlives the moment; the form without it means
// "where the player is now" and is for player, input and screen code. Before there is a player it finds nothing.
//
// The road of a column:
//  1. The generator (IGenerator) decides which columns are wanted and brings a NewColumn from a worker.
//  2. InstallColumn() places it: it is Filled, linked, and its records are registered.
//  3. It is lit once each of its eight neighbours is Filled or not wanted, on a worker; then it HasLight.
//  4. Its chunklets ask for meshes; the first time only when the wanted neighbours are lit too.
//  5. UnloadColumn() takes it away late in the frame. Changed ones leave their snapshot with the save manager.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "core/jobs/Action.h"
#include "core/signals/Signal.h"
#include "engine/base/Event.h"
#include "engine/frame/Hold.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "world/BlockChangedData.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class Chunk;
class EvolvedBlocks;
struct AABBRaycastResult;
struct NewColumn;

class IWorld {
 public:
  virtual ~IWorld() = default;

  virtual void Init() = 0;  // once, when all services of the game phase before it exist
  virtual void OnGameQuit() = 0;

  static constexpr auto NO_DIMENSION = DimensionType(-1);  // nothing is ever loaded there
  virtual DimensionType CurrentDimension() const = 0;      // of the local player, or NO_DIMENSION

  // --- Columns. Corners are multiples of 16. Null: not loaded.
  virtual Chunk* GetChunk(const Chunk2i& corner) const = 0;
  Chunk* GetChunk(int x, int z, DimensionType dimension) const { return GetChunk(Chunk2i(x, z, dimension)); }
  Chunk* GetChunk(Vector2i corner) const { return GetChunk(Chunk2i(corner, CurrentDimension())); }
  Chunk* GetChunk(DimensionType dimension, Vector3i block) const {
    return GetChunk(Chunk2i(block.x & ~15, block.z & ~15, dimension));
  }
  Chunk* GetChunk(Vector3i block) const { return GetChunk(CurrentDimension(), block); }
  virtual std::span<Chunk* const> GetAllChunks() const = 0;  // good until a column comes or goes
  std::vector<Chunk2i> GetAllChunksPos() const;
  int GetAllChunksCount() const { return int(GetAllChunks().size()); }

  // --- The road of a column; called by the generator in Slot::Jobs.
  // Null when the place is taken or cells are missing; the column is then dropped.
  virtual Chunk* InstallColumn(const Chunk2i& corner, NewColumn&& column) = 0;
  virtual void UnloadColumn(const Chunk2i& corner) = 0;  // late in the frame
  // IGenerator::IsWanted() may answer differently now: the player's column or the range changed, or a request failed.
  virtual void OnWantedChanged() = 0;
  // Unloads all columns at once, or with a place only those too far from it for the local player. Returns their number.
  virtual int DestroyAllChunk(std::optional<Chunk2i> playerPos = {}) = 0;

  // --- The start area
  virtual void WorldRendered() = 0;  // enough of it is drawn, or nothing more will come
  virtual bool IsWorldBuilded() const = 0;
  virtual void SetIsWorldBuilded(bool value) = 0;  // fires WorldBuilded or WorldDestroyed each time
  Core::BufferedSignal WorldBuilded;               // subscribe last in your Init: it may call at once
  Core::Signal<> WorldDestroyed;
  Engine::Event<Chunk&> OnChunkRenderer;      // a column is drawn whole
  Engine::Event<Chunk&> ChunkLeaving;         // before a column is unloaded and saved: blocks that move arrive now
  Engine::Event<Chunk&> ChunkDisposed;        // a column is about to leave, with everything still in it
  Engine::Event<Chunk&> BiomeInited;          // a new column is populated
  Engine::Event<Chunk&, Vector3i> BuildSign;  // never raised by the world itself

  // --- Reading. Void outside the loaded world, below and above it.
  virtual BlockData GetBlock(DimensionType dimension, Vector3i worldPos) const = 0;
  BlockData GetBlock(Vector3i worldPos) const { return GetBlock(CurrentDimension(), worldPos); }
  BlockData GetBlockData(DimensionType dimension, Vector3i worldPos) const { return GetBlock(dimension, worldPos); }
  BlockData GetBlockData(Vector3i worldPos) const { return GetBlock(worldPos); }
  // Relative to a column: reads at most one column further on each axis.
  virtual BlockData GetBlockData(const Chunk& chunk, Vector3i localPos) const = 0;

  // A place with its column; without a loaded one the empty position, or with `fillPositions` only its coordinates.
  virtual BlockDataPosition GetBlockDataPosition(DimensionType dimension, Vector3i worldPos,
                                                 bool fillPositions = false) const = 0;
  BlockDataPosition GetBlockDataPosition(Vector3i worldPos, bool fillPositions = false) const {
    return GetBlockDataPosition(CurrentDimension(), worldPos, fillPositions);
  }
  virtual BlockDataPosition GetBlockDataPosition(Chunk* chunk, Vector3i localPos) const = 0;  // any distance

  // The neighbours at +x, -x, -z, +z
  std::array<BlockDataPosition, 4> GetBlocksAroundCurrent(DimensionType dimension, Vector3i worldPos) const;
  std::array<BlockDataPosition, 4> GetBlocksAroundCurrent(Vector3i worldPos) const {
    return GetBlocksAroundCurrent(CurrentDimension(), worldPos);
  }
  // The four blocks beside a place, and those at +y, -y
  std::array<BlockDataPosition, 6> GetBlocksAroundCurrentIncludingY(DimensionType dimension, Vector3i worldPos) const;
  std::array<BlockDataPosition, 6> GetBlocksAroundCurrentIncludingY(Vector3i worldPos) const {
    return GetBlocksAroundCurrentIncludingY(CurrentDimension(), worldPos);
  }
  // The loaded blocks of a box around a place, without the place itself.
  void GetNeighborsBlocksAroundCurrent(std::vector<BlockDataPosition>& blocks, DimensionType dimension,
                                       Vector3i worldPos, Vector3i radiusCount) const;
  void GetNeighborsBlocksAroundCurrent(std::vector<BlockDataPosition>& blocks, Vector3i worldPos,
                                       Vector3i radiusCount) const {
    GetNeighborsBlocksAroundCurrent(blocks, CurrentDimension(), worldPos, radiusCount);
  }

  ItemId GetBlockId(const AABBRaycastResult& hit) const;  // Air when nothing was hit
  // The place of the block hit, or the free one in front of the face.
  Vector3i GetWorldBlockPos(const AABBRaycastResult& hit, bool adjacent) const;
  // One coordinate of a hit. Blocks are centred on whole numbers; a point on the face between two belongs to neither,
  // and is moved into the block hit, or into the one in front of it.
  static float MoveWithinBlock(float pos, float norm, bool adjacent);

  // --- Writing single blocks; tells nobody. Where nothing is loaded, nothing happens.
  virtual void SetBlock(DimensionType dimension, Vector3i worldPos, BlockData block, bool player,
                        bool justDirtyFlag = false) = 0;
  void SetBlock(Vector3i worldPos, BlockData block, bool player, bool justDirtyFlag = false) {
    SetBlock(CurrentDimension(), worldPos, block, player, justDirtyFlag);
  }

  // --- Writing many; see EvolvedBlocks.
  static void AddUpdatedBlock(EvolvedBlocks& updated, Chunk& chunk, Vector3i worldPos, BlockData oldData,
                              BlockData newData);
  static void AddUpdatedBlock(EvolvedBlocks& updated, std::span<const BlockDataPosition> positions, BlockData oldData,
                              BlockData newData);
  static void AddUpdatedBlock(EvolvedBlocks& updated, const BlockChangedData& changes);
  // By place; where nothing is loaded, nothing is added. Without `oldData`: the block there now.
  void AddUpdatedBlock(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos, BlockData oldData,
                       BlockData newData) const;
  void AddUpdatedBlock(EvolvedBlocks& updated, Vector3i worldPos, BlockData oldData, BlockData newData) const {
    AddUpdatedBlock(updated, CurrentDimension(), worldPos, oldData, newData);
  }
  void AddUpdatedBlock(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos, BlockData newData) const {
    AddUpdatedBlock(updated, dimension, worldPos, GetBlockData(dimension, worldPos), newData);
  }
  void AddUpdatedBlock(EvolvedBlocks& updated, Vector3i worldPos, BlockData newData) const {
    AddUpdatedBlock(updated, CurrentDimension(), worldPos, newData);
  }
  void AddDestroyedBlock(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos) const;
  void AddDestroyedBlock(EvolvedBlocks& updated, Vector3i worldPos) const {
    AddDestroyedBlock(updated, CurrentDimension(), worldPos);
  }
  // Writes a batch. False when there is nothing to apply. `consider`: the changes count in the world's statistics.
  virtual bool UpdateBlockWithRender(const EvolvedBlocks& updated, bool raiseEvent, bool consider) = 0;
  virtual bool RaiseUpdatedBlockEvents(const EvolvedBlocks& updated) = 0;  // for a batch that is written already
  virtual void SetAllAsDirty(const EvolvedBlocks& updated) = 0;            // new meshes, nothing else
  void Apply(const BlockChangedData& changes);                             // writes and announces

  // --- Changes. Handlers run in Slot::Changes, in the order of the calls below; what they change is announced in
  // further rounds of the same step. Changes of a column that has left are dropped. Peers are told at once.
  Core::Signal<const BlockChangedData&> BlockChanged;
  Core::Signal<const BlockChangedData&> LiquidBlockChanged;  // made by flowing liquids
  virtual void RiseOnBlockChanged(const BlockChangedData& changes, bool considered, bool sendToNetwork) = 0;
  virtual void RiseOnLiquidBlockChanged(const BlockChangedData& changes) = 0;  // needs GameRules::LiquidsFlow
  virtual void RunChanges() = 0;                           // Slot::Changes: announces, lights, asks for meshes
  virtual void RunLate() = 0;                              // late in the frame: flushes mesh requests, unloads, saves
  virtual bool IsSettled() const = 0;                      // no change, light, mesh or unloading is pending
  Engine::Event<const BlockChangedData&> WorldChangeSent;  // what peers must hear; raised inside RiseOnBlockChanged
  // The changes that peers made in a column before it was loaded here, the last one of each cell.
  Engine::Event<const BlockChangedData&> ChangedWhileAway;

  // --- Questions and actions
  bool IsPositionCorrect(DimensionType dimension, Vector3i pos);  // an entity may stand in this block
  bool IsPositionCorrect(Vector3i pos) { return IsPositionCorrect(CurrentDimension(), pos); }
  // Finds a place where an entity may stand. False: it is the next free block above.
  bool CorrectPosition(DimensionType dimension, Vector3i pos, Vector3i& correctedPos);
  bool CorrectPosition(Vector3i pos, Vector3i& correctedPos) {
    return CorrectPosition(CurrentDimension(), pos, correctedPos);
  }
  virtual bool CanChangeBlock(DimensionType dimension, Vector3i worldPos) = 0;  // shared games protect spawn areas
  bool CanChangeBlock(Vector3i worldPos) { return CanChangeBlock(CurrentDimension(), worldPos); }

  // The load of a pressure plate has changed: gives its sound and its signal. 0: the plate is free.
  virtual void PressPressurePlate(DimensionType dimension, Vector3i worldPos, uint8_t activationPower) = 0;

  // --- Random block ticks
  virtual void TurnOffEvolution() = 0;  // for good
  virtual bool IsEvolutionDisabled() const = 0;

  // --- Saving
  // Raised before every round, whoever asked for it. Things that no save holds, because they move or lie in a slot of a
  // screen, go back to where they are saved.
  Engine::Event<> PreSaveHook;
  // Raised after that, except in rounds by the clock: liquids come to rest. Handlers that changed something set true.
  Engine::Event<bool&> SettleHook;
  // Raised after all of that, once in every round: for what is written into the record of the world.
  Engine::Event<> RecordHook;
  // Saves everything. The call returns when the snapshot has been taken. `onComplete` follows when it is on disk.
  virtual void SaveWorld(Core::Action onComplete, bool showLoadingScreen = false) = 0;
  // Rounds by the clock wait while somebody holds them back, so that the player does not see things jump: at most 2 s
  // for moving blocks, and a minute for filled slots. Other rounds never wait.
  enum class SaveHold : uint8_t { FilledSlot, MovingBlocks };
  [[nodiscard]] virtual Engine::Hold HoldTimedSaves(SaveHold why) = 0;
  virtual bool HasFilledSlots() const = 0;   // items in the slots of an open station, which saves leave out
  virtual void SaveSoon() = 0;               // in this frame's Slot::Late, but at most once a second
  virtual bool WasWorldBuilded() const = 0;  // ever: from then on the world and its player can be saved
};

}  // namespace Qel::Quarvo
