// What one player of a round carries, as his game reports it. A game that has lost its link, or was started anew, gets
// it back from here. One thread at a time.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "kitlo/messages/MinigameRecords.h"

namespace Qel::Tools {

class RoundsBackpack {
 public:
  using Item = KitloCore::MinigameItem;

  void Give(Item item);         // he is told to take an item; only his game knows into which slot
  void Gain(const Item& item);  // his game reports an item in its slot
  void Lose(const Item& item);
  // Pays with what he has lost since he last gained something; false when that is not enough.
  bool Pay(KitloCore::ItemId currency, int price);
  int Decline(const Item& item);   // he had no room for so many pieces; gives how many of them he was given
  std::vector<Item> PutInOrder();  // all items, each with its slot
  std::vector<Item> TakeAll();     // all items, as if they were given anew

  // --- Items that he got by mistake, because somebody was faster. Until his game has heard of that he may pass them
  // on.
  // Takes back what he has just gained. Gives the slots where it lies, for his game to empty. RecordError: he reaches
  // for things all the time and gives nothing back.
  std::vector<Item> ReclaimGain(const Item& item);
  int CountFalse(const Item& moved, bool isStillThere);  // how many of the pieces that he passes on were never his
  // His game has taken so many pieces out of the next of these slots. Returns those that were his, if any.
  std::optional<Item> Return(int count);
  // Gives, when all answers have come, the slots of equal items that he must give back instead: he has passed on one
  // that was not his, while he had one of his own.
  std::vector<Item> ReclaimRest();

 private:
  void Reduce(const Item& item);            // takes away pieces in the item's slot
  std::vector<Item> Find(Item item) const;  // stacks of such items that make up its count, with their slots
  std::vector<Item> Reclaim(const Item& item);
  int Settle(const Item& kind, int count);  // settles at most so many reclaimed pieces; gives how many
  void DropFalse();                         // forgets reclaimed items, when the game that held them is gone

  static constexpr int SLOTS = 36, MOST_IN_SLOT = 999;
  static constexpr size_t MOST_GIVEN = 200;        // stacks
  static constexpr size_t MOST_UNRETURNED = 1000;  // slots

  std::map<int, Item> _slots;
  std::vector<Item> _given;  // items that his game has not reported yet
  std::map<KitloCore::ItemId, int> _lost;
  int _lastSlot = 0;                         // the slot that was filled last
  std::vector<std::pair<Item, int>> _gains;  // the last ones, and how many pieces of each counted as given
  std::vector<Item> _reclaimed;
  int _leaving = 0;  // pieces that he puts into slots of a chest, and that are still in his own until he loses them
  std::deque<Item> _unreturned;  // slots that his game was told to empty; it answers in their order
};

}  // namespace Qel::Tools
