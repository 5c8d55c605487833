// A stack that lies in the world or is on its way to rest there; also the base of everything that is shot or thrown.
// Main thread. The drop manager owns it and passes it ticks, frames and changes.
//
// It is listed in the column that it is in, and saved there. Dispose() acts once; the object lives on until the end of
// the frame, and neither moves, settles nor merges any more.
#pragma once

#include "core/pools/Pooled.h"
#include "engine/base/Vec.h"
#include "items/DropType.h"
#include "items/Item.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IClientPlayerController;
class IPlayerController;
class IServiceLocator;
class ItemGO;
struct BlockChangedDataItem;

class DropableItem : public Item, public std::enable_shared_from_this<DropableItem> {
 public:
  enum class PosType { Voxel, Stacked };  // drops where it is, or where an equal stack lies
  struct BlockUnderData {
    bool IsOk = false;  // false: the column is not loaded
    Engine::Vec3 Position{0};
  };
  static constexpr int MAX_AGE = 6000;  // ticks

  explicit DropableItem(IServiceLocator& container);
  // An item that lies still at once. The stack is copied.
  DropableItem(IServiceLocator& container, DimensionType dimension, Engine::Vec3 position, const Item& item,
               int16_t age, std::shared_ptr<const ItemMetaData> metaData);
  DropableItem(IServiceLocator& container, DimensionType dimension, Engine::Vec3 position, Engine::Vec3 rotation,
               Engine::Vec3 meshRotation, Quarvo::DropType dropType, const Item& item, int16_t age,
               bool canBeAddedToInventory, std::shared_ptr<const ItemMetaData> metaData);
  ~DropableItem() override;

  static inline bool MortalDrop = true;  // false while a mini-game is played: nothing ages
  static constexpr bool ProjectileCanStuckInBlock(KitloCore::ItemId id) {
    return id == ItemId::Arrow || id == ItemId::Trident;
  }

  Engine::Event<DropableItem&, const std::string&> OnPickUp;  // the id of the player who took it
  Engine::Event<DropableItem&> MovementFinished;

  DimensionType Dimension = DimensionType::Upper;
  int16_t Age = 0;  // ticks
  Engine::Vec3 ItemPosition{0};
  Engine::Vec3 ItemRotation{0}, ItemMeshRotation{0}, ItemMeshScale{0};  // degrees
  bool OnGround = false;
  bool CanBeMovedToPlayer = true;     // it may be picked up
  bool CanBeAddedToInventory = true;  // and is then kept in the backpack
  bool IsLeftover = false;            // found no room in a player's backpack: villagers leave it to him
  Quarvo::DropType DropType = Quarvo::DropType::InstantPlace;

  Quarvo::Chunk* Chunk() const;                           // the column that lists it; null while that is not loaded
  Quarvo::ItemGO* ItemGO() const { return _view.get(); }  // null until it is dropped

  // --- Motion
  void Drop(PosType posType, Engine::Vec3 position, Engine::Vec3 direction);  // gets a view and starts to move
  void Jump(Engine::Vec3 direction, float force);
  void MoveTo(Engine::Vec3 target, float speed, std::function<void()> onFinished = {});
  void MoveTo(IPlayerController& player, float speed, std::function<void()> onFinished = {});
  void Lift(float height);                            // moves it to that height at once, as a rising block does
  BlockUnderData CheckBlockUnder(Vector3i blockPos);  // where it comes to rest below a block
  Quarvo::Chunk* CorrectItemChunk(Quarvo::Chunk* owner);
  void UpdateCurrentChunk();  // is disposed where no column is loaded
  Vector3i ArrowAnchor();     // the block that holds the tip of an arrow or trident
  void SetArrowAnchor(Vector3i worldPos);

  // --- What happens to it
  void OnTick(int64_t time);
  void OnUpdate();
  void OnSingleBlockChanged(const BlockChangedDataItem& change);
  void OnPlayerPositionChanged(IClientPlayerController& player, Vector3i position);
  void TryMoveInLiquid();
  bool CheckDestruction();                                                                      // by fire or cactus
  virtual bool CheckIfCanPickup(IClientPlayerController& player, Engine::Vec3 playerPosition);  // true: it flies to him
  bool IsLoyal() const;                                 // a trident that comes back to whoever has thrown it
  void Pickup(int count, const std::string& playerId);  // so many are taken
  bool IsDisposed() const { return _isDisposed; }
  virtual void Dispose();
  void LeaveWithColumn();                   // removed with its unloaded column, which was saved: raises no event
  virtual void RemoveDropFromRepository();  // the repository of a mini-game

  ItemPtr Clone() const override;  // a DropableItem that is not registered
  std::string ToString() const;

 protected:
  IServiceLocator& _container;
  Core::Pooled<Quarvo::ItemGO> _view;
  Chunk2i _chunk;
  bool _isDisposed = false;

 private:
  std::function<void()> Ending(std::function<void()> onFinished, int attempt);
  void Follow();
  void Land();
  void RestOn(Vector3i ground, Engine::Vec3 place);
  void Settle(int attempt);  // looks whether it may stay; disposed after MAX_ATTEMPTS in a row
  void BecomeOrdinary();     // an arrow that no longer sticks
  bool ComesHome() const;    // a thrown trident with loyalty: nothing burns it on its way
  void Changed();            // its column must be saved

  std::optional<Vector3i> _arrowAnchor;
};

}  // namespace Qel::Quarvo
