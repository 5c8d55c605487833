// Settles what several players did to one container without knowing of each other: a box, a furnace, a brewing stand or
// an item frame. Each has moved things on his own device already when the others hear of it. The host does the same on
// his copy, in the order in which he hears of it. What does not fit there any more is settled so that nothing is lost
// or doubled: a piece too many falls down beside the block, and whoever has taken a piece too late gives it back.
//
//   ContainerSettler settler(world, contents);
//   settler.Note(operation);                                        // done by the host
//   const ContainerSettler::Rest rest = settler.Repeat(operation, guest);
//
// Only the host has one. Main thread.
#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "network/sync/Authors.h"

namespace Qel::Quarvo {

class Item;
class ITileEntity;
class ITileEntityManager;
class IWorld;
struct TileOperation;

class ContainerSettler {
 public:
  using ItemPtr = std::shared_ptr<Item>;

  struct Rest {       // of an operation that did not fit
    ItemPtr Falls;    // item that drops beside the block
    ItemPtr TooMuch;  // item that the guest must give back: somebody else took it first
  };

  ContainerSettler(IWorld& world, ITileEntityManager& contents) : _world(world), _contents(contents) {}

  void Note(const TileOperation& operation);
  Rest Repeat(const TileOperation& operation, int64_t guest);
  // A guest cannot give back what he took too late, because he has put it into the box again.
  void TakeBack(KitloCore::Vector3i place, const ItemPtr& item, int count);

  // Places where copies may differ. All guests need the host's contents then.
  void AddUnsure(KitloCore::Vector3i place) { _unsure.insert(place); }
  std::unordered_set<KitloCore::Vector3i> TakeUnsure();  // the caller must send their contents to all guests

 private:
  static constexpr int64_t HOST = 0;  // no guest has this id

  ITileEntity* Find(KitloCore::Vector3i place) const;
  ItemPtr NoteEmptied(KitloCore::Vector3i place, int slot, const ItemPtr& item, int64_t by);
  static Rest Settle(ITileEntity* holder, const TileOperation& operation, int count);

  struct Emptied {
    KitloCore::Vector3i Place;
    int Slot = 0;
    ItemPtr Held;
    int64_t By = 0;
    double Until = 0;  // s
  };
  IWorld& _world;
  ITileEntityManager& _contents;
  std::vector<Emptied> _emptied;  // slots that were emptied lately
  Authors _authors{2};            // s; longer, and all guests would get the contents again at each move
  std::unordered_set<KitloCore::Vector3i> _unsure;
};

}  // namespace Qel::Quarvo
