/*
 * Drives an ItemsHolder through adding, removing and clearing, and compares results, slot counts
 * and raised events. Fixture fills a holder first and subscribes afterwards, so its log contains
 * just what the tested call did. The remaining tests look at the copies that the holder hands out
 * and at a handler that changes the holder in the middle of a call.
 */
#include "kitlo/ItemsHolder.h"

#include <gmock/gmock.h>

#include <string>

namespace Qel::KitloCore {
namespace {

// Provides the members that the holder template calls. Only the kind decides whether two stacks
// are the same item, and the slot stays -1 until it is set. Clone copies the slot too.
class Stack {
 public:
  Stack(char kind, int count) : _kind(kind), _count(count) {}
  int StackCount() const { return _count; }
  void SetStackCount(int count) { _count = count; }
  int MaxStackCount() const { return 64; }
  int BackpackId() const { return _slot; }
  void SetBackpackId(int slot) { _slot = slot; }
  bool IsSameItem(const Stack& other) const { return _kind == other._kind; }
  std::shared_ptr<Stack> Clone() const { return std::make_shared<Stack>(*this); }

 private:
  char _kind;
  int _count, _slot = -1;
};

// The handlers keep a pointer to this object, so it must not be copied or moved. A count of 0
// leaves the slot free.
struct Fixture {
  explicit Fixture(std::vector<int> counts) : Holder(static_cast<int>(counts.size())) {
    for (size_t i = 0; i < counts.size(); ++i) Holder.AddByIndex(Item, counts[i], static_cast<int>(i), false);
    Added = Holder.ItemAdded.Subscribe([this](auto& stack, int count, bool) { Log(stack, count, '+'); });
    Removed = Holder.ItemRemoved.Subscribe([this](auto& stack, int count, bool) { Log(stack, count, '-'); });
  }
  void Log(const std::shared_ptr<Stack>& stack, int count, char sign) {
    // Four items added to slot 0 are logged as "0+4 ", and four taken from it as "0-4 ".
    Events += std::to_string(stack->BackpackId()) + sign + std::to_string(count) + " ";
  }
  std::vector<int> Counts() const {
    std::vector<int> counts;
    for (int i = 0; i < Holder.Size(); ++i)
      counts.push_back(Holder.GetByIndex(i) ? Holder.GetByIndex(i)->StackCount() : 0);
    return counts;
  }

