// What makes water and lava move. A cell is active while it may still spread, fall or dry up; a pass goes over all of
// them in the order in which they were reached, and that order decides where a liquid runs. Main thread, in the tick.
//
// All that a liquid is stands in its block: the depth in the height (0: a source), and where it flows in
// AdditionalData. So little is saved but blocks: before the world is left, everything that flows comes to rest. Where a
// column is away, or the clock saves, the world record keeps what is still to be looked at.
// Changes of the world are noted when they are told, and taken in on the next tick. While the world is shared, liquids
// rest; what has changed meanwhile is taken in afterwards, or when its column comes back.
#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"
#include "simulation/AfterPass.h"
#include "simulation/liquids/LiquidCells.h"

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;

QEL_ENUM(LiquidType, int32_t, None = 0, Water = 1, Lava = 2)
// A bit for each of the four sides.
QEL_ENUM(LiquidDirection, uint8_t, None = 0, South = 1, East = 2, SE = 3, North = 4, NE = 6, West = 8, SW = 9, NW = 12)

class BaseLiquid {
 public:
  struct Kind {
    LiquidType Type;
    ItemId Id, Other;
    int TickCount;  // between two passes
    int MaxDepth;   // where it ends
    int Sight;      // it runs towards a drop that is nearer than this
  };

  // Changes that wait until the liquid looks at them. No more are added while it rests: in a shared world strangers
  // could else fill the memory with them.
  static constexpr int MOST_REMEMBERED = 100'000;

  BaseLiquid(IServiceLocator& container, const Kind& kind);
  virtual ~BaseLiquid();
  BaseLiquid(const BaseLiquid&) = delete;

  void FlowProcessing(int64_t tick);  // a pass when it is due; at tick 0 always
  LiquidType CurrentLiquid() const { return _kind.Type; }
  // Cells whose column is away do not count: they go on when it comes back.
  bool IsAtRest() const { return _liquids.IsEmpty() && _news.empty(); }
  int ActiveCells() const { return _liquids.Count(); }

 protected:
  // The flow is about to write a cell: what stands there is washed away, and lava that meets water turns to stone.
  virtual void OnWrite(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock);
  void SetChunkForUpdate(const BlockDataPosition& place, BlockData oldBlock);  // to be announced after the pass
  void Drop(const BlockDataPosition& place, ItemId id, uint8_t variant);       // falls down after the pass

  IServiceLocator& Container;
  AfterPass After;

 private:
  struct Liquid {  // an active cell
    DimensionType Dimension;
    Vector3i Place;
    int Depth;
    LiquidDirection Direction;
  };
  struct News {  // a change of the world that the liquid has to look at
    DimensionType Dimension;
    Vector3i Place;
    BlockData OldBlock;
  };
  using List = Liquids::PlacedList<Liquid>;
  using NewsByColumn = std::unordered_map<Chunk2i, Liquids::PlacedList<News>>;
  using Sides = std::array<BlockData, 4>;  // -x, +x, +z, -z
  struct Registered {
    bool Success = false;
    int Depth = 0;
    LiquidDirection Direction = LiquidDirection::None;
  };
  enum class InteractionType { LavaAndWaterVerticaly, LavaAndWaterHorizontaly, LavaSourceAndWater };

  bool IsResting() const;
  bool IsWater() const { return CurrentLiquid() == LiquidType::Water; }
  bool IsCorrectLiquid(BlockData block) const { return block.ItemId() == _kind.Id; }
  int DepthOf(BlockData liquid) const { return IsWater() ? Liquids::WaterDepth(liquid) : Liquids::LavaDepth(liquid); }
  bool IsSource(BlockData block) const { return IsCorrectLiquid(block) && DepthOf(block) == 0; }
  bool IsCollider(BlockData block) const { return IsWater() ? Liquids::StopsWater(block) : Liquids::StopsLava(block); }
  BlockData LiquidBlock(int depth, LiquidDirection direction) const;
  BlockDataPosition Find(DimensionType dimension, Vector3i place) const;

