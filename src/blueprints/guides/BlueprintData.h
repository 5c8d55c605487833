// A guide: a building plan that stands in the world as ghost blocks, which the player replaces one by one with real
// ones. It keeps a copy of the turned blocks, so the plan and its file may be deleted. Owned by the BlueprintManager.
// Main thread only.
//
// A guide works in its own dimension, wherever the player is.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "blueprints/guides/IBlueprintShow.h"
#include "blueprints/model/Blueprint.h"
#include "blueprints/model/RichItemId.h"
#include "core/jobs/IThreadTask.h"
#include "engine/base/Event.h"
#include "entities/EntityRef.h"

namespace Qel::Quarvo {

class BlueprintBatch;
class EvolvedBlocks;

class BlueprintData {
 public:
  enum class Cell : uint8_t { Free, Missing, Built };  // Free: the plan has no block there

  BlueprintData(IServiceLocator& container, KitloCore::Guid guid, const BlueprintInfo& built);
  // From a world's record. Throws RecordError.
  BlueprintData(IServiceLocator& container, KitloCore::ByteReader& in);
  BlueprintData(const BlueprintData&) = delete;
  ~BlueprintData();
  void Serialize(KitloCore::ByteWriter& out) const;
  size_t GetSerializedSize() const;  // bytes of the record, if its blocks were not packed

  KitloCore::Guid Guid;
  DimensionType DimType = DimensionType::Upper;
  Vector3i Pos, Size;  // lowest corner and size of the guide's box
  std::string Name, Uid;
  BlueprintDimensions Dimensions() const { return {Guid, Pos, Size}; }
  BlueprintPtr GetBlueprint();  // the original plan; null when it was deleted
  void SeekBlueprint();         // if its file is gone, has a worker look for a plan of the same name
  bool IsLocal() const;         // the player's own plan, not one of the catalogue
  std::string BpCategory();
  std::string BpCategoryIndex();  // its order in the catalogue
  bool Free();                    // it costs nothing
  IBlueprintShow::Building ToShow() const;
  BlueprintPtr ToPlan();  // the blocks as a new plan, turned as they stand here

  // --- Missing blocks
  const BlockCounts& Blocks() const { return _blocks; }
  int InitialBlockCount() const { return _initialBlockCount; }
  int TotalBlockCount() const { return _totalBlockCount; }
  CountBlocksData CountBlocks() const;
  bool BuildAll = false;  // the player had all missing blocks filled at once
  bool IsBought = false;  // with coins or in a creative world: the building is finished when its land is loaded

  // --- Cells. Outside the guide's box none belongs to the plan.
  bool QueryBlueprintInRange(Vector3i worldPos) const;
  float DistanceTo(Vector3i worldPos) const;  // from the guide's box; 0 inside
  bool QueryPos(Vector3i worldPos) const { return At(worldPos) == Cell::Missing; }
  Cell At(Vector3i worldPos) const { return QueryBlueprintInRange(worldPos) ? _cells[IndexOf(worldPos)] : Cell::Free; }
  BlockData GetBluprintBlock(Vector3i worldPos) const;  // of the plan; air outside the box
  Vector3i PlaceOf(size_t index) const;
  const std::vector<Cell>& Cells() const { return _cells; }  // z fastest, then x, then y
  bool IsLoaded() const;                                     // all columns of the guide's box are
  bool HoldsBlocks() const;  // not only ghosts stand in its box, or nobody knows, because a part is not loaded
  // Its ghosts stand; else it was bought and waits for its land.
  bool IsLaid() const { return !IsBought || _initialBlockCount > 0; }

  // --- Changes in the guide's box
  bool Use(RichItemId kind, Vector3i worldPos);            // a real block was placed; false: no such block is missing
  bool Revert(EvolvedBlocks& updated, Vector3i worldPos);  // a block was removed: its ghost comes back
  bool TryRemoveBlockAtPos(Vector3i worldPos);             // a built block no longer belongs to the plan
  void RemoveAll(BlueprintBatch& batch);                   // digs away the building, and the ground laid below it
  void CountAnew(EvolvedBlocks& updated);                  // after others have built here

  // Gives built blocks the contents that the plan had for them, which only those of older versions do.
  void LayContents(const std::function<bool(Vector3i worldPos)>& isBuilt);

  // --- Fills of many blocks. Each block is on a list until the world has announced it.
  void AddToWaitList(Vector3i worldPos) { _waitList.push_back(worldPos); }
  Engine::Event<const BlueprintDimensions&> RemovedFromWaitlist;  // the list is empty

  // Grows with every change in the guide's box, so that the mark knows when to look again.
  uint32_t Version = 1;
  EntityRef<> Mark;
  bool IsStale = false;       // others may have built here: CountAnew must come first
  bool IsCelebrated = false;  // the building is finished, and its show has begun
  bool Removing = false;      // no cell belongs to the guide any more

 private:
  size_t IndexOf(Vector3i worldPos) const {
    const Vector3i p = worldPos - Pos;
    return size_t(p.z + Size.z * (p.x + Size.x * p.y));
  }
  bool PosInRangeOfBlueprint(Vector3i worldPos) const;     // in the guide's box
  void ImportBlocks(const std::vector<Vector3i>& ghosts);  // takes over the ghosts that were laid
  void CorrectBlueprintData();                             // counts the ghosts as the kinds that players place
  void Count(RichItemId kind, int difference);
  BlueprintPtr PlanWithContents();  // as it was before it was turned; null: no contents are known
  std::vector<BlockData> BlocksToSave() const;
  void TakeSavedBlocks(std::vector<BlockData> blocks);
  CheckVisibiliryStats CheckVisibility(Vector3i worldPos, std::vector<bool>& visited, int depth);

  IServiceLocator& _container;
  Blueprint::Rotation _direction = Blueprint::Rotation::Degree0;
  std::vector<BlockData> _blueprintBlocks;  // turned; empty in records of the oldest versions
  std::vector<uint8_t> _additionalData;     // the plan's contents of blocks
  std::vector<Cell> _cells;
  std::vector<Vector3i> _basementPositions, _waitList;
  BlockCounts _blocks;
  int32_t _initialBlockCount = 0, _totalBlockCount = 0;
  BlueprintPtr _plan;
  bool _isPlanSought = false;  // its file was looked for
  Core::JobRef _seeking;
};

}  // namespace Qel::Quarvo