  std::shared_ptr<Stack> Item = std::make_shared<Stack>('a', 1);
  std::shared_ptr<Stack> Other = std::make_shared<Stack>('b', 1);
  ItemsHolder<Stack> Holder;
  std::string Events;
  // Declared last and so destroyed first, while the holder and the log that the handlers use still
  // exist.
  Engine::Subscription Added, Removed;
};

TEST(ItemsHolder, MovesItemsAndSaysWhere) {
  struct Case {
    const char* Name;
    std::vector<int> Before;
    // A plain function pointer is enough because the lambdas capture nothing. They get the fixture
    // as an argument.
    int (*Act)(Fixture&);
    int Result;
    std::vector<int> After;
    const char* Events;
  };
  // In the second case slot 0 takes 64 - 60 = 4 and slot 2 takes 54, and the remaining 42 go to
  // the free slot as one stack. That stack is not split at 64, as the third case shows. Adding to
  // a full slot still raises an event with count 0, but another kind raises none.
  const Case cases[] = {
      {"fills stacks behind a free slot first",
       {60, 0, 10},
       [](Fixture& f) { return f.Holder.Add(f.Item, 10, true); },
       10,
       {64, 0, 16},
       "0+4 2+6 "},
      {"the rest becomes one stack",
       {60, 0, 10},
       [](Fixture& f) { return f.Holder.Add(f.Item, 100, true); },
       100,
       {64, 42, 64},
       "0+4 2+54 1+42 "},
      {"also above the maximum",
       {0, 0},
       [](Fixture& f) { return f.Holder.Add(f.Item, 100, true); },
       100,
       {100, 0},
       "0+100 "},
      {"full", {64, 100}, [](Fixture& f) { return f.Holder.Add(f.Item, 5, true); }, 0, {64, 100}, ""},
      {"a negative count does nothing", {5}, [](Fixture& f) { return f.Holder.Add(f.Item, -5, true); }, 0, {5}, ""},
      {"a full slot gains nothing",
       {100},
       [](Fixture& f) { return f.Holder.AddByIndex(f.Item, 5, 0, true); },
       0,
       {100},
       "0+0 "},
      {"another kind does not stack",
       {5},
       [](Fixture& f) { return f.Holder.AddByIndex(f.Other, 5, 0, true); },
       0,
       {5},
       ""},
      {"takes from several stacks",
       {4, 0, 0, 20},
       [](Fixture& f) { return f.Holder.RemoveAny(f.Item, 10, true); },
       10,
       {0, 0, 0, 14},
       "0-4 3-6 "},
      {"takes what there is",
       {4, 20},
       [](Fixture& f) { return f.Holder.RemoveAny(f.Item, 100, true); },
       24,
       {0, 0},
       "0-4 1-20 "},
      {"removing a negative count adds nothing",
       {4},
       [](Fixture& f) { return f.Holder.RemoveAny(f.Item, -5, true); },
       0,
       {4},
       ""},
      {"no such slot", {4}, [](Fixture& f) { return f.Holder.RemoveByIndex(1, 1, true); }, 0, {4}, ""},
      {"clears every slot", {4, 0, 7}, [](Fixture& f) { return f.Holder.Clear(true), 0; }, 0, {0, 0, 0}, "0-4 2-7 "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    // Each case gets its own holder, so no case depends on the order of the table.
    Fixture f(c.Before);
    EXPECT_EQ(c.Act(f), c.Result);
    EXPECT_EQ(f.Counts(), c.After);
    EXPECT_EQ(f.Events, c.Events);
    EXPECT_EQ(f.Holder.FreeSlots(), std::ranges::count(c.After, 0));
  }
}

TEST(ItemsHolder, HandsOutAndKeepsCopies) {
  Fixture f({0, 3});
  // Neither the item that was passed in nor the one handed out is the stored one, so changing
  // their counts leaves the holder as it was.
  f.Item->SetStackCount(50);
  f.Holder.GetFirst()->SetStackCount(50);
  EXPECT_EQ(f.Counts(), (std::vector{0, 3}));
  // The free slot counts as a whole stack of 64, and the slot with 3 has room for 61 more.
  EXPECT_EQ(f.Holder.CanHoldCount(*f.Item), 64 + 61);
  EXPECT_EQ(f.Holder.GetItemsCount([](const Stack&) { return true; }), 3);
  EXPECT_EQ(f.Holder.GetFirstIndexWithSameItem([&](const Stack& s) { return s.IsSameItem(*f.Item); }), 1);
  int seen = 0;
  for (auto item : f.Holder.Items()) seen += item->StackCount();
  EXPECT_EQ(seen, 3);
}

TEST(ItemsHolder, HandlerMayFillTheFreeSlot) {
  Fixture f({60, 0, 0});
  auto filler = f.Holder.ItemAdded.Subscribe([&](auto&, int, bool) {
    // The check for a free slot ends the chain, since adding here may raise the same event again.
    if (!f.Holder.GetByIndex(1)) f.Holder.AddByIndex(f.Other, 1, 1, false);
  });
  EXPECT_EQ(f.Holder.Add(f.Item, 10, false), 10);
  // The event for slot 0 comes before the rest is placed, and the handler takes slot 1 meanwhile.
  // The free slot must therefore be looked up after the event, and the last 6 land in slot 2. The
  // result of 10 leaves out the item added by the handler.
  EXPECT_EQ(f.Counts(), (std::vector{64, 1, 6})) << "nothing is overwritten";
}

}  // namespace
}  // namespace Qel::KitloCore
