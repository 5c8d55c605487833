// A guide: a building plan that stands in the world as ghosts and is filled block by block. It holds the turned blocks
// itself, and so needs neither the plan nor its file any more. Owned by the BlueprintManager. Main thread only.
//
// It acts in its own dimension, wherever the player is.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "blueprints/guides/IBlueprintShow.h"
#include "blueprints/model/Blueprint.h"
#include "blueprints/model/RichItemId.h"
#include "engine/base/Event.h"
#include "entities/EntityRef.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

class BlueprintData {
 public:
  enum class Cell : uint8_t { Free, Missing, Built };  // Free: no block of the plan

  BlueprintData(IServiceLocator& container, KitloCore::Guid guid, const BlueprintInfo& built);
  // From a world's record. Throws RecordError.
  BlueprintData(IServiceLocator& container, KitloCore::ByteReader& in);
  BlueprintData(const BlueprintData&) = delete;
  void Serialize(KitloCore::ByteWriter& out) const;

  KitloCore::Guid Guid;
  DimensionType DimType = DimensionType::Upper;
  Vector3i Pos, Size;  // of its box
  std::string Name, Uid;
  BlueprintDimensions Dimensions() const { return {Guid, Pos, Size}; }
  BlueprintPtr GetBlueprint();  // the plan that it was made from; null when it has gone
  bool IsLocal() const;         // one's own plan, not one of the catalogue
  std::string BpCategory();
  IBlueprintShow::Building ToShow() const;
  BlueprintPtr ToPlan();  // turned as it stands here

  // --- What is missing
  const BlockCounts& Blocks() const { return _blocks; }
  int InitialBlockCount() const { return _initialBlockCount; }
  int TotalBlockCount() const { return _totalBlockCount; }
  CountBlocksData CountBlocks() const;
  bool BuildAll = false;  // the player has finished it at once
  bool IsBought =
      false;  // likewise, and it may have cost coins: it is finished when its land is there, whenever that is

  // --- Cells. Outside its box nothing is of the plan.
  bool QueryBlueprintInRange(Vector3i worldPos) const;
  float DistanceTo(Vector3i worldPos) const;  // from its box; 0 inside
  bool QueryPos(Vector3i worldPos) const { return At(worldPos) == Cell::Missing; }
  Cell At(Vector3i worldPos) const { return QueryBlueprintInRange(worldPos) ? _cells[IndexOf(worldPos)] : Cell::Free; }
  BlockData GetBluprintBlock(Vector3i worldPos) const;  // as planned; air outside
  Vector3i PlaceOf(size_t index) const;
  const std::vector<Cell>& Cells() const { return _cells; }  // z fastest, then x, then y
  const std::vector<Vector3i>& BasementPositions() const { return _basementPositions; }
  bool IsLoaded() const;                                  // all columns of its box
  bool IsLaid() const { return _initialBlockCount > 0; }  // as ghosts; else it was bought for land that was not there

  // --- What happens in its box
  bool Use(RichItemId kind, Vector3i worldPos);            // a real block stands there; false: none of these is needed
  bool Revert(EvolvedBlocks& updated, Vector3i worldPos);  // a block has gone: its ghost comes back
  bool TryRemoveBlockAtPos(Vector3i worldPos);             // a built block is no longer part of it
  void CountAnew(EvolvedBlocks& updated);                  // others have built here

  // --- Fills of many blocks: each is waited for until the world tells of it
  void AddToWaitList(Vector3i worldPos) { _waitList.push_back(worldPos); }
  Engine::Event<const BlueprintDimensions&> RemovedFromWaitlist;  // there is none left

  // Raised by every change in its box, so that the mark knows when to look again.
  uint32_t Version = 1;
  EntityRef<> Mark;
  bool IsStale = false;       // others may have built here: it is counted anew before anything else
  bool IsCelebrated = false;  // it is finished: the show has it, or had it

 private:
  size_t IndexOf(Vector3i worldPos) const {
    const Vector3i p = worldPos - Pos;
    return size_t(p.z + Size.z * (p.x + Size.x * p.y));
  }
  void Count(RichItemId kind, int difference);
  void HideUnsupported(Vector3i worldPos, std::vector<bool>& visited, int depth);

  IServiceLocator& _container;
  Blueprint::Rotation _direction = Blueprint::Rotation::Degree0;
  std::vector<BlockData> _blueprintBlocks;  // turned; empty in records of the oldest builds
  std::vector<Cell> _cells;
  std::vector<Vector3i> _basementPositions, _waitList;
  BlockCounts _blocks;
  int32_t _initialBlockCount = 0, _totalBlockCount = 0;
  BlueprintPtr _plan;
};

}  // namespace Qel::Quarvo
