/*
 * Follows a player's items by the reports of his game and works out which pieces were never his.
 * Pieces told to him wait in `_given` until `Gain` books them into a slot; `Lose` and `Return`
 * take pieces out again. What he must give back goes into two lists at once: `_unreturned` waits
 * for his game's answers, and `_reclaimed` is the debt, which `Settle` lowers. `CountFalse` can
 * settle debt before an answer comes, so the two may differ in length. `PutInOrder` and `TakeAll`
 * first strike out the debt that is left.
 */
#include "tools/standin/RoundsBackpack.h"

#include <algorithm>
#include <utility>

#include "kitlo/bytes/ByteReader.h"

namespace Qel::Tools {

namespace {

bool AreSame(const KitloCore::MinigameItem& a, const KitloCore::MinigameItem& b) {
  return a.IsSameItem(b) && b.IsSameItem(a);
}

}  // namespace

void RoundsBackpack::Give(Item item) {
  if (_given.size() < MOST_GIVEN) _given.push_back(std::move(item));
}

void RoundsBackpack::Gain(const Item& item) {
  const int slot = item.BackpackId(), count = item.StackCount();
  if (slot < 0 || slot >= SLOTS || count < 1 || count > MOST_IN_SLOT || item.ItemId == KitloCore::ItemId::Air) return;
  if (_gains.size() == SLOTS) _gains.erase(_gains.begin());
  // Keeps with the gain how many pieces were waiting in `_given`: 10 gained while 4 waited is
  // noted as 4, and `ReclaimGain` puts just these back.
  _gains.emplace_back(item, Decline(item));
  // `Pay` accepts only losses since the last gain.
  _lost.clear();
  _lastSlot = slot;
  const auto there = _slots.find(slot);
  if (there != _slots.end() && AreSame(there->second, item))
    there->second.SetStackCount(std::min(there->second.StackCount() + count, MOST_IN_SLOT));
  else
    _slots[slot] = item;
}

void RoundsBackpack::Lose(const Item& item) {
  _leaving = 0;
  _lost[item.ItemId] += std::clamp(item.StackCount(), 0, MOST_IN_SLOT);
  Reduce(item);
}

bool RoundsBackpack::Pay(KitloCore::ItemId currency, int price) {
  int& lost = _lost[currency];
  if (lost < price) return false;
  // What was lost beyond the price stays for the next payment: after losing 10, a price of 4 can
  // be paid twice, not three times.
  lost -= price;
  return true;
}

void RoundsBackpack::Reduce(const Item& item) {
  const auto there = _slots.find(item.BackpackId());
  if (there == _slots.end() || item.StackCount() < 1) return;
  there->second.SetStackCount(there->second.StackCount() - std::min(item.StackCount(), MOST_IN_SLOT));
  if (there->second.StackCount() <= 0) _slots.erase(there);
}

// Uses up waiting stacks from the oldest on: for 10 pieces with stacks of 4 and 3 waiting, both
// vanish and the result is 7.
int RoundsBackpack::Decline(const Item& item) {
  int left = item.StackCount();
  for (Item& given : _given) {
    if (left < 1 || !AreSame(given, item)) continue;
    const int part = std::min(given.StackCount(), left);
    given.SetStackCount(given.StackCount() - part);
    left -= part;
  }
  std::erase_if(_given, [](const Item& given) { return given.StackCount() < 1; });
  return item.StackCount() - left;
}

std::vector<RoundsBackpack::Item> RoundsBackpack::Find(Item item) const {
  std::vector<Item> parts;
  std::vector<int> slots = {_lastSlot};  // the slot that was filled last comes first
  for (const auto& [slot, there] : _slots)
    if (slot != _lastSlot) slots.push_back(slot);
  for (const int slot : slots) {
    const auto there = _slots.find(slot);
    if (item.StackCount() < 1 || there == _slots.end() || !AreSame(there->second, item)) continue;
    Item part = there->second;
    part.SetStackCount(std::min(part.StackCount(), item.StackCount()));
    item.SetStackCount(item.StackCount() - part.StackCount());
    parts.push_back(std::move(part));
  }
  return parts;
}

std::vector<RoundsBackpack::Item> RoundsBackpack::ReclaimGain(const Item& item) {
  // Undoes whole gains, newest first, and stops at the first of another kind. `left` may fall
  // below zero: for 5 pieces, gains of 3 and 4 are both undone.
  for (int left = item.StackCount(); left > 0 && !_gains.empty() && AreSame(_gains.back().first, item);) {
    auto [gained, given] = std::move(_gains.back());
    _gains.pop_back();
    left -= gained.StackCount();
    gained.SetStackCount(given);
    if (given > 0) Give(std::move(gained));
  }
  return Reclaim(item);
}

std::vector<RoundsBackpack::Item> RoundsBackpack::Reclaim(const Item& item) {
  const std::vector<Item> parts = Find(item);
  // Checked before either list grows, so a refusal leaves both as they were.
  if (std::max(_unreturned.size(), _reclaimed.size()) + parts.size() > MOST_UNRETURNED)
    throw KitloCore::RecordError("nothing is given back");
  _unreturned.insert(_unreturned.end(), parts.begin(), parts.end());
  _reclaimed.insert(_reclaimed.end(), parts.begin(), parts.end());
  return parts;
}

int RoundsBackpack::CountFalse(const Item& moved, bool isStillThere) {
  if (isStillThere) _leaving += moved.StackCount();
  // With 5 in his slots and a debt of 3, he puts 4 into a chest: `owned` is 1, so 2 of the 4 were
  // not his and a debt of 1 stays.
  int owned = -_leaving, claimed = 0;  // `owned`: without the pieces that he passes on
  for (const auto& [slot, there] : _slots)
    if (AreSame(there, moved)) owned += there.StackCount();
  for (const Item& item : _reclaimed)
    if (AreSame(item, moved)) claimed += item.StackCount();
  return Settle(moved, std::clamp(claimed - owned, 0, std::max(moved.StackCount(), 0)));
}

std::optional<RoundsBackpack::Item> RoundsBackpack::Return(int count) {
  if (_unreturned.empty()) return {};
  Item item = std::move(_unreturned.front());
  _unreturned.pop_front();
  const bool isShort = count < item.StackCount();
  item.SetStackCount(std::clamp(count, 0, item.StackCount()));
  Reduce(item);
  const auto there = _slots.find(item.BackpackId());
  if (isShort && there != _slots.end() && AreSame(there->second, item)) _slots.erase(there);  // he has none left there
  // Only what is still owed is kept back. If 5 were taken out but passing on has already settled 2
  // of them, 3 settle the rest and 2 are returned as his own.
  item.SetStackCount(item.StackCount() - Settle(item, item.StackCount()));
  return item.StackCount() > 0 ? std::optional(std::move(item)) : std::nullopt;
}

std::vector<RoundsBackpack::Item> RoundsBackpack::ReclaimRest() {
  if (!_unreturned.empty()) return {};
  std::vector<Item> all;
  // The list is emptied first, because `Reclaim` appends to it. Debt for which no equal stack is
  // found lapses here.
  for (const Item& item : std::exchange(_reclaimed, {})) {
    const std::vector<Item> parts = Reclaim(item);
    all.insert(all.end(), parts.begin(), parts.end());
  }
  return all;
}

int RoundsBackpack::Settle(const Item& kind, int count) {
  int settled = 0;
  for (Item& item : _reclaimed) {
    const int part = AreSame(item, kind) ? std::min(item.StackCount(), count - settled) : 0;
    item.SetStackCount(item.StackCount() - part);
    settled += part;
  }
  std::erase_if(_reclaimed, [](const Item& item) { return item.StackCount() < 1; });
  return settled;
}

void RoundsBackpack::DropFalse() {
  // `Find` returns copies, so `Reduce` may erase slots during the loop.
  for (const Item& item : std::exchange(_reclaimed, {}))
    for (Item part : Find(item)) Reduce(part);
  _unreturned.clear();
}

std::vector<RoundsBackpack::Item> RoundsBackpack::PutInOrder() {
  DropFalse();
  for (Item& item : std::exchange(_given, {})) {
    int slot = 0;
    while (_slots.contains(slot)) ++slot;
    // With all slots taken, the remaining given stacks are dropped, since `_given` has already
    // been emptied.
    if (slot >= SLOTS) break;
    item.SetBackpackId(slot);
    _slots[slot] = std::move(item);
  }
  std::vector<Item> all;
  for (const auto& [slot, item] : _slots) all.push_back(item);
  return all;
}

std::vector<RoundsBackpack::Item> RoundsBackpack::TakeAll() {
  DropFalse();
  for (auto& [slot, item] : std::exchange(_slots, {})) Give(std::move(item));
  // The items also stay in `_given`, so that later reports of them count as given.
  return _given;
}

}  // namespace Qel::Tools
