// All guides of the loaded world, that is building plans whose blocks are still missing. Reads them from the world's
// record and writes them back, follows every change in their boxes, and knows which one the player looks at. Main
// thread only; events are raised at once.
//
// Each guide has a mark in the world at its lowest corner (BlueprintEntity), which is made anew when it is missing.
// Guides rest while others play along.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "blueprints/guides/BlueprintData.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Geometry.h"
#include "engine/base/Vec.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class BlueprintBatch;
class BlueprintEntity;
class Chunk;
class IBlueprintShow;
class INetworkPlayer;

class BlueprintManager {
 public:
  explicit BlueprintManager(IServiceLocator& container);
  ~BlueprintManager();

  Engine::Event<const BlueprintDimensions&> BlueprintInstanceCreated, BlueprintInstanceChanged;
  Engine::Event<const BlueprintDimensions&> BlueprintInstanceRemoved;  // the guide was finished or deleted
  Engine::Event<const BlueprintDimensions&> BlueprintOnSightChanged;   // the selected guide; all zero: none
  Engine::Event<const BlueprintDimensions&> RemovedFromWaitlist;       // a fill of many blocks is done

  void SetShow(IBlueprintShow* show) { _show = show; }  // null: finished buildings appear without a show

  // --- The flight around a finished building: ten seconds, in which the HUD is hidden
  Engine::Event<bool> FlyingStateChanged;  // true: the flight begins; false: it has ended
  void StartFlyingAroundBlueprint(const KitloCore::Guid& id, Vector3i position, Vector3i size);  // unless there is one
  void RaiseOnFlyingStatechanged(const KitloCore::Guid& id, bool started);  // false only ends the flight of that id
  bool IsFlyingAroundBlueprint() const { return _isFlyingAroundBlueprint; }

  // --- Making, finishing and deleting guides
  void CreateBlueprintInstance(const BlueprintInfo& built);  // after its ghosts were laid; selects it
  // Builds all missing blocks at once. `tryObligateToUpdateProgress`: it counts for unlocking other plans.
  void CompleteAndRemove(const KitloCore::Guid& guid, bool tryObligateToUpdateProgress = false);
  void CompleteBlueprintFromEntity(BlueprintData& guide);  // with the show; later calls do nothing
  void WipeBlueprintBlocks(const KitloCore::Guid& guid);   // deletes the guide and all blocks in its box

  // --- Bought buildings: they are finished when their land is loaded, even if the player leaves the world before
  BlueprintData& BuildWhenLoaded(const BlueprintInfo& plan);  // for plans without ghosts in the world
  void FinishWhenLoaded(BlueprintData& guide);

  // --- Deletes a guide alone: its ghosts go with its mark
  void RemoveBlueprintInstance(const KitloCore::Guid& guid);
  void BlueprintDestroyedAtPos(DimensionType dimension, Vector3i pos);  // the guide whose mark has gone

  void TryRemoveBlockAtPos(DimensionType dimension, Vector3i worldPos);  // a built block leaves its guide

  // --- Filling a guide with many blocks at once, which creative players have
  // Returns how many blocks could not be built, or -1 when there is no such guide.
  int TryFinishBlueprint(const KitloCore::Guid& guid);
  int FillBlocks(const KitloCore::Guid& guid, RichItemId kind, int count = -1);  // -1: all. Returns how many are left

  // --- Selection: the guide that the player looks at, until he is 25 blocks away from its box
  void BlueprintBlockSelected(Vector3i worldPos, bool isPlayerPos);
  void ResetSelectedBlueprint();  // when the player enters another dimension
  BlueprintData* GetCurrentBlueprintData() const { return Find(_currentBlueprintGuid); }
  KitloCore::Guid GetFromLook(std::optional<Vector3i> pos = {}) const;  // the guide with a missing block there