  Registered AddCollectionItem(List& liquids, const BlockDataPosition& place, int depth, LiquidDirection direction);
  bool BecomesSource(const BlockDataPosition& place) const;
  void Wake(List& liquids, const BlockDataPosition& place, LiquidDirection direction);
  void AddNeighbourLiquids(List& liquids, const BlockDataPosition& place);

  void OnBlockChanged(const BlockChangedData& changes);
  void ProcessSaves();  // handles the queued block changes
  void KeepForColumnsAway(const BlockDataPosition& place, BlockData oldBlock);
  void Keep(Vector3i away, const News& news) { Remember(_kept, away, news); }
  void Remember(NewsByColumn& where, Vector3i place, const News& news);
  Liquids::PlacedList<News> Recall(NewsByColumn& where, const Chunk2i& corner);
  bool IsConcerned(const BlockDataPosition& place, BlockData oldBlock) const;
  void CheckFlow(const News& news);
  void UpdateList(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock);

  void OnTick(int64_t tick);
  void FlowProcessingInternal();
  void Flow(const Liquid& liquid, const BlockDataPosition& place);
  void Write(const BlockDataPosition& place, BlockData newBlock);
  void Announce();

  // --- LiquidSpreading.cpp: one cell of a pass
  bool SoaksUp(BlockData block) const;  // a dry sponge
  bool CanSpread(BlockData neighbour) const;
  bool IsFlowToBlock(BlockData neighbour, int newDepth) const;
  void SpreadHorizontally(const Liquid& liquid, const BlockDataPosition& place, const Sides& sides);
  uint32_t GetWaterDirections(const BlockDataPosition& start) const;
  bool IsObstacle(const Liquids::Surroundings& around, const BlockDataPosition& start, Vector3i step) const;
  void AddNewLiquid(const BlockDataPosition& place, int depth, LiquidDirection direction);
  void SpongeDryWater(const BlockDataPosition& sponge);
  bool IsSourceDriedUp(const Liquid& liquid, BlockData top, const Sides& sides) const;
  void DryUp(const Liquid& liquid, const BlockDataPosition& place);

  // --- LiquidMeeting.cpp: lava and water
  void TryInteraction(const BlockDataPosition& place, BlockData newBlock, BlockData oldBlock);
  void SpreadHorizontaly(const BlockDataPosition& place, ItemId idToFind, bool isSource);
  void ProcessInteraction(const BlockDataPosition& place, InteractionType type);

  void OnRulesChanged();
  void Miss(const BlockChangedData& changes);
  void TakeMissed(const Chunk2i& corner);
  void OnSettle(bool& isOpen);
  void OnRecord();
  void OnChunkDisposed(Chunk& chunk);
  void OnChunkRendered(Chunk& chunk);

  const Kind _kind;
  List _liquids, _next;
  Liquids::PlacedList<News> _updatedBlocks;  // of this tick
  std::vector<News> _news, _takenIn;
  std::unordered_map<Chunk2i, std::vector<Liquid>> _parked;  // their columns are away
  NewsByColumn _missed;                                      // while liquids rested
  NewsByColumn _kept;                                        // until a column beside them is back
  int _remembered = 0;                                       // entries in _missed and _kept
  Core::Subscriptions _subscriptions;
};

class WaterFlowController final : public BaseLiquid {
 public:
  static constexpr int MIN_WATER_SOURCES_AROUND = 2;  // from so many on, a cell becomes a source, too

  explicit WaterFlowController(IServiceLocator& container);

 protected:
  void OnWrite(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock) override;

 private:
  void CheckFire(const BlockDataPosition& place);  // puts out what burns around it
};

class LavaFlowController final : public BaseLiquid {
 public:
  explicit LavaFlowController(IServiceLocator& container);
};

}  // namespace Qel::Quarvo
