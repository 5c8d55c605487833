// What a block holds beyond its eight bytes: the contents of a chest, the text of a sign, the fire of a furnace.
// Main thread.
//
// The manager of its kind owns it. Whoever keeps one for later (screens, pipes, carts) holds a std::weak_ptr from
// weak_from_this(). It lives at least until the end of the frame in which it was unregistered, but gives and takes
// nothing any more.
//
// Registration starts it and unregistration stops it: a constructor touches nothing of the world. A block that a piston
// pushes keeps its entity: unregister, Move, register again.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "world/tiles/TileOperation.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;

class ITileEntity : public std::enable_shared_from_this<ITileEntity> {
 public:
  ITileEntity(DimensionType dimension, Vector3i worldPos, std::string tileName = {})
      : TileName(std::move(tileName)), _dimension(dimension), _worldPos(worldPos) {}
  ITileEntity(const ITileEntity&) = delete;
  virtual ~ITileEntity() = default;

  Engine::Event<ITileEntity&> StateChanged;  // what is saved of it has changed
  Engine::Event<> Disposed;                  // its block has gone, or moves: screens close

  std::string TileName;  // given by a player; may be empty
  DimensionType Dimension() const { return _dimension; }
  Vector3i WorldPos() const { return _worldPos; }
  bool IsRegistered() const { return _isRegistered; }

  // --- The player who uses it. Kinds for one at a time refuse the second; those that anybody may use answer false, and
  // still remember him.
  IPlayerController* InteractPlayerController() const { return _user; }
  virtual bool Lock(IPlayerController& player);
  virtual bool UnLock();

  virtual void Move(Vector3i newPos) { _worldPos = newPos; }                // only while it is not registered
  virtual std::vector<std::shared_ptr<Item>> TakeContents() { return {}; }  // all that it holds; it is empty then
  // The stacks in its slots, null in an empty one. Only of boxes, furnaces, brewing stands and frames.
  virtual std::vector<std::shared_ptr<Item>> Slots() const { return {}; }
  virtual void LateInit() {}                       // a blueprint's block has become real
  virtual void UpdateData(BlockData /*block*/) {}  // its block has changed, but not its kind

  // Does what was done to its copy on another device; see ITileEntityManager::Repeat.
  virtual bool Repeat(const TileOperation& /*operation*/) { return false; }
  // Tells what was done to it; dimension and place are filled in. Ask IsHeard first: most of the time nobody needs the
  // record. Nobody hears of what is read, moved, carried or repeated.
  void Announce(IServiceLocator& container, TileOperation operation) const;
  bool IsHeard(IServiceLocator& container) const;

  // --- By its manager
  virtual void OnRegistered() { _isRegistered = true; }     // joins the tick, gets its views and particles
  virtual void OnUnregistered() { _isRegistered = false; }  // leaves all that
  void Dispose() { Disposed.Raise(); }

 protected:
  bool LockExclusively(IPlayerController& player);

  IPlayerController* _user = nullptr;
  DimensionType _dimension;
  Vector3i _worldPos;
  bool _isRegistered = false, _isLocked = false;
};

using TileEntityPtr = std::shared_ptr<ITileEntity>;

}  // namespace Qel::Quarvo