  // --- Questions about guides
  bool IsBlueprintValid(const KitloCore::Guid& guid) const { return Find(guid); }
  BlueprintData* TryGetBlueprintData(const KitloCore::Guid& guid) const { return Find(guid); }  // null: none
  BlueprintData* FindAt(DimensionType dimension, Vector3i corner) const;                        // `corner`: the lowest
  CountBlocksData CountBlocks(const KitloCore::Guid& guid) const;
  std::vector<Vector3i> GetAllPositions(const KitloCore::Guid& guid) const;
  const std::vector<std::unique_ptr<BlueprintData>>& Guides() const { return _guides; }
  bool IsOfAGuide(DimensionType dimension, Vector3i worldPos) const {  // a guide has a missing block there
    return GetId(dimension, worldPos) != KitloCore::Guid::Empty;
  }
  bool IsDirty = false;  // the next save writes the guides into the world's record anew
  bool HasUnreadGuides() const { return !_unread.empty(); }  // unreadable guides may have marks

 private:
  using Work = void (BlueprintManager::*)(BlueprintData&);
  struct Waiting {  // work for when the guide's columns are loaded
    KitloCore::Guid Guide;
    Work Do;
  };

  void LoadAllBlueprintInstances();
  void LoadBlueprintInstance(std::unique_ptr<BlueprintData> loaded);
  void OnInjectedGame();
  void OnEjectedGame();
  void OnTick(int64_t tick);
  void OnPreSave();
  void WorldOnBlockChanged(const BlockChangedData& changes);
  void OnPlayerWorldPosChange(INetworkPlayer& player, Vector3i oldPos, Vector3i pos);

  BlueprintData* Find(const KitloCore::Guid& guid) const;
  KitloCore::Guid GetId(DimensionType dimension, Vector3i worldPos) const;  // Empty: no guide has a missing block there
  template <class Test>
  BlueprintData* FindOf(DimensionType dimension, Vector3i worldPos, Test test) const;
  BlueprintData& Add(std::unique_ptr<BlueprintData> guide);
  std::unique_ptr<BlueprintData> Remove(BlueprintData& guide);  // it lives on until the caller lets it go
  void MakeMark(BlueprintData& guide);
  void RemoveMark(const BlueprintData& guide);
  void OnChanged(BlueprintData& guide);
  void Use(Vector3i worldPos, BlockData block, const std::vector<BlueprintData*>& guides);
  void Select(const KitloCore::Guid& guid);

  void WhenLoaded(BlueprintData& guide, Work what);  // only the last work for a guide counts
  void RunWaiting();
  void FinishBought();
  Engine::Vec2 FreeOrbit(const Engine::Bounds& building, Engine::Vec2 orbit) const;
  Engine::Routine StartFlyingAroundBlueprintEnumerator(KitloCore::Guid id, Vector3i position, Vector3i size);
  void TryObligate(const BlueprintPtr& plan);
  bool TryBuild(DimensionType dimension, Vector3i ghost, EvolvedBlocks& updated);  // by the rules of its kind
  void Complete(BlueprintData& guide);
  void WriteUnbuilt(DimensionType dimension, const std::vector<Vector3i>& places);  // for ghosts that TryBuild refuses
  void BuildBought(BlueprintData& guide);
  void Wipe(BlueprintData& guide);
  void DropWhatHungOn(const BlueprintData& gone) const;
  void EraseInArea(const BlueprintData& guide, BlueprintBatch& batch);
  void CountAnew(BlueprintData& guide);
  void Rest();  // while others play along

  IServiceLocator& _container;
  IBlueprintShow* _show = nullptr;
  std::vector<std::unique_ptr<BlueprintData>> _guides;                 // the oldest first
  std::unordered_map<Chunk2i, std::vector<BlueprintData*>> _byColumn;  // by the columns of their boxes
  std::vector<std::vector<uint8_t>> _unread;                           // unreadable records, written back unchanged
  std::vector<Waiting> _waiting;
  KitloCore::Guid _currentBlueprintGuid;
  std::optional<Vector3i> _lastSelectedBlueprintBlockPos;
  bool _isFlyingAroundBlueprint = false;
  KitloCore::Guid _flyingAnimationGuid;  // Empty: there is no flight
  Engine::RunRef _flyingAroundBlueprint;
  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
