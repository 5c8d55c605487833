// What one player of a round carries, as his game reports it. A game that has lost its link, or was started anew, gets
// it back from here. One thread at a time.
#pragma once

#include <map>
#include <vector>

#include "kitlo/messages/MinigameRecords.h"

namespace Qel::Tools {

class RoundsBackpack {
 public:
  using Item = KitloCore::MinigameItem;

  void Give(Item item);         // he is told to take it; only his game knows into which slot
  void Gain(const Item& item);  // his game reports the slot
  void Lose(const Item& item);
  // With what he has lost since he last gained something; false: it is not as much.
  bool Pay(KitloCore::ItemId currency, int price);
  void Decline(const Item& item);  // he had no room for so much of what he was given
  std::vector<Item> PutInOrder();  // everything, each with its slot
  std::vector<Item> TakeAll();     // as if it were given anew

  // --- What he got by mistake, because somebody was faster. Until his game has heard of that he may pass it on.
  std::vector<Item> Reclaim(const Item& item);           // the slots where it lies, for his game to empty
  int CountFalse(const Item& moved, bool isStillThere);  // how much of what he passes on there never was
  int Return(const Item& item);  // his game has given back so much; how much of it was rightly his

 private:
  void Reduce(const Item& item);            // what lies in its slot
  std::vector<Item> Find(Item item) const;  // so much of it, with its slots
  int Settle(const Item& kind, int count);  // of what was reclaimed, at most so much; gives how much it was
  void DropFalse();                         // the game that held it is gone

  static constexpr int SLOTS = 36, MOST_IN_SLOT = 999;
  static constexpr size_t MOST_GIVEN = 200;  // stacks

  std::map<int, Item> _slots;
  std::vector<Item> _given;  // not reported yet
  std::map<KitloCore::ItemId, int> _lost;
  int _lastSlot = 0;  // that was filled
  std::vector<Item> _reclaimed;
  int _unreturned = 0;  // slots of which his game has not told yet that it has emptied them
};

}  // namespace Qel::Tools
