// All guides of the loaded world: it takes them from the world's record and writes them back, hears of every change in
// their boxes, and knows which one the player looks at. Main thread only; events are raised at once.
//
// The guides are the truth. Each has a mark in the world (BlueprintEntity), made from it, at its lowest corner. While
// others play along they rest.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "blueprints/guides/BlueprintData.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class BlueprintEntity;
class Chunk;
class IBlueprintShow;
class INetworkPlayer;

class BlueprintManager {
 public:
  explicit BlueprintManager(IServiceLocator& container);
  ~BlueprintManager();

  Engine::Event<const BlueprintDimensions&> BlueprintInstanceCreated, BlueprintInstanceChanged;
  Engine::Event<const BlueprintDimensions&> BlueprintInstanceRemoved;  // there is no such guide any more
  Engine::Event<const BlueprintDimensions&> BlueprintOnSightChanged;   // the selected one; all zero: none
  Engine::Event<const BlueprintDimensions&> RemovedFromWaitlist;       // a fill of many blocks is done

  void SetShow(IBlueprintShow* show) { _show = show; }  // null: buildings stand at once

  // --- The flight around a building that is finished: ten seconds, in which the HUD is hidden
  Engine::Event<bool> FlyingStateChanged;  // it begins; it has ended
  void StartFlyingAroundBlueprint(const KitloCore::Guid& id, Vector3i position, Vector3i size);  // unless one is on
  void RaiseOnFlyingStatechanged(const KitloCore::Guid& id, bool started);  // false ends the one of that id
  bool IsFlyingAroundBlueprint() const { return _isFlyingAroundBlueprint; }

  // --- Guides come and go
  void CreateBlueprintInstance(const BlueprintInfo& built);  // one was laid; it is selected now
  void CompleteAndRemove(const KitloCore::Guid& guid);       // all that is missing stands at once
  void CompleteBlueprintFromEntity(BlueprintData& guide);    // after the show. Once; later calls do nothing
  void WipeBlueprintBlocks(const KitloCore::Guid& guid);     // with everything in its box

  // --- What the player has bought stands when its land is there, also after he has left the world meanwhile
  void BuildWhenLoaded(const BlueprintInfo& plan);  // where nothing of it was laid yet
  void FinishWhenLoaded(BlueprintData& guide);

  void BlueprintDestroyedAtPos(DimensionType dimension, Vector3i pos);  // its mark has gone for good

  // --- Fills from the mass of blocks that a creative player has
  // How many could not be built, or -1 when there is no such guide.
  int TryFinishBlueprint(const KitloCore::Guid& guid);
  int FillBlocks(const KitloCore::Guid& guid, RichItemId kind, int count = -1);  // -1: all. Gives what is left of it

  // --- Selection: what is looked at, until the player is 25 blocks away from its box
  void BlueprintBlockSelected(Vector3i worldPos, bool isPlayerPos);
  void ResetSelectedBlueprint();  // he goes to another dimension
  BlueprintData* GetCurrentBlueprintData() const { return Find(_currentBlueprintGuid); }
  KitloCore::Guid GetFromLook(std::optional<Vector3i> pos = {}) const;  // the guide that waits for a block there

  // --- Questions
  bool IsBlueprintValid(const KitloCore::Guid& guid) const { return Find(guid); }
  BlueprintData* TryGetBlueprintData(const KitloCore::Guid& guid) const { return Find(guid); }  // null: none
  BlueprintData* FindAt(DimensionType dimension, Vector3i corner) const;                        // by its lowest corner
  CountBlocksData CountBlocks(const KitloCore::Guid& guid) const;
  std::vector<Vector3i> GetAllPositions(const KitloCore::Guid& guid) const;
  const std::vector<std::unique_ptr<BlueprintData>>& Guides() const { return _guides; }
  bool IsOfAGuide(DimensionType dimension, Vector3i worldPos) const;  // which waits for a block there
  bool HasUnreadGuides() const { return !_unread.empty(); }           // marks may belong to them

 private:
  using Work = void (BlueprintManager::*)(BlueprintData&);
  struct Waiting {  // for columns of its box
    KitloCore::Guid Guide;
    Work Do;
  };

  void OnInjectedGame();
  void OnEjectedGame();
  void OnTick(int64_t tick);
  void OnPreSave();
  void WorldOnBlockChanged(const BlockChangedData& changes);
  void OnPlayerWorldPosChange(INetworkPlayer& player, Vector3i oldPos, Vector3i pos);

  BlueprintData* Find(const KitloCore::Guid& guid) const;
  template <class Test>
  BlueprintData* FindOf(DimensionType dimension, Vector3i worldPos, Test test) const;
  BlueprintData& Add(std::unique_ptr<BlueprintData> guide);
  void Remove(BlueprintData& guide);
  void MakeMark(BlueprintData& guide);
  void RemoveMark(const BlueprintData& guide);
  void OnChanged(BlueprintData& guide);
  void Use(Vector3i worldPos, BlockData block, const std::vector<BlueprintData*>& guides);
  void Select(const KitloCore::Guid& guid);

  void WhenLoaded(BlueprintData& guide, Work what);  // one thing for each guide; the last counts
  void RunWaiting();
  void FinishBought();
  float FreeHeight(Engine::Vec3 center, float radius, float height) const;
  Engine::Routine StartFlyingAroundBlueprintEnumerator(KitloCore::Guid id, Vector3i position, Vector3i size);
  void Complete(BlueprintData& guide);
  void Wipe(BlueprintData& guide);
  void CountAnew(BlueprintData& guide);
  void Rest();  // others play along

  IServiceLocator& _container;
  IBlueprintShow* _show = nullptr;
  std::vector<std::unique_ptr<BlueprintData>> _guides;                 // in the order of coming
  std::unordered_map<Chunk2i, std::vector<BlueprintData*>> _byColumn;  // that their boxes reach into
  std::vector<std::vector<uint8_t>> _unread;                           // records that are kept as they came
  std::vector<Waiting> _waiting;
  KitloCore::Guid _currentBlueprintGuid;
  std::optional<Vector3i> _lastSelectedBlueprintBlockPos;
  bool _isDirty = false;  // the world's record is behind
  bool _isFlyingAroundBlueprint = false;
  KitloCore::Guid _flyingAnimationGuid;  // Empty: nobody has asked for a flight
  Engine::RunRef _flyingAroundBlueprint;
  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
