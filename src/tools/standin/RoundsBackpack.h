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
  void Decline(const Item& item);         // he had no room for so much of what he was given
  std::vector<Item> TakeBack(Item item);  // what he got by mistake, with the slots where it lies
  std::vector<Item> PutInOrder();         // everything, each with its slot
  std::vector<Item> TakeAll();            // as if it were given anew

 private:
  static constexpr int SLOTS = 36, MOST_IN_SLOT = 999;
  static constexpr size_t MOST_GIVEN = 200;  // stacks

  std::map<int, Item> _slots;
  std::vector<Item> _given;  // not reported yet
  int _lastSlot = 0;         // that was filled
};

}  // namespace Qel::Tools
