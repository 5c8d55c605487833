// One thing that a task asks for: something to collect, craft, eat, kill, tame, reach. Each Raise... is told what the
// player has done and decides whether it counts. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/records/QuestData.h"
#include "native/BlockData.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class Item;
enum class Status;

class QuestCondition {
 public:
  struct Definition {
    KitloCore::ConditionType ConditionType = KitloCore::ConditionType::None;
    std::vector<ItemId> Items;          // any of them will do; the first is what it is about
    std::vector<EntityId> Entities;     // any of these creatures will do; the first is what it is about
    ItemId Block = ItemId::Void;        // on which something is used; Void: any
    ItemId GainingItem = ItemId::Void;  // what that yields, for its picture; Void: nothing
    int RequiredProgress = 1;
    bool IsEnchantedArmor = false;  // whatever piece it is
    Quarvo::PanelType PanelType{};
    DimensionType Dimension = DimensionType(-1);  // to reach; -1: a place has to be reached instead
  };

  explicit QuestCondition(const Definition& definition) : _definition(definition) {}

  Engine::Event<QuestCondition&> ConditionCompleted;

  KitloCore::ConditionType ConditionType() const { return _definition.ConditionType; }
  Quarvo::Status Status() const { return _status; }
  int CurrentProgress() const { return _currentProgress; }
  int RequiredProgress() const { return _definition.RequiredProgress; }
  const std::vector<ItemId>& Items() const { return _definition.Items; }
  // The item whose picture stands for the condition: one to collect, or to gain from a creature. Void: none does.
  ItemId Picture() const;
  Vector2i FinishChunkPosition() const { return _finishChunkPosition; }  // the corner of the column to reach

  void Activate();
  // Takes over saved progress. Nobody is told.
  void DeserializeProgress(int currentProgress, int requiredProgress);
  void DeserializeProgress(Vector3i finishBlockPos, Vector2i finishChunkPos);
  ConditionData Serialize() const;
  void SetComplete();  // nobody is told

  void RaiseCollectCondition(const Item& item, int count);  // `count`: how many of them he holds now
  void RaiseEatCondition(const Item& item);
  void RaiseKillCondition(EntityId entity) { CountEntity(entity); }
  void RaiseUseCondition(const Item& usedItem, BlockData usedBlock);
  void RaiseUseOnEntityCondition(const Item& usedItem, EntityId usedEntity);
  void RaiseMoveCondition(Vector2i currentChunkPos, DimensionType dimension);
  void RaiseOpenPanelCondition(Quarvo::PanelType panel);
  void RaiseUseItemCondition(const Item& usedItem) { RaiseEatCondition(usedItem); }
  void RaiseTameCondition(EntityId entity) { CountEntity(entity); }
  void RaiseSpawnEntityCondition(EntityId entity) { CountEntity(entity); }
  void RaiseBreedCondition(EntityId entity) { CountEntity(entity); }
  void RaiseBuildCondition(ItemId item);
  void RaiseBuyCondition() { Count(); }
  void RaiseCondition() { RaiseComplete(); }

 private:
  bool Has(ItemId item) const;
  void Count();
  void CompleteAtOnce();
  void CountEntity(EntityId entity);
  void RaiseComplete();

  const Definition _definition;
  Quarvo::Status _status{};
  int _currentProgress = 0;
  Vector3i _finishBlockPosition;
  Vector2i _finishChunkPosition;
};

}  // namespace Qel::Quarvo
