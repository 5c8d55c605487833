/*
 * Drives a hotbar of four slots on top of a backpack of 36 and checks the events it raises. The
 * fixture writes each event into one string, so a test compares content, order and number of
 * events at once. TakeNews empties that string, and each expectation thus covers only what
 * happened since the previous call.
 */
#include "items/Hotbar.h"

#include <gtest/gtest.h>

#include "items/ItemSet.h"

namespace Qel::Quarvo {
namespace {

class HotbarTest : public testing::Test {
 protected:
  HotbarTest() {
    _subscriptions.push_back(Bar.SlotSelected.Subscribe([this](const ItemPtr& item, int slot) {
      News += "selected " + std::to_string(slot) + (item ? " " + ToString(item->ItemId) : "") + "; ";
    }));
    _subscriptions.push_back(Bar.SlotInitialized.Subscribe([this](const ItemPtr& item, int slot, bool isSelected) {
      News += "shows " + std::to_string(slot) + " " + ToString(item->ItemId) + (isSelected ? "!" : "") + "; ";
    }));
    _subscriptions.push_back(
        Bar.SlotCleared.Subscribe([this](int slot) { News += "cleared " + std::to_string(slot) + "; "; }));
    // Attached after the handlers are in place, so that no event of the hotbar goes unheard.
    Bar.Subscription(Backpack);
  }

  void Add(ItemId id, int count = 1) { Backpack.Add(ItemSet::GetItemClone(id, 0), count, false); }
  std::string TakeNews() { return std::exchange(News, {}); }

  KitloCore::ItemsHolder<Item> Backpack{36};
  Hotbar Bar{4};
  std::string News;

 private:
  // Declared last and therefore destroyed first, while the hotbar and the string that the handlers
  // use still exist.
  std::vector<Engine::Subscription> _subscriptions;
};

TEST_F(HotbarTest, ShowsNewStacksInTheFirstFreeSlot) {
  Add(ItemId::Stone);
  EXPECT_EQ(TakeNews(), "shows 0 Stone!; selected 0 Stone; ");
  Add(ItemId::Dirt);
  EXPECT_EQ(TakeNews(), "shows 1 Dirt; ");
  Add(ItemId::Stone, 5);
  EXPECT_EQ(TakeNews(), "shows 0 Stone!; ");
  EXPECT_EQ(Bar.SelectedItem()->StackCount(), 6);
  // Fills the last two of the four slots and drops their news. The clay then still fits the
  // backpack but causes no event.
  Add(ItemId::Sand), Add(ItemId::Wood), TakeNews();
  Add(ItemId::Clay);
  EXPECT_EQ(TakeNews(), "") << "full";
}

TEST_F(HotbarTest, FollowsWhatIsTaken) {
  Add(ItemId::Stone, 3);
  TakeNews();
  Backpack.RemoveByIndex(0, 1, false);
  EXPECT_EQ(TakeNews(), "shows 0 Stone!; selected 0 Stone; ");
  // Takes the remaining two stones. The selection is reported as empty before the slot is reported
  // as cleared, and the slot then answers -1.
  Backpack.RemoveByIndex(0, 2, false);
  EXPECT_EQ(TakeNews(), "selected 0; cleared 0; ");
  EXPECT_EQ(Bar.GetIdInSlot(0), -1);
}

TEST_F(HotbarTest, NeverShowsAStackTwice) {
  Add(ItemId::Stone), Add(ItemId::Dirt), TakeNews();
  Bar.SetInSlot(Bar.GetItemInSlot(0), 3);
  // Moving the stone clears both slots before it is shown again, and slot 0, still selected, is
  // reported as empty.
  EXPECT_EQ(TakeNews(), "cleared 3; cleared 0; shows 3 Stone; selected 0; ");
  // A null item and a slot beyond the bar are ignored, so the dirt stays in slot 1.
  Bar.SetInSlot(nullptr, 1);
  Bar.SwapSlots(1, 9);
  EXPECT_EQ(TakeNews(), "");
  EXPECT_EQ(Bar.GetItemInSlot(1)->ItemId, ItemId::Dirt);
}

TEST_F(HotbarTest, TurnsAround) {
  Bar.SelectPreviousSlot();
  EXPECT_EQ(Bar.SelectedSlot(), 3);
  Bar.SelectNextSlot();
  EXPECT_EQ(Bar.SelectedSlot(), 0);
  TakeNews();
  Bar.Select(4), Bar.Select(-1);
  EXPECT_EQ(TakeNews(), "");
}

}  // namespace
}  // namespace Qel::Quarvo
